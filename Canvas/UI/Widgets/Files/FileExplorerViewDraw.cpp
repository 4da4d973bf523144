#include <algorithm>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Widgets/Files/FileExplorerView.h"

namespace UI {

namespace {

// For colours that somebody has taken away.
constexpr uint32_t kNameColor = 0xFFFFFFFF;
constexpr uint32_t kSelectedFillColor = 0xFF00FF00;
constexpr uint32_t kHighlightFillColor = 0xFF008800;
constexpr uint32_t kOutlineColor = 0xFF00FF00;

constexpr int kFileIconTop = 3;
/// Between a picture and the text behind it.
constexpr int kIconGap = 5;

Rect sizeOf(const std::shared_ptr<DIBits>& bits) {
  return bits ? bits->getLogicalRect() : Rect::fromSize(0, 0, 0, 0);
}

}  // namespace

void FileExplorerView::draw(DrawContext& context) {
  const unsigned end =
      std::min(static_cast<unsigned>(m_rows.size()), getFirstVisibleRow() + getVisibleRowCount());
  for (unsigned row = getFirstVisibleRow(); row < end; ++row) drawRow(context, row);
  drawOutline(context);
  Window::draw(context);
}

FileExplorerView::RowState FileExplorerView::getState(const Row& row) const {
  const bool isSelected = row.isFolder ? isFolderSelected(row.path) : isFileSelected(row.path);
  return {isSelected, highlightedPath && *highlightedPath == row.path};
}

void FileExplorerView::drawRow(DrawContext& context, unsigned index) {
  const Row& row = m_rows[index];
  const RowState state = getState(row);
  drawRowFills(context, index, state);
  const int left = row.isFolder  ? drawFolderIcons(context, index)
                   : row.isPlace ? drawPlaceIcons(context, index, state)
                                 : drawFileIcons(context, index, state);

  const unsigned fontId = row.isFolder ? m_folderFont : state.isHighlighted ? m_highlightedFont : m_fileFont;
  Font* const font = getCanvas()->getFont(fontId);
  if (!font) return;
  const int top = getRowRect(index).top + kRowHeight / 2 - font->getLineHeight() / 2 + m_textYOffset;
  const String name = FileExplorer::toReadableText(row.name);
  const String text = markedPath && *markedPath == row.path ? "*" + name : name;
  const uint32_t color = (state.isSelected ? m_selectedTextColor : m_textColor).value_or(kNameColor);
  context.drawText(*font, {left, top}, text, color, getEffectiveAlpha());
}

void FileExplorerView::drawRowFills(DrawContext& context, unsigned index, const RowState& state) {
  const Rect rect = getRowRect(index);
  const uint32_t alpha = getEffectiveAlpha();
  const uint32_t fillAlpha = alpha > m_selectedFillAlpha ? alpha - m_selectedFillAlpha : 0;
  const uint32_t highlightColor = m_highlightFillColor.value_or(kHighlightFillColor);
  if (m_alternateRows && index % 2 == 0)
    context.fillRect(rect, DrawContext::kFill, *m_alternateRowColor, alpha);
  if (state.isSelected)
    context.fillRect(rect, DrawContext::kFill, m_selectedFillColor.value_or(kSelectedFillColor), fillAlpha);
  if (state.isHighlighted && (m_rows[index].isFolder || !state.isSelected))
    context.fillRect(rect, DrawContext::kFill, highlightColor, fillAlpha);
  if (isDropTarget(index)) context.fillRect(rect, DrawContext::kOutline, highlightColor, fillAlpha);
}

bool FileExplorerView::isDropTarget(unsigned row) const {
  return m_press && m_press->hoverRow && *m_press->hoverRow == row && !(m_rows[row].path == m_press->path);
}

int FileExplorerView::drawFolderIcons(DrawContext& context, unsigned index) {
  const Row& row = m_rows[index];
  const MarkSpan span = getMarkSpan(index);
  const int top = getRowRect(index).top;
  const auto drawCentred = [&](const Bits& bits, int left) {
    const Rect size = sizeOf(bits);
    context.drawDIBits(bits, size, {left, top + (kRowHeight - size.height()) / 2}, getEffectiveAlpha());
  };
  const Bits& mark = row.expanded ? m_expandedMark : m_collapsedMark;
  if (!m_marksOnlyWithSubfolders || row.hasSubfolders) drawCentred(mark, span.left + 4);
  if (!m_showFolderIcons) return span.right + 6;
  drawCentred(m_folderIcon, span.left + 5 + sizeOf(mark).width());
  return span.right + 6 + sizeOf(m_folderIcon).width();
}

int FileExplorerView::drawFileIcons(DrawContext& context, unsigned index, const RowState& state) {
  const int left = getMarkSpan(index).left;
  const int textLeft = left + 3 + m_textXOffset;
  if (!m_selectedFileIcon || !m_fileIcon) return textLeft;
  const Bits& icon = state.isSelected ? m_selectedFileIcon : m_fileIcon;
  context.drawDIBits(icon, sizeOf(icon), {left + 5, getRowRect(index).top + kFileIconTop},
                     getEffectiveAlpha());
  return textLeft + sizeOf(m_selectedFileIcon).width() + kIconGap;
}

int FileExplorerView::drawPlaceIcons(DrawContext& context, unsigned index, const RowState& state) {
  const int left = getMarkSpan(index).left;
  const int top = getRowRect(index).top;
  if (m_selectedFileIcon && m_fileIcon) drawFileIcons(context, index, state);
  Bits selectedIcon, icon;
  m_model.getPlaceIcons(m_rows[index].name, selectedIcon, icon);
  if (!selectedIcon || !icon) return left + 3;
  const Bits& drawn = state.isSelected ? selectedIcon : icon;
  context.drawDIBits(drawn, sizeOf(drawn), {left + m_placeIconOffset.x, top + m_placeIconOffset.y},
                     getEffectiveAlpha());
  return left + 3 + sizeOf(drawn).width() + kIconGap;
}

void FileExplorerView::drawOutline(DrawContext& context) {
  Rect ring = Rect::fromSize(0, 0, static_cast<int>(getWidth()), static_cast<int>(getHeight()));
  for (unsigned i = 0; i < m_outlineWidth && !ring.isEmpty(); ++i) {
    context.fillRect(ring, DrawContext::kOutline, m_outlineColor.value_or(kOutlineColor),
                     getEffectiveAlpha());
    ring = {ring.left + 1, ring.right - 1, ring.top + 1, ring.bottom - 1};
  }
}

}  // namespace UI
