// Anti-aliased rounded rectangles beside cairo's, by the kernel of backing scale 1 and by the renderer of
// scale 2.
#include "Canvas/UI/Drawing/AGGRenderHelper.h"
#include "Canvas/UI/Drawing/RoundedShapes.h"
#include "bench/Canvas/Surfaces.h"

namespace {

constexpr int kRadius = 6;

void Kernel_Ours(benchmark::State& bench) {
  Surface target = makeTarget(bench);
  for (auto _ : bench) {
    UI::roundRectPixels(target.pixels.data(), target.width, target.rect(), target.rect(), kRadius, true,
                        0xFF804020, 255);
    benchmark::ClobberMemory();
  }
}

void Renderer_Ours(benchmark::State& bench) {
  Surface target = makeTarget(bench);
  UI::AGGRenderHelperRGBA renderer(target.pixels.data(), {target.width, target.height},
                                   uint32_t(target.width), 1);
  for (auto _ : bench) {
    renderer.FillRoundRect(target.rect(), agg::rgba8(128, 64, 32), kRadius);
    benchmark::ClobberMemory();
  }
}

void Cairo(benchmark::State& bench) {
  Surface target = makeTarget(bench);
  cairo_t* const cairo = target.context;
  const double width = target.width, height = target.height, r = kRadius, quarter = 1.5707963;
  for (auto _ : bench) {
    cairo_new_sub_path(cairo);
    cairo_arc(cairo, width - r, r, r, -quarter, 0);
    cairo_arc(cairo, width - r, height - r, r, 0, quarter);
    cairo_arc(cairo, r, height - r, r, quarter, 2 * quarter);
    cairo_arc(cairo, r, r, r, 2 * quarter, 3 * quarter);
    cairo_close_path(cairo);
    cairo_set_source_rgb(cairo, 0.5, 0.25, 0.125);
    cairo_fill(cairo);
    benchmark::ClobberMemory();
  }
}

BENCHMARK(Kernel_Ours)->Apply(sizes);
BENCHMARK(Renderer_Ours)->Apply(sizes);
BENCHMARK(Cairo)->Apply(sizes);

}  // namespace

BENCHMARK_MAIN();
