#include "Canvas/UI/Brackle/BrackleWindowTypes.h"

#include "Canvas/UI/Brackle/BrackleBackgroundTexture.h"
#include "Canvas/UI/Brackle/BrackleCheckBox.h"
#include "Canvas/UI/Brackle/BrackleComboBox.h"
#include "Canvas/UI/Brackle/BrackleControlBackground.h"
#include "Canvas/UI/Brackle/BrackleDialogButtonGroup.h"
#include "Canvas/UI/Brackle/BrackleEditBox.h"
#include "Canvas/UI/Brackle/BrackleExportFormatOnOffButton.h"
#include "Canvas/UI/Brackle/BrackleGradientBackground.h"
#include "Canvas/UI/Brackle/BrackleGradientOnOffButton.h"
#include "Canvas/UI/Brackle/BrackleGroupCheckBox.h"
#include "Canvas/UI/Brackle/BrackleLabel.h"
#include "Canvas/UI/Brackle/BrackleLinkButton.h"
#include "Canvas/UI/Brackle/BrackleListBox.h"
#include "Canvas/UI/Brackle/BrackleMouseOverButton.h"
#include "Canvas/UI/Brackle/BrackleMouseOverOnOffButton.h"
#include "Canvas/UI/Brackle/BrackleMultiText.h"
#include "Canvas/UI/Brackle/BrackleOnOffPushButton.h"
#include "Canvas/UI/Brackle/BracklePopoverBackground.h"
#include "Canvas/UI/Brackle/BrackleProgressBar.h"
#include "Canvas/UI/Brackle/BracklePushButton.h"
#include "Canvas/UI/Brackle/BrackleRadioButton.h"
#include "Canvas/UI/Brackle/BrackleSearchEditBox.h"
#include "Canvas/UI/Brackle/BrackleSimpleOverlay.h"
#include "Canvas/UI/Brackle/BrackleSlider.h"
#include "Canvas/UI/Brackle/BrackleSliderGroup.h"
#include "Canvas/UI/Brackle/BrackleSmallOnOffButton.h"
#include "Canvas/UI/Brackle/BrackleSmallPushButton.h"
#include "Canvas/UI/Brackle/BrackleSnapSlider.h"
#include "Canvas/UI/Brackle/BrackleTab.h"
#include "Canvas/UI/Brackle/BrackleTabView.h"
#include "Canvas/UI/Brackle/BrackleXYMeterBackground.h"
#include "Canvas/UI/Brackle/TamarelScrubText.h"
#include "Canvas/UI/Core/WindowFactory.h"
#include "Canvas/UI/Widgets/Containers/WindowStack.h"

namespace UI::Brackle {

namespace {

/// Makes a skinned widget from its Frame, its parent, its name and what else its constructor wants.
template <typename Widget, typename... Args>
void registerSkinned(WindowFactory& factory, const char* typeName, const Args&... args) {
  if (factory.isRegistered(typeName)) return;
  factory.registerType(
      typeName,
      [args...](Frame* frame, Window* parent, const String& name) -> Window* {
        return new Widget(frame, parent, name, args...);
      },
      typeid(Widget));
}

}  // namespace

void registerWindowTypes(WindowFactory& factory) {
  // What a layout wants otherwise it sets as properties.
  const String none;
  Controller::BoolParam* const noBool = nullptr;
  Controller::EnumParam* const noEnum = nullptr;
  Controller::FloatParam* const noFloat = nullptr;
  Window* const noWindow = nullptr;

  registerSkinned<BackgroundTexture>(factory, "Brackle BackgroundTexture");
  registerSkinned<CheckBox>(factory, "Brackle CheckBox", none, noBool, CheckBox::Options());
  registerSkinned<GroupCheckBox>(factory, "Brackle Group CheckBox");
  registerSkinned<ComboBox>(factory, "Brackle ComboBox", none, noEnum, ComboBox::Style::kNormal,
                            ComboBox::LabelPosition::kLeft, 0u);
  registerSkinned<ControlBackground>(factory, "Brackle ControlBackground", ControlBackground::Look::kStandard,
                                     ControlBackground::DrawMode::kDefault);
  registerSkinned<DialogButtonGroup>(factory, "Brackle DialogButtonGroup", noWindow, noWindow);
  registerSkinned<EditBox>(factory, "Brackle EditBox", none, false, EditBox::Style{}, false);
  registerSkinned<ExportFormatOnOffButton>(factory, "Brackle ExportFormatOnOffButton", none, none, none, none,
                                           none, none, noBool);
  registerSkinned<GradientBackground>(factory, "Brackle GradientBackground");
  registerSkinned<GradientOnOffButton>(factory, "Brackle GradientOnOffButton");
  registerSkinned<Label>(factory, "Brackle Label", none, Label::Style::kNormal, false);
  registerSkinned<LinkButton>(factory, "Brackle LinkButton", noBool);
  registerSkinned<ListBox>(factory, "Brackle ListBox", false);
  registerSkinned<MouseOverButton>(factory, "Brackle MouseOverButton", MouseOverButton::Style::kHelpSolid);
  registerSkinned<MultiText>(factory, "Brackle MultiText", none, MultiText::Style::kNormal);
  registerSkinned<MouseOverOnOffButton>(factory, "Brackle MouseOverOnOffButton", none, none, none, none, none,
                                        none, noBool, false);
  registerSkinned<OnOffPushButton>(factory, "Brackle OnOffPushButton", none, noBool,
                                   OnOffPushButton::Variant::kBlueRounded);
  registerSkinned<PopoverBackground>(factory, "Brackle PopoverBackground",
                                     PopoverBackground::ArrowStyle::kNone, 0);
  registerSkinned<ProgressBar>(factory, "Brackle ProgressBar");
  registerSkinned<PushButton>(factory, "Brackle PushButton", none, PushButton::Style::kLight, 0u);
  registerSkinned<RadioButton>(factory, "Brackle RadioButton", none, noEnum, 0u,
                               RadioButton::Style::kStandard);
  registerSkinned<SearchEditBox>(factory, "Brackle SearchEditBox", none, SearchEditBox::Style{}, false);
  registerSkinned<SimpleOverlay>(factory, "Brackle SimpleOverlay");
  registerSkinned<Slider>(factory, "Brackle Slider", kHorizontal, Slider::Style::kNormal, false);
  registerSkinned<SnapSlider>(factory, "Brackle SnapSlider", kHorizontal, std::vector<String>(2), noEnum);
  registerSkinned<SliderGroup>(factory, "Brackle SliderGroup", none, kHorizontal, noFloat, false,
                               Slider::Style::kNormal);
  registerSkinned<SmallOnOffButton>(factory, "Brackle SmallOnOffButton", none, noBool, 0u);
  registerSkinned<SmallPushButton>(factory, "Brackle SmallPushButton", none);
  registerSkinned<Tab>(factory, "Brackle Tab", none, Tab::Style::kNormal);
  registerSkinned<TabView>(factory, "Brackle TabView", 0u);
  registerSkinned<XYMeterBackground>(factory, "Brackle XYMeterBackground");
  registerSkinned<Window>(factory, "Window");
  registerSkinned<WindowStack>(factory, "Window Stack");
  registerSkinned<TamarelScrubText>(factory, "Tamarel Scrub Text", noFloat);
}

}  // namespace UI::Brackle
