#include "Canvas/UI/Widgets/Lists/TreeListItem.h"

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Basics/UTF8.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Widgets/Lists/TreeList.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

namespace {

constexpr unsigned kWidth = 600;
/// Where the texts begin: so far behind the middle of the box, and below the top of the row.
constexpr int kNameOffset = 10;
constexpr int kTextTop = 2;
constexpr int kDetailsGap = 20;

constexpr uint32_t kYellow = 0xFFFFFF00;
constexpr uint8_t kBandAlpha = 136;

Rect inset(const Rect& rect, int by) {
  return {rect.left + by, rect.right - by, rect.top + by, rect.bottom - by};
}

int nameStart(const TreeNode& node) {
  return TreeListItem::kIndent * static_cast<int>(node.depth) + kNameOffset;
}

}  // namespace

TreeListItem::TreeListItem(Frame* frame, Window* parent, const String& name,
                           const std::shared_ptr<TreeNode>& node)
    : Window(frame, parent, name), m_node(node) {
  setRect(0, 0, kWidth, kHeight);
}

Rect TreeListItem::getExpanderRect() const {
  const auto node = m_node.lock();
  const int x = node ? kIndent * static_cast<int>(node->depth) : 0;
  const int y = static_cast<int>(getHeight()) / 2;
  return {x - 4, x + 4, y - 4, y + 4};
}

bool TreeListItem::leftMouseDown(const Point& point, unsigned) {
  const auto node = m_node.lock();
  if (node && !node->children.empty() && getExpanderRect().contains(point))
    expanderClicked();
  else
    clicked();
  return true;
}

void TreeListItem::draw(DrawContext& context) {
  const auto node = m_node.lock();
  Font* const font = getCanvas()->getFont();
  if (!node || !font) return;
  if (node->selected) {
    context.fillRect({0, static_cast<int>(getWidth()) - 1, 0, static_cast<int>(getHeight()) - 1},
                     DrawContext::kFill, kGrey, kBandAlpha);
  }
  drawExpander(context, *node);
  drawMatch(context, *node, *font);
  drawName(context, *node, *font);
  drawDetails(context, *node, *font);
}

void TreeListItem::drawExpander(DrawContext& context, const TreeNode& node) {
  const bool opens = !node.children.empty();
  const Rect box = opens ? getExpanderRect() : inset(getExpanderRect(), 2);
  context.fillRect(box, DrawContext::kOutline, opens ? kBlack : kGrey, 255);
  context.fillRect(inset(box, 1), DrawContext::kFill, kWhite, 255);
  if (!opens) return;
  const Point middle{box.left + 4, box.top + 4};
  context.drawLine({middle.x - 2, middle.y}, {middle.x + 2, middle.y}, kBlack, false, 255);
  if (node.collapsed)
    context.drawLine({middle.x, middle.y - 2}, {middle.x, middle.y + 2}, kBlack, false, 255);
}

/// Marks the part of the name that was searched for. Its first character is measured behind what precedes it,
/// since letters may stand closer together than each alone is wide.
void TreeListItem::drawMatch(DrawContext& context, const TreeNode& node, Font& font) {
  const String& wanted = node.tree->getSearchText();
  if (wanted.IsEmpty()) return;
  const checked_value<unsigned> start = node.name.ToLower().Find(wanted.CStr());
  if (!start) return;
  const float scale = context.getBackingScale();
  const auto firstEnd = static_cast<unsigned>(UTF8::endOfCharacter(node.name.CStr(), *start));
  const int left = nameStart(node) + font.measureText(node.name.Left(firstEnd), scale) -
                   font.measureText(node.name.Mid(*start, firstEnd - *start), scale);
  const int width = font.measureText(node.name.Mid(*start, wanted.Length()), scale);
  context.fillRect({left - 1, left + width, 0, static_cast<int>(getHeight()) - 1}, DrawContext::kFill,
                   kYellow, kBandAlpha);
}

void TreeListItem::drawName(DrawContext& context, const TreeNode& node, Font& font) {
  if (node.name.IsEmpty()) return;
  const float scale = context.getBackingScale();
  const uint32_t color = getColorProperty();
  if (!m_name.bits || m_name.font != &font || m_name.color != color || m_name.scale != scale) {
    const Size size{font.measureText(node.name, scale), font.getLineHeight()};
    m_name = {&font, color, scale, Text::renderToBitmap(node.name, &font, size, color, {}, {}, scale)};
  }
  context.drawDIBits(m_name.bits, m_name.bits->getLogicalRect(), {nameStart(node), kTextTop}, 255);
}

void TreeListItem::drawDetails(DrawContext& context, const TreeNode& node, Font& font) {
  const float scale = context.getBackingScale();
  const String layoutKey = node.getWindow() ? node.getWindow()->getLayoutKey() : String();
  if (!layoutKey.IsEmpty()) {
    const int left = nameStart(node) + kDetailsGap + font.measureText(node.name, scale);
    context.drawText(font, {left, kTextTop}, layoutKey, getColorProperty(), 255);
  }
  const String value = node.getPropertyText().value_or(String());
  if (value.IsEmpty()) return;
  const int right = static_cast<int>(getWidth()) - 1 - nameStart(node);
  context.drawText(font, {right - font.measureText(value, scale), kTextTop}, value, getColorProperty(), 255);
}

}  // namespace UI
