#include "Canvas/UI/Design/GeometryHistory.h"

#include <algorithm>
#include <utility>

#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Design/ParentsFirst.h"

namespace UI {

void GeometryHistory::record(Window* window) {
  m_recorded[window] = window->getRect();
}

void GeometryHistory::forget(Window* window) {
  if (!m_recorded.erase(window)) return;
  m_selectionStash.erase(window);
  m_allStash.erase(window);
  for (std::vector<Snapshot>* const steps : {&m_undo, &m_redo}) {
    for (Snapshot& step : *steps) {
      step.rects.erase(window);
      std::erase(step.selection, window);
    }
  }
}

// Undo and redo -------------------------------------------------------------------------------------------

void GeometryHistory::pushUndo(const Windows& selection) {
  m_undo.push_back(takeSnapshot(selection));
  m_redo.clear();
}

GeometryHistory::Snapshot GeometryHistory::takeSnapshot(const Windows& selection) const {
  Snapshot snapshot{{}, selection};
  for (const auto& [window, original] : m_recorded) snapshot.rects[window] = window->getRect();
  return snapshot;
}

checked_value<GeometryHistory::Windows> GeometryHistory::stepHistory(std::vector<Snapshot>& from,
                                                                     std::vector<Snapshot>& to,
                                                                     const Windows& selection) {
  if (from.empty()) return {};
  to.push_back(takeSnapshot(selection));
  Snapshot step = std::move(from.back());
  from.pop_back();
  place(step.rects);
  std::erase_if(step.selection, [&](Window* window) { return !m_recorded.count(window); });
  return step.selection;
}

/// A window that makes its parts anew for its new size destroys the old ones, which may be here, too.
void GeometryHistory::place(const Rects& rects) {
  Windows windows;
  for (const auto& [window, rect] : rects) windows.push_back(window);
  for (Window* const window : parentsFirst(windows))
    if (m_recorded.count(window)) window->setRect(rects.at(window));
}

void GeometryHistory::clearSteps() {
  m_undo.clear();
  m_redo.clear();
}

// Comparison ----------------------------------------------------------------------------------------------

void GeometryHistory::toggle(const Windows& selection, bool all) {
  Windows windows = selection;
  if (all) {
    windows.clear();
    for (const auto& [window, original] : m_recorded) windows.push_back(window);
  }
  Rects& stash = all ? m_allStash : m_selectionStash;
  const bool begins = stash.empty();
  const Rects source = begins ? m_recorded : std::exchange(stash, {});
  Rects shown;
  for (Window* const window : windows) {
    const auto found = source.find(window);
    if (found == source.end()) continue;
    if (begins) stash[window] = window->getRect();
    shown.insert(*found);
  }
  place(shown);
}

void GeometryHistory::endComparison() {
  m_selectionStash.clear();
  m_allStash.clear();
}

}  // namespace UI
