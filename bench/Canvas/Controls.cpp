// What a layout full of controls costs: a hundred of all kinds that layouts can name, in the plain look and
// in the skinned one.
#include <benchmark/benchmark.h>

#include "Canvas/UI/Brackle/BrackleWindowTypes.h"
#include "Canvas/UI/Core/WindowFactory.h"
#include "Canvas/UI/DefaultWidgets.h"
#include "qBBase/Util/ResourceManager.h"
#include "tests/Canvas/Core/TestCanvas.h"

namespace {

constexpr int kCount = 100;

using RegisterTypes = void (*)(WindowFactory&);
void registerPlain(WindowFactory& factory) {
  factory.registerBuiltInTypes();
}

/// The pictures of the product.
void loadResources() {
  ResourceManager::Instance().Load(TARVO_BUILD_DIR "/Tarvo.bundle");
}

void createControls(TestCanvas& ui) {
  WindowFactory& factory = ui.canvas.getWindowFactory();
  const auto names = factory.getTypeNames();
  auto name = names.begin();
  for (int index = 0; index < kCount; ++index) {
    UI::Window* const window = factory.create(*name, &ui.frame, nullptr, String::Number(index));
    window->setRect(100 * (index % 10), 30 * (index / 10), 90, 20);
    if (++name == names.end()) name = names.begin();
  }
}

void createAHundred(benchmark::State& state, RegisterTypes registerTypes) {
  loadResources();
  UI::installDefaultWidgets();
  for (auto _ : state) {
    state.PauseTiming();
    auto ui = std::make_unique<TestCanvas>(UI::Size{1000, 300});
    registerTypes(ui->canvas.getWindowFactory());
    state.ResumeTiming();
    createControls(*ui);
    state.PauseTiming();
    ui.reset();
    state.ResumeTiming();
  }
}

void drawAHundred(benchmark::State& state, RegisterTypes registerTypes) {
  loadResources();
  UI::installDefaultWidgets();
  TestCanvas ui({1000, 300}, static_cast<float>(state.range(0)));
  registerTypes(ui.canvas.getWindowFactory());
  createControls(ui);
  for (auto _ : state) {
    ui.frame.invalidateRect(ui.frame.getViewRect(), false);
    ui.paint();
  }
}

BENCHMARK_CAPTURE(createAHundred, plain, registerPlain)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(createAHundred, skinned, UI::Brackle::registerWindowTypes)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(drawAHundred, plain, registerPlain)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(drawAHundred, skinned, UI::Brackle::registerWindowTypes)
    ->Arg(1)
    ->Arg(2)
    ->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
