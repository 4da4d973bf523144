#pragma once

#include <memory>

#include "Canvas/UI/Widgets/Lists/ComboBoxPopup.h"

namespace UI {
class Image;
}

namespace UI::Brackle {

/// The skinned list of a combo box, in colours of the palette. It serves every combo box; those of the family
/// may ask for larger rows with pictures of fade curves, or for the colours of a popover.
class ComboBoxPopup : public UI::ComboBoxPopup {
 public:
  ComboBoxPopup(Native::HostWindow* popupWindow, UI::ComboBox* comboBox);

  void draw(DrawContext& context) override;
  Point getPopupOffset() override;
  Rect getRowRect(unsigned index) override;
  int getRowHeight() override;
  checked_value<unsigned> getRowAt(const Point& point) override;

 private:
  /// What is drawn of the rows.
  struct Look {
    uint32_t background;
    uint32_t highlight;
    uint32_t text;
    uint32_t highlightedText;
  };

  Look readLook() const;
  bool showsFadeCurves() const;
  /// 0 while the list needs no scroll bar.
  int getScrollBarStrip() const;
  void drawRow(DrawContext& context, unsigned index, const Look& look);

  const std::shared_ptr<Image> m_divider;
};

}  // namespace UI::Brackle
