#include "Canvas/UI/Brackle/BrackleMouseOverOnOffButton.h"

#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI::Brackle {

namespace {

constexpr char kNormalOffColor[] = "Normal Off Color";
constexpr char kHighlightedOffColor[] = "Highlighted Off Color";
constexpr char kNormalOnColor[] = "Normal On Color";
constexpr char kHighlightedOnColor[] = "Highlighted On Color";

/// Ids of the Canvas's fonts.
constexpr unsigned kTitleFont = 11;
constexpr unsigned kSubtitleFont = 17;

}  // namespace

MouseOverOnOffButton::MouseOverOnOffButton(Frame* frame, Window* parent, const String& name,
                                           const String& off, const String& offHover, const String& on,
                                           const String& onHover, const String& offPressed,
                                           const String& onPressed, Controller::BoolParam* param,
                                           bool centered)
    : OnOffButton(frame, parent, name, param), m_centered(centered) {
  addProperties();
  if (!off.IsEmpty()) {
    m_off.normal = Image::create(off);
    m_off.hovered = Image::create(offHover);
    m_on.normal = Image::create(on);
    m_on.hovered = Image::create(onHover);
  }
  m_off.pressed = offPressed.IsEmpty() ? m_off.hovered : Image::create(offPressed);
  m_on.pressed = onPressed.IsEmpty() ? m_on.hovered : Image::create(onPressed);

  m_title = new Text(frame, this, "Title Text", String(), kTitleFont, kSave);
  m_subtitle = new UI::MultiText(frame, this, "Subtitle Text", String(), kSubtitleFont);
  const auto showTexts = [this] {
    m_title->setText(GetProperty<String>("Title").value_or(String()));
    m_subtitle->setText(GetProperty<String>("Subtitle").value_or(String()));
  };
  AddStyledProperty<String>("Title", Util::PropertyType::kString, "", showTexts);
  AddStyledProperty<String>("Subtitle", Util::PropertyType::kString, "", showTexts);
  showTexts();
  setWantsMouseMoves(true);
  MouseOverOnOffButton::paletteChanged();
}

void MouseOverOnOffButton::addProperties() {
  using namespace Util::PropertyType;
  const auto recolor = [this] { paletteChanged(); };
  AddStyledProperty<uint32_t>(kNormalOffColor, kColor, 0xFF7E7E7E, recolor);
  AddStyledProperty<uint32_t>(kHighlightedOffColor, kColor, 0xFFFFFFFF, recolor);
  AddStyledProperty<uint32_t>(kNormalOnColor, kColor, 0xFF1EA2C9, recolor);
  AddStyledProperty<uint32_t>(kHighlightedOnColor, kColor, 0xFF41CAFF, recolor);
  AddStyledProperty<uint32_t>("Text Shadow Color", kColor, 0xFF0D0D0D, recolor);
  AddStyledProperty<String>("Image Base Name", kString, "", [this] { imageBaseNameChanged(); });
}

void MouseOverOnOffButton::imageBaseNameChanged() {
  const String base = GetProperty<String>("Image Base Name").value_or(String());
  if (base.IsEmpty()) return;
  m_off.normal = Image::create(base + "Off.png");
  m_off.hovered = Image::create(base + "OffHover.png");
  m_off.pressed = Image::create(base + "OffClick.png");
  m_on.normal = Image::create(base + "On.png");
  m_on.hovered = Image::create(base + "OnHover.png");
  m_on.pressed = Image::create(base + "OnClick.png");
  invalidate();
}

void MouseOverOnOffButton::setTitle(const String& title) {
  SetPropertyValue<String>("Title", title);
}
void MouseOverOnOffButton::setSubtitle(const String& subtitle) {
  SetPropertyValue<String>("Subtitle", subtitle);
}

void MouseOverOnOffButton::paletteChanged() {
  const auto read = [this](const char* property) { return GetProperty<uint32_t>(property).value_or(0); };
  m_off.normalColor = read(kNormalOffColor);
  m_off.highlightedColor = read(kHighlightedOffColor);
  m_on.normalColor = read(kNormalOnColor);
  m_on.highlightedColor = read(kHighlightedOnColor);
  updateTextColor();
}

void MouseOverOnOffButton::paramValueChanged(bool value) {
  OnOffButton::paramValueChanged(value);
  updateTextColor();
}

void MouseOverOnOffButton::setHovered(bool hovered) {
  m_hovered = hovered;
  updateTextColor();
}

void MouseOverOnOffButton::updateTextColor() {
  const Look& look = currentLook();
  const uint32_t color = m_hovered ? look.highlightedColor : look.normalColor;
  m_title->SetPropertyValue<uint32_t>("Color", color);
  m_subtitle->SetPropertyValue<uint32_t>("Color", color);
  m_title->setDropShadow(GetProperty<uint32_t>("Text Shadow Color").value_or(0), {0, 1});
  invalidate();
}

/// Without pictures there is no button, and no texts.
void MouseOverOnOffButton::draw(DrawContext& context) {
  const Look& look = currentLook();
  const std::shared_ptr<Image>& image = isPressed() ? look.pressed : m_hovered ? look.hovered : look.normal;
  if (!image) return;
  const Size size = image->getSize();
  context.drawImage(
      image,
      Point{m_centered ? (getRect().width() - size.width) / 2 : 0, (getRect().height() - size.height) / 2},
      getEffectiveAlpha());
  Window::draw(context);
}

}  // namespace UI::Brackle
