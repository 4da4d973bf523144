#include "Canvas/UI/Brackle/BrackleTab.h"

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"
#include "Canvas/UI/Properties/PropertySerializer.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI::Brackle {

namespace {

constexpr unsigned kFileTabHeight = 36;

/// By style.
constexpr const char* kTabPrefixes[] = {"", "Popover_", "File_"};

}  // namespace

Tab::Tab(Frame* frame, Window* parent, const String& name, const String& caption, Style style)
    : UI::Tab(frame, parent, name, caption, {}),
      m_gammaHandler(std::make_shared<GammaHandler>(GammaHandler::GammaMode::kFollow, frame)) {
  m_gammaHandler->getGammaChangedSignal().connect([this] { reloadImages(); }, this);
  getCanvas()->getPropertyTypes().AddNamedEnumProperty<Style>(*this, "Style", "TabStyle", style,
                                                              [this] { reloadImages(); });
  setRect(getRect().left, getRect().top, 105, getHeight());
  Tab::applyStateColors();
}

void Tab::reloadImages() {
  const char* const prefix = kTabPrefixes[static_cast<size_t>(getStyle())];
  const auto load = [&](const char* state) {
    const auto piece = [&](const char* place) {
      return Image::create(String("png/Tab_%1%2_%3.png").Arg(prefix).Arg(state).Arg(place),
                           m_gammaHandler->getGamma());
    };
    return ImageStrip{piece("Left"), piece("Center"), piece("Right")};
  };
  m_active = load("Active");
  m_inactive = load("Inactive");
  if (getStyle() == Style::kFile)
    setHeight(kFileTabHeight);
  else if (m_active.start->hasPixels())
    setHeight(m_active.start->getHeight());
  invalidate();
}

void Tab::draw(DrawContext& context) {
  (isSelected() ? m_active : m_inactive).draw(context, {0, 0}, getRect().width(), false, getEffectiveAlpha());
  Window::draw(context);
}

void Tab::enabledChanged() {
  const uint8_t alpha = isEnabled() ? 255 : 153;
  setAlpha(alpha);
  getCaptionText()->setAlpha(alpha);
}

void Tab::captionChanged() {
  Text& caption = *getCaptionText();
  const bool isFile = getStyle() == Style::kFile;
  const auto chosenOr = [this](const char* property, int usual) {
    const int chosen = GetProperty<int>(property).value_or(0);
    return chosen != 0 ? chosen : usual;
  };
  const int middle = (getRect().width() - caption.getRect().width()) / 2;
  caption.setRect(chosenOr("Caption X Offset", isFile ? 30 : middle),
                  chosenOr("Caption Y Offset", isFile ? 8 : 6), caption.getWidth(), caption.getHeight());
}

void Tab::applyStateColors() {
  const char* const key = isSelected() && isEnabled() ? "TabTextActiveColor" : "TabTextInactiveColor";
  getCaptionText()->SetPropertyValue<uint32_t>("Color", getPaletteColor(key).value_or(0));
  getCaptionText()->setDropShadow(getPaletteColor("ClockTextShadowColor"), {0, 1});
}

}  // namespace UI::Brackle
