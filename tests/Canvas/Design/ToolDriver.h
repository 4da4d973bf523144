#pragma once

#include <gtest/gtest.h>

#include <string>

#include "Canvas/UI/Core/Screenshot.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"
#include "Canvas/UI/Widgets/Text/SimpleEdit.h"
#include "tests/Canvas/Design/DesignedCanvas.h"

/// Uses a design tool as people do: by what stands in its window.
///
///     ToolDriver aid(ui, ui.canvas.getDesignAid());
///     aid.type("Geometry Edit X", "30");
///     EXPECT_EQ(aid.text("Window Name Text"), "Fader");
class ToolDriver {
 public:
  ToolDriver(TestCanvas& ui, UI::Window* tool) : ToolDriver(ui.desktop, tool) {}
  ToolDriver(TestDesktop& desktop, UI::Window* tool) : m_desktop(desktop), m_tool(tool) {}

  TestHostWindow& host() const { return static_cast<TestHostWindow&>(*m_tool->getFrame()->getHostWindow()); }

  /// At any depth. Fails the test when there is none.
  UI::Window* find(const std::string& name) const {
    for (UI::Window* const top : m_tool->getFrame()->getWindows())
      if (UI::Window* const found = search(top, name)) return found;
    ADD_FAILURE() << "There is no " << name;
    return m_tool;
  }
  std::string text(const std::string& name) const {
    UI::Window* const window = find(name);
    const auto* const edit = dynamic_cast<const UI::Edit*>(window);
    return edit ? edit->getText().CStr() : window->getTextProperty().CStr();
  }
  bool isEnabled(const std::string& name) const { return find(name)->isEnabled(); }
  bool isChecked(const std::string& name) const {
    return dynamic_cast<const UI::CheckBox&>(*find(name)).isChecked();
  }

  // Input, in the coordinates of the tool's Frame.

  bool mouse(unsigned kind, const UI::Point& point, unsigned flags = 0, int delta = 0) const {
    const UI::Point origin = host().getScreenPosition();
    m_desktop.mouse = {origin.x + point.x, origin.y + point.y};
    return m_tool->getFrame()->mouseEvent(kind, point, flags, delta);
  }
  void clickAt(const UI::Point& point) const {
    mouse(UI::kLeftMouseDown, point);
    mouse(UI::kLeftMouseUp, point);
  }
  /// In its middle, as far as it is in sight. A check box is clicked on its box.
  void click(const std::string& name) const {
    const UI::Rect rect = find(name)->getVisibleFrameRect();
    ASSERT_FALSE(rect.isEmpty()) << name << " is out of sight";
    clickAt({rect.left + rect.width() / 2, rect.top + rect.height() / 2});
  }
  void type(const std::string& name, const char* text) const {
    m_desktop.typedText = String(text);
    click(name);
    EXPECT_FALSE(m_desktop.typedText) << name << " takes no text";
  }

  /// What the tool shows now, as 0xAARRGGBB and in device pixels.
  uint32_t pixel(const UI::Point& point) const {
    UI::Frame& frame = *m_tool->getFrame();
    frame.invalidateRect(frame.getViewRect(), true);
    frame.paint();
    const auto bits = UI::grabFrameBits(frame, frame.getViewRect());
    return bits->getPixels()[static_cast<size_t>(point.y) * bits->getStride() + static_cast<size_t>(point.x)];
  }

 private:
  static UI::Window* search(UI::Window* window, const std::string& name) {
    if (name == window->GetName().CStr()) return window;
    for (UI::Window* const child : window->getChildren())
      if (UI::Window* const found = search(child, name)) return found;
    return nullptr;
  }

  TestDesktop& m_desktop;
  UI::Window* const m_tool;
};
