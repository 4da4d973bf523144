#include "Canvas/UI/Fonts/AGGFontEngine.h"

#include FT_OUTLINE_H

#include <cmath>
#include <cstdio>

namespace UI {

namespace {

/// In 1/64 pixels. Glyphs of damaged fonts may reach further than the path can hold.
constexpr FT_Pos kFurthest = 1 << 26;

using Path = agg::path_storage_integer<agg::int32, 6>;

Path& pathOf(void* user) {
  return *static_cast<Path*>(user);
}

agg::int32 toInt(FT_Pos position) {
  return static_cast<agg::int32>(position);
}

/// Appends the outline, upside down.
bool appendOutline(FT_Outline& outline, Path& path) {
  static constexpr FT_Outline_Funcs kSteps = {
      .move_to =
          [](const FT_Vector* to, void* user) {
            pathOf(user).move_to(toInt(to->x), -toInt(to->y));
            return 0;
          },
      .line_to =
          [](const FT_Vector* to, void* user) {
            pathOf(user).line_to(toInt(to->x), -toInt(to->y));
            return 0;
          },
      .conic_to =
          [](const FT_Vector* control, const FT_Vector* to, void* user) {
            pathOf(user).curve3(toInt(control->x), -toInt(control->y), toInt(to->x), -toInt(to->y));
            return 0;
          },
      .cubic_to =
          [](const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* user) {
            pathOf(user).curve4(toInt(control1->x), -toInt(control1->y), toInt(control2->x),
                                -toInt(control2->y), toInt(to->x), -toInt(to->y));
            return 0;
          },
      .shift = 0,
      .delta = 0,
  };
  return FT_Outline_Decompose(&outline, &kSteps, &path) == 0;
}

}  // namespace

AGGFontEngine::AGGFontEngine(bool autoHinting) : m_autoHinting(autoHinting), m_bounds(0, 0, 0, 0) {}

void AGGFontEngine::attach(const SharedFace& face, const String& filePath) {
  std::unique_ptr<FaceSize>& size = m_sizes[face.get()];
  if (!size) size = std::make_unique<FaceSize>(face);
  m_size = size.get();
  m_filePath = filePath;
  setSize(m_width, m_height);
}

bool AGGFontEngine::setSize(double width, double height) {
  m_width = width;
  m_height = height;
  m_isSized = m_size && width > 0 && height > 0 &&
              m_size->set(std::lround(width * 64), std::lround(height * 64), 72, 72);
  updateSignature();
  return m_isSized;
}

void AGGFontEngine::updateSignature() {
  ++m_changeStamp;
  m_signature.clear();
  if (!m_isSized) return;
  const FT_Face face = m_size->activate();
  char text[160];
  std::snprintf(text, sizeof(text), ",%u,%d,%d,%d:%dx%d,%d,%d,%d,%08X",
                face->charmap ? static_cast<unsigned>(face->charmap->encoding) : 0u,
                static_cast<int>(face->face_index), static_cast<int>(agg::glyph_ren_outline), 72,
                static_cast<int>(m_height * 64), static_cast<int>(m_width * 64), 1, m_autoHinting ? 1 : 0, 1,
                0u);
  m_signature = (face->family_name ? face->family_name : "") + std::string(text) + "," + m_filePath.CStr();
}

bool AGGFontEngine::prepare_glyph(unsigned character) {
  m_path.remove_all();
  if (!m_isSized) return false;
  const FT_Face face = m_size->activate();
  m_glyphIndex = FT_Get_Char_Index(face, character);
  const FT_Int32 flags = m_autoHinting ? FT_LOAD_FORCE_AUTOHINT : FT_LOAD_DEFAULT;
  if (m_glyphIndex == 0 || FT_Load_Glyph(face, m_glyphIndex, flags) != 0) return false;

  const FT_GlyphSlot slot = face->glyph;
  m_advanceX = static_cast<double>(slot->advance.x) / 64;
  m_advanceY = -static_cast<double>(slot->advance.y) / 64;
  m_bounds = agg::rect_i(0, 0, 0, 0);
  m_dataType = agg::glyph_data_gray8;
  if (slot->format != FT_GLYPH_FORMAT_OUTLINE) return true;

  FT_BBox box;
  FT_Outline_Get_CBox(&slot->outline, &box);
  if (box.xMin < -kFurthest || box.yMin < -kFurthest || box.xMax > kFurthest || box.yMax > kFurthest)
    return false;
  if (!appendOutline(slot->outline, m_path)) return false;
  m_dataType = agg::glyph_data_outline;
  m_bounds = agg::rect_i(static_cast<int>(box.xMin >> 6), -static_cast<int>((box.yMax + 63) >> 6),
                         static_cast<int>((box.xMax + 63) >> 6), -static_cast<int>(box.yMin >> 6));
  return true;
}

bool AGGFontEngine::add_kerning(unsigned first, unsigned second, double* x, double* y) {
  if (!m_isSized || first == 0 || second == 0) return false;
  const FT_Face face = m_size->activate();
  FT_Vector distance{};
  if (!FT_HAS_KERNING(face) || FT_Get_Kerning(face, first, second, FT_KERNING_DEFAULT, &distance) != 0)
    return false;
  *x += static_cast<double>(distance.x) / 64;
  *y -= static_cast<double>(distance.y) / 64;
  return true;
}

}  // namespace UI
