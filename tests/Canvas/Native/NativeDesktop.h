#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/InputEvents.h"
#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Drawing/MemoryDrawContext.h"
#include "Canvas/UI/Native/HostWindowCocoa.h"
#include "Canvas/UI/Native/PlatformSupportFactoryCocoa.h"
#include "Platform/Headless/HeadlessBackend.h"

/// Writes down every mouse event as it comes in: "0 5,6 10" for its kind, place and flags (in hexadecimal),
/// with the delta of the wheel behind it.
class RecordingFrame : public UI::Frame {
 public:
  explicit RecordingFrame(UI::Canvas* canvas)
      : Frame(canvas, nullptr, nullptr, UI::Point{0, 0}, "Frame", UI::Rect{0, -1, 0, -1}) {}

  /// What has come since the last call, without moves and cursor updates.
  std::string takeLog(bool withMoves = false) {
    std::string log;
    for (const Entry& entry : std::exchange(m_entries, {})) {
      if (withMoves || (entry.kind != UI::kMouseMove && entry.kind != UI::kCursorUpdate))
        log += (log.empty() ? "" : "; ") + entry.text;
    }
    return log;
  }
  /// Called at every event. It may destroy anything.
  std::function<void(unsigned kind)> onEvent;

  bool mousePreHook(unsigned kind, const UI::Point& point, unsigned flags, int delta) override {
    char text[64];
    std::snprintf(text, sizeof text, delta ? "%u %d,%d %x %d" : "%u %d,%d %x", kind, point.x, point.y, flags,
                  delta);
    m_entries.push_back({kind, text});
    const auto call = onEvent;
    if (call) call(kind);
    return call != nullptr;
  }

 private:
  struct Entry {
    unsigned kind;
    std::string text;
  };
  std::vector<Entry> m_entries;
};

/// Paints itself in one colour and may take keys.
class ColourWindow : public UI::Window {
 public:
  ColourWindow(UI::Frame* frame, const UI::Rect& rect, uint32_t colour)
      : Window(frame, nullptr, "Colour"), colour(colour) {
    setRect(rect);
  }

  uint32_t colour;
  unsigned paints = 0;
  /// Answers whether it takes the key.
  std::function<bool(unsigned key, unsigned flags, bool isPress)> onKey;

  void draw(UI::DrawContext& context) override {
    ++paints;
    context.fillRect(UI::Rect::fromSize(0, 0, getWidth(), getHeight()), 1, colour, 255);
  }
  bool keyDown(unsigned key, unsigned flags, bool) override { return onKey && onKey(key, flags, true); }
  bool keyUp(unsigned key, unsigned flags) override { return onKey && onKey(key, flags, false); }
};

/// A desktop in memory with everything real that stands between it and the widgets.
class NativeDesktop {
 public:
  explicit NativeDesktop(const Platform::HeadlessBackend::Options& options = {})
      : desktop(Platform::HeadlessBackend::install(options)),
        canvas("Test", 1, 0, String(), "UI/Layout", UI::Canvas::Options{}) {
    UI::Native::PlatformSupport::setInstance(std::make_unique<UI::Native::PlatformSupportFactoryCocoa>());
  }

  Platform::HeadlessBackend& desktop;
  UI::Canvas canvas;
};

/// An editor of 100 by 50 in a window of another program that stands at (200, 100).
class EmbeddedEditor : public NativeDesktop {
 public:
  explicit EmbeddedEditor(const Platform::HeadlessBackend::Options& options = {})
      : NativeDesktop(options),
        host(desktop.createHostWindow(
            {200, 100, int(300 * options.backingScale), int(200 * options.backingScale)})) {
    open();
  }

  void open() {
    frame = new RecordingFrame(&canvas);
    hostWindow.reset(UI::Native::PlatformSupport::createHostWindow(&canvas, "Editor", frame, nullptr));
    frame->setViewRect(UI::Rect::fromSize(0, 0, 100, 50));
    hostWindow->create(nullptr, parentView(), "Title", UI::Rect::fromSize(20, 10, 100, 50), false, true,
                       UI::HostWindowStyle(), false);
    frame->setDrawingEnabled(true);
  }
  void* parentView() const { return reinterpret_cast<void*>(uintptr_t(host)); }
  Platform::DesktopView* view() const {
    return static_cast<Platform::DesktopView*>(hostWindow->getNativeView());
  }

  uint32_t host;
  RecordingFrame* frame = nullptr;
  std::unique_ptr<UI::Native::HostWindow> hostWindow;
};
