#include "Canvas/UI/Brackle/TamarelScrubText.h"

#include <algorithm>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Properties/PropertySerializer.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

namespace {

constexpr char kFontType[] = "Default Font";
constexpr char kFillColorKey[] = "Fill Color Palette ID";
constexpr char kUnits[] = "Units";
constexpr char kUnitsColor[] = "Units Color";

constexpr uint32_t kDefaultColor = 0xFFA9BBCC;
constexpr uint32_t kDisabledColor = 0xFF646B72;
constexpr uint8_t kDisabledAlpha = 120;

}  // namespace

TamarelScrubText::TamarelScrubText(Frame* frame, Window* parent, const String& name,
                                   Controller::FloatParam* param)
    : ScrubText(frame, parent, name, param) {
  init();
}

TamarelScrubText::TamarelScrubText(Frame* frame, Window* parent, const String& name, const String& keyPath)
    : ScrubText(frame, parent, name, keyPath) {
  init();
}

TamarelScrubText::~TamarelScrubText() = default;

// Parts and properties --------------------------------------------------------------------------------------

void TamarelScrubText::init() {
  getCanvas()->getPropertyTypes().EnsureNamedEnumType<DefaultFont>(kFontType);
  addNumberProperties();
  makeText(m_caption, getParent(), " Auto Label")->setToolTipSource(this);
  addTextProperties("Label", "Label Font", "LabelColor", m_caption, [this] { layout(); });
  addOffset("Label X Offset", 0, m_captionOffset.x);
  addOffset("Label Y Offset", 0, m_captionOffset.y);
  makeText(m_units, this, " Unit Label");
  addTextProperties(kUnits, "Units Font", kUnitsColor, m_units, [this] { updateText(); });
  addOffset("Units X Offset", 3, m_unitsOffset.x);
  addOffset("Units Y Offset", 0, m_unitsOffset.y);
  addDigitProperties();
  setLayoutSaveMode(kSave);
  TamarelScrubText::paletteChanged();
}

OwnedWindow<Text>& TamarelScrubText::makeText(OwnedWindow<Text>& text, Window* parent,
                                              const char* nameSuffix) {
  text.reset(new Text(getFrame(), parent, GetName() + nameSuffix, ""));
  return text;
}

void TamarelScrubText::addNumberProperties() {
  AddStyledProperty<String>(kFillColorKey, Util::PropertyType::kString, "", [this] { paletteChanged(); });
  AddStyledProperty<bool>("Palette Color For Units", Util::PropertyType::kBool, true, [this] {
    m_paletteColorForUnits = GetProperty<bool>("Palette Color For Units").value_or(false);
    paletteChanged();
  });
  AddStyledProperty<DefaultFont>("Readout Font", kFontType, DEFAULTFONT_NORMAL, [this] {
    fontId = GetProperty<DefaultFont>("Readout Font").value_or(DEFAULTFONT_NORMAL);
    sizeToText();
    invalidate();
  });
  AddStyledProperty<bool>("Abbreviate Thousands", Util::PropertyType::kBool, false, [this] {
    m_abbreviates = GetProperty<bool>("Abbreviate Thousands").value_or(false);
    updateText();
  });
}

void TamarelScrubText::addTextProperties(const char* text, const char* font, const char* color,
                                         OwnedWindow<Text>& target, const std::function<void()>& changed) {
  AddStyledProperty<String>(text, Util::PropertyType::kString, "", [=, this, &target] {
    if (target) target->setText(GetProperty<String>(text).value_or(String()));
    changed();
  });
  AddStyledProperty<DefaultFont>(font, kFontType, DEFAULTFONT_NORMAL, [=, this, &target] {
    const checked_value<DefaultFont> id = GetProperty<DefaultFont>(font);
    if (target) target->setFont(id ? checked_value<unsigned>(*id) : checked_value<unsigned>());
    changed();
  });
  AddStyledProperty<uint32_t>(color, Util::PropertyType::kColor, kDefaultColor, [=, this, &target] {
    if (target)
      target->SetPropertyValue<uint32_t>("Color", GetProperty<uint32_t>(color).value_or(kDefaultColor));
    // The units may have that of the palette.
    paletteChanged();
  });
}

