/*
 * Reads a folder into a sorted list, draws it with a scroll bar and turns mouse and keys into a
 * selection. showFolder fills m_entries; the selection and the current entry are indexes into it
 * and are reset with it. selectOnly and selectRange set the selection, scroll the row into view
 * and then report through tellSelection. Mouse positions count from the list's own corner, while
 * draw adds the frame's position.
 */
#include "Platform/Desktop/FileList.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <utility>

namespace Platform {
namespace {

constexpr int kFileRowHeight = 20;
constexpr int kScrollBarWidth = 10;

// Only ASCII letters change; the bytes of other UTF-8 characters lie outside A to Z.
std::string lowerCase(std::string text) {
  for (char& c : text) {
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  }
  return text;
}

// Names that differ only in ASCII case fall back to their exact bytes, so "A" precedes "a" and the
// order doesn't depend on how the file system lists them.
bool isBefore(const FileList::Entry& a, const FileList::Entry& b) {
  if (a.isFolder != b.isFolder) return a.isFolder;
  const std::string first = lowerCase(a.name);
  const std::string second = lowerCase(b.name);
  return first != second ? first < second : a.name < b.name;
}

/// "12 KB"
std::u32string sizeText(uint64_t bytes) {
  constexpr const char* kUnits[] = {"B", "KB", "MB", "GB", "TB"};
  size_t unit = 0;
  double size = double(bytes);
  // Units go by 1000 and stop at the last one: 12345 becomes 12.345 after one step and gives "12
  // KB", while 5000 TB stays "5000 TB".
  for (; size >= 1000 && unit + 1 < std::size(kUnits); ++unit) size /= 1000;
  return decoded(std::to_string(std::llround(size)).append(" ").append(kUnits[unit]));
}

void drawFolder(Painter& painter, int x, int y, uint32_t colour) {
  painter.fillRounded({x, y + 2, 7, 4}, 1, colour);
  painter.fillRounded({x, y + 4, 14, 9}, 1.5, colour);
}

void drawFile(Painter& painter, int x, int y) {
  painter.frameRounded({x + 1, y, 11, 14}, 1, 0xA0A0A0, Painter::kField);
  for (int line = 4; line <= 10; line += 3) painter.fill({x + 4, y + line, 5, 1}, 0xC8C8C8);
}

}  // namespace

bool FileList::showFolder(const std::string& path) {
  namespace fs = std::filesystem;
  std::error_code error;
  fs::directory_iterator entry(path, error);
  if (error) return false;
  std::vector<Entry> entries;
  // An error in mid-listing ends the loop, and what was read up to then is shown.
  for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
    Entry found{entry->path().filename().string(), false, 0};
    if (found.name[0] == '.' || found.name.find('\\') != std::string::npos) continue;
    std::error_code unknown;  // such as a link that leads nowhere
    // Follows links, so a link to a folder counts as a folder.
    found.isFolder = entry->is_directory(unknown);
    if (!found.isFolder && !showsFiles) continue;
    if (entry->is_regular_file(unknown)) found.size = entry->file_size(unknown);
    if (!unknown) entries.push_back(std::move(found));
  }
  std::sort(entries.begin(), entries.end(), isBefore);
  m_folder = path;
  m_entries = std::move(entries);
  // These indexes belong to the former entries and would now mean others, or none.
  // selectionChanged isn't called for this.
  m_selected.clear();
  m_current.reset();
  m_firstRow = 0;
  changed();
  return true;
}

bool FileList::select(const std::string& name) {
  const auto found =
      std::find_if(m_entries.begin(), m_entries.end(), [&](auto& entry) { return entry.name == name; });
  if (found == m_entries.end() || !canSelect(size_t(found - m_entries.begin()))) return false;
  selectOnly(size_t(found - m_entries.begin()));
  return true;
}

std::vector<FileList::Entry> FileList::selection() const {
  std::vector<Entry> selected;
  for (const size_t index : m_selected) selected.push_back(m_entries[index]);
  return selected;
}

// Folders pass whatever isAllowed says, so that the user can still go into them. The index must be
// below the number of entries.
bool FileList::canSelect(size_t index) const {
  const Entry& entry = m_entries[index];
  return entry.isFolder || !isAllowed || isAllowed(entry.name);
}

void FileList::tellSelection() {
  changed();
  if (selectionChanged) selectionChanged();
}

void FileList::selectOnly(size_t index) {
  m_selected = {index};
  m_current = m_anchor = index;
  reveal(index);
  tellSelection();
}

