#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "Platform/Desktop/DesktopView.h"
#include "Platform/Desktop/DesktopWindow.h"
#include "Platform/Desktop/LineEditor.h"
#include "Platform/Desktop/Painter.h"

namespace Platform {

class PanelWindow;

/// Something to read or to use in a panel. Places are points from the panel's upper left corner.
class PanelControl {
 public:
  explicit PanelControl(const PixelRect& frame) : frame(frame) {}
  virtual ~PanelControl() = default;

  PixelRect frame;
  bool isEnabled = true;
  /// That it belongs to.
  PanelWindow* panel = nullptr;

  virtual void draw(Painter& painter, bool hasFocus) = 0;
  virtual bool takesFocus() const { return false; }
  // Events within the control, measured from its corner.
  virtual void mouseDown(double /*x*/, double /*y*/, const DesktopEvent& /*event*/) {}
  virtual void mouseDragged(double /*x*/, double /*y*/) {}
  virtual void mouseUp(double /*x*/, double /*y*/) {}
  virtual void wheel(double /*lines*/) {}
  /// False: the key may mean something to the panel.
  virtual bool keyDown(const DesktopEvent& /*event*/) { return false; }

 protected:
  /// Draws the panel again.
  void changed();
  bool contains(double x, double y) const { return x >= 0 && y >= 0 && x < frame.width && y < frame.height; }
};

class PanelLabel : public PanelControl {
 public:
  /// One line for each entry; what is too long is cut.
  PanelLabel(const PixelRect& frame, std::vector<std::u32string> lines, bool isBold = false)
      : PanelControl(frame), lines(std::move(lines)), m_isBold(isBold) {}

  std::vector<std::u32string> lines;
  void draw(Painter& painter, bool hasFocus) override;

 private:
  bool m_isBold;
};

class PanelButton : public PanelControl {
 public:
  PanelButton(const PixelRect& frame, const std::string& title, std::function<void()> clicked)
      : PanelControl(frame), clicked(std::move(clicked)), m_title(decoded(title)) {}

  std::function<void()> clicked;
  /// Return presses it.
  bool isDefault = false;

  void draw(Painter& painter, bool hasFocus) override;
  bool takesFocus() const override { return isEnabled; }
  void mouseDown(double x, double y, const DesktopEvent& event) override;
  void mouseDragged(double x, double y) override;
  void mouseUp(double x, double y) override;
  bool keyDown(const DesktopEvent& event) override;

  /// That its title wants.
  static int widthFor(const std::string& title);
  static constexpr int kHeight = 26;

 private:
  std::u32string m_title;
  bool m_isPressed = false;
};

class PanelCheckBox : public PanelControl {
 public:
  PanelCheckBox(const PixelRect& frame, const std::string& title, bool isChecked,
                std::function<void(bool)> clicked)
      : PanelControl(frame), m_title(decoded(title)), m_isChecked(isChecked), m_clicked(std::move(clicked)) {}

  void draw(Painter& painter, bool hasFocus) override;
  bool takesFocus() const override { return isEnabled; }
  void mouseUp(double x, double y) override;
  bool keyDown(const DesktopEvent& event) override;

 private:
  void toggle();

  std::u32string m_title;
  bool m_isChecked;
  std::function<void(bool)> m_clicked;
};

/// Shows one of several texts, and the others in a menu.
class PanelChoice : public PanelControl {
 public:
  PanelChoice(const PixelRect& frame, std::vector<std::string> titles, size_t selected,
              std::function<void(size_t)> chosen)
      : PanelControl(frame), m_titles(std::move(titles)), m_selected(selected), m_chosen(std::move(chosen)) {}

  void draw(Painter& painter, bool hasFocus) override;
  bool takesFocus() const override { return isEnabled; }
  void mouseDown(double x, double y, const DesktopEvent& event) override;
  bool keyDown(const DesktopEvent& event) override;

 private:
  void open();

  std::vector<std::string> m_titles;
  size_t m_selected;
  std::function<void(size_t)> m_chosen;
};

class PanelTextBox : public PanelControl {
 public:
  explicit PanelTextBox(const PixelRect& frame) : PanelControl(frame) {}

  LineEditor editor;
  std::function<void()> edited;

  void draw(Painter& painter, bool hasFocus) override;
  bool takesFocus() const override { return true; }
  void mouseDown(double x, double y, const DesktopEvent& event) override;
  void mouseDragged(double x, double y) override;
  bool keyDown(const DesktopEvent& event) override;
};

/// A window with controls that the user has to answer before going on elsewhere. Return presses the default
/// button, Escape and the window's close button call it off.
class PanelWindow : private ViewDelegate, private WindowDelegate {
 public:
  /// Null: it belongs to the view that last had the user's attention.
  PanelWindow(const std::string& title, int width, int height, DesktopView* owner);
  ~PanelWindow() override;

  template <class Control>
  Control& add(std::unique_ptr<Control> control) {
    Control& added = *control;
    added.panel = this;
    m_controls.push_back(std::move(control));
    return added;
  }
  /// What Escape and the close button do.
  std::function<void()> callOff = [this] { end(false); };

  void setFocus(PanelControl& control);
  void redraw();
  DesktopView& view() { return *m_view; }

  /// Pumps the main run loop until `end`. False when the user called it off, or the owner or the display
  /// went.
  bool run();
  void end(bool isAnswered);

 private:
  void draw(DesktopView& view, const std::vector<Rect>& dirty) override;
  void mouseEvent(DesktopView& view, const DesktopEvent& event) override;
  bool keyEvent(DesktopView& view, const DesktopEvent& event) override;
  bool shouldClose(DesktopWindow& window) override;

  PanelControl* controlAt(double x, double y) const;
  void moveFocus(int direction);

  std::shared_ptr<ViewState> m_owner;
  DesktopWindow m_window;
  std::unique_ptr<DesktopView> m_view;
  std::vector<std::unique_ptr<PanelControl>> m_controls;
  PanelControl* m_focused = nullptr;
  PanelControl* m_pressed = nullptr;
  bool m_isDone = false;
  bool m_isAnswered = false;
};

}  // namespace Platform
