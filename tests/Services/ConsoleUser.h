#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Native/HostWindowCocoa.h"
#include "Canvas/UI/Native/PlatformSupportFactoryCocoa.h"
#include "Platform/Headless/HeadlessBackend.h"
#include "plugin/Editor/MainPluginWindow.h"
#include "qBBase/Util/Clipboard.h"
#include "tests/plugin/TestInstance.h"

/// A developer in front of the faceplate, in a window of the host on a desktop in memory: opens the console
/// with the mouse, types a line and presses Return, reads the boxes and closes each with Return as well.
class ConsoleUser {
 public:
  ConsoleUser() : desktop(Platform::HeadlessBackend::install()) {
    s_user = this;
    UI::Native::PlatformSupport::setInstance(std::make_unique<UI::Native::PlatformSupportFactoryCocoa>());
    s_next = nullptr;
    watchBoxes();
    Util::Clipboard::SetData(nullptr, {}, {}, "untouched");
    openEditor();
    watchBoxes();
    m_boxesOfOpening = std::exchange(m_boxes, {});
  }
  ~ConsoleUser() {
    closeEditor();
    UI::testAutomationHooks().dialogOpened = s_next;
  }

  void openEditor() {
    host = desktop.createHostWindow({0, 0, 555, 385});
    PluginEditorRecord record{};
    record.operation = kPluginEditorOpen;
    record.parentView = reinterpret_cast<void*>(uintptr_t(host));
    record.mayActivate = 1;
    ASSERT_EQ(instance.call(kPluginEditor, 1, &record), kPluginDone);
    desktop.settle();
  }
  void closeEditor() {
    PluginEditorRecord record{};
    record.operation = kPluginEditorClose;
    instance.call(kPluginEditor, 1, &record);
  }

  /// What was shown meanwhile: "title: text".
  std::vector<std::string> type(const std::string& line, unsigned capsLock = 0) {
    m_boxes.clear();
    desktop.pause(1000);
    desktop.moveMouse(5, 7);
    desktop.setModifiers(Platform::kCommand | Platform::kShift | Platform::kOption | capsLock);
    for (int click = 0; click < 2; ++click) {
      desktop.pressMouse();
      desktop.releaseMouse();
    }
    desktop.setModifiers(capsLock);
    desktop.type(line);
    desktop.press(Platform::kKeyReturn);
    desktop.settle();
    return std::exchange(m_boxes, {});
  }
  const std::vector<std::string>& boxesOfOpening() const { return m_boxesOfOpening; }
  /// What is shown within that time.
  std::vector<std::string> read(double seconds) {
    m_boxes.clear();
    TestInstance::pump(seconds);
    return std::exchange(m_boxes, {});
  }
  /// Answers the next question with its other button.
  void refuseNext() { m_refuse = true; }

  std::string clipboard() const { return Util::Clipboard::GetText(nullptr, 1'000'000).CStr(); }

  UI::MainPluginWindow& editor() {
    PluginEditorRecord record{};
    record.operation = kPluginEditorGetValue;
    instance.call(kPluginEditor, 1, &record);
    auto* const hostWindow =
        UI::Native::HostWindowCocoa::findByView(reinterpret_cast<const void*>(record.value));
    return dynamic_cast<UI::MainPluginWindow&>(*hostWindow->keyPreHandler);
  }

  Platform::HeadlessBackend& desktop;
  TestInstance instance;
  uint32_t host = 0;
  /// Happens while the next box is open.
  std::function<void()> whileReading;

 private:
  /// A test driver that the editor has started listens as well.
  static void watchBoxes() {
    auto& hook = UI::testAutomationHooks().dialogOpened;
    if (hook == boxOpened) return;
    s_next = std::exchange(hook, boxOpened);
  }
  static void boxOpened(const String& caption, const String& message) {
    if (s_next) s_next(caption, message);
    s_user->readBox(caption, message);
  }

  void readBox(const String& caption, const String& message) {
    m_boxes.push_back(std::string(caption.CStr()) + ": " + message.CStr());
    if (whileReading) desktop.then(std::exchange(whileReading, {}));
    if (std::exchange(m_refuse, false))
      desktop.clickInFront(-150, -30);
    else
      desktop.press(Platform::kKeyReturn);
  }

  static inline ConsoleUser* s_user = nullptr;
  static inline void (*s_next)(const String&, const String&) = nullptr;
  std::vector<std::string> m_boxes;
  std::vector<std::string> m_boxesOfOpening;
  bool m_refuse = false;
};

using Texts = std::vector<std::string>;
