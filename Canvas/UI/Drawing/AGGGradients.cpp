#include "Canvas/UI/Drawing/AGGGradients.h"

#include <agg_span_allocator.h>
#include <agg_span_gradient.h>
#include <agg_span_interpolator_linear.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "Canvas/UI/Drawing/AGGRenderHelper.h"

namespace UI {

namespace {

using ColorTable = std::array<agg::rgba8, 256>;

ColorTable makeColorTable(const agg::rgba8& color1, const agg::rgba8& color2,
                          const GradientProfile& profile) {
  ColorTable table;
  for (size_t i = 0; i < table.size(); ++i) {
    const auto share = static_cast<int>(profile(static_cast<float>(i) * 100 / 255) * 256);
    const auto between = [share](int from, int to) {
      return static_cast<agg::int8u>(from + ((to - from) * share >> 8));
    };
    table[i] = agg::rgba8(between(color1.r, color2.r), between(color1.g, color2.g),
                          between(color1.b, color2.b), between(color1.a, color2.a));
  }
  return table;
}

/// The smallest and the largest coordinate along the gradient.
std::pair<float, float> extentOf(const float* xs, const float* ys, uint32_t count, GradientMode mode) {
  const float* const first = mode == kGradientX ? xs : ys;
  const auto [lowest, highest] = std::minmax_element(first, first + count);
  return {*lowest, *highest};
}

float gammaForWeight(float change, float weight) {
  return 1 + change / std::max(weight * weight, 1.0f);
}

}  // namespace

void AGGRenderHelperRGBA::StrokePolylineWithGradient(const float* xs, const float* ys, uint32_t count,
                                                     const Color& color1, const Color& color2,
                                                     GradientMode mode, float width, float gamma) {
  if (count == 0) return;
  const auto [from, to] = extentOf(xs, ys, count, mode);
  StrokePolylineWithGradient(xs, ys, count, color1, color2, mode, linearGradientProfile, width, from, to,
                             gamma);
}

void AGGRenderHelperRGBA::StrokePolylineWithGradient(const float* xs, const float* ys, uint32_t count,
                                                     const Color& color1, const Color& color2,
                                                     GradientMode mode, const GradientProfile& profile,
                                                     float width, double from, double to, float gamma) {
  AddStrokedPolyline(xs, ys, count, width, gamma);
  RenderGradient(color1, color2, mode, from, to, profile);
}

void AGGRenderHelperRGBA::FillPolyWithGradient(const float* xs, const float* ys, uint32_t count,
                                               const Color& color1, const Color& color2, GradientMode mode) {
  if (count == 0) return;
  const auto [from, to] = extentOf(xs, ys, count, mode);
  AddPolygon(xs, ys, count);
  RenderGradient(color1, color2, mode, from, to, linearGradientProfile);
}

void AGGRenderHelperRGBA::FillPolyWithGradientArray(const float* xs, const float* ys, uint32_t count,
                                                    const Color& color1, const Color& color2,
                                                    const float* values, GradientMode mode) {
  if (count == 0) return;
  const auto [from, to] = extentOf(xs, ys, count, mode);
  AddPolygon(xs, ys, count);
  RenderGradient(color1, color2, mode, from, to,
                 [values](float percent) { return values[std::lround(percent / 100 * 255)]; });
}

void AGGRenderHelperRGBA::RenderGradient(const Color& color1, const Color& color2, GradientMode mode,
                                         double from, double to, const GradientProfile& profile) {
  ColorTable table = makeColorTable(color1, color2, profile);
  const Point origin = m_originProvider();
  const auto render = [&](auto axis, int start) {
    using Interpolator = agg::span_interpolator_linear<>;
    using Gradient = agg::span_gradient<Color, Interpolator, decltype(axis), ColorTable>;
    agg::trans_affine identity;
    Interpolator interpolator(identity);
    Gradient gradient(interpolator, axis, table, start + m_scale * from, start + m_scale * to);
    agg::span_allocator<Color> spans;
    agg::render_scanlines_aa(m_rasterizer, m_scanline, m_plainRenderer, spans, gradient);
  };
  if (mode == kGradientX)
    render(agg::gradient_x(), origin.x);
  else if (mode == kGradientY)
    render(agg::gradient_y(), origin.y);
}

float glyphGammaForLevel(int level, float weight) {
  constexpr float kUnit = 1.0f / 255.0f;
  const float change = -0.3f * std::sqrt(static_cast<float>(std::abs(level)) * kUnit);
  return gammaForWeight(level < 0 ? -change : change, weight);
}

float glyphGammaForPolarity(bool lightOnDark, float weight) {
  return gammaForWeight(lightOnDark ? -0.25f : 0.25f, weight);
}

}  // namespace UI
