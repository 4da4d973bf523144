#pragma once

#include <benchmark/benchmark.h>
#include <cairo.h>

#include <cstdint>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"

/// The same picture and the same target for our drawing and for cairo's image surface.
///
/// The argument of each benchmark is the width of the target; 60 is a button, 556 an editor, 1112 an editor
/// at backing scale 2.
struct Surface {
  explicit Surface(int width, int height)
      : width(width), height(height), pixels(size_t(width) * height, 0xFF335577) {
    surface = cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(pixels.data()),
                                                  CAIRO_FORMAT_ARGB32, width, height, 4 * width);
    context = cairo_create(surface);
  }
  ~Surface() {
    cairo_destroy(context);
    cairo_surface_destroy(surface);
  }
  Surface(const Surface&) = delete;

  UI::Rect rect() const { return UI::Rect::fromSize(0, 0, width, height); }

  /// Like a knob or a lamp: transparent around, opaque in the middle, soft between.
  void paintSoftDisc() {
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        const double dx = 2.0 * x / width - 1, dy = 2.0 * y / height - 1, r = dx * dx + dy * dy;
        const double alpha = r < 0.6 ? 1 : r > 0.9 ? 0 : (0.9 - r) / 0.3;
        const uint32_t a = uint32_t(alpha * 255), c = a * 3 / 4;
        pixels[size_t(y) * width + x] = a << 24 | c << 16 | c << 8 | c;
      }
    }
    cairo_surface_mark_dirty(surface);
  }

  const int width, height;
  std::vector<uint32_t> pixels;
  cairo_surface_t* surface;
  cairo_t* context;
};

inline Surface makeTarget(benchmark::State& bench) {
  const int width = int(bench.range(0));
  return Surface(width, width * 192 / 556 * 2);
}

inline void sizes(benchmark::internal::Benchmark* bench) {
  bench->Arg(60)->Arg(556)->Arg(1112);
}
