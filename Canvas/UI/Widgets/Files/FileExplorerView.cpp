#include "Canvas/UI/Widgets/Files/FileExplorerView.h"

#include <algorithm>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/DefaultWidgetCreators.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Properties/NamedEnums.h"
#include "Canvas/UI/Properties/PropertySerializer.h"
#include "Canvas/UI/Widgets/Containers/ScrollBar.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/TextUtil.h"

namespace UI {

namespace {

constexpr char kPathSeparator = '|';
/// Between the view and a scroll bar beside it.
constexpr int kScrollBarGap = 3;

unsigned divideRoundingUp(int number, int divisor) {
  return static_cast<unsigned>(std::max(number + divisor - 1, 0) / divisor);
}

}  // namespace

FileExplorerView::FileExplorerView(Frame* frame, Window* parent, const String& name, Util::ConfigFile* config,
                                   const String& configKey, const String&, const Bits& collapsedMark,
                                   const Bits& secondIcon, const Bits& expandedMark, const Bits& markSizeIcon,
                                   const Bits& fifthIcon, const Bits& folderIcon, bool scrollBarOutside)
    : Window(frame, parent, name), m_config(config), m_configKey(configKey) {
  m_model.setFileSorter([this](std::vector<FileExplorerNode::FileEntry>& files) { sortFiles(files); });
  createScrollBar(scrollBarOutside);
  setIcons(collapsedMark, secondIcon, expandedMark, markSizeIcon, fifthIcon, folderIcon);
  if (markSizeIcon) m_markWidth = markSizeIcon->getLogicalRect().width();
  addProperties();
}

void FileExplorerView::createScrollBar(bool outside) {
  Window* const parent = outside ? getParent() : this;
  m_scrollBar = getCanvas()->getWidgetCreators().createScrollBar(getFrame(), parent, "Scroll Bar", kVertical);
  if (!m_scrollBar) return;
  m_scrollBar->positionChanged.connectMember(this, &FileExplorerView::onScrollBarPositionChanged);
  // The common parent may destroy it before this view.
  if (outside) m_scrollBar->DestroyedSignal.connect([this] { m_scrollBar = nullptr; }, this);
}

void FileExplorerView::addProperties() {
  using namespace Util::PropertyType;
  getCanvas()->getPropertyTypes().EnsureNamedEnumType<DefaultFont>("Text Font");
  AddStyledProperty<DefaultFont>("Text Font", "Text Font", DEFAULTFONT_NORMAL, [this] {
    m_fileFont = m_folderFont = GetProperty<DefaultFont>("Text Font").value_or(DEFAULTFONT_NORMAL);
    invalidate();
  });
  m_selectedTextColor = m_textColor = m_alternateRowColor = 0xFFFFFFFF;
  m_outlineColor = m_selectedFillColor = 0xFF00FF00;
  m_highlightFillColor = 0xFF008800;
  addColorProperty("Selected Text Color", m_selectedTextColor);
  addColorProperty("Text Color", m_textColor);
  addColorProperty("Outline Color", m_outlineColor);
  addColorProperty("Selected Fill Color", m_selectedFillColor);
  addColorProperty("Highlight Fill Color", m_highlightFillColor);
  AddStyledProperty<uint32_t>("Selected Fill Alpha", kUInt, m_selectedFillAlpha, [this] {
    m_selectedFillAlpha = GetProperty<uint32_t>("Selected Fill Alpha").value_or(m_selectedFillAlpha);
    invalidate();
  });
  AddStyledProperty<Point>("Built-in Icon Offset", kPoint, m_placeIconOffset, [this] {
    m_placeIconOffset = GetProperty<Point>("Built-in Icon Offset").value_or(m_placeIconOffset);
    invalidate();
  });
  AddStyledProperty<int>("Text X-Offset", kInt, m_textXOffset, [this] {
    m_textXOffset = GetProperty<int>("Text X-Offset").value_or(m_textXOffset);
    invalidate();
  });
  AddStyledProperty<bool>("Allow Enter Functionality", kBool, m_allowEnter, [this] {
    m_allowEnter = GetProperty<bool>("Allow Enter Functionality").value_or(m_allowEnter);
  });
  AddStyledProperty<bool>("Use Alternate Row Background Colors", kBool, m_alternateRows, [this] {
    m_alternateRows = GetProperty<bool>("Use Alternate Row Background Colors").value_or(m_alternateRows);
    invalidate();
  });
  addColorProperty("Alternate Row Background Color", m_alternateRowColor);
}

void FileExplorerView::addColorProperty(const char* name, checked_value<uint32_t>& color) {
  AddStyledProperty<uint32_t>(name, Util::PropertyType::kColor, *color, [this, name, &color] {
    color = GetProperty<uint32_t>(name);
    invalidate();
  });
}

// Look ----------------------------------------------------------------------------------------------------

void FileExplorerView::setIcons(const Bits& collapsedMark, const Bits& secondIcon, const Bits& expandedMark,
                                const Bits& markSizeIcon, const Bits& fifthIcon, const Bits& folderIcon) {
  m_collapsedMark = collapsedMark;
  m_secondIcon = secondIcon;
  m_expandedMark = expandedMark;
  m_markSizeIcon = markSizeIcon;
  m_fifthIcon = fifthIcon;
  m_folderIcon = folderIcon;
}

void FileExplorerView::colorizeIcons(uint32_t color) {
  for (const Bits& icon :
       {m_collapsedMark, m_secondIcon, m_expandedMark, m_markSizeIcon, m_fifthIcon, m_folderIcon}) {
    DIBits::colorize(icon.get(), color, false);
  }
}

void FileExplorerView::setFileIcons(const Bits& selectedIcon, const Bits& icon) {
  m_selectedFileIcon = selectedIcon;
  m_fileIcon = icon;
}

void FileExplorerView::setColors(const checked_value<uint32_t>& text,
                                 const checked_value<uint32_t>& selectedText,
                                 const checked_value<uint32_t>& highlightFill,
                                 const checked_value<uint32_t>& selectedFill,
                                 const checked_value<uint32_t>& outline) {
  m_textColor = text;
  m_selectedTextColor = selectedText;
  m_highlightFillColor = highlightFill;
  m_selectedFillColor = selectedFill;
  m_outlineColor = outline;
}

void FileExplorerView::setFonts(unsigned fileFont, unsigned folderFont, unsigned highlightedFont) {
  m_fileFont = fileFont;
  m_folderFont = folderFont;
  m_highlightedFont = highlightedFont;
}

void FileExplorerView::setOutlineWidth(unsigned width) {
  if (width == m_outlineWidth) return;
  m_outlineWidth = width;
  invalidate();
}

void FileExplorerView::setShowFolderIcons(bool show) {
  if (show == m_showFolderIcons) return;
  m_showFolderIcons = show;
  invalidate();
}

void FileExplorerView::setMarksOnlyWithSubfolders(bool only) {
  if (only == m_marksOnlyWithSubfolders) return;
  m_marksOnlyWithSubfolders = only;
  invalidate();
}

// Rows ----------------------------------------------------------------------------------------------------

void FileExplorerView::setRootPath(const String& folder) {
  m_model.setRootPath(folder);
  m_firstRow = 0;
  refresh();
}

void FileExplorerView::addPlace(const String& name, const Bits& selectedIcon, const Bits& icon) {
  m_model.addPlace(name, selectedIcon, icon);
}

void FileExplorerView::refresh() {
  m_model.buildRows(m_rows);
  updateScrollBar();
  invalidate();
}

void FileExplorerView::rescan() {
  m_model.refresh(false);
  applyExpandedPaths();
  refresh();
}

checked_value<unsigned> FileExplorerView::findRowByPath(const String& path) const {
  const auto found =
      std::find_if(m_rows.begin(), m_rows.end(), [&](const Row& row) { return row.path == path; });
  if (found == m_rows.end()) return {};
  return static_cast<unsigned>(found - m_rows.begin());
}

void FileExplorerView::sortFiles(std::vector<FileExplorerNode::FileEntry>& files) {
  std::sort(files.begin(), files.end(), FileExplorer::fileEntryLess);
}

// The folders that the user has opened --------------------------------------------------------------------

void FileExplorerView::loadExpandedPaths() {
  if (m_config) m_expandedPaths = Util::SplitString(kPathSeparator, m_config->GetString(m_configKey, ""));
}

void FileExplorerView::saveExpandedPaths() const {
  if (!m_config) return;
  std::vector<String> paths = m_expandedPaths;
  std::erase_if(paths, [](const String& path) { return path.Find(kPathSeparator).has_value(); });
  m_config->SetString(m_configKey, String::Join(String(&kPathSeparator, 1), paths));
}

bool FileExplorerView::isExpandedPath(const String& path) const {
  return std::find(m_expandedPaths.begin(), m_expandedPaths.end(), path) != m_expandedPaths.end();
}

void FileExplorerView::removeExpandedPath(const String& path) {
  std::erase(m_expandedPaths, path);
}

// Geometry ------------------------------------------------------------------------------------------------

/// What of the rows doesn't fit, in pixels; negative when there is room left.
int FileExplorerView::getOverflow() const {
  return static_cast<int>(m_rows.size()) * kRowHeight - static_cast<int>(getHeight());
}

int FileExplorerView::getScrollBarWidth() const {
  const bool takesRoom = m_scrollBar && m_scrollBar->getParent() == this && m_scrollBar->isVisible();
  return takesRoom ? static_cast<int>(m_scrollBar->getWidth()) : 0;
}

unsigned FileExplorerView::getVisibleRowCount() const {
  return divideRoundingUp(static_cast<int>(getHeight()), kRowHeight);
}

Rect FileExplorerView::getRowRect(unsigned row) const {
  const int top = (static_cast<int>(row) - static_cast<int>(m_firstRow)) * kRowHeight;
  return Rect::fromSize(0, top, static_cast<int>(getWidth()) - getScrollBarWidth(), kRowHeight);
}

FileExplorerView::MarkSpan FileExplorerView::getMarkSpan(unsigned row) const {
  if (row >= m_rows.size()) return {999, 999};
  const int left = (m_markWidth + 2) * (static_cast<int>(m_rows[row].depth) - 1);
  return {left, left + m_markWidth + 1};
}

checked_value<unsigned> FileExplorerView::hitTestMark(const Point& point) const {
  const checked_value<unsigned> row = rowAt(point);
  if (!row || !m_rows[*row].isFolder) return {};
  const MarkSpan mark = getMarkSpan(*row);
  return point.x >= mark.left && point.x <= mark.right ? row : checked_value<unsigned>();
}

checked_value<unsigned> FileExplorerView::rowAt(const Point& point) const {
  if (point.x < 0 || point.x >= static_cast<int>(getWidth()) || point.y < 0) return {};
  const unsigned band = static_cast<unsigned>(point.y / kRowHeight);
  if (band >= getVisibleRowCount() || m_firstRow + band >= m_rows.size()) return {};
  return m_firstRow + band;
}

// Scrolling -----------------------------------------------------------------------------------------------

void FileExplorerView::layout() {
  if (!m_scrollBar) return;
  const int width = static_cast<int>(getWidth());
  const unsigned height = getHeight();
  m_scrollBar->setHeight(height);
  m_scrollBar->setRange(m_scrollBar->getRange(), m_scrollBar->getPosition(), static_cast<int>(height));
  const unsigned barWidth = m_scrollBar->getWidth();
  if (m_scrollBar->getParent() == this) {
    m_scrollBar->setRect(width - static_cast<int>(barWidth), 0, barWidth, height);
  } else {
    m_scrollBar->setRectInFrame(getFramePosition().x + width + kScrollBarGap, getFramePosition().y, barWidth,
                                height);
  }
  updateScrollBar();
}

/// The first row stays where the bar can reach it, so that a list that got shorter doesn't leave the view
/// empty.
void FileExplorerView::updateScrollBar() {
  const int overflow = getOverflow();
  m_firstRow = std::min(m_firstRow, divideRoundingUp(overflow, kRowHeight));
  if (!m_scrollBar) return;
  m_scrollBar->setRange({0, overflow}, static_cast<int>(m_firstRow) * kRowHeight, m_scrollBar->getPageSize());
  if (overflow >= 0)
    m_scrollBar->show();
  else
    m_scrollBar->hide();
}

void FileExplorerView::onScrollBarPositionChanged(unsigned position) {
  m_firstRow = divideRoundingUp(static_cast<int>(position), kRowHeight);
  invalidate();
  scrolled();
}

void FileExplorerView::ensureRowVisible(unsigned row) {
  const int fullRows = static_cast<int>(getHeight()) / kRowHeight;
  if (getOverflow() < 0 || fullRows == 0 || row >= m_rows.size()) return;
  const int wanted = static_cast<int>(row);
  const int first = static_cast<int>(m_firstRow);
  const int moved = std::clamp(first, std::max(wanted - fullRows + 1, 0), wanted);
  if (moved == first) return;
  m_firstRow = static_cast<unsigned>(moved);
  updateScrollBar();
  invalidate();
}

void FileExplorerView::scrollToPath(const String& path) {
  if (const checked_value<unsigned> row = findRowByPath(path)) ensureRowVisible(*row);
}

void FileExplorerView::scrollToCurrent() {
  const checked_value<String> file = getLastSelectedFile();
  const checked_value<String> current = file ? file : getLastSelectedFolder();
  if (current) scrollToPath(*current);
}

}  // namespace UI
