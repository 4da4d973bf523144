#pragma once

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Drawing/MemoryDrawContext.h"
#include "plugin/EditorWindow.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/plugin/TestInstance.h"

/// An instance with its editor open, on a desktop of the test's own. Input goes in as a host sends it, at
/// points of the faceplate.
class TestEditor {
 public:
  explicit TestEditor(float scale = 1.0f) : desktop(install()) {
    TestHostWindow::initialScale = scale;
    open();
  }

  void open() {
    PluginEditorRecord record{};
    record.operation = kPluginEditorOpen;
    record.parentView = &desktop;
    record.mayActivate = 1;
    status = instance.call(kPluginEditor, 1, &record);
    for (TestHostWindow* window : TestHostWindow::all()) hostWindow = window;
    if (hostWindow) hostWindow->show(true);
  }
  void close() {
    PluginEditorRecord record{};
    record.operation = kPluginEditorClose;
    instance.call(kPluginEditor, 1, &record);
    hostWindow = nullptr;
  }

  UI::Frame& frame() { return *hostWindow->getFrame(); }
  UI::Window* find(const char* name) { return frame().findWindow(name); }

  TestDesktop& desktop;
  TestInstance instance;
  TestHostWindow* hostWindow = nullptr;
  uint32_t status = 0;

  std::shared_ptr<UI::DIBits> picture() {
    frame().invalidateRect(frame().getViewRect(), false);
    frame().paint();
    return static_cast<UI::MemoryDrawContext*>(frame().getDrawContext())->copyToDIBits();
  }

 private:
  static TestDesktop& install() {
    Platform::HeadlessBackend::install();
    auto desktop = std::make_unique<TestDesktop>();
    TestDesktop& installed = *desktop;
    UI::Native::PlatformSupport::setInstance(std::move(desktop));
    return installed;
  }
};
