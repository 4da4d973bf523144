#include "Canvas/UI/Core/WindowFactory.h"
#include "Canvas/UI/Widgets/Buttons/MouseOverPixmapButton.h"
#include "Canvas/UI/Widgets/Buttons/OnOffButton.h"
#include "Canvas/UI/Widgets/Buttons/PixmapButton.h"
#include "Canvas/UI/Widgets/Buttons/PushButton.h"
#include "Canvas/UI/Widgets/Buttons/RadioButton.h"
#include "Canvas/UI/Widgets/Buttons/SimpleCheckBox.h"
#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "Canvas/UI/Widgets/Containers/Bitmap.h"
#include "Canvas/UI/Widgets/Containers/SimpleBannerBG.h"
#include "Canvas/UI/Widgets/Lists/SimpleComboBox.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"
#include "Canvas/UI/Widgets/Text/SimpleEdit.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "Canvas/UI/Widgets/Values/SimpleSlider.h"
#include "Canvas/UI/Widgets/Values/SimpleSliderGroup.h"

namespace {

/// Makes a widget from its Frame, its parent, its name and what else its constructor wants.
template <typename Widget, typename... Args>
void registerWidget(WindowFactory& factory, const char* typeName, const Args&... args) {
  factory.registerType(
      typeName,
      [args...](UI::Frame* frame, UI::Window* parent, const String& name) -> UI::Window* {
        return new Widget(frame, parent, name, args...);
      },
      typeid(Widget));
}

// Classes of their own, so that a layout names only the sliders that it can make again.

class CanvasSimpleSliderFixedOrientation : public UI::SimpleSlider {
 public:
  CanvasSimpleSliderFixedOrientation(UI::Frame* frame, UI::Window* parent, const String& name)
      : SimpleSlider(frame, parent, kBipolar, name, "SimpleSlider", true) {}
};

class CanvasSimpleSliderGroupFixedOrientation : public UI::SimpleSliderGroup {
 public:
  CanvasSimpleSliderGroupFixedOrientation(UI::Frame* frame, UI::Window* parent, const String& name)
      : SimpleSliderGroup(frame, parent, name, "SimpleSliderGroup", UI::kHorizontal,
                          static_cast<Controller::FloatParam*>(nullptr)) {}
};

}  // namespace

void WindowFactory::registerBuiltInTypes() {
  registerWidget<CanvasSimpleSliderFixedOrientation>(*this, "CanvasSimpleSlider_Horizontal");
  registerWidget<UI::SimplePushButton>(*this, "SimplePushButton");
  registerWidget<UI::SimpleEdit>(*this, "SimpleEdit", String());
  registerWidget<UI::Window>(*this, "Window");
  registerWidget<UI::SimpleComboBox>(*this, "SimpleComboBox", String());
  registerWidget<UI::Text>(*this, "Text", String());
  registerWidget<UI::MultiText>(*this, "MultiText", String());
  registerWidget<UI::PushButton>(*this, "PushButton");
  registerWidget<UI::RadioButton>(*this, "RadioButton", String());
  registerWidget<UI::PixmapButton>(*this, "PixmapButton");
  registerWidget<UI::SimpleBannerBG>(*this, "SimpleBannerBG");
  registerWidget<UI::SimpleCheckBox>(*this, "SimpleCheckBox");
  registerWidget<CanvasSimpleSliderGroupFixedOrientation>(*this, "SimpleSliderGroup Horizontal");
  registerWidget<UI::Bitmap>(*this, "Bitmap", UI::Window::kSaveChildrenOnly);
  registerWidget<UI::OnOffButton>(*this, "OnOffButton", static_cast<Controller::BoolParam*>(nullptr));
  registerWidget<UI::MouseOverPixmapButton>(*this, "MouseOverPixmapButton");
}
