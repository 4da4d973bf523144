#include "Canvas/UI/Drawing/AGGInlineRenderer.h"

#include <boost/any.hpp>
#include <cmath>

#include "Canvas/UI/Drawing/AGGRenderHelper.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/MemoryDrawContext.h"

namespace UI {

namespace {

agg::rgba8 toColor(uint32_t color) {
  return agg::rgba8(color >> 16 & 0xFF, color >> 8 & 0xFF, color & 0xFF, color >> 24);
}

}  // namespace

AGGInlineRenderer::AGGInlineRenderer(const String& name, DrawContext* context) : m_name(name) {
  attach(context);
}

AGGInlineRenderer::AGGInlineRenderer(DIBits& bits, const checked_value<Rect>& area) {
  const Rect rect = Rect::intersect(area.value_or(bits.getRect()), bits.getRect());
  if (rect.isEmpty()) return;
  uint32_t* const first = bits.getPixels() + size_t{bits.getStride()} * rect.top + rect.left;
  const Size size{bits.getWidth() - rect.left, bits.getHeight() - rect.top};
  m_helper = std::make_shared<AGGRenderHelperRGBA>(first, size, bits.getStride(), bits.getScale());
}

AGGInlineRenderer::~AGGInlineRenderer() = default;

void AGGInlineRenderer::attach(DrawContext* context) {
  m_helper.reset();
  if (auto* const memory = dynamic_cast<MemoryDrawContext*>(context)) findOrMakeCachedRenderHelper(memory);
}

void AGGInlineRenderer::findOrMakeCachedRenderHelper(MemoryDrawContext* context) {
  using Helper = std::shared_ptr<AGGRenderHelperRGBA>;
  if (const auto* const cached = boost::any_cast<Helper>(&context->getRenderCache())) {
    m_helper = *cached;
    return;
  }
  const std::shared_ptr<Native::DIBSection>& bitmap = context->getBitmap();
  if (!bitmap || !bitmap->getPixels()) return;
  m_helper = std::make_shared<AGGRenderHelperRGBA>(bitmap->getPixels(), bitmap->getSize(),
                                                   static_cast<uint32_t>(bitmap->getStride()),
                                                   bitmap->getScaleFactor());
  m_helper->setClipProvider(
      [context] { return Rect::scale(context->getClipRect(), context->getBackingScale()); });
  m_helper->setOriginProvider([context] {
    const Point origin = context->getOrigin();
    const float scale = context->getBackingScale();
    const auto toDevice = [scale](int32_t value) {
      return static_cast<int32_t>(std::round(static_cast<float>(value) * scale));
    };
    return Point{toDevice(origin.x), toDevice(origin.y)};
  });
  context->setRenderCache(m_helper);
}

uint32_t AGGInlineRenderer::getBlendOp() const {
  return m_helper ? m_helper->getBlendOp() : AGGSolidFormat::kOver;
}
void AGGInlineRenderer::setBlendOp(uint32_t operation) {
  if (m_helper) m_helper->setBlendOp(operation);
}
Size AGGInlineRenderer::getSize() const {
  return m_helper ? m_helper->getSize() : Size();
}

void AGGInlineRenderer::DrawLine(uint32_t color, float x1, float y1, float x2, float y2, float width) {
  if (m_helper) m_helper->DrawLine(toColor(color), x1, y1, x2, y2, width);
}

void AGGInlineRenderer::StrokePolyline(const float* xs, const float* ys, uint32_t count, uint32_t color,
                                       float width, float gamma) {
  if (m_helper) m_helper->StrokePolyline(xs, ys, count, toColor(color), width, gamma);
}

void AGGInlineRenderer::DrawDashedPolyline(const float* xs, const float* ys, uint32_t count, uint32_t color,
                                           bool fit, float width, float dash, float gap, float dashStart,
                                           float gamma) {
  if (m_helper)
    m_helper->DrawDashedPolyline(xs, ys, count, toColor(color), fit, width, dash, gap, dashStart, gamma);
}

void AGGInlineRenderer::DrawDashedPolylines(const Coordinates& xs, const Coordinates& ys,
                                            const std::vector<Outline>& others, const Rect& clip,
                                            uint32_t color, bool fit, float width, float dash, float gap,
                                            float dashStart, float gamma) {
  if (m_helper)
    m_helper->DrawDashedPolylines(xs, ys, others, clip, toColor(color), fit, width, dash, gap, dashStart,
                                  gamma);
}

void AGGInlineRenderer::FillPoly(const float* xs, const float* ys, uint32_t count, uint32_t color) {
  if (m_helper) m_helper->FillPoly(xs, ys, count, toColor(color));
}

void AGGInlineRenderer::FillPolys(const Coordinates& xs, const Coordinates& ys,
                                  const std::vector<Outline>& others, const Rect& clip, uint32_t color) {
  if (m_helper) m_helper->FillPolys(xs, ys, others, clip, toColor(color));
}

void AGGInlineRenderer::FillRect(const Rect& rect, uint32_t color) {
  FillRect(rect.left, rect.top, rect.right, rect.bottom, color);
}
void AGGInlineRenderer::FillRect(int left, int top, int right, int bottom, uint32_t color) {
  if (m_helper) m_helper->FillRect(left, top, right, bottom, toColor(color));
}

void AGGInlineRenderer::Clear(const Rect& deviceRect) {
  if (m_helper) m_helper->Clear(deviceRect);
}

void AGGInlineRenderer::StrokeCircle(uint32_t color, float centerX, float centerY, float width, float radius,
                                     float gamma) {
  if (m_helper) m_helper->StrokeCircle(toColor(color), centerX, centerY, width, radius, gamma);
}

void AGGInlineRenderer::FillArc(uint32_t color, float centerX, float centerY, float radius) {
  if (m_helper) m_helper->FillArc(toColor(color), centerX, centerY, radius);
}

void AGGInlineRenderer::StrokeArc(uint32_t color, float centerX, float centerY, float width, float radius,
                                  float startAngle, float endAngle, float gamma) {
  if (m_helper)
    m_helper->StrokeArc(toColor(color), centerX, centerY, width, radius, startAngle, endAngle, gamma);
}

void AGGInlineRenderer::FillPie(uint32_t color, const checked_value<float>& x, const checked_value<float>& y,
                                float centerX, float centerY, float radius, float startAngle,
                                float endAngle) {
  if (m_helper) m_helper->FillPie(toColor(color), x, y, centerX, centerY, radius, startAngle, endAngle);
}

void AGGInlineRenderer::StrokeRoundRect(const Rect& rect, uint32_t color, float radius, float width) {
  if (m_helper) m_helper->StrokeRoundRect(rect, toColor(color), radius, width);
}

void AGGInlineRenderer::FillRoundRect(const Rect& rect, uint32_t color, float radius) {
  if (m_helper) m_helper->FillRoundRect(rect, toColor(color), radius);
}

void AGGInlineRenderer::StrokePolylineWithGradient(const float* xs, const float* ys, uint32_t count,
                                                   uint32_t color1, uint32_t color2, GradientMode mode,
                                                   float width, float gamma) {
  if (m_helper)
    m_helper->StrokePolylineWithGradient(xs, ys, count, toColor(color1), toColor(color2), mode, width, gamma);
}

void AGGInlineRenderer::StrokePolylineWithGradient(const float* xs, const float* ys, uint32_t count,
                                                   uint32_t color1, uint32_t color2, GradientMode mode,
                                                   float width, double from, double to, float gamma) {
  StrokePolylineWithGradient(xs, ys, count, color1, color2, mode, linearGradientProfile, width, from, to,
                             gamma);
}

void AGGInlineRenderer::StrokePolylineWithGradient(const float* xs, const float* ys, uint32_t count,
                                                   uint32_t color1, uint32_t color2, GradientMode mode,
                                                   const GradientProfile& profile, float width, double from,
                                                   double to, float gamma) {
  if (m_helper)
    m_helper->StrokePolylineWithGradient(xs, ys, count, toColor(color1), toColor(color2), mode, profile,
                                         width, from, to, gamma);
}

void AGGInlineRenderer::FillPolyWithGradient(const float* xs, const float* ys, uint32_t count,
                                             uint32_t color1, uint32_t color2, GradientMode mode) {
  if (m_helper) m_helper->FillPolyWithGradient(xs, ys, count, toColor(color1), toColor(color2), mode);
}

void AGGInlineRenderer::FillPolyWithGradientArray(const float* xs, const float* ys, uint32_t count,
                                                  uint32_t color1, uint32_t color2, const float* values,
                                                  GradientMode mode) {
  if (m_helper)
    m_helper->FillPolyWithGradientArray(xs, ys, count, toColor(color1), toColor(color2), values, mode);
}

void AGGInlineRenderer::RenderSVG(agg::svg::path_renderer& picture, const agg::trans_affine& view) {
  if (m_helper) m_helper->RenderSVG(picture, view);
}

}  // namespace UI
