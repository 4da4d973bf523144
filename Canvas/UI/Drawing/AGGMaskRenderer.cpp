#include "Canvas/UI/Drawing/AGGMaskRenderer.h"

#include <algorithm>

#include "Canvas/UI/Drawing/AGGRenderHelper.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/MemoryDrawContext.h"
#include "Canvas/UI/Drawing/PixelBlending.h"

namespace UI {

namespace {

const agg::gray8 kFull(255, 255);

/// Calls the function with the coverage and the pixel of every place of the mask inside `area`, when its
/// upper left corner lies at `position` in the target.
template <typename Target, typename Function>
void forEachPixel(const AGGRenderHelperGrey8& mask, const checked_value<Rect>& area, Target& target,
                  const Point& position, Function function) {
  const Size size = mask.getSize();
  Rect rect = Rect::fromSize(0, 0, size.width, size.height);
  if (area) rect = Rect::intersect(rect, *area);
  rect = Rect::intersect(rect, target.getRect().movedBy(-position.x, -position.y));
  for (int y = rect.top; y <= rect.bottom; ++y) {
    const uint8_t* const coverages = mask.getRow(y);
    uint32_t* const pixels =
        target.getPixels() + static_cast<ptrdiff_t>(target.getStride()) * (y + position.y) + position.x;
    for (int x = rect.left; x <= rect.right; ++x) function(coverages[x], pixels[x]);
  }
}

/// Composites a covered colour at the strength that its own alpha leaves.
auto blendWith(uint32_t color) {
  return [color](uint32_t coverage, uint32_t& pixel) {
    Blending::blendOver(pixel, color, Blending::scaleAlpha(coverage, color >> 24));
  };
}

}  // namespace

AGGMaskRenderer::AGGMaskRenderer(const String& name, const Size& size)
    : m_name(name), m_helper(std::make_unique<AGGRenderHelperGrey8>(size, 1.0f)) {}

AGGMaskRenderer::~AGGMaskRenderer() = default;

Size AGGMaskRenderer::getSize() const {
  return m_helper->getSize();
}

// Drawing -------------------------------------------------------------------------------------------------

void AGGMaskRenderer::Clear(const Rect& rect) {
  m_helper->Clear(rect);
}
void AGGMaskRenderer::DrawLine(uint32_t level, float x1, float y1, float x2, float y2, float width) {
  m_helper->DrawLine(agg::gray8(level & 0xFF, 255), x1, y1, x2, y2, width);
}
void AGGMaskRenderer::FillRect(int left, int top, int right, int bottom) {
  m_helper->FillRect(left, top, right, bottom, kFull);
}
void AGGMaskRenderer::FillPoly(const float* xs, const float* ys, uint32_t count) {
  m_helper->FillPoly(xs, ys, count, kFull);
}
void AGGMaskRenderer::FillPolys(const Coordinates& xs, const Coordinates& ys,
                                const std::vector<Outline>& others, const Rect& clip) {
  m_helper->FillPolys(xs, ys, others, clip, kFull);
}
void AGGMaskRenderer::StrokePolyline(const float* xs, const float* ys, uint32_t count, float width,
                                     float gamma) {
  m_helper->StrokePolyline(xs, ys, count, kFull, width, gamma);
}
void AGGMaskRenderer::DrawDashedPolyline(const float* xs, const float* ys, uint32_t count, bool fit,
                                         float width, float dash, float gap, float dashStart, float gamma) {
  m_helper->DrawDashedPolyline(xs, ys, count, kFull, fit, width, dash, gap, dashStart, gamma);
}
void AGGMaskRenderer::DrawDashedPolylines(const Coordinates& xs, const Coordinates& ys,
                                          const std::vector<Outline>& others, const Rect& clip, bool fit,
                                          float width, float dash, float gap, float dashStart, float gamma) {
  m_helper->DrawDashedPolylines(xs, ys, others, clip, kFull, fit, width, dash, gap, dashStart, gamma);
}
void AGGMaskRenderer::StrokeCircle(float centerX, float centerY, float width, float radius, float gamma) {
  m_helper->StrokeCircle(kFull, centerX, centerY, width, radius, gamma);
}
void AGGMaskRenderer::FillArc(float centerX, float centerY, float radius) {
  m_helper->FillArc(kFull, centerX, centerY, radius);
}
void AGGMaskRenderer::StrokeArc(float centerX, float centerY, float width, float radius, float startAngle,
                                float endAngle, float gamma) {
  m_helper->StrokeArc(kFull, centerX, centerY, width, radius, startAngle, endAngle, gamma);
}
void AGGMaskRenderer::FillPie(const checked_value<float>& x, const checked_value<float>& y, float centerX,
                              float centerY, float radius, float startAngle, float endAngle) {
  m_helper->FillPie(kFull, x, y, centerX, centerY, radius, startAngle, endAngle);
}

// Colouring -----------------------------------------------------------------------------------------------

std::shared_ptr<DIBits> AGGMaskRenderer::toDIBits(uint32_t color, const checked_value<Rect>& area,
                                                  std::shared_ptr<DIBits> reuse) const {
  const Size size = getSize();
  if (!reuse || reuse->getWidth() != size.width || reuse->getHeight() != size.height)
    reuse = std::make_shared<DIBits>(size);
  reuse->setTransparent(true);
  forEachPixel(*m_helper, area, *reuse, {},
               [=](uint32_t coverage, uint32_t& pixel) { pixel = coverage << 24 | (color & 0xFFFFFF); });
  return reuse;
}

void AGGMaskRenderer::blendIntoDIBits(uint32_t color, const std::shared_ptr<DIBits>& target,
                                      const checked_value<Rect>& area) const {
  target->setTransparent(true);
  forEachPixel(*m_helper, area, *target, {}, blendWith(color));
}

void AGGMaskRenderer::blendIntoContext(MemoryDrawContext* context, uint32_t color) const {
  if (context && context->getBitmap())
    forEachPixel(*m_helper, {}, *context->getBitmap(), context->getOrigin(), blendWith(color));
}

void AGGMaskRenderer::stampIntoContext(MemoryDrawContext* context, uint32_t color) const {
  if (!context || !context->getBitmap()) return;
  forEachPixel(*m_helper, {}, *context->getBitmap(), context->getOrigin(),
               [=](uint32_t coverage, uint32_t& pixel) { Blending::blendMaxAlpha(pixel, color, coverage); });
}

}  // namespace UI
