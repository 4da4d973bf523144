#pragma once

#include <map>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/checked_value.h"

namespace UI {

class Window;

/// Remembers the rectangles of the windows that a layout editor has touched, for undo and redo and for
/// comparing what was with what is. All rectangles are relative to the window's parent.
///
/// It only knows windows that exist: whoever owns it tells it of each one that goes.
class GeometryHistory {
 public:
  using Windows = std::vector<Window*>;

  /// The window belongs to the history from now on. Its present rectangle is the one to compare with.
  void record(Window* window);
  void forget(Window* window);

  /// A step that `undo` comes back to, with what is selected now.
  void pushUndo(const Windows& selection);
  bool canUndo() const { return !m_undo.empty(); }
  bool canRedo() const { return !m_redo.empty(); }
  /// Set all windows back and answer with what was selected then; without a step they answer nothing.
  checked_value<Windows> undo(const Windows& selection) { return stepHistory(m_undo, m_redo, selection); }
  checked_value<Windows> redo(const Windows& selection) { return stepHistory(m_redo, m_undo, selection); }
  void clearSteps();

  /// Shows the selected windows, or all, where they were when they were recorded; the next call brings them
  /// back to where they are now.
  void toggle(const Windows& selection, bool all);
  /// The windows were edited: the next comparison starts from there.
  void endComparison();

 private:
  using Rects = std::map<Window*, Rect>;
  struct Snapshot {
    Rects rects;
    Windows selection;
  };

  checked_value<Windows> stepHistory(std::vector<Snapshot>& from, std::vector<Snapshot>& to,
                                     const Windows& selection);
  Snapshot takeSnapshot(const Windows& selection) const;
  void place(const Rects& rects);

  Rects m_recorded;
  std::vector<Snapshot> m_undo;
  std::vector<Snapshot> m_redo;
  /// Where windows were before a comparison began, for that of the selection and that of all.
  Rects m_selectionStash;
  Rects m_allStash;
};

}  // namespace UI
