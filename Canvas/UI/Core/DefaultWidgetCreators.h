#pragma once

#include <functional>
#include <utility>

#include "Canvas/UI/Core/Orientation.h"
#include "Controller/Param.h"
#include "qBBase/Util/String.h"

namespace UI {
class CheckBox;
class ComboBox;
class ComboBoxPopup;
class Edit;
class FocusIndicator;
class Frame;
class PushButton;
class ScrollBar;
class SliderGroupBase;
class Splitter;
class ToolTip;
class Window;
namespace Native {
class HostWindow;
}
}  // namespace UI

/// The look of widgets that other widgets make: scroll views ask here for their scroll bars, combo boxes for
/// their lists, Frames for their focus indicators. Every Canvas has a copy of the default table, and a family
/// of widgets replaces single creators in it.
class DefaultWidgetCreators {
 public:
  /// Makes one kind of widget; empty answers null, and the caller does without.
  template <typename Widget, typename... Args>
  using Creator = std::function<Widget*(Args...)>;

  using FocusIndicatorCreator = Creator<UI::FocusIndicator, UI::Frame*, UI::Window*>;
  using ToolTipCreator = Creator<UI::ToolTip, UI::Frame*, UI::Window*>;
  /// Name, caption, label.
  using PushButtonCreator =
      Creator<UI::PushButton, UI::Frame*, UI::Window*, const String&, const String&, const String&>;
  using ScrollBarCreator = Creator<UI::ScrollBar, UI::Frame*, UI::Window*, const String&, UI::Orientation>;
  /// Name, label.
  using ComboBoxCreator =
      Creator<UI::ComboBox, UI::Frame*, UI::Window*, const String&, const String&, Controller::EnumParam*>;
  using ComboBoxPopupCreator = Creator<UI::ComboBoxPopup, UI::Native::HostWindow*, UI::ComboBox*>;
  /// Name, label.
  using CheckBoxCreator = Creator<UI::CheckBox, UI::Frame*, UI::Window*, const String&, const String&>;
  /// Name, text.
  using EditCreator = Creator<UI::Edit, UI::Frame*, UI::Window*, const String&, const String&>;
  using SplitterCreator =
      Creator<UI::Splitter, UI::Frame*, UI::Window*, const String&, UI::Orientation, bool>;
  using Slot9Creator = Creator<UI::Window, UI::Frame*, UI::Window*, String>;
  /// Name, label.
  using SliderGroupCreator = Creator<UI::SliderGroupBase, UI::Frame*, UI::Window*, const String&,
                                     const String&, UI::Orientation, Controller::FloatParam*>;

  /// The table that new Canvases start with. It is empty until the library above the widgets fills it with
  /// those in their default look: `UI::installDefaultWidgets`.
  static DefaultWidgetCreators& getDefault() {
    static DefaultWidgetCreators table;
    return table;
  }

  /// Takes one creator over from another table: `copySlot(&DefaultWidgetCreators::scrollBar, other)`.
  template <typename Slot>
  void copySlot(Slot DefaultWidgetCreators::*slot, const DefaultWidgetCreators& other) {
    this->*slot = other.*slot;
  }

  DefaultWidgetCreators& setFocusIndicatorCreator(FocusIndicatorCreator creator) {
    return set(focusIndicator, std::move(creator));
  }
  DefaultWidgetCreators& setToolTipCreator(ToolTipCreator creator) {
    return set(toolTip, std::move(creator));
  }
  DefaultWidgetCreators& setPushButtonCreator(PushButtonCreator creator) {
    return set(pushButton, std::move(creator));
  }
  DefaultWidgetCreators& setScrollBarCreator(ScrollBarCreator creator) {
    return set(scrollBar, std::move(creator));
  }
  DefaultWidgetCreators& setComboBoxCreator(ComboBoxCreator creator) {
    return set(comboBox, std::move(creator));
  }
  DefaultWidgetCreators& setComboBoxPopupCreator(ComboBoxPopupCreator creator) {
    return set(comboBoxPopup, std::move(creator));
  }
  DefaultWidgetCreators& setCheckBoxCreator(CheckBoxCreator creator) {
    return set(checkBox, std::move(creator));
  }
  DefaultWidgetCreators& setEditCreator(EditCreator creator) { return set(edit, std::move(creator)); }
  DefaultWidgetCreators& setSplitterCreator(SplitterCreator creator) {
    return set(splitter, std::move(creator));
  }
  DefaultWidgetCreators& setSlot9Creator(Slot9Creator creator) { return set(slot9, std::move(creator)); }
  DefaultWidgetCreators& setSliderGroupCreator(SliderGroupCreator creator) {
    return set(sliderGroup, std::move(creator));
  }

  UI::FocusIndicator* createFocusIndicator(UI::Frame* frame, UI::Window* parent) const {
    return make(focusIndicator, frame, parent);
  }
  UI::ToolTip* createToolTip(UI::Frame* frame, UI::Window* parent) const {
    return make(toolTip, frame, parent);
  }
  UI::PushButton* createPushButton(UI::Frame* frame, UI::Window* parent, const String& name,
                                   const String& caption, const String& label) const {
    return make(pushButton, frame, parent, name, caption, label);
  }
  UI::ScrollBar* createScrollBar(UI::Frame* frame, UI::Window* parent, const String& name,
                                 UI::Orientation orientation) const {
    return make(scrollBar, frame, parent, name, orientation);
  }
  UI::ComboBox* createComboBox(UI::Frame* frame, UI::Window* parent, const String& name, const String& label,
                               Controller::EnumParam* param) const {
    return make(comboBox, frame, parent, name, label, param);
  }
  UI::ComboBoxPopup* createComboBoxPopup(UI::Native::HostWindow* hostWindow, UI::ComboBox* owner) const {
    return make(comboBoxPopup, hostWindow, owner);
  }
  UI::CheckBox* createCheckBox(UI::Frame* frame, UI::Window* parent, const String& name,
                               const String& label) const {
    return make(checkBox, frame, parent, name, label);
  }
  UI::Edit* createEdit(UI::Frame* frame, UI::Window* parent, const String& name, const String& text) const {
    return make(edit, frame, parent, name, text);
  }
  UI::Splitter* createSplitter(UI::Frame* frame, UI::Window* parent, const String& name,
                               UI::Orientation orientation, bool flag) const {
    return make(splitter, frame, parent, name, orientation, flag);
  }
  UI::Window* createFromSlot9(UI::Frame* frame, UI::Window* parent, const String& name) const {
    return make(slot9, frame, parent, name);
  }
  UI::SliderGroupBase* createSliderGroup(UI::Frame* frame, UI::Window* parent, const String& name,
                                         const String& label, UI::Orientation orientation,
                                         Controller::FloatParam* param) const {
    return make(sliderGroup, frame, parent, name, label, orientation, param);
  }

  FocusIndicatorCreator focusIndicator;
  ToolTipCreator toolTip;
  PushButtonCreator pushButton;
  ScrollBarCreator scrollBar;
  ComboBoxCreator comboBox;
  ComboBoxPopupCreator comboBoxPopup;
  CheckBoxCreator checkBox;
  EditCreator edit;
  SplitterCreator splitter;
  Slot9Creator slot9;
  SliderGroupCreator sliderGroup;

 private:
  template <typename Slot>
  DefaultWidgetCreators& set(Slot& slot, Slot&& creator) {
    slot = std::move(creator);
    return *this;
  }
  template <typename Widget, typename... Args, typename... Given>
  static Widget* make(const std::function<Widget*(Args...)>& creator, const Given&... given) {
    return creator ? creator(given...) : nullptr;
  }
};
