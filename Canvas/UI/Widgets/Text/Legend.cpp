#include "Canvas/UI/Widgets/Text/Legend.h"

#include <algorithm>
#include <cmath>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Cursor.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

namespace {

constexpr char kTextOnLeft[] = "Place Text on Left";
constexpr char kLabelOffset[] = "Text Labels Y Offset";

constexpr int kSwatchWidth = 15;
constexpr int kSwatchHeight = 4;
constexpr int kLabelGap = 8;
constexpr int kItemGap = 12;
constexpr int kLeftMargin = 14;
constexpr int kRightMargin = 13;
constexpr int kSwatchMargin = 8;
constexpr int kVerticalMargin = 6;
/// A click so far behind an entry still means it.
constexpr int kClickMargin = 6;

constexpr uint32_t kLegendColor = 0xFFAAAAAA;
constexpr uint32_t kOnFrameColor = 0xFF000000;
constexpr uint32_t kOffFrameColor = 0xFFFFFFFF;

}  // namespace

Legend::Legend(Frame* frame, Window* parent, const String& name) : Window(frame, parent, name) {
  AddStyledProperty<bool>(kTextOnLeft, Util::PropertyType::kBool, true, [this] { layoutItems(); });
  AddStyledProperty<int>(kLabelOffset, Util::PropertyType::kInt, 0, [this] { layoutItems(); });
  setCursor(Cursor(CursorKind::PointingHand));
  setEnabled(false);
}

Legend::~Legend() = default;

// Entries -------------------------------------------------------------------------------------------------

void Legend::addItem(uint32_t color, const String& text, const checked_value<uint32_t>& textColor) {
  const size_t index = m_items.size();
  if (index == m_params.size()) {
    m_params.push_back(std::make_unique<Controller::BoolParamMemory>(true));
    m_params.back()->ValueChangedSignal.connect([this](bool) { invalidate(); });
  }
  m_params[index]->SetValueAsEdit(true);

  auto label = std::make_unique<Text>(getFrame(), this, String("Legend Item %1").Arg(index), text);
  label->setOwnedByParent(false);
  label->SetPropertyValue<uint32_t>("Color", textColor.value_or(kLegendColor));
  label->setPreRendered(true);
  m_items.push_back({m_params[index].get(), {color}, std::move(label), {}, {}, {}, {}});
  layoutItems();
  invalidate();
}

void Legend::clearItems() {
  m_items.clear();
  layoutItems();
  invalidate();
}

void Legend::setItemParam(Controller::BoolParam* param, unsigned index) {
  if (index >= m_items.size() || !param) return;
  Item& item = m_items[index];
  item.param = param;
  item.changed =
      std::make_unique<ScopedConnection>(param->ValueChangedSignal.connect([this](bool) { invalidate(); }));
  item.destroyed = std::make_unique<ScopedConnection>(
      param->DestroyedSignal.connect([this, index] { m_items[index].param = m_params[index].get(); }));
  invalidate();
}

void Legend::setItemChecked(unsigned index, bool checked) {
  if (index >= m_items.size()) return;
  m_items[index].param->SetValueAsEdit(checked);
  invalidate();
}

void Legend::setItemColors(unsigned index, const std::vector<uint32_t>& colors) {
  if (index >= m_items.size()) return;
  m_items[index].colors = colors;
  invalidate();
}

void Legend::setItemFillFraction(unsigned index, const checked_value<float>& fraction) {
  if (index >= m_items.size()) return;
  m_items[index].fillFraction = fraction;
  invalidate();
}

// Layout --------------------------------------------------------------------------------------------------

bool Legend::isTextOnLeft() const {
  return GetProperty<bool>(kTextOnLeft).value_or(false);
}

void Legend::layoutItems() {
  const Font* const font = getCanvas()->getFont();
  const int lineHeight = font ? font->getLineHeight() : 0;
  // First of all, since the entries stand in the middle.
  setHeight(static_cast<unsigned>(std::max(kSwatchHeight + kSwatchMargin, lineHeight) + kVerticalMargin));

  m_totalWidth = m_items.empty() ? 0 : 1 - kItemGap;
  for (const Item& item : m_items)
    m_totalWidth += item.label->getRect().width() + kLabelGap + kSwatchWidth + kItemGap;

  int x = m_alignRight ? std::max(getRect().width() - 1 - kRightMargin - m_totalWidth, 0) : kLeftMargin;
  const bool textOnLeft = isTextOnLeft();
  for (Item& item : m_items) {
    const int labelWidth = item.label->getRect().width();
    placeLabel(item, textOnLeft ? x : x + kSwatchWidth + kLabelGap);
    placeSwatch(item, textOnLeft ? x + labelWidth + kLabelGap : x);
    x += labelWidth + kLabelGap + kSwatchWidth + kItemGap;
  }
  invalidate();
}

void Legend::placeLabel(Item& item, int left) {
  const Font* const font = getCanvas()->getFont();
  const int lineHeight = font ? font->getLineHeight() : 0;
  const int top = (getRect().height() - lineHeight) / 2 + GetProperty<int>(kLabelOffset).value_or(0);
  item.label->setRect(left, top, item.label->getWidth(), item.label->getHeight());
}

void Legend::placeSwatch(Item& item, int left) {
  item.swatch = Rect::fromSize(left, (getRect().height() - kSwatchHeight) / 2, kSwatchWidth, kSwatchHeight);
}

// Drawing -------------------------------------------------------------------------------------------------

void Legend::draw(DrawContext& context) {
  if (getRect().width() >= m_totalWidth)
    for (const Item& item : m_items) drawSwatch(context, item);
  Window::draw(context);
}

void Legend::drawSwatch(DrawContext& context, const Item& item) {
  const uint8_t alpha = getEffectiveAlpha();
  const Rect& swatch = item.swatch;
  if (!item.param->GetValue()) {
    context.fillRect(swatch, DrawContext::kOutline, kOffFrameColor, alpha);
    return;
  }
  context.fillRect({swatch.left - 1, swatch.right + 1, swatch.top - 1, swatch.bottom + 1},
                   DrawContext::kOutline, kOnFrameColor, alpha);
  const float wanted = item.fillFraction.value_or(1.0f);
  const float fraction = wanted > 0.0f ? std::min(wanted, 1.0f) : 0.0f;
  const int width = static_cast<int>(std::lround(static_cast<float>(swatch.width()) * fraction));
  const auto fill = [&](int from, int to, uint32_t color) {
    if (from < to)
      context.fillRect({swatch.left + from, swatch.left + to - 1, swatch.top, swatch.bottom},
                       DrawContext::kFill, color, alpha);
  };
  if (item.colors.size() == 1) {
    fill(0, width, item.colors[0]);
  } else if (item.colors.size() == 2) {
    fill(0, width / 2, item.colors[0]);
    fill(width / 2, width, item.colors[1]);
  }
}

/// Only the distance from the left counts: the first entry that ends behind the point is meant.
bool Legend::leftMouseDown(const Point& point, unsigned) {
  if (getRect().width() < m_totalWidth) return true;
  const bool textOnLeft = isTextOnLeft();
  for (size_t index = 0; index < m_items.size(); ++index) {
    const int end = m_items[index].label->getRect().right + 1 + (textOnLeft ? kLabelGap + kSwatchWidth : 0);
    if (point.x > end + kClickMargin) continue;
    itemClicked(static_cast<unsigned>(index));
    return true;
  }
  return false;
}

}  // namespace UI
