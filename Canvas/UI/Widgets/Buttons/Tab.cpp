#include "Canvas/UI/Widgets/Buttons/Tab.h"

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

namespace {

constexpr uint32_t kSelectedColor = 0xFFFFFFFF;
constexpr uint32_t kUnselectedColor = 0xFFAFAFAF;

}  // namespace

Tab::Tab(Frame* frame, Window* parent, const String& name, const String& caption,
         const checked_value<unsigned>& font)
    : Window(frame, parent, name) {
  AddStyledProperty<int>("Caption X Offset", Util::PropertyType::kInt, 0, [this] {
    placeCaption(GetProperty<int>("Caption X Offset").value_or(0), m_captionText->getRect().top);
  });
  AddStyledProperty<int>("Caption Y Offset", Util::PropertyType::kInt, 0, [this] {
    placeCaption(m_captionText->getRect().left, GetProperty<int>("Caption Y Offset").value_or(0));
  });
  AddStyledProperty<String>("Caption", Util::PropertyType::kString, String(),
                            [this] { captionPropertyChanged(); });
  m_captionText = new Text(frame, this, "Tab Text", String(), font);
  SetPropertyAnyByName("Caption", caption);
  setLayoutSaveMode(kSave);
  Tab::applyStateColors();
}

String Tab::getCaption() const {
  return GetProperty<String>("Caption").value_or(String());
}

void Tab::setCaption(const String& caption) {
  SetPropertyValue<String>("Caption", caption);
}

void Tab::captionPropertyChanged() {
  m_captionText->setText(getCaption());
  captionChanged();
}

void Tab::placeCaption(int left, int top) {
  m_captionText->setRect(left, top, m_captionText->getWidth(), m_captionText->getHeight());
}

void Tab::setSelected(bool selected) {
  if (selected == m_selected) return;
  m_selected = selected;
  applyStateColors();
  invalidate();
}

void Tab::applyStateColors() {
  const uint32_t color = m_selected && isEnabled() ? kSelectedColor : kUnselectedColor;
  m_captionText->SetPropertyValue<uint32_t>("Color", color);
  m_captionText->setAlpha(static_cast<uint8_t>(color >> 24));
}

void Tab::click() {
  if (!isEnabledUpTo(nullptr)) return;
  const Point middle{static_cast<int>(getWidth()) / 2, static_cast<int>(getHeight()) / 2};
  const WindowGuard self(this);
  leftMouseDown(middle, 0);
  if (self.isAlive()) leftMouseUp(middle, 0);
}

bool Tab::leftMouseDown(const Point&, unsigned) {
  clickedSignal();
  return true;
}

bool Tab::keyDown(unsigned key, unsigned, bool) {
  if (key != kKeyEnter) return false;
  clickedSignal();
  return true;
}

}  // namespace UI
