#pragma once

#include <agg_color_gray.h>
#include <agg_color_rgba.h>
#include <agg_pixfmt_gray.h>
#include <agg_pixfmt_rgba.h>
#include <agg_rendering_buffer.h>

#include <cstdint>

/// How shapes rendered by AGG meet the pixels below. The arithmetic is our own: pictures are compared to the
/// bit, and AGG's has changed from version to version.
namespace UI {

/// Moves the pixel towards the colour by its alpha; a pixel is straight 0xAARRGGBB.
struct AGGPlainBlender {
  using color_type = agg::rgba8;
  using order_type = agg::order_bgra;
  using value_type = color_type::value_type;
  using calc_type = color_type::calc_type;
  using long_type = color_type::long_type;

  static void blend_pix(value_type* pixel, uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha,
                        agg::cover_type coverage) {
    blend_pix(pixel, red, green, blue, alpha * (coverage + 1u) >> 8);
  }
  static void blend_pix(value_type* pixel, uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha) {
    const auto move = [alpha](value_type& channel, uint32_t color) {
      channel = static_cast<value_type>((channel * (256 - alpha) + color * alpha) >> 8);
    };
    move(pixel[order_type::R], red);
    move(pixel[order_type::G], green);
    move(pixel[order_type::B], blue);
    value_type& below = pixel[order_type::A];
    below = static_cast<value_type>(alpha + below - ((alpha * below + 255) >> 8));
  }
};
using AGGPlainFormat = agg::pixfmt_alpha_blend_rgba<AGGPlainBlender, agg::rendering_buffer>;

/// Draws spans of one colour by a composition operation, `comp_op`. All shapes use 3, "over", which works on
/// four pixels at a time; the others are AGG's.
class AGGSolidFormat
    : public agg::pixfmt_custom_blend_rgba<agg::comp_op_adaptor_rgba<agg::rgba8, agg::order_bgra>,
                                           agg::rendering_buffer> {
  using Base = agg::pixfmt_custom_blend_rgba<agg::comp_op_adaptor_rgba<agg::rgba8, agg::order_bgra>,
                                             agg::rendering_buffer>;

 public:
  static constexpr unsigned kOver = agg::comp_op_src_over;

  using Base::Base;

  // AGG's renderers call these.
  void blend_hline(int x, int y, unsigned length, const color_type& color, agg::int8u coverage) {
    if (comp_op() == kOver)
      drawOver(pixelsAt(x, y), length, color, coverage);
    else
      Base::blend_hline(x, y, length, color, coverage);
  }
  void blend_solid_hspan(int x, int y, unsigned length, const color_type& color,
                         const agg::int8u* coverages) {
    if (comp_op() == kOver)
      drawOver(pixelsAt(x, y), length, color, coverages);
    else
      Base::blend_solid_hspan(x, y, length, color, coverages);
  }

 private:
  uint32_t* pixelsAt(int x, int y) { return reinterpret_cast<uint32_t*>(pix_ptr(x, y)); }
  static void drawOver(uint32_t* pixels, unsigned count, const color_type& color, uint32_t coverage);
  static void drawOver(uint32_t* pixels, unsigned count, const color_type& color,
                       const agg::int8u* coverages);
};

/// The formats with which a render helper draws: shapes in one colour, and everything else.
struct AGGFormatsRGBA {
  using Solid = AGGSolidFormat;
  using Plain = AGGPlainFormat;
};
struct AGGFormatsGrey8 {
  using Solid = agg::pixfmt_gray8;
  using Plain = agg::pixfmt_gray8;
};

}  // namespace UI
