#include "Canvas/UI/Core/WindowFactory.h"
#include "Canvas/UI/Widgets/Bitmap.h"
#include "Canvas/UI/Widgets/MouseOverPixmapButton.h"
#include "Canvas/UI/Widgets/MultiText.h"
#include "Canvas/UI/Widgets/OnOffButton.h"
#include "Canvas/UI/Widgets/PixmapButton.h"
#include "Canvas/UI/Widgets/PushButton.h"
#include "Canvas/UI/Widgets/RadioButton.h"
#include "Canvas/UI/Widgets/SimpleBannerBG.h"
#include "Canvas/UI/Widgets/SimpleCheckBox.h"
#include "Canvas/UI/Widgets/SimpleComboBox.h"
#include "Canvas/UI/Widgets/SimpleEdit.h"
#include "Canvas/UI/Widgets/SimplePushButton.h"
#include "Canvas/UI/Widgets/SimpleSlider.h"
#include "Canvas/UI/Widgets/SimpleSliderGroup.h"
#include "Canvas/UI/Widgets/Text.h"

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
