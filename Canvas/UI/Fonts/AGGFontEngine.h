#pragma once

#include <agg_font_cache_manager.h>
#include <agg_path_storage_integer.h>
#include <agg_scanline_storage_aa.h>
#include <agg_scanline_storage_bin.h>

#include <map>
#include <memory>
#include <string>

#include "Canvas/UI/Fonts/FreeTypeFaces.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

/// Prepares glyph outlines of open faces for `agg::font_cache_manager`, which calls the operations in lower
/// case. Outlines run downwards, as the rows of bitmaps do.
class AGGFontEngine : public noncopyable {
 public:
  using path_adaptor_type = agg::serialized_integer_path_adaptor<agg::int32, 6>;
  using gray8_adaptor_type = agg::serialized_scanlines_adaptor_aa<agg::int8u>;
  using mono_adaptor_type = agg::serialized_scanlines_adaptor_bin;

  explicit AGGFontEngine(bool autoHinting);

  /// The face that the next glyphs come from. The path tells faces of one family apart.
  void attach(const SharedFace& face, const String& filePath);
  /// In pixels; the attached face takes the size at once. False when it can't.
  bool setSize(double width, double height);
  const FT_Size_Metrics* getMetrics() const { return m_size ? &m_size->getMetrics() : nullptr; }

  const char* font_signature() const { return m_signature.c_str(); }
  int change_stamp() const { return m_changeStamp; }
  /// False when the face lacks the character or can't give its outline.
  bool prepare_glyph(unsigned character);
  unsigned glyph_index() const { return m_glyphIndex; }
  unsigned data_size() const { return m_path.byte_size(); }
  /// Faces without outlines have glyphs that take room but aren't drawn.
  agg::glyph_data_type data_type() const { return m_dataType; }
  const agg::rect_i& bounds() const { return m_bounds; }
  double advance_x() const { return m_advanceX; }
  double advance_y() const { return m_advanceY; }
  void write_glyph_to(agg::int8u* data) const { m_path.serialize(data); }
  bool add_kerning(unsigned first, unsigned second, double* x, double* y);

 private:
  void updateSignature();

  const bool m_autoHinting;
  double m_width = 0;
  double m_height = 0;
  /// By face.
  std::map<const void*, std::unique_ptr<FaceSize>> m_sizes;
  FaceSize* m_size = nullptr;
  String m_filePath;
  bool m_isSized = false;
  std::string m_signature;
  int m_changeStamp = 0;

  unsigned m_glyphIndex = 0;
  agg::glyph_data_type m_dataType = agg::glyph_data_invalid;
  agg::rect_i m_bounds;
  double m_advanceX = 0;
  double m_advanceY = 0;
  agg::path_storage_integer<agg::int32, 6> m_path;
};

}  // namespace UI
