// A line of text on a plain background, drawn by `UI::Font` and by cairo into an image surface: the same
// font, size, colours and words, with grey anti-aliasing.
#include <benchmark/benchmark.h>
#include <cairo.h>

#include <algorithm>

#include "Canvas/UI/Basics/DIBSection.h"
#include "Canvas/UI/Fonts/Font.h"
#include "tests/Support/FontSurroundings.h"

namespace {

constexpr char kText[] = "Dust, wear and scratches of a 78 rpm record";
constexpr int kWidth = 400;
constexpr int kHeight = 40;

/// Arguments: the size in points and the backing scale.
void FontDrawText(benchmark::State& state) {
  FontSurroundings surroundings;
  UI::FontDescription description{
      .family = "Arial", .size = static_cast<float>(state.range(0)), .antialias = 1};
  UI::Font font(surroundings, description);
  const int scale = static_cast<int>(state.range(1));
  UI::Native::DIBSection target({kWidth * scale, kHeight * scale}, static_cast<float>(scale));
  std::fill_n(target.getPixels(), target.getStride() * target.getHeight(), 0xFF000000);
  for (auto _ : state) {
    font.drawText({4, 4}, kText, 0xFFFFFFFF, 255, {0, kWidth - 1, 0, kHeight - 1}, target, 0, 0,
                  {0, -1, 0, -1});
    benchmark::ClobberMemory();
  }
}

void CairoShowText(benchmark::State& state) {
  const int scale = static_cast<int>(state.range(1));
  cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, kWidth * scale, kHeight * scale);
  cairo_t* context = cairo_create(surface);
  cairo_scale(context, scale, scale);
  cairo_font_options_t* options = cairo_font_options_create();
  cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
  cairo_set_font_options(context, options);
  cairo_select_font_face(context, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
  cairo_set_font_size(context, static_cast<double>(state.range(0)));
  cairo_paint(context);
  cairo_set_source_rgb(context, 1, 1, 1);
  for (auto _ : state) {
    cairo_move_to(context, 4, 4 + static_cast<double>(state.range(0)));
    cairo_show_text(context, kText);
    cairo_surface_flush(surface);
    benchmark::ClobberMemory();
  }
  cairo_font_options_destroy(options);
  cairo_destroy(context);
  cairo_surface_destroy(surface);
}

void sizesAndScales(benchmark::internal::Benchmark* benchmark) {
  benchmark->ArgNames({"size", "scale"})->Args({11, 1})->Args({12, 1})->Args({11, 2})->Args({16, 2});
}
BENCHMARK(FontDrawText)->Apply(sizesAndScales);
BENCHMARK(CairoShowText)->Apply(sizesAndScales);

}  // namespace

BENCHMARK_MAIN();
