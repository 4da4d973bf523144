#pragma once

#include "Canvas/UI/Core/Window.h"

namespace UI {

class ComboBox;
namespace Native {
class HostWindow;
}

/// The list of a combo box, in a native window of its own: a row for each item, and a highlight that follows
/// the mouse and the arrow keys. Texts, swatches and the height of the rows are those of the combo box.
class ComboBoxPopup : public Window {
 public:
  /// The host window is that of the combo box's list; `ComboBox::setPopup` then installs the popup.
  ComboBoxPopup(Native::HostWindow* hostWindow, ComboBox* comboBox);

  ComboBox* getComboBox() const { return m_comboBox; }

  /// A row was chosen.
  Signal<unsigned> itemChosen;
  /// By the keyboard.
  Signal<> highlightMoved;

  /// Set by the combo box when it shows the list.
  void setOpen(bool open) { m_open = open; }
  bool isOpen() const { return m_open; }
  /// Closes the list without a choice.
  void dismiss();
  /// Chooses the row at the point, if there is one, and closes the list.
  void chooseAt(const Point& point);
  /// Brings the highlighted row into view.
  void scrollToHighlight();
  /// None is the Canvas's normal font.
  void setFont(const checked_value<unsigned>& font);

  // What looks override ---------------------------------------------------------------------------------

  /// What the whole list needs; at least as wide as the combo box.
  virtual Size getContentSize();
  /// Where the list opens, from the upper left corner of the combo box.
  virtual Point getPopupOffset();
  virtual checked_value<unsigned> getHighlightedIndex() { return m_highlighted; }
  virtual void setHighlightedIndex(const checked_value<unsigned>& index);
  /// For screen readers, in window coordinates.
  virtual Rect getRowRect(unsigned index);
  virtual void chooseItem(unsigned index) { itemChosen(index); }
  virtual int getRowHeight();
  virtual checked_value<unsigned> getRowAt(const Point& point);
  virtual void onHighlightKeyed(unsigned /*index*/) {}
  virtual void onOpened() {}
  virtual void onDismiss() {}

  void draw(DrawContext& context) override;
  bool hasAccessibleChildren() override { return false; }
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool mouseMove(const Point& point, unsigned flags) override;
  bool keyDown(unsigned key, unsigned flags, bool repeat) override;

 private:
  void close(bool returnsFocus);
  void moveHighlight(int step);
  void drawRow(DrawContext& context, unsigned index);

  Native::HostWindow* const m_hostWindow;
  ComboBox* const m_comboBox;
  checked_value<unsigned> m_font;
  checked_value<unsigned> m_highlighted;
  uint32_t m_borderColor = 0xFF888888;
  uint32_t m_backgroundColor = 0xFF222222;
  uint32_t m_highlightColor = 0xFF888888;
  Point m_highlightInset{0, 0};
  bool m_open = false;
};

}  // namespace UI
