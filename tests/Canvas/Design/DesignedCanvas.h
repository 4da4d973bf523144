#pragma once

#include "Canvas/UI/Design/Design.h"
#include "Canvas/UI/Design/DesignAid.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Canvas/Design/InstalledTools.h"

/// A Frame whose layout is being edited:
///
///     DesignedCanvas ui({100, 100});
///     UI::Window* const box = ui.add("Box", {10, 10, 20, 20});
///     ui.drag({15, 15}, {18, 15});
///     EXPECT_EQ(ui.place(box), "13,10 20x20");
class DesignedCanvas : private InstalledTools, public TestCanvas {
 public:
  explicit DesignedCanvas(const UI::Size& size = {200, 200}, float scale = 1.0f) : TestCanvas(size, scale) {
    canvas.getWindowFactory().registerType(
        "Box",
        [](UI::Frame* frame, UI::Window* parent, const String& name) {
          return new UI::Window(frame, parent, name);
        },
        typeid(UI::Window));
    setDesign(true);
  }

  using InstalledTools::preferences;

  UI::Design& design() { return *frame.getDesign(); }

  /// With Caps Lock, as users do.
  void setDesign(bool on) {
    desktop.capsLock = on;
    canvas.tick();
  }

  /// The rectangle is x, y, width and height.
  UI::Window* add(const char* name, const std::array<int, 4>& rect, UI::Window* parent = nullptr,
                  bool dynamic = true) {
    UI::Window* const window = canvas.getWindowFactory().create("Box", &frame, parent, name);
    window->setRect(rect[0], rect[1], unsigned(rect[2]), unsigned(rect[3]));
    window->setCreatedDynamically(dynamic);
    return window;
  }

  /// "x,y widthxheight", relative to the parent.
  static std::string place(const UI::Window* window) {
    const UI::Rect& rect = window->getRect();
    return std::to_string(rect.left) + "," + std::to_string(rect.top) + " " + std::to_string(rect.width()) +
           "x" + std::to_string(rect.height());
  }
  /// "A B" for the selected windows in their order.
  std::string selection() {
    std::string names;
    for (const UI::Window* const window : design().getSelection())
      names += (names.empty() ? "" : " ") + std::string(window->GetName().CStr());
    return names;
  }

  // Input with modifier keys held: flags of `UI::EventFlag`, and `kOption`.
  static constexpr unsigned kOption = 0x100;

  class Held {
   public:
    Held(TestDesktop& desktop, unsigned keys) : m_desktop(desktop) {
      desktop.modifiers = keys & 0xFF;
      desktop.optionKey = keys & kOption;
    }
    ~Held() {
      m_desktop.modifiers = 0;
      m_desktop.optionKey = false;
    }

   private:
    TestDesktop& m_desktop;
  };

  void drag(const UI::Point& from, const UI::Point& to, unsigned keys = 0) {
    const Held held(desktop, keys);
    press(from);
    move({(from.x + to.x) / 2, (from.y + to.y) / 2}, UI::kButtonFlag);
    move(to, UI::kButtonFlag);
    release(to);
  }
  void clickWith(unsigned keys, const UI::Point& point) {
    const Held held(desktop, keys);
    click(point);
  }
  void doubleClick(const UI::Point& point, unsigned keys = 0) {
    const Held held(desktop, keys);
    click(point);
    mouse(UI::kLeftMouseDoubleClick, point);
    release(point);
  }
  /// Each character is the key that types it.
  void keys(const std::string& text, unsigned modifiers = 0) {
    const Held held(desktop, modifiers);
    for (const char c : text) key(static_cast<unsigned char>(c));
  }
  void keyWith(unsigned modifiers, unsigned code) {
    const Held held(desktop, modifiers);
    key(code);
  }
};
