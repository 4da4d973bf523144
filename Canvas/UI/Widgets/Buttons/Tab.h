#pragma once

#include "Canvas/UI/Core/Window.h"

namespace UI {

class Text;

/// One of a row of tabs: a caption that is bright while the tab is selected. It reports clicks; what they
/// select is up to its owner.
///
/// Its properties are "Caption", "Caption X Offset" and "Caption Y Offset".
class Tab : public Window {
 public:
  Tab(Frame* frame, Window* parent, const String& name, const String& caption,
      const checked_value<unsigned>& font);

  String getCaption() const;
  void setCaption(const String& caption);
  bool isSelected() const { return m_selected; }

  /// By every press of the left button, and by the Enter key.
  Signal<> clickedSignal;

  virtual void setSelected(bool selected);
  /// As a mouse click in the middle of the tab.
  virtual void click();
  virtual void captionChanged() {}
  /// Colours the caption by the tab's state.
  virtual void applyStateColors();

  String getClassName() override { return "Tab"; }
  void enabledChanged() override { applyStateColors(); }
  void alphaChanged() override { applyStateColors(); }
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool keyDown(unsigned key, unsigned flags, bool repeat) override;

 protected:
  Text* getCaptionText() const { return m_captionText; }

 private:
  void captionPropertyChanged();
  void placeCaption(int left, int top);

  Text* m_captionText = nullptr;
  bool m_selected = false;
};

}  // namespace UI
