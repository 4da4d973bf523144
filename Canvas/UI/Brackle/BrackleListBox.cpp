#include "Canvas/UI/Brackle/BrackleListBox.h"

#include "Canvas/UI/Brackle/BrackleControlBackground.h"
#include "Canvas/UI/Brackle/BrackleIndentedBackground.h"
#include "Canvas/UI/Brackle/BrackleScrollBar.h"

namespace UI::Brackle {

namespace {

ScrollBar* makeListScrollBar(Frame* frame, const char* name, Orientation orientation, bool lightLook) {
  return new ScrollBar(frame, nullptr, name, orientation,
                       lightLook ? ScrollBar::Style::kLight : ScrollBar::Style::kPlain);
}

Window* makeListBackground(Frame* frame, Window* list, bool lightLook) {
  const String name = list->GetName() + " Background";
  if (!lightLook) return new IndentedBackground(frame, list, name);
  return new ControlBackground(frame, list, name, ControlBackground::Look::kStandard,
                               ControlBackground::DrawMode::kDefault);
}

}  // namespace

ListBox::ListBox(Frame* frame, Window* parent, const String& name, bool lightLook)
    : UI::ListBox(frame, parent, name, {}, {}, {}, {},
                  makeListScrollBar(frame, "Scroll Bar Horizontal", kHorizontal, lightLook),
                  makeListScrollBar(frame, "Scroll Bar Vertical", kVertical, lightLook), {}, {},
                  EllipsisMode{}),
      m_lightLook(lightLook),
      m_background(makeListBackground(frame, this, lightLook)) {
  m_background->placeBelow(nullptr);
  m_background->setLayoutSaveMode(kNoSave);
  getScrollView().setLayoutSaveMode(kNoSave);
  setIconOnLeft(true);
  ListBox::paletteChanged();
  ListBox::layout();
}

void ListBox::draw(DrawContext& context) {
  Window::draw(context);
}

void ListBox::layout() {
  UI::ListBox::layout();
  m_background->setRect(0, 0, getWidth(), getHeight());
}

/// Inside the background's border.
Rect ListBox::getContentRect() {
  const int right = getRect().width() - 1, bottom = getRect().height() - 1;
  if (m_lightLook) return {4, right - 4, 4, bottom - 4};
  return {5, right - 5, 6, bottom - 4};
}

void ListBox::paletteChanged() {
  setCellColors(getPaletteColor("ListBoxItemTextColor"), getPaletteColor("ListBoxItemSelectedTextColor"),
                getPaletteColor("ListBoxItemHighlightedFillColor"),
                getPaletteColor("ListBoxItemSelectedFillColor"), {}, {});
}

}  // namespace UI::Brackle
