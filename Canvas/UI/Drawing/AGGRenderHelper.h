#pragma once

#include <agg_color_gray.h>
#include <agg_color_rgba.h>
#include <agg_math_stroke.h>
#include <agg_path_storage.h>
#include <agg_rasterizer_scanline_aa.h>
#include <agg_renderer_base.h>
#include <agg_renderer_scanline.h>
#include <agg_rendering_buffer.h>
#include <agg_scanline_p.h>
#include <agg_trans_affine.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"
#include "Canvas/UI/Drawing/AGGGradients.h"
#include "Canvas/UI/Drawing/AGGPixelFormats.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

namespace agg::svg {
class path_renderer;
}

namespace UI {

/// Renders anti-aliased shapes into one buffer with AGG. The shapes are those of `UI::AGGInlineRenderer`,
/// where they are described; widgets draw through that.
///
/// A helper is made once for a buffer and keeps what rendering needs. Main thread only.
template <class Formats>
class AGGRenderHelper : public noncopyable {
 public:
  using Color = typename Formats::Solid::color_type;
  using Coordinates = std::vector<float>;
  using Outline = std::pair<Coordinates, Coordinates>;

  virtual ~AGGRenderHelper() = default;

  /// In device pixels.
  Size getSize() const { return {static_cast<int>(m_buffer.width()), static_cast<int>(m_buffer.height())}; }
  /// Where shapes may draw and where they count from, in device pixels; asked at every shape. At first the
  /// whole buffer and its corner.
  void setClipProvider(std::function<Rect()> provider) { m_clipProvider = std::move(provider); }
  void setOriginProvider(std::function<Point()> provider) { m_originProvider = std::move(provider); }
  /// From logical to device pixels.
  agg::trans_affine GetTransform() const;

  void Clear(const Rect& deviceRect);
  void DrawLine(const Color& color, float x1, float y1, float x2, float y2, float width);
  void StrokePolyline(const float* xs, const float* ys, uint32_t count, const Color& color, float width,
                      float gamma);
  void DrawDashedPolyline(const float* xs, const float* ys, uint32_t count, const Color& color, bool fit,
                          float width, float dash, float gap, float dashStart, float gamma);
  void DrawDashedPolylines(const Coordinates& xs, const Coordinates& ys, const std::vector<Outline>& others,
                           const Rect& clip, const Color& color, bool fit, float width, float dash, float gap,
                           float dashStart, float gamma);
  void FillPoly(const float* xs, const float* ys, uint32_t count, const Color& color);
  void FillPolys(const Coordinates& xs, const Coordinates& ys, const std::vector<Outline>& others,
                 const Rect& clip, const Color& color);
  void FillRect(int left, int top, int right, int bottom, const Color& color);
  void StrokeCircle(const Color& color, float centerX, float centerY, float width, float radius, float gamma);
  void FillArc(const Color& color, float centerX, float centerY, float radius);
  void StrokeArc(const Color& color, float centerX, float centerY, float width, float radius,
                 float startAngle, float endAngle, float gamma);
  void FillPie(const Color& color, const checked_value<float>& x, const checked_value<float>& y,
               float centerX, float centerY, float radius, float startAngle, float endAngle);
  void StrokeRoundRect(const Rect& rect, const Color& color, float radius, float width);
  void FillRoundRect(const Rect& rect, const Color& color, float radius);

  // In two steps: the shape first, then its colour --------------------------------------------------------

  void AddStrokedPolyline(const float* xs, const float* ys, uint32_t count, float width, float gamma);
  void AddPolygon(const float* xs, const float* ys, uint32_t count);
  void RenderSolid(const Color& color);

 protected:
  /// The rows begin with the top one; the stride is in bytes.
  AGGRenderHelper(uint8_t* pixels, const Size& size, int strideBytes, float scale);

  Rect bufferRect() const { return Rect::fromSize(0, 0, getSize().width, getSize().height); }
  /// Forgets the last shape. `extraClip` is in device pixels.
  void begin(float gamma = 1.0f, const Rect* extraClip = nullptr);

  agg::rendering_buffer m_buffer;
  typename Formats::Solid m_solidFormat{m_buffer};
  typename Formats::Plain m_plainFormat{m_buffer};
  agg::renderer_base<typename Formats::Solid> m_solidRenderer;
  agg::renderer_base<typename Formats::Plain> m_plainRenderer;
  agg::rasterizer_scanline_aa<> m_rasterizer;
  agg::scanline_p8 m_scanline;
  const float m_scale;
  std::function<Rect()> m_clipProvider;
  std::function<Point()> m_originProvider;

 private:
  void setGamma(float gamma);
  /// Adds what a source of vertices in logical pixels gives.
  template <class VertexSource>
  void add(VertexSource& shape);
  template <class VertexSource>
  void addStroke(VertexSource& line, float width, agg::line_join_e join = agg::miter_join);
  void addDashes(agg::path_storage& line, float width, float dash, float gap, float dashStart);
  /// A rectangle of logical pixels, with the origin.
  Rect toDevice(const Rect& rect) const;

  /// The exponent that the rasteriser's table was made for.
  float m_gamma = 1.0f;
  /// Of the last shape, in device pixels.
  Rect m_clip;
};

extern template class AGGRenderHelper<AGGFormatsRGBA>;
extern template class AGGRenderHelper<AGGFormatsGrey8>;

/// Draws into somebody else's pixels 0xAARRGGBB, which must outlive it.
class AGGRenderHelperRGBA : public AGGRenderHelper<AGGFormatsRGBA> {
 public:
  /// The stride is in pixels.
  AGGRenderHelperRGBA(uint32_t* pixels, const Size& size, uint32_t stride, float scale);

  uint32_t getBlendOp() const { return m_solidFormat.comp_op(); }
  void setBlendOp(uint32_t operation) { m_solidFormat.comp_op(operation); }

  void StrokePolylineWithGradient(const float* xs, const float* ys, uint32_t count, const Color& color1,
                                  const Color& color2, GradientMode mode, float width, float gamma);
  void StrokePolylineWithGradient(const float* xs, const float* ys, uint32_t count, const Color& color1,
                                  const Color& color2, GradientMode mode, const GradientProfile& profile,
                                  float width, double from, double to, float gamma);
  void FillPolyWithGradient(const float* xs, const float* ys, uint32_t count, const Color& color1,
                            const Color& color2, GradientMode mode);
  void FillPolyWithGradientArray(const float* xs, const float* ys, uint32_t count, const Color& color1,
                                 const Color& color2, const float* values, GradientMode mode);
  /// Colours the shape that was added last. `from` and `to` are logical pixels.
  void RenderGradient(const Color& color1, const Color& color2, GradientMode mode, double from, double to,
                      const GradientProfile& profile);

  /// Draws a picture on white; `view` leads from its coordinates to device pixels.
  void RenderSVG(agg::svg::path_renderer& picture, const agg::trans_affine& view);
};

/// Draws into a mask of its own, one byte of coverage for each pixel.
class AGGRenderHelperGrey8 : public AGGRenderHelper<AGGFormatsGrey8> {
 public:
  /// A negative size has no pixels.
  AGGRenderHelperGrey8(const Size& size, float scale);

  const uint8_t* getRow(int y) const { return m_buffer.row_ptr(y); }

 private:
  AGGRenderHelperGrey8(std::unique_ptr<uint8_t[]> pixels, const Size& size, float scale);

  const std::unique_ptr<uint8_t[]> m_pixels;
};

}  // namespace UI
