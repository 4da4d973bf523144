#include "Canvas/UI/Brackle/BrackleWidgetCreators.h"

#include "Canvas/UI/Brackle/BrackleCheckBox.h"
#include "Canvas/UI/Brackle/BrackleComboBox.h"
#include "Canvas/UI/Brackle/BrackleComboBoxPopup.h"
#include "Canvas/UI/Brackle/BrackleEditBox.h"
#include "Canvas/UI/Brackle/BrackleFocusIndicator.h"
#include "Canvas/UI/Brackle/BracklePushButton.h"
#include "Canvas/UI/Brackle/BrackleScrollBar.h"
#include "Canvas/UI/Brackle/BrackleSliderGroup.h"
#include "Canvas/UI/Brackle/BrackleToolTip.h"
#include "Canvas/UI/Widgets/Containers/Splitter.h"

namespace UI::Brackle {

namespace {

DefaultWidgetCreators makeWidgetCreators() {
  return DefaultWidgetCreators()
      .setFocusIndicatorCreator(
          [](Frame* frame, Window* parent) { return new FocusIndicator(frame, parent); })
      .setToolTipCreator([](Frame* frame, Window*) { return new ToolTip(frame); })
      .setPushButtonCreator(
          [](Frame* frame, Window* parent, const String& name, const String& caption, const String&) {
            return new PushButton(frame, parent, name, caption, PushButton::Style::kLight, 0);
          })
      .setScrollBarCreator([](Frame* frame, Window* parent, const String& name, Orientation orientation) {
        return new ScrollBar(frame, parent, name, orientation, ScrollBar::Style::kLight);
      })
      .setComboBoxCreator([](Frame* frame, Window* parent, const String& name, const String& label,
                             Controller::EnumParam* param) {
        return new ComboBox(frame, parent, name, label, param, ComboBox::Style::kNormal,
                            ComboBox::LabelPosition::kLeft, 0);
      })
      .setComboBoxPopupCreator([](Native::HostWindow* hostWindow, UI::ComboBox* comboBox) {
        return new ComboBoxPopup(hostWindow, comboBox);
      })
      .setCheckBoxCreator([](Frame* frame, Window* parent, const String& name, const String& label) {
        return new CheckBox(frame, parent, name, label, nullptr, {});
      })
      .setEditCreator([](Frame* frame, Window* parent, const String& name, const String& text) {
        return new EditBox(frame, parent, name, text, false, EditBox::Style{}, false);
      })
      .setSplitterCreator([](Frame* frame, Window* parent, const String& name, Orientation orientation,
                             bool live) { return new Splitter(frame, parent, name, orientation, live); })
      .setSliderGroupCreator([](Frame* frame, Window* parent, const String& name, const String& label,
                                Orientation orientation, Controller::FloatParam* param) {
        return new SliderGroup(frame, parent, name, label, orientation, param, false, Slider::Style::kNormal);
      });
}

}  // namespace

const DefaultWidgetCreators& getWidgetCreators() {
  static const DefaultWidgetCreators creators = makeWidgetCreators();
  return creators;
}

}  // namespace UI::Brackle
