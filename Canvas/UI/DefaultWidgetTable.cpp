#include "Canvas/UI/Core/DefaultWidgetCreators.h"
#include "Canvas/UI/Core/FocusIndicator.h"
#include "Canvas/UI/DefaultWidgets.h"
#include "Canvas/UI/Widgets/Buttons/SimpleCheckBox.h"
#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "Canvas/UI/Widgets/Containers/SimpleScrollBar.h"
#include "Canvas/UI/Widgets/Containers/SimpleSplitter.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"
#include "Canvas/UI/Widgets/Lists/ComboBoxPopup.h"
#include "Canvas/UI/Widgets/Text/SimpleToolTip.h"
#include "Canvas/UI/Widgets/Values/SimpleSliderGroup.h"

namespace UI {

void installDefaultWidgets() {
  static const bool installed = [] {
    DefaultWidgetCreators::getDefault()
        .setFocusIndicatorCreator(
            [](Frame* frame, Window* parent) { return new FocusIndicator(frame, parent); })
        .setToolTipCreator([](Frame* frame, Window*) { return new SimpleToolTip(frame); })
        .setPushButtonCreator(
            [](Frame* frame, Window* parent, const String& name, const String& caption, const String& label) {
              return new SimplePushButton(frame, parent, name, caption, label);
            })
        .setScrollBarCreator([](Frame* frame, Window* parent, const String& name, Orientation orientation) {
          return new SimpleScrollBar(frame, parent, name, orientation, SimpleScrollBar::kFlat);
        })
        .setComboBoxCreator(
            [](Frame* frame, Window* parent, const String& name, const String& label,
               Controller::EnumParam* param) { return new ComboBox(frame, parent, name, label, param); })
        .setComboBoxPopupCreator([](Native::HostWindow* hostWindow, ComboBox* comboBox) {
          return new ComboBoxPopup(hostWindow, comboBox);
        })
        .setCheckBoxCreator([](Frame* frame, Window* parent, const String& name, const String& label) {
          return new SimpleCheckBox(frame, parent, name, label);
        })
        .setSplitterCreator(
            [](Frame* frame, Window* parent, const String& name, Orientation orientation, bool live) {
              return new SimpleSplitter(frame, parent, name, orientation, live);
            })
        .setSliderGroupCreator([](Frame* frame, Window* parent, const String& name, const String& label,
                                  Orientation orientation, Controller::FloatParam* param) {
          return new SimpleSliderGroup(frame, parent, name, label, orientation, param);
        });
    return true;
  }();
  static_cast<void>(installed);
}

}  // namespace UI
