#pragma once

#include <vector>

#include "Canvas/UI/Brackle/BrackleCheckBoxGraphics.h"
#include "Canvas/UI/Widgets/Buttons/Button.h"
#include "qBBase/Util/Connection.h"

namespace UI {
class CheckBox;
}

namespace UI::Brackle {

/// Stands for a group of check boxes: shows whether all, some or none are checked, and switches all of them
/// with one click.
class GroupCheckBox : public Button, public CheckBoxGraphics::Delegate {
 public:
  GroupCheckBox(Frame* frame, Window* parent, const String& name);
  ~GroupCheckBox() override;

  /// Replaces the group. A check box leaves it when it is destroyed.
  void setGroup(const std::vector<UI::CheckBox*>& checkBoxes);

  CheckBoxGraphics::CheckState getCheckState() override;
  void draw(DrawContext& context) override;
  void layout() override {}

 private:
  struct Member {
    UI::CheckBox* checkBox;
    /// To the value, to the binding, and to the end of the check box.
    Connection value, binding, destroyed;
  };

  void toggleGroup();
  bool hasMember(const UI::CheckBox* checkBox) const;
  void watchValue(Member& member);
  void removeMembers();

  std::vector<Member> m_members;
};

}  // namespace UI::Brackle
