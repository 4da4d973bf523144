// A list of many rows in a view of 200 by 250 pixels: from nothing until it is painted, and one notch of the
// wheel with the paint that follows.
#include <benchmark/benchmark.h>

#include "Canvas/UI/Widgets/Containers/SimpleScrollBar.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "tests/Canvas/Core/TestCanvas.h"

namespace {

struct Surroundings : TestCanvas {
  Surroundings() : TestCanvas({200, 250}) {
    canvas.getWidgetCreators().setScrollBarCreator(
        [](UI::Frame* frame, UI::Window* parent, const String& name, UI::Orientation orientation) {
          return new UI::SimpleScrollBar(frame, parent, name, orientation, UI::SimpleScrollBar::kFlat);
        });
  }
  std::unique_ptr<UI::ListBox> makeList(int rowCount) {
    auto list = std::make_unique<UI::ListBox>(&frame, nullptr, "List");
    for (int row = 0; row < rowCount; ++row) list->addItem(String("Scratch number %1").Arg(row));
    return list;
  }
};

void OpenList(benchmark::State& state) {
  Surroundings ui;
  for (auto _ : state) {
    auto list = ui.makeList(int(state.range(0)));
    ui.paint();
    state.PauseTiming();
    list.reset();
    ui.hostWindow.invalidated.clear();
    state.ResumeTiming();
  }
}
BENCHMARK(OpenList)->Arg(100)->Arg(10'000)->Unit(benchmark::kMillisecond);

void CloseList(benchmark::State& state) {
  Surroundings ui;
  for (auto _ : state) {
    state.PauseTiming();
    auto list = ui.makeList(int(state.range(0)));
    state.ResumeTiming();
    list.reset();
  }
}
BENCHMARK(CloseList)->Arg(10'000)->Unit(benchmark::kMillisecond);

void ScrollList(benchmark::State& state) {
  Surroundings ui;
  const auto list = ui.makeList(int(state.range(0)));
  int direction = -1;
  for (auto _ : state) {
    const int before = static_cast<UI::ScrollView*>(list->getChild(0))->getOffset().y;
    ui.wheel({50, 50}, direction);
    ui.paint();
    if (static_cast<UI::ScrollView*>(list->getChild(0))->getOffset().y == before) direction = -direction;
  }
}
BENCHMARK(ScrollList)->Arg(100)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
