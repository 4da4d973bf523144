#include <algorithm>
#include <unordered_set>
#include <utility>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Widgets/Containers/ScrollBar.h"
#include "Canvas/UI/Widgets/Files/FileExplorerView.h"
#include "qBBase/Util/Path.h"

namespace UI {

namespace {

/// With one of these, a click adds to the selection.
constexpr unsigned kSelectionFlags = kShiftFlag | kControlFlag;
/// In pixels. A hand that slips by less has clicked, and moves no files.
constexpr float kFileDragDistance = 3.0f;

bool contains(const std::vector<String>& paths, const String& path) {
  return std::find(paths.begin(), paths.end(), path) != paths.end();
}

checked_value<String> lastOf(const std::vector<String>& paths) {
  return paths.empty() ? checked_value<String>() : checked_value<String>(paths.back());
}

}  // namespace

// Selection -----------------------------------------------------------------------------------------------

void FileExplorerView::setMultipleSelection(bool multiple) {
  if (multiple == m_multipleSelection) return;
  m_multipleSelection = multiple;
  invalidate();
}

checked_value<String> FileExplorerView::getLastSelectedFile() const {
  return lastOf(m_selectedFiles);
}
checked_value<String> FileExplorerView::getLastSelectedFolder() const {
  return lastOf(m_selectedFolders);
}

checked_value<unsigned> FileExplorerView::getCurrentRow() const {
  const checked_value<String> file = getLastSelectedFile();
  const checked_value<String> folder = getLastSelectedFolder();
  const auto found = std::find_if(m_rows.begin(), m_rows.end(), [&](const Row& row) {
    return (file && row.path == *file) || (folder && row.path == *folder);
  });
  if (found == m_rows.end()) return {};
  return static_cast<unsigned>(found - m_rows.begin());
}

void FileExplorerView::addSelectedFile(const checked_value<String>& path) {
  if (!isFileSelected(*path)) m_selectedFiles.push_back(*path);
}
void FileExplorerView::addSelectedFolder(const checked_value<String>& path) {
  if (!isFolderSelected(*path)) m_selectedFolders.push_back(*path);
}
void FileExplorerView::removeSelectedFile(const String& path) {
  std::erase(m_selectedFiles, path);
}
bool FileExplorerView::isFileSelected(const String& path) const {
  return contains(m_selectedFiles, path);
}
bool FileExplorerView::isFolderSelected(const String& path) const {
  return contains(m_selectedFolders, path);
}

void FileExplorerView::extendFileSelection() {
  const std::unordered_set<String> selected(m_selectedFiles.begin(), m_selectedFiles.end());
  const auto isSelected = [&](const Row& row) { return selected.count(row.path) != 0; };
  const auto first = std::find_if(m_rows.begin(), m_rows.end(), isSelected);
  const auto last = std::find_if(m_rows.rbegin(), m_rows.rend(), isSelected).base();
  for (auto row = first; row < last; ++row) {
    if (!row->isFolder && !isSelected(*row)) m_selectedFiles.push_back(row->path);
  }
}

bool FileExplorerView::isLastSelectedAPlace() const {
  return !m_selectedFiles.empty() && m_model.isPlace(m_selectedFiles.back());
}

bool FileExplorerView::isLastSelectedVisible() const {
  if (m_selectedFiles.empty()) return false;
  const size_t end = std::min<size_t>(m_rows.size(), m_firstRow + getVisibleRowCount());
  for (size_t row = m_firstRow; row < end; ++row) {
    if (!m_rows[row].isPlace && m_rows[row].path == m_selectedFiles.back()) return true;
  }
  return false;
}

bool FileExplorerView::hasDeletableSelection() const {
  return hasSelectedFolders() || std::any_of(m_selectedFiles.begin(), m_selectedFiles.end(),
                                             [&](const String& path) { return !m_model.isPlace(path); });
}

void FileExplorerView::clearSelection() {
  clearSelectedFiles();
  clearSelectedFolders();
}

void FileExplorerView::select(const Row& row) {
  if (row.isFolder)
    addSelectedFolder(row.path);
  else
    addSelectedFile(row.path);
  invalidate();
}

bool FileExplorerView::announceSelection(const Row& row) {
  const WindowGuard self(this);
  (row.isFolder ? folderSelected : fileSelected)(row.path, row.isPlace);
  if (self.isAlive()) selectionChanged();
  return self.isAlive();
}

bool FileExplorerView::goToRow(const Row& row) {
  clearSelection();
  select(row);
  scrollToCurrent();
  return announceSelection(row);
}

void FileExplorerView::toggleFolder(const String& path) {
  m_model.toggleExpanded(path);
  refresh();
}

// Mouse ---------------------------------------------------------------------------------------------------

bool FileExplorerView::leftMouseDown(const Point& point, unsigned flags) {
  const WindowGuard self(this);
  getFrame()->setCapture(this);
  if (!self.isAlive()) return true;
  m_press.reset();
  if (const checked_value<unsigned> mark = hitTestMark(point))
    clickMark(*mark);
  else if (const checked_value<unsigned> row = rowAt(point))
    pressRow(*row, point, flags);
  if (self.isAlive()) getFrame()->setFocus(this);
  return true;
}

void FileExplorerView::clickMark(unsigned row) {
  const String path = m_rows[row].path;
  const bool expand = !m_rows[row].expanded;
  std::vector<String> changed;
  if (IsOptionKeyDown())
    m_model.expandSubtree(path, expand, changed);
  else if (m_model.toggleExpanded(path))
    changed.push_back(path);
  refresh();

  const WindowGuard self(this);
  for (const String& folder : changed) {
    folderExpansionChanged(folder + "/", expand);
    if (!self.isAlive()) return;
    if (expand)
      addExpandedPath(folder);
    else
      removeExpandedPath(folder);
  }
}

/// A selection of several things stays when one of them is pressed, so that it can be dragged.
void FileExplorerView::pressRow(unsigned index, const Point& point, unsigned flags) {
  const Row row = m_rows[index];
  if (m_model.fileOperations) m_press = Press{row.path, point, {}};
  if (row.isFolder && singleClickOpensFolder) {
    const WindowGuard self(this);
    leftMouseDoubleClick(point, flags);
    if (!self.isAlive()) return;
  }
  const bool isSelected = row.isFolder ? isFolderSelected(row.path) : isFileSelected(row.path);
  const bool isAdded = m_multipleSelection && (flags & kSelectionFlags);
  if (row.isPlace || (!isSelected && !isAdded)) clearSelection();
  select(row);
  if (!row.isFolder && !row.isPlace && (flags & kShiftFlag)) extendFileSelection();
  announceSelection(row);
}

bool FileExplorerView::leftMouseUp(const Point& point, unsigned flags) {
  if (getFrame()->getCapture() != this) return false;
  trackPress(point);
  const checked_value<Press> press = std::exchange(m_press, {});
  invalidate();
  // Another window wants the mouse: nobody has let go of anything here.
  if (getFrame()->isCaptureBeingTaken()) return true;
  getFrame()->releaseCapture();
  if (press && !hitTestMark(point)) finishPress(*press, flags);
  return true;
}

void FileExplorerView::finishPress(const Press& press, unsigned flags) {
  const checked_value<unsigned> index = press.isDrag ? press.hoverRow : findRowByPath(press.path);
  if (!index) return;
  const Row row = m_rows[*index];
  if (!(row.path == press.path)) {
    moveSelectionTo(row.isPlace    ? getRootPath()
                    : row.isFolder ? row.path
                                   : Util::Path::GetParentFolder(row.path));
  } else if (!row.isFolder && !(flags & kSelectionFlags)) {
    m_selectedFiles = {row.path};
  }
}

bool FileExplorerView::mouseMove(const Point& point, unsigned) {
  if (!m_press) return true;
  trackPress(point);
  invalidate();
  return true;
}

void FileExplorerView::trackPress(const Point& point) {
  if (!m_press) return;
  Press press = *m_press;
  press.isDrag |= distance(press.place, point) >= kFileDragDistance;
  if (press.isDrag) press.hoverRow = rowAt(point);
  m_press = press;
}

bool FileExplorerView::leftMouseDoubleClick(const Point& point, unsigned flags) {
  if (hitTestMark(point)) return leftMouseDown(point, flags);
  const checked_value<unsigned> index = rowAt(point);
  if (!index) return true;
  const Row row = m_rows[*index];
  if (row.isFolder) {
    toggleFolder(row.path);
    folderActivated(row.path, false);
    return true;
  }
  String path = row.path;
  if (!row.isPlace && m_model.fileOperations) {
    const WindowGuard self(this);
    path = renameRow(*index, true);
    if (!self.isAlive()) return true;
    if (!findRowByPath(path)) return false;
  }
  fileActivated(path, row.isPlace);
  return true;
}

bool FileExplorerView::mouseWheel(const Point& point, int delta, unsigned flags) {
  if (!m_scrollBar) return false;
  const Point& from = getFramePosition();
  const Point& to = m_scrollBar->getFramePosition();
  return getFrame()->sendMouseEventToWindow(kMouseWheel, m_scrollBar,
                                            {point.x + from.x - to.x, point.y + from.y - to.y}, flags, delta);
}

// Keyboard ------------------------------------------------------------------------------------------------

bool FileExplorerView::keyDown(unsigned key, unsigned, bool) {
  if (m_rows.empty()) return false;
  const checked_value<unsigned> current = getCurrentRow();
  if (current && m_rows[*current].isFolder) {
    if (folderKeyDown(m_rows[*current], key)) return true;
  } else if (key == kKeyEnter) {
    if (!m_allowEnter || !m_model.fileOperations || !current || m_rows[*current].isPlace) return false;
    renameRow(*current, false);
    return true;
  }

  const checked_value<int> step = stepOfKey(key, static_cast<int>(*current));
  if (!step) return false;
  const int last = static_cast<int>(m_rows.size()) - 1;
  const int target = current ? std::clamp(static_cast<int>(*current) + *step, 0, last) : 0;
  if (current && target == static_cast<int>(*current)) return true;
  const Row row = m_rows[static_cast<size_t>(target)];
  if (goToRow(row)) getFrame()->setFocus(this);
  return true;
}

/// The keys that open and close a folder.
bool FileExplorerView::folderKeyDown(const Row& row, unsigned key) {
  const bool toggles = key == kKeyEnter && m_allowEnter;
  if (!toggles && key != kKeyLeft && key != kKeyRight) return false;
  if (toggles || row.expanded == (key == kKeyLeft)) toggleFolder(row.path);
  return true;
}

/// In rows. Absent for keys that don't move the selection.
checked_value<int> FileExplorerView::stepOfKey(unsigned key, int current) const {
  const int page = static_cast<int>(getHeight()) / kRowHeight;
  switch (key) {
    case kKeyLeft:
    case kKeyUp:
      return -1;
    case kKeyRight:
    case kKeyDown:
      return 1;
    case kKeyPageUp:
      return -page;
    case kKeyPageDown:
      return page;
    case kKeyHome:
      return -current;
    case kKeyEnd:
      return static_cast<int>(m_rows.size()) - 1 - current;
    default:
      return {};
  }
}

// Walking -------------------------------------------------------------------------------------------------

bool FileExplorerView::walkTo(const Row& row) {
  if (!goToRow(row)) return true;
  if (!row.isFolder) getFrame()->setFocus(this);
  return !row.isFolder;
}

/// Whether there is anything to walk to: else all folders would be opened in vain.
bool FileExplorerView::hasFiles() const {
  return countFiles() > 0 || (!m_rows.empty() && m_rows.front().isPlace);
}

/// Ends when every row has had its turn, as the files may lie in folders that are beyond the last row.
void FileExplorerView::selectNextFile() {
  if (!hasFiles()) return;
  for (size_t visited = 0; visited < m_rows.size(); ++visited) {
    const checked_value<unsigned> current = getCurrentRow();
    const Row row = m_rows[current ? (*current + 1) % m_rows.size() : 0];
    if (row.isFolder && !row.expanded) toggleFolder(row.path);
    if (walkTo(row)) return;
  }
}

void FileExplorerView::selectPreviousFile() {
  if (!hasFiles()) return;
  for (size_t visited = 0; visited < m_rows.size();) {
    const checked_value<unsigned> current = getCurrentRow();
    const Row row = m_rows[current ? (*current + m_rows.size() - 1) % m_rows.size() : 0];
    if (row.isFolder && !row.expanded) {
      if (!m_model.setExpanded(row.path, true)) return;
      refresh();
      continue;
    }
    ++visited;
    if (walkTo(row)) return;
  }
}

}  // namespace UI
