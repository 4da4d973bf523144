// Pictures with alpha drawn at twice and at half their size, as on a screen with another backing scale,
// beside cairo with a filter of the same quality: enlarged without smoothing and reduced to the average.
#include "Canvas/UI/Drawing/ScaledBlit.h"
#include "bench/Canvas/Surfaces.h"

namespace {

void ours(benchmark::State& bench, double scale) {
  Surface target = makeTarget(bench), picture(int(target.width / scale), int(target.height / scale));
  picture.paintSoftDisc();
  for (auto _ : bench) {
    UI::stretchPixelsBlend(picture.pixels.data(), picture.width, picture.rect(), target.pixels.data(),
                           target.width, target.rect(), target.rect(), 255, UI::kStretchAverage);
    benchmark::ClobberMemory();
  }
}

void cairos(benchmark::State& bench, double scale, cairo_filter_t filter) {
  Surface target = makeTarget(bench), picture(int(target.width / scale), int(target.height / scale));
  picture.paintSoftDisc();
  cairo_scale(target.context, scale, scale);
  for (auto _ : bench) {
    cairo_set_source_surface(target.context, picture.surface, 0, 0);
    cairo_pattern_set_filter(cairo_get_source(target.context), filter);
    cairo_paint(target.context);
    benchmark::ClobberMemory();
  }
}

void Enlarged_Ours(benchmark::State& bench) {
  ours(bench, 2);
}
void Enlarged_Cairo(benchmark::State& bench) {
  cairos(bench, 2, CAIRO_FILTER_NEAREST);
}
void Reduced_Ours(benchmark::State& bench) {
  ours(bench, 0.5);
}
void Reduced_Cairo(benchmark::State& bench) {
  cairos(bench, 0.5, CAIRO_FILTER_GOOD);
}

BENCHMARK(Enlarged_Ours)->Apply(sizes);
BENCHMARK(Enlarged_Cairo)->Apply(sizes);
BENCHMARK(Reduced_Ours)->Apply(sizes);
BENCHMARK(Reduced_Cairo)->Apply(sizes);

}  // namespace

BENCHMARK_MAIN();
