#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "Platform/Desktop/PanelWindow.h"

namespace Platform {

/// What lies in a folder, for file panels: folders first, then files, by name. Hidden ones aren't shown, and
/// none whose name holds a backslash, since paths with one mean something else to the rest of the program.
class FileList : public PanelControl {
 public:
  struct Entry {
    /// As the file system has it.
    std::string name;
    bool isFolder = false;
    uint64_t size = 0;
  };

  explicit FileList(const PixelRect& frame) : PanelControl(frame) {}

  bool allowsMultipleSelection = false;
  bool showsFiles = true;
  /// Those that can't be chosen are shown faintly.
  std::function<bool(const std::string& name)> isAllowed;
  std::function<void()> selectionChanged;
  /// A double click or Return on an entry.
  std::function<void()> opened;

  /// Nothing is selected afterwards. False when the folder can't be read, and then nothing changes.
  bool showFolder(const std::string& path);
  const std::string& folder() const { return m_folder; }
  /// False when it isn't there.
  bool select(const std::string& name);
  std::vector<Entry> selection() const;

  void draw(Painter& painter, bool hasFocus) override;
  bool takesFocus() const override { return true; }
  void mouseDown(double x, double y, const DesktopEvent& event) override;
  void mouseDragged(double x, double y) override;
  void mouseUp(double x, double y) override;
  void wheel(double lines) override;
  bool keyDown(const DesktopEvent& event) override;

 private:
  bool canSelect(size_t index) const;
  void selectOnly(size_t index);
  void step(int rows, bool extendsSelection);
  void selectRange(size_t from, size_t to);
  void jumpTo(char32_t letter);
  void reveal(size_t index);
  void tellSelection();
  int visibleRows() const;
  PixelRect scrollBar() const;

  std::string m_folder;
  std::vector<Entry> m_entries;
  std::set<size_t> m_selected;
  /// Where the arrow keys go on, and where a selection with Shift began.
  std::optional<size_t> m_current;
  size_t m_anchor = 0;
  int m_firstRow = 0;
  /// While the scroll bar is dragged: from its upper end to the mouse.
  std::optional<double> m_dragOffset;
};

}  // namespace Platform
