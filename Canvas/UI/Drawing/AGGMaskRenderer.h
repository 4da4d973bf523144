#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

namespace UI {

class AGGRenderHelperGrey8;
class DIBits;
class MemoryDrawContext;

/// Anti-aliased shapes drawn into a mask, which then lets a colour through.
///
/// The shapes are those of `UI::AGGInlineRenderer`, in pixels of the mask; they add up until `Clear`. A mask
/// of a negative size is empty. Main thread only.
class AGGMaskRenderer {
 public:
  using Coordinates = std::vector<float>;
  using Outline = std::pair<Coordinates, Coordinates>;

  AGGMaskRenderer(const String& name, const Size& size);
  ~AGGMaskRenderer();

  Size getSize() const;

  /// The whole mask when the rectangle is empty.
  void Clear(const Rect& rect);
  /// The only shape that can cover in part: `level` is 0 to 255.
  void DrawLine(uint32_t level, float x1, float y1, float x2, float y2, float width);
  void FillRect(int left, int top, int right, int bottom);
  void FillRect(const Rect& rect) { FillRect(rect.left, rect.top, rect.right, rect.bottom); }
  void FillPoly(const float* xs, const float* ys, uint32_t count);
  void FillPolys(const Coordinates& xs, const Coordinates& ys, const std::vector<Outline>& others,
                 const Rect& clip);
  void StrokePolyline(const float* xs, const float* ys, uint32_t count, float width, float gamma);
  void DrawDashedPolyline(const float* xs, const float* ys, uint32_t count, bool fit, float width, float dash,
                          float gap, float dashStart, float gamma);
  void DrawDashedPolylines(const Coordinates& xs, const Coordinates& ys, const std::vector<Outline>& others,
                           const Rect& clip, bool fit, float width, float dash, float gap, float dashStart,
                           float gamma);
  void StrokeCircle(float centerX, float centerY, float width, float radius, float gamma);
  void FillArc(float centerX, float centerY, float radius);
  void StrokeArc(float centerX, float centerY, float width, float radius, float startAngle, float endAngle,
                 float gamma);
  void FillPie(const checked_value<float>& x, const checked_value<float>& y, float centerX, float centerY,
               float radius, float startAngle, float endAngle);

  /// A bitmap of the colour with the mask as its alpha, in `area` or everywhere. `reuse` is taken when it has
  /// the mask's size.
  std::shared_ptr<DIBits> toDIBits(uint32_t color, const checked_value<Rect>& area = {},
                                   std::shared_ptr<DIBits> reuse = nullptr) const;
  /// Composites the colour 0xAARRGGBB where the mask lets it through.
  void blendIntoDIBits(uint32_t color, const std::shared_ptr<DIBits>& target,
                       const checked_value<Rect>& area = {}) const;
  /// The same at the context's origin in device pixels, without its clip.
  void blendIntoContext(MemoryDrawContext* context, uint32_t color) const;
  /// Ignores the alpha of the colour and keeps the transparency of what is below, as
  /// `UI::blendPixelsMaxAlpha` does.
  void stampIntoContext(MemoryDrawContext* context, uint32_t color) const;

 private:
  const String m_name;
  const std::unique_ptr<AGGRenderHelperGrey8> m_helper;
};

}  // namespace UI