// The ends may come in either order; entries between them that can't be selected are left out.
// m_anchor stays, so the next Shift click spans from the same entry again.
void FileList::selectRange(size_t from, size_t to) {
  m_selected.clear();
  for (size_t i = std::min(from, to); i <= std::max(from, to); ++i) {
    if (canSelect(i)) m_selected.insert(i);
  }
  m_current = to;
  reveal(to);
  tellSelection();
}

// Drawing -------------------------------------------------------------------------------------------------

int FileList::visibleRows() const {
  // Whole rows inside the border: a height of 262 gives 260 / 20 = 13.
  return (frame.height - 2) / kFileRowHeight;
}

/// Empty when everything fits.
PixelRect FileList::scrollBar() const {
  const int count = int(m_entries.size());
  if (count <= visibleRows()) return {};
  const int room = frame.height - 4;
  // The bar takes the same share of the track as the visible rows take of all, but at least 24.
  // With a frame height of 262 and 52 entries that is 258 * 13 / 52 = 64; at the last position,
  // first row 39, y is 2 + 194 = 196, which leaves 2 below the bar.
  const int height = std::max(24, room * visibleRows() / count);
  const int y = 2 + (room - height) * m_firstRow / (count - visibleRows());
  return {frame.width - kScrollBarWidth, y, kScrollBarWidth - 3, height};
}

void FileList::draw(Painter& painter, bool hasFocus) {
  painter.frameRounded(frame, 3, hasFocus ? Painter::kAccent : Painter::kLine, Painter::kField);
  painter.clip({frame.x + 1, frame.y + 1, frame.width - 2, frame.height - 2});
  TextFace& face = TextFace::system(painter.scale());
  constexpr int kSizeWidth = 70;
  // One row more than fits whole, for a partly visible one at the lower edge; the clip cuts it
  // off.
  for (int row = 0; row <= visibleRows() && size_t(m_firstRow + row) < m_entries.size(); ++row) {
    const size_t index = size_t(m_firstRow + row);
    const Entry& entry = m_entries[index];
    const int y = frame.y + 1 + row * kFileRowHeight;
    const bool isSelected = m_selected.contains(index);
    if (isSelected) painter.fill({frame.x + 1, y, frame.width - 2, kFileRowHeight}, Painter::kAccent);
    const uint32_t colour = isSelected         ? Painter::kAccentText
                            : canSelect(index) ? Painter::kText
                                               : Painter::kFaintText;
    if (entry.isFolder) {
      drawFolder(painter, frame.x + 8, y + 2, isSelected ? 0xD6E4FB : 0x6FA5E8);
    } else {
      drawFile(painter, frame.x + 8, y + 3);
    }
    const double top = y + std::floor((kFileRowHeight - face.lineHeight()) / 2);
    painter.text(shortened(decoded(entry.name), frame.width - 30 - kSizeWidth - kScrollBarWidth, face),
                 frame.x + 30, top, face, colour);
    if (entry.isFolder) continue;
    const std::u32string size = sizeText(entry.size);
    painter.text(size, frame.right() - kScrollBarWidth - 8 - face.widthOf(size), top, face,
                 isSelected ? colour : Painter::kFaintText);
  }
  const PixelRect bar = scrollBar();
  if (!bar.isEmpty())
    painter.fillRounded({frame.x + bar.x, frame.y + bar.y, bar.width, bar.height}, 3, 0xBDBDBD);
  painter.release();
}

void FileList::reveal(size_t index) {
  const int row = int(index);
  // Scrolls no further than needed: with 13 visible rows and m_firstRow 0, row 5 changes nothing,
  // while row 20 makes 8 the first row.
  m_firstRow = std::clamp(m_firstRow, row - visibleRows() + 1, row);
}

// Input ---------------------------------------------------------------------------------------------------

void FileList::wheel(double lines) {
  constexpr int kRowsANotch = 3;
  const int most = std::max(0, int(m_entries.size()) - visibleRows());
  m_firstRow = std::clamp(m_firstRow - int(std::lround(lines * kRowsANotch)), 0, most);
  changed();
}

