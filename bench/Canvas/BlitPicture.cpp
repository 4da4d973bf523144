// Pictures with alpha drawn at their own size, beside cairo.
#include "Canvas/UI/Drawing/RasterKernels.h"
#include "bench/Canvas/Surfaces.h"

namespace {

void ours(benchmark::State& bench, uint32_t alpha) {
  Surface target = makeTarget(bench), picture(target.width, target.height);
  picture.paintSoftDisc();
  for (auto _ : bench) {
    UI::blendPixels(UI::kBlitSourceAlpha, picture.pixels.data(), picture.width, picture.rect(),
                    target.pixels.data(), target.width, {0, 0}, alpha);
    benchmark::ClobberMemory();
  }
}

void cairos(benchmark::State& bench, uint32_t alpha) {
  Surface target = makeTarget(bench), picture(target.width, target.height);
  picture.paintSoftDisc();
  for (auto _ : bench) {
    cairo_set_source_surface(target.context, picture.surface, 0, 0);
    if (alpha == 255)
      cairo_paint(target.context);
    else
      cairo_paint_with_alpha(target.context, alpha / 255.0);
    benchmark::ClobberMemory();
  }
}

void Full_Ours(benchmark::State& bench) {
  ours(bench, 255);
}
void Full_Cairo(benchmark::State& bench) {
  cairos(bench, 255);
}
void Faded_Ours(benchmark::State& bench) {
  ours(bench, 128);
}
void Faded_Cairo(benchmark::State& bench) {
  cairos(bench, 128);
}

BENCHMARK(Full_Ours)->Apply(sizes);
BENCHMARK(Full_Cairo)->Apply(sizes);
BENCHMARK(Faded_Ours)->Apply(sizes);
BENCHMARK(Faded_Cairo)->Apply(sizes);

}  // namespace

BENCHMARK_MAIN();
