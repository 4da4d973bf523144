#include "Canvas/UI/Brackle/BrackleGradientBackground.h"

namespace UI::Brackle {

namespace {

constexpr char kGradientStart[] = "Color Gradient Start";
constexpr char kGradientEnd[] = "Color Gradient End";
constexpr uint32_t kLightGrey = 0x00DFDFDF;

}  // namespace

GradientBackground::GradientBackground(Frame* frame, Window* parent, const String& name)
    : Window(frame, parent, name), m_table(getHueSpectrum()) {
  AddStyleClass("GradientBackground");
  for (const char* property : {kGradientStart, kGradientEnd})
    AddStyledProperty<uint32_t>(property, Util::PropertyType::kColor, kLightGrey, [this] { restyle(); });
}

void GradientBackground::rebuildGradient() {
  const uint32_t start = GetProperty<uint32_t>(kGradientStart).value_or(0);
  const uint32_t end = GetProperty<uint32_t>(kGradientEnd).value_or(0);
  if (start != 0 && end != 0) m_table = makeGradientTable(start, end, getRect().height());
}

void GradientBackground::restyle() {
  rebuildGradient();
  invalidate();
}

void GradientBackground::draw(DrawContext& context) {
  drawGradientTable(context, m_table, {getRect().width(), getRect().height()}, getEffectiveAlpha());
}

}  // namespace UI::Brackle
