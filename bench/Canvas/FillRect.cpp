// Filled rectangles beside cairo's, opaque and half transparent.
#include "Canvas/UI/Drawing/RasterKernels.h"
#include "bench/Canvas/Surfaces.h"

namespace {

void ours(benchmark::State& bench, uint32_t alpha) {
  Surface target = makeTarget(bench);
  for (auto _ : bench) {
    UI::fillRectPixels(target.pixels.data(), target.width, target.rect(), target.rect(), 0xFF804020, alpha);
    benchmark::ClobberMemory();
  }
}

void cairos(benchmark::State& bench, uint32_t alpha) {
  Surface target = makeTarget(bench);
  for (auto _ : bench) {
    cairo_set_source_rgba(target.context, 0.5, 0.25, 0.125, alpha / 255.0);
    cairo_rectangle(target.context, 0, 0, target.width, target.height);
    cairo_fill(target.context);
    benchmark::ClobberMemory();
  }
}

void Opaque_Ours(benchmark::State& bench) {
  ours(bench, 255);
}
void Opaque_Cairo(benchmark::State& bench) {
  cairos(bench, 255);
}
void Translucent_Ours(benchmark::State& bench) {
  ours(bench, 128);
}
void Translucent_Cairo(benchmark::State& bench) {
  cairos(bench, 128);
}

BENCHMARK(Opaque_Ours)->Apply(sizes);
BENCHMARK(Opaque_Cairo)->Apply(sizes);
BENCHMARK(Translucent_Ours)->Apply(sizes);
BENCHMARK(Translucent_Cairo)->Apply(sizes);

}  // namespace

BENCHMARK_MAIN();
