#include "Canvas/UI/Brackle/BrackleGroupCheckBox.h"

#include <algorithm>

#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"

namespace UI::Brackle {

GroupCheckBox::GroupCheckBox(Frame* frame, Window* parent, const String& name)
    : Button(frame, parent, name, Mode::MODE_DEFAULT) {
  const auto* const graphics = new CheckBoxGraphics(frame, this, name + " Graphics", this);
  setSize(graphics->getWidth(), graphics->getHeight());
  clickedSignal.connect([this] { toggleGroup(); }, static_cast<Window*>(this));
}

GroupCheckBox::~GroupCheckBox() {
  removeMembers();
}

// The group -----------------------------------------------------------------------------------------------

void GroupCheckBox::setGroup(const std::vector<UI::CheckBox*>& checkBoxes) {
  removeMembers();
  for (UI::CheckBox* const checkBox : checkBoxes) {
    if (!checkBox || hasMember(checkBox)) continue;
    Window* const self = this;
    Member member{checkBox, {}, {}, {}};
    watchValue(member);
    member.binding = checkBox->GetPropertySignal("Controller Key Path")
                         .connect(
                             [this, checkBox] {
                               for (Member& other : m_members)
                                 if (other.checkBox == checkBox) watchValue(other);
                             },
                             self);
    member.destroyed = checkBox->DestroyedSignal.connect(
        [this, checkBox] {
          std::erase_if(m_members, [&](const Member& other) { return other.checkBox == checkBox; });
          invalidate();
        },
        self);
    m_members.push_back(member);
  }
  setEnabled(!m_members.empty());
  invalidate();
}

/// A layout file may bind the check box to another parameter.
void GroupCheckBox::watchValue(Member& member) {
  member.value.disconnect();
  member.value = member.checkBox->getParam()->ValueChangedSignal.connect([this](bool) { invalidate(); },
                                                                         static_cast<Window*>(this));
  invalidate();
}

void GroupCheckBox::removeMembers() {
  for (const Member& member : m_members)
    for (const Connection& connection : {member.value, member.binding, member.destroyed})
      connection.disconnect();
  m_members.clear();
}

bool GroupCheckBox::hasMember(const UI::CheckBox* checkBox) const {
  return std::ranges::any_of(m_members, [&](const Member& member) { return member.checkBox == checkBox; });
}

CheckBoxGraphics::CheckState GroupCheckBox::getCheckState() {
  const auto isChecked = [](const Member& member) { return member.checkBox->isChecked(); };
  if (std::ranges::none_of(m_members, isChecked)) return CheckBoxGraphics::CheckState::kUnchecked;
  return std::ranges::all_of(m_members, isChecked) ? CheckBoxGraphics::CheckState::kChecked
                                                   : CheckBoxGraphics::CheckState::kMixed;
}

/// Who hears of a new value may destroy check boxes, this one included.
void GroupCheckBox::toggleGroup() {
  const bool target = getCheckState() != CheckBoxGraphics::CheckState::kChecked;
  const std::vector<Member> members = m_members;
  const WindowGuard self(this);
  for (const Member& member : members) {
    if (!self.isAlive()) return;
    if (hasMember(member.checkBox)) member.checkBox->getParam()->SetValueAsEdit(target);
  }
}

void GroupCheckBox::draw(DrawContext& context) {
  Window::draw(context);
}

}  // namespace UI::Brackle
