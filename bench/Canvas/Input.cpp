// A mouse event among 500 windows: each reaches the innermost one, and a move also updates what lies under
// the mouse and its cursor. Peers: none, the routing is our own.
#include <benchmark/benchmark.h>

#include "tests/Canvas/Core/TestCanvas.h"

namespace {

/// Ten panels with 49 controls each, in seven rows.
void fill(UI::Frame& frame) {
  for (int panel = 0; panel < 10; ++panel) {
    UI::Window* const parent = new UI::Window(&frame, nullptr, "Panel");
    parent->setRect(panel * 70, 0, 70, 70);
    for (int control = 0; control < 49; ++control) {
      UI::Window* const window = new UI::Window(&frame, parent, "Control");
      window->setRect(control % 7 * 10, control / 7 * 10, 10, 10);
      window->setWantsMouseMoves(true);
    }
  }
}

void sendEvents(benchmark::State& state, unsigned kind) {
  TestCanvas ui({700, 70});
  fill(ui.frame);
  ui.frame.mouseEntered();
  int step = 0;
  for (auto _ : state) {
    step = (step + 37) % (700 * 70);
    benchmark::DoNotOptimize(ui.frame.mouseEvent(kind, {step % 700, step / 700}, 0, 0));
  }
}

BENCHMARK_CAPTURE(sendEvents, press, UI::kLeftMouseDown);
BENCHMARK_CAPTURE(sendEvents, move, UI::kMouseMove);

/// A tick of an editor in which nothing moves.
void idleTick(benchmark::State& state) {
  TestCanvas ui({700, 70});
  fill(ui.frame);
  ui.paint();
  for (auto _ : state) ui.canvas.tick();
}
BENCHMARK(idleTick);

}  // namespace

BENCHMARK_MAIN();