void FileList::mouseDown(double x, double y, const DesktopEvent& event) {
  const PixelRect bar = scrollBar();
  if (!bar.isEmpty() && x >= bar.x) {
    const bool isOnBar = y >= bar.y && y < bar.bottom();
    // A press on the bar keeps the point where it was grasped; one beside it takes the bar's
    // middle, so the bar jumps to the mouse as far as the ends allow.
    m_dragOffset = isOnBar ? y - bar.y : bar.height / 2.0;
    mouseDragged(x, y);
    return;
  }
  const size_t index = size_t(m_firstRow + int(y - 1) / kFileRowHeight);
  if (index >= m_entries.size() || !canSelect(index)) return;
  if (event.clickCount == 2 && m_selected.contains(index)) {
    // This may call showFolder and replace the entries, so index isn't used afterwards.
    if (opened) opened();
  } else if (allowsMultipleSelection && event.modifiers & kShift) {
    // showFolder keeps m_anchor, which can lie past the end of a shorter list.
    selectRange(std::min(m_anchor, m_entries.size() - 1), index);
  } else if (allowsMultipleSelection && event.modifiers & kCommand) {
    // erase returns 0 when the entry wasn't selected, and then it is added.
    if (!m_selected.erase(index)) m_selected.insert(index);
    m_current = m_anchor = index;
    tellSelection();
  } else {
    selectOnly(index);
  }
}

void FileList::mouseDragged(double, double y) {
  const PixelRect bar = scrollBar();
  // Without an offset the press began on a row, and dragging does nothing.
  if (!m_dragOffset || bar.isEmpty()) return;
  const int hidden = int(m_entries.size()) - visibleRows();
  const double way = std::max(1, frame.height - 4 - bar.height);
  // The reverse of scrollBar: with a way of 194 and 39 hidden rows, a bar top at 99 gives 97 / 194
  // * 39 = 19.5, rounded to row 20.
  m_firstRow = std::clamp(int(std::lround((y - *m_dragOffset - 2) / way * hidden)), 0, hidden);
  changed();
}

void FileList::mouseUp(double, double) {
  m_dragOffset.reset();
}

bool FileList::keyDown(const DesktopEvent& event) {
  if (event.modifiers & kCommand) {
    if (event.character != 'a' || !allowsMultipleSelection || m_entries.empty()) return false;
    selectRange(0, m_entries.size() - 1);
    return true;
  }
  const bool extends = allowsMultipleSelection && event.modifiers & kShift;
  const int count = int(m_entries.size());
  switch (event.character) {
    case kKeyUp:
      step(-1, extends);
      return true;
    case kKeyDown:
      step(1, extends);
      return true;
    case kKeyPageUp:
      step(-visibleRows(), extends);
      return true;
    case kKeyPageDown:
      step(visibleRows(), extends);
      return true;
    case kKeyHome:
      step(-count, extends);
      return true;
    case kKeyEnd:
      step(count, extends);
      return true;
    case kKeyReturn:
    case kKeyEnter:
      if (m_selected.empty()) return false;
      if (opened) opened();
      return true;
  }
  if (event.text.empty()) return false;
  jumpTo(event.character);
  return true;
}

/// So many rows on; where that can't be selected to the next one behind it, or else to the last one before
/// it.
void FileList::step(int rows, bool extendsSelection) {
  const int count = int(m_entries.size());
  // With no current entry the start lies just outside the list: Down begins at -1 and wants 0, Up
  // begins at count and wants the last.
  const int start = m_current ? int(*m_current) : rows > 0 ? -1 : count;
  const int wanted = std::clamp(start + rows, 0, std::max(0, count - 1));
  const int direction = rows > 0 ? 1 : -1;
  for (const int way : {direction, -direction}) {
    // Stops at start, so that the search back never moves against the key. With 10 entries, start
    // 4 and a page of 13, wanted is 9; if 9 and 8 can't be selected, 7 is.
    for (int index = wanted; index >= 0 && index < count && index != start; index += way) {
      if (!canSelect(size_t(index))) continue;
      if (extendsSelection) return selectRange(m_anchor, size_t(index));
      return selectOnly(size_t(index));
    }
  }
}

void FileList::jumpTo(char32_t letter) {
  const size_t count = m_entries.size();
  const size_t start = m_current ? *m_current + 1 : 0;
  const auto first = [](const std::string& name) { return decoded(lowerCase(name))[0]; };
  const char32_t wanted = letter >= 'A' && letter <= 'Z' ? letter + 32 : letter;
  for (size_t i = 0; i < count; ++i) {
    // Begins behind the current entry and wraps round, so typing the same letter again goes to the
    // next match.
    const size_t index = (start + i) % count;
    if (first(m_entries[index].name) == wanted && canSelect(index)) return selectOnly(index);
  }
}

}  // namespace Platform
