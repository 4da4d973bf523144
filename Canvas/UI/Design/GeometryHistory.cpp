#include "Canvas/UI/Design/GeometryHistory.h"

#include <algorithm>
#include <utility>

#include "Canvas/UI/Core/Window.h"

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
  for (const auto& [window, rect] : step.rects) place(window, rect);
  std::erase_if(step.selection, [&](Window* window) { return !m_recorded.count(window); });
  return step.selection;
}

/// A window that makes its parts anew for its new size destroys the old ones, which may be here, too.
void GeometryHistory::place(Window* window, const Rect& rect) {
  if (m_recorded.count(window)) window->setRect(rect);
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
  if (stash.empty()) {
    const Rects originals = m_recorded;
    for (Window* const window : windows)
      if (m_recorded.count(window)) stash[window] = window->getRect();
    for (Window* const window : windows)
      if (const auto found = originals.find(window); found != originals.end()) place(window, found->second);
    return;
  }
  const Rects edited = std::exchange(stash, {});
  for (Window* const window : windows)
    if (const auto found = edited.find(window); found != edited.end()) place(window, found->second);
}

void GeometryHistory::endComparison() {
  m_selectionStash.clear();
  m_allStash.clear();
}

}  // namespace UI