void TamarelScrubText::addOffset(const char* name, int defaultValue, int& offset) {
  const auto takeOffset = [this, name, &offset] {
    offset = GetProperty<int>(name).value_or(0);
    sizeToText();
  };
  AddStyledProperty<int>(name, Util::PropertyType::kInt, defaultValue, takeOffset);
  takeOffset();
}

void TamarelScrubText::addDigitProperties() {
  AddStyledProperty<uint32_t>(
      "Num Decimal Places", Util::PropertyType::kUInt, static_cast<uint32_t>(getDecimalPlaces()), [this] {
        setDecimalPlaces(static_cast<int>(GetProperty<uint32_t>("Num Decimal Places").value_or(0)));
        sizeToText();
      });
  AddStyledProperty<uint32_t>("Min Displayed Digits", Util::PropertyType::kUInt, getMinimumDigits(), [this] {
    setMinimumDigits(GetProperty<uint32_t>("Min Displayed Digits").value_or(0));
    sizeToText();
  });
}

// Text ------------------------------------------------------------------------------------------------------

void TamarelScrubText::updateText() {
  ScrubText::updateText();
  abbreviate();
  sizeToText();
}

/// From 1000 on: three digits of the rounded value, and a k before the units. The point is a full stop
/// everywhere.
void TamarelScrubText::abbreviate() {
  const String units = GetProperty<String>(kUnits).value_or(String());
  const float value = getParam()->GetValue();
  const bool isLarge = m_abbreviates && value >= 1000.0f;
  if (m_units) m_units->setText(isLarge ? "k" + units : units);
  if (!isLarge) return;
  const String digits = String::Number(value, 0);
  const unsigned thousands = digits.Length() - 3;
  showText(thousands < 3 ? digits.Left(thousands) + "." + digits.Mid(thousands, 3 - thousands)
                         : digits.Left(thousands));
}

void TamarelScrubText::sizeToText() {
  Font* const font = getCanvas()->getFont(fontId);
  if (!font) return;
  const int width = font->measureText(getText(), getFrame()->getScaleFactor()) +
                    (m_units ? m_units->getRect().width() : 0) + m_unitsOffset.x;
  setRect(Rect::fromSize(getRect().left, getRect().top, std::max(0, width), font->getLineHeight()));
  // The units may be longer although the whole is not.
  layout();
}

// Layout and look -------------------------------------------------------------------------------------------

void TamarelScrubText::layout() {
  if (m_caption)
    m_caption->setRect(getRect().left + m_captionOffset.x, getRect().top + m_captionOffset.y,
                       m_caption->getWidth(), m_caption->getHeight());
  if (m_units)
    m_units->setRect(getRect().width() - m_units->getRect().width(),
                     getRect().height() / 2 + m_unitsOffset.y - m_units->getRect().height() / 2,
                     m_units->getWidth(), m_units->getHeight());
}

void TamarelScrubText::shown() {
  if (m_caption) m_caption->show();
}

void TamarelScrubText::hidden() {
  if (m_caption) m_caption->hide();
  ScrubText::hidden();
}

void TamarelScrubText::enabledChanged() {
  const uint8_t alpha = isEnabled() ? 255 : kDisabledAlpha;
  setAlpha(alpha);
  if (m_units) m_units->setAlpha(alpha);
  if (m_caption) m_caption->setAlpha(alpha);
  paletteChanged();
  // Ends a drag, which may close the editor.
  ScrubText::enabledChanged();
}

void TamarelScrubText::paletteChanged() {
  const uint32_t fill =
      getPaletteColor(GetProperty<String>(kFillColorKey).value_or(String())).value_or(kDefaultColor);
  const uint32_t units =
      m_paletteColorForUnits ? fill : GetProperty<uint32_t>(kUnitsColor).value_or(kDefaultColor);
  SetPropertyValue<uint32_t>("Color", isEnabled() ? fill : kDisabledColor);
  if (m_units) m_units->SetPropertyValue<uint32_t>("Color", isEnabled() ? units : kDisabledColor);
  invalidate();
}

void TamarelScrubText::draw(DrawContext& context) {
  Font* const font = getCanvas()->getFont(fontId);
  if (font && !getText().IsEmpty())
    context.drawText(*font, Point{0, 0}, getText(), getColorProperty(), getEffectiveAlpha());
  Window::draw(context);
}

}  // namespace UI
