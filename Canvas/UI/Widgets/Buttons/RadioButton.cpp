#include "Canvas/UI/Widgets/Buttons/RadioButton.h"

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/PixelBlending.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

RadioButton::RadioButton(Frame* frame, Window* parent, const String& name, const String& keyPath,
                         unsigned buttonNumber)
    : Button(frame, parent, name, Mode::MODE_DEFAULT),
      ParamView<unsigned>(this, keyPath),
      m_buttonNumber(buttonNumber),
      m_hasParam(true) {
  init(name);
}

RadioButton::RadioButton(Frame* frame, Window* parent, const String& name, Controller::EnumParam* param,
                         unsigned buttonNumber)
    : Button(frame, parent, name, Mode::MODE_DEFAULT),
      ParamView<unsigned>(this, param),
      m_buttonNumber(buttonNumber),
      m_hasParam(param != nullptr) {
  init(name);
}

RadioButton::RadioButton(Frame* frame, Window* parent, const String& name, const String& caption)
    : Button(frame, parent, name, Mode::MODE_DEFAULT),
      ParamView<unsigned>(this, true),
      m_buttonNumber(0),
      m_hasParam(false) {
  init(name);
  if (!caption.IsEmpty()) SetPropertyAnyByName("ButtonText", caption);
}

RadioButton::~RadioButton() = default;

void RadioButton::init(const String& name) {
  setLayoutSaveMode(kSave);
  m_label.reset(new Text(getFrame(), getParent(), String("RadioButton %1 Label Text").Arg(name), ""));
  clickedSignal.connect([this] { onClick(); }, static_cast<Window*>(this));
  m_selected = getParam()->GetValue() == m_buttonNumber;

  AddStyledProperty<uint32_t>("ButtonNumber", Util::PropertyType::kUInt, m_buttonNumber, [this] {
    m_buttonNumber = GetProperty<uint32_t>("ButtonNumber").value_or(m_buttonNumber);
    paramValueChanged(getParam()->GetValue());
  });
  AddStyledProperty<String>("ButtonText", Util::PropertyType::kString, "",
                            [this] { setLabelText(GetProperty<String>("ButtonText").value_or(String())); });
  AddStyledProperty<bool>("Ignore Shift Click", Util::PropertyType::kBool, false);
}

void RadioButton::attachParam() {
  const value_range<unsigned> range = getParam()->GetRange();
  m_hasParam = !hasPrivateParam() && range.min <= range.max;
}

void RadioButton::paramValueChanged(unsigned) {
  // Not the value of the notice: a listener before this one may have changed it again.
  m_selected = getParam()->GetValue() == m_buttonNumber;
  invalidate();
  selectionRefreshed();
}

void RadioButton::setSelected(bool selected) {
  if (!m_hasParam) {
    m_selected = selected;
  } else if (selected) {
    const WindowGuard self(this);
    getParam()->SetValueAsEdit(m_buttonNumber);
    if (!self.isAlive()) return;
    m_selected = true;
  }
  invalidate();
}

void RadioButton::onClick() {
  if (m_selected) return;
  const WindowGuard self(this);
  getParam()->SetValueAsEdit(m_buttonNumber);
  if (self.isAlive()) announceValue();
  if (!self.isAlive()) return;
  m_selected = true;
  invalidate();
  selectedByClick();
}

void RadioButton::announceValue() {
  const String prefix = getUndoPrefix();
  if (prefix.IsEmpty()) return;
  const String value = getParam()->GetValueName(getParam()->GetValue());
  KeyboardMessage(String("%1: %2%3").Arg(prefix).Arg(value).Arg(getUndoUnits()));
}

bool RadioButton::leftMouseDown(const Point& point, unsigned flags) {
  if (GetProperty<bool>("Ignore Shift Click").value_or(false) && IsShiftKeyDown()) return false;
  return Button::leftMouseDown(point, flags);
}

// The caption, which is a window beside this one ----------------------------------------------------------

String RadioButton::getLabelText() const {
  return m_label->getText();
}

void RadioButton::setLabelText(const String& text) {
  m_label->setText(text);
  autoSize();
}

void RadioButton::setLabelYOffset(int offset) {
  m_labelYOffset = offset;
  autoSize();
}

void RadioButton::setLabelGap(int gap) {
  m_labelGap = gap;
  autoSize();
}

void RadioButton::autoSize() {
  layout();
  if (m_label->getText().IsEmpty()) return;
  // The box becomes as high as the label.
  const unsigned side = hasFixedHeight() ? getHeight() : m_label->getHeight();
  setRect(getRect().left, getRect().top, side + static_cast<unsigned>(m_labelGap) + m_label->getWidth(),
          m_label->getHeight());
}

void RadioButton::layout() {
  if (!m_label) return;
  const int height = static_cast<int>(getHeight());
  const int top =
      getRect().top + height / 2 - static_cast<int>(m_label->getHeight()) / 2 + m_labelYOffset + 1;
  m_label->setRect(getRect().left + height + m_labelGap, top, m_label->getWidth(), m_label->getHeight());
}

void RadioButton::shown() {
  m_label->show();
}
void RadioButton::hidden() {
  m_label->hide();
}
void RadioButton::alphaChanged() {
  m_label->setAlpha(getAlpha());
}

void RadioButton::enabledChanged() {
  Button::enabledChanged();
  m_label->setStateAlpha(isEnabled() ? 255 : static_cast<uint8_t>(getDisabledAlpha()));
}

void RadioButton::draw(DrawContext& context) {
  const int side = static_cast<int>(getHeight());
  const auto square = [&](int inset, int mode, const char* key, uint32_t fallback) {
    const uint32_t color = getPaletteColor(key).value_or(fallback);
    context.fillRect({inset, side - 1 - inset, inset, side - 1 - inset}, mode, color,
                     Blending::scaleAlpha(color >> 24, getEffectiveAlpha()));
  };
  square(0, 1, "RadioButtonFillColor", 0xFF000000);
  square(0, 0, "RadioButtonOutlineColor", 0xFFEEEEEE);
  if (m_selected) square(2, 1, "RadioButtonSelectedColor", 0xFFEEEEEE);
  Window::draw(context);
}

}  // namespace UI
