#pragma once

#include <gtest/gtest.h>

#include <stdexcept>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/MemoryDrawContext.h"
#include "plugin/EditorWindow.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/plugin/TestInstance.h"

/// An instance with its editor open, on a desktop of the test's own. Input goes in as a host's window sends
/// it, at points of the faceplate; everything else goes through the plug-in's entry point.
class TestEditor {
 public:
  explicit TestEditor(float scale = 1.0f, float sampleRate = 44100, uint32_t formatCode = 11)
      : desktop(installDesktop()), instance(sampleRate, 1, formatCode) {
    TestHostWindow::initialScale = scale;
    // What a developer would be told is a mistake of this editor.
    UI::diagnosticSink = [](const String& message) { ADD_FAILURE() << message.CStr(); };
  }
  ~TestEditor() {
    if (hostWindow) close();
  }

  bool open() {
    PluginEditorRecord record{};
    record.operation = kPluginEditorOpen;
    record.parentView = &desktop;
    record.mayActivate = 1;
    if (instance.call(kPluginEditor, 1, &record) != kPluginDone || TestHostWindow::all().empty())
      return false;
    hostWindow = TestHostWindow::all().back();
    hostWindow->show(true);
    return true;
  }
  void close() {
    PluginEditorRecord record{};
    record.operation = kPluginEditorClose;
    instance.call(kPluginEditor, 1, &record);
    hostWindow = nullptr;
  }

  UI::Frame& frame() { return *hostWindow->getFrame(); }
  UI::Window* find(const char* name) { return frame().findWindow(name); }

  /// What a host is told of the parameters, in its order.
  std::vector<PluginAutomatableParamInfo> parameters() {
    PluginResultRecord count{};
    instance.call(kPluginGetAutomatableParamCount, 1, &count);
    std::vector<PluginAutomatableParamInfo> infos(count.result);
    PluginAutomatableParamInfoRequest request{count.result, infos.data()};
    instance.call(kPluginGetAutomatableParamInfo, 1, &request);
    return infos;
  }
  /// The index of the parameter that a host lists under this name.
  uint32_t parameter(const std::string& name) {
    const std::vector<PluginAutomatableParamInfo> infos = parameters();
    for (uint32_t index = 0; index < infos.size(); ++index) {
      if (infos[index].name == "Tarvo: " + name) return index;
    }
    throw std::runtime_error("No parameter " + name);
  }
  float get(const std::string& name) { return instance.get(1, parameter(name)); }
  void set(const std::string& name, float value) { instance.set(1, parameter(name), value); }

  // Input -----------------------------------------------------------------------------------------------

  bool mouse(unsigned kind, const UI::Point& point, unsigned flags = 0, int delta = 0) {
    const UI::Point origin = hostWindow->getScreenPosition();
    desktop.mouse = {origin.x + point.x, origin.y + point.y};
    return frame().mouseEvent(kind, point, flags, delta);
  }
  void press(const UI::Point& point) { mouse(UI::kLeftMouseDown, point); }
  void drag(const UI::Point& point, unsigned flags = 0) {
    mouse(UI::kMouseMove, point, UI::kButtonFlag | flags);
  }
  void release(const UI::Point& point) { mouse(UI::kLeftMouseUp, point); }
  void click(const UI::Point& point) {
    press(point);
    release(point);
  }
  /// The second press of two.
  void doubleClick(const UI::Point& point) {
    mouse(UI::kLeftMouseDoubleClick, point);
    release(point);
  }
  void wheel(const UI::Point& point, int notches, unsigned flags = 0) {
    mouse(UI::kMouseWheel, point, flags, notches * 120);
  }
  void key(unsigned code, unsigned flags = 0) {
    frame().keyEvent(UI::kKeyPress, code, '\0', flags, false);
    frame().keyEvent(UI::kKeyRelease, code, '\0', flags, false);
  }

  /// Lets time pass, with a tick at its end. Needs a `TestClock`.
  void advance(uint64_t milliseconds) {
    TestClock::advance(milliseconds);
    frame().getCanvas()->tick();
  }

  // Output ----------------------------------------------------------------------------------------------

  /// What the window shows, painted as far as it needs it.
  std::shared_ptr<UI::DIBits> picture() {
    frame().paint();
    return static_cast<UI::MemoryDrawContext*>(frame().getDrawContext())->copyToDIBits();
  }
  /// The smallest rectangle of pixels that differ.
  static UI::Rect difference(const UI::DIBits& one, const UI::DIBits& other) {
    UI::Rect changed;
    for (int y = 0; y < one.getHeight(); ++y) {
      for (int x = 0; x < one.getWidth(); ++x) {
        if (one.getPixels()[y * one.getStride() + x] != other.getPixels()[y * other.getStride() + x])
          changed = UI::Rect::unite(changed, {x, x, y, y});
      }
    }
    return changed;
  }

  TestDesktop& desktop;
  /// Answers the desktop's own dialogs.
  Platform::HeadlessBackend& screen = *s_screen;
  TestInstance instance;
  TestHostWindow* hostWindow = nullptr;

 private:
  static inline Platform::HeadlessBackend* s_screen = nullptr;

  /// All open editors stand on one desktop.
  static TestDesktop& installDesktop() {
    static TestDesktop* installed = nullptr;
    if (!TestHostWindow::all().empty()) return *installed;
    s_screen = &Platform::HeadlessBackend::install();
    auto desktop = std::make_unique<TestDesktop>();
    installed = desktop.get();
    UI::Native::PlatformSupport::setInstance(std::move(desktop));
    return *installed;
  }
};
