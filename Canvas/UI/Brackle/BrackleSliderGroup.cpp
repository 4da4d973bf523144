#include "Canvas/UI/Brackle/BrackleSliderGroup.h"

#include <cmath>

#include "Canvas/UI/Brackle/BrackleSliderReadoutText.h"
#include "Canvas/UI/Core/WindowGuard.h"

namespace UI::Brackle {

namespace {

constexpr char kLabel[] = "Label";
constexpr char kDrawValueLabels[] = "Draw Min/Max Value Labels";
constexpr char kValueLabelColor[] = "Min/Max Label Color";
constexpr char kShowUnits[] = "Show Label For Units";
constexpr char kUnitsText[] = "Text Of Units Label";
constexpr char kPrecision[] = "Readout Decimal Precision";
constexpr char kSnapStep[] = "Snap Step While Dragging";
constexpr char kSnapTyped[] = "Snap While Editing";

constexpr Size kLevelSize{100, 21};
constexpr Size kUprightSize{41, 100};
constexpr Point kLevelLabelShift{2, -1};
constexpr Point kUprightLabelShift{0, -1};

/// Without decimals, and never as a negative zero.
String formatRangeEnd(float value) {
  return String("%1").Arg(std::fabs(value) <= 0.5f ? 0.0f : value, 0);
}

}  // namespace

SliderGroup::SliderGroup(Frame* frame, Window* parent, const String& name, const String& labelText,
                         Orientation orientation, Controller::FloatParam* param, bool withoutSlider,
                         Slider::Style sliderStyle)
    : UI::SliderGroup(frame, parent, name, String(), orientation, param) {
  init(labelText, orientation, withoutSlider, sliderStyle);
}

SliderGroup::SliderGroup(Frame* frame, Window* parent, const String& name, const String& labelText,
                         Orientation orientation, const String& keyPath, bool withoutSlider,
                         Slider::Style sliderStyle)
    : UI::SliderGroup(frame, parent, name, String(), orientation, keyPath) {
  init(labelText, orientation, withoutSlider, sliderStyle);
}

void SliderGroup::init(const String& labelText, Orientation orientation, bool withoutSlider,
                       Slider::Style sliderStyle) {
  AddStyleClass("SliderGroup");
  offersEdit = false;
  label.reset(makeSideText(" Label", ""));
  label->setToolTipSource(this);
  AddStyledProperty<String>(kLabel, Util::PropertyType::kString, labelText, [this] { updateLabels(); });
  unitLabel.reset(makeSideText(" Unit Label", ""));
  label->setEnabled(true);
  label->clickedSignal.connect([this] { focusSlider(); }, static_cast<Window*>(this));
  label->clickedSignal.forwardTo(labelClicked);

  createValueLabels();
  addUnitsProperties();
  if (!withoutSlider) createSlider(orientation, sliderStyle);
  updateLabels();
  addEditBoxOffset("Custom Edit Box X Offset");
  addEditBoxOffset("Custom Edit Box Y Offset");
  addSnapProperties();
  SliderGroup::paletteChanged();
  updateFromParam();
}

void SliderGroup::createValueLabels() {
  AddStyledProperty<bool>(kDrawValueLabels, Util::PropertyType::kBool, false, [this] {
    setDrawMinMaxValueLabels(GetProperty<bool>(kDrawValueLabels).value_or(false));
  });
  m_minimumLabel = new SliderReadoutText(getFrame(), this, "Min Label", "");
  m_maximumLabel = new SliderReadoutText(getFrame(), this, "Max Label", "");
  const auto takeColor = [this] {
    const uint32_t color = GetProperty<uint32_t>(kValueLabelColor).value_or(0);
    m_minimumLabel->SetPropertyValue<uint32_t>("Color", color);
    m_maximumLabel->SetPropertyValue<uint32_t>("Color", color);
  };
  m_minimumLabel->setBackgroundVisible(false);
  m_maximumLabel->setBackgroundVisible(false);
  AddStyledProperty<uint32_t>(kValueLabelColor, Util::PropertyType::kColor, 0x0F0F0F, takeColor);
  takeColor();
}

void SliderGroup::addUnitsProperties() {
  AddStyledProperty<bool>(kShowUnits, Util::PropertyType::kBool, false, [this] { applyUnitsLabel(); });
  AddStyledProperty<String>(kUnitsText, Util::PropertyType::kString, "dB", [this] { applyUnitsLabel(); });
  AddStyledProperty<uint32_t>(kPrecision, Util::PropertyType::kUInt, 1, [this] {
    setDecimalPlaces(static_cast<int>(GetProperty<uint32_t>(kPrecision).value_or(0)));
  });
}

void SliderGroup::createSlider(Orientation orientation, Slider::Style style) {
  slider.reset(new Slider(getFrame(), this, GetName() + " Slider", orientation, style, false));
  connectSlider();
  slider->setLayoutSaveMode(kSave);
  const Size& size = orientation == kHorizontal ? kLevelSize : kUprightSize;
  setRect(Rect::fromSize(getRect().left, getRect().top, size.width, size.height));
  updateReadout();
  syncSliderFromParam();
}

/// The slider has a property of the same name.
void SliderGroup::addEditBoxOffset(const char* name) {
  const auto copyToSlider = [this, name] {
    if (slider) slider->SetPropertyValue<int>(name, GetProperty<int>(name).value_or(0));
  };
  AddStyledProperty<int>(name, Util::PropertyType::kInt, 0, copyToSlider);
  copyToSlider();
}

void SliderGroup::addSnapProperties() {
  const auto takeStep = [this] {
    const float step = GetProperty<float>(kSnapStep).value_or(0.0f);
    valueQuantum = std::isfinite(step) ? step : 0.0;
  };
  const auto takeTyped = [this] { snapping = GetProperty<bool>(kSnapTyped).value_or(false); };
  AddStyledProperty<float>(kSnapStep, Util::PropertyType::kFloat, 0.0f, takeStep);
  takeStep();
  AddStyledProperty<bool>(kSnapTyped, Util::PropertyType::kBool, false, takeTyped);
  takeTyped();
}

void SliderGroup::connectSlider() {
  UI::SliderGroup::connectSlider();
  Slider& skinned = *getSkinnedSlider();
  skinned.readoutClickedSignal.forwardTo(sliderReadoutClicked);
  // Not every style has a ground for them, and each would like another size than that of the group.
  skinned.GetPropertySignal("Draw Style")
      .connect([this] { refreshValueLabels(); }, static_cast<Window*>(this));
  skinned.readoutRightClickSignal.connect(
      [this](Point point, unsigned flags) {
        rightMouseDown({point.x - getFramePosition().x, point.y - getFramePosition().y}, flags);
      },
      static_cast<Window*>(this));
  if (skinned.getReadout()) skinned.getReadout()->setToolTipSource(this);
}

// Texts -----------------------------------------------------------------------------------------------------

String SliderGroup::getLabelText() {
  return GetProperty<String>(kLabel).value_or(String());
}

void SliderGroup::setLabel(const String& text) {
  SetPropertyValue<String>(kLabel, text);
}

void SliderGroup::updateLabels() {
  showCaption(getLabelText());
  layout();
}

void SliderGroup::setDrawMinMaxValueLabels(bool visible) {
  const value_range<float> range = getParam()->GetRange();
  m_minimumLabel->setText(formatRangeEnd(range.min));
  m_maximumLabel->setText(formatRangeEnd(range.max));
  // They stand on the slider's ground, but below its handle.
  const bool onGround = slider && getSkinnedSlider()->hasGround();
  for (SliderReadoutText* const text : {m_minimumLabel, m_maximumLabel}) {
    text->setParent(onGround ? slider.get() : static_cast<Window*>(this), nullptr);
    if (!onGround) text->placeBelow(nullptr);
    if (visible)
      text->show();
    else
      text->hide();
  }
  updateLabels();
}

void SliderGroup::placeValueLabels() {
  m_minimumLabel->setRect(0, 0, m_minimumLabel->getWidth(), m_minimumLabel->getHeight());
  m_maximumLabel->setRect(getRect().width() - m_maximumLabel->getRect().width(), 0,
                          m_maximumLabel->getWidth(), m_maximumLabel->getHeight());
}

void SliderGroup::refreshValueLabels() {
  updateInfiniteMinimum();
  setDrawMinMaxValueLabels(GetProperty<bool>(kDrawValueLabels).value_or(false));
}

void SliderGroup::applyUnitsLabel() {
  if (!slider) return;
  getSkinnedSlider()->setUnitsText(GetProperty<String>(kUnitsText).value_or(String()));
  getSkinnedSlider()->showUnitsLabel(GetProperty<bool>(kShowUnits).value_or(false));
}

// Value -----------------------------------------------------------------------------------------------------

void SliderGroup::setValue(float value) {
  readoutTextEntered(String("%1").Arg(value));
}

void SliderGroup::willUpdateFromParam() {
  const WindowGuard self(this);
  UI::SliderGroup::willUpdateFromParam();
  if (self.isAlive()) refreshValueLabels();
}

bool SliderGroup::mouseWheel(const Point& point, int delta, unsigned flags) {
  return !ignoresMouseWheel && UI::SliderGroup::mouseWheel(point, delta, flags);
}

void SliderGroup::appendSliderWindows(std::vector<Window*>& windows) const {
  if (!slider) return;
  windows.push_back(slider.get());
  if (Text* const readout = getSkinnedSlider()->getReadout()) windows.push_back(readout);
}

// Layout and look -------------------------------------------------------------------------------------------

void SliderGroup::layout() {
  if (m_minimumLabel && m_maximumLabel) placeValueLabels();
  if (!slider) return;
  // The units label stands at the readout, which follows the slider.
  getSkinnedSlider()->setUnitsLabelOffset(getUnitLabelOffset());
  slider->setRect(0, 0, getWidth(), getHeight());
  slider->repositionReadout();
  placeSideTexts(getOrientation() == kHorizontal ? kLevelLabelShift : kUprightLabelShift);
  const WindowGuard self(this);
  syncSliderFromParam();
  if (self.isAlive()) updateSliderDefaultPosition();
}

void SliderGroup::restyle() {
  updateReadout();
  applyUnitsLabel();
}

void SliderGroup::enabledChanged() {
  if (slider) getSkinnedSlider()->setEnabledLook(isEnabled());
}

void SliderGroup::colorChanged() {
  const uint32_t color = getColorProperty();
  if (labelFollowsColor) setLabelColor(color);
  if (slider) slider->SetPropertyValue<uint32_t>("Color", color);
}

void SliderGroup::paletteChanged() {
  setLabelColor(getPaletteColor("LabelTextColor").value_or(0));
}

}  // namespace UI::Brackle
