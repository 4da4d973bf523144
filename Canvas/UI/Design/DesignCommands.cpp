/*
 * Carries out the commands of a Design: saving and reloading layouts, placing, reparenting,
 * deleting and finding windows, and stepping through geometry changes. Placing and reparenting
 * come in two halves: the begin method stores what is pending and opens a prompt, and placeWindow
 * or finishReparent completes it. Most commands work on the shared selection. Destroying or moving
 * a window can change that selection and other lists, so the loops here search again or check a
 * window before they touch it.
 */
#include <algorithm>
#include <cstdio>
#include <string_view>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Cursor.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/LayoutFiles.h"
#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Design/Design.h"
#include "Canvas/UI/Design/DesignAid.h"

namespace UI {

namespace {

// Changes ASCII capitals only, whatever the locale; other bytes pass through.
char toLower(char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
}

/// Whether all characters of the text stand in the name in this order, whatever lies between them.
bool containsInOrder(const String& name, const String& text) {
  const std::string_view wanted = text.CStr();
  // Spaces leave the name just as searchWindows takes them out of the search text; otherwise a
  // typed space could never match.
  const String letters = name.Replace(" ", "");
  // Counts the characters matched so far. In "OK Button" the text "okb" matches O, K and B, so
  // next reaches 3 and the name is found; "bok" gets as far as the o in "Button", finds no k after
  // it and stops at 2. An empty text matches every name.
  size_t next = 0;
  for (const char c : std::string_view(letters.CStr()))
    if (next < wanted.size() && toLower(c) == toLower(wanted[next])) ++next;
  return next == wanted.size();
}

// True for an empty list as well, so a caller that needs a window has to test for that first.
bool areAllDynamic(const std::vector<Window*>& windows) {
  return std::all_of(windows.begin(), windows.end(),
                     [](const Window* window) { return window->isCreatedDynamically(); });
}

}  // namespace

// Layout files --------------------------------------------------------------------------------------------

/// The outermost window with a file of its own that holds the first selected one; null for the Frame's file.
Window* Design::findWindowToSave() const {
  Window* found = nullptr;
  // Walks up from the first selected window, or from the main window when none is selected. Each
  // window with a key replaces the one found below it, so the outermost is left at the end.
  for (Window* window = m_selection.empty() ? m_frame->getMainWindow() : m_selection.front(); window;
       window = window->getParent())
    if (!window->getLayoutKey().IsEmpty()) found = window;
  return found;
}

void Design::saveLayout() {
  const ScopedCursor busy(CursorKind::Arrow);
  Window* const window = findWindowToSave();
  const String key = window ? window->getLayoutKey() : m_frame->getLayoutKey();
  // Only the Frame's key can be empty here, as findWindowToSave returns no window without one.
  if (key.IsEmpty()) return showMessage("SaveLayout failed - frame has no layout key");
  const bool withRoot =
      window && (window->getLayoutSaveMode() == Window::kSaveWithRootGeometry || m_frame->getModalDialog());
  const bool saved = window ? window->saveLayout(withRoot) : m_frame->saveLayout();
  showMessage(saved ? String("Saved layout to ") + key + ".layout" : String("SaveLayout failed"));
}

/// What the file makes would otherwise stand there twice. It only goes when there is a file to replace it.
void Design::reloadLayout() {
  m_nudging = false;
  invalidateSelection();
  Window* const main = m_frame->getMainWindow();
  // Reloading ignores the selection, unlike saveLayout: it takes the main window's file if that
  // has a key, and otherwise the Frame's.
  Window* const root = main && !main->getLayoutKey().IsEmpty() ? main : nullptr;
  const String key = root ? root->getLayoutKey() : m_frame->getLayoutKey();
  if (!LayoutFiles::canLoad(key, m_frame)) return showMessage("LoadLayout failed");
  if (root) {
    root->deleteLayoutCreatedChildren();
  } else {
    deleteLayoutCreatedWindows();
  }
  if (!(root ? root->loadLayout() : m_frame->loadLayout())) return showMessage("LoadLayout failed");
  showMessage(String("Loaded layout from ") + key + ".layout");
  if (DesignAid* const aid = getAid()) aid->layoutChanged();
  invalidateSelection();
}

void Design::deleteLayoutCreatedWindows() {
  for (Window* const window : getTopLevelWindows()) {
    // Destroying one may take others with it.
    if (!m_frame->indexOfWindow(window)) continue;
    // A dynamically created window goes whole. Any other stays and loses only the children that a
    // layout made.
    if (window->isCreatedDynamically()) {
      delete window;
    } else {
      window->deleteLayoutCreatedChildren();
    }
  }
}

// New windows ---------------------------------------------------------------------------------------------

void Design::beginWindowPlacement(const String& type, Window* parent, const String& name) {
  // A parent in another Frame is refused without a message, before any open prompt is closed.
  if (parent && parent->getFrame() != m_frame) return;
  closePrompt();
  m_placement = Placement{type, name, parent, false};
  openPrompt(kPlacementPrompt);
}

void Design::placeWindow(const Point& point) {
  // A copy, because the message at the end still needs type and name after closePrompt, whatever
  // has become of m_placement by then.
  const Placement placement = m_placement;
  Window* const window = placement.parentIsGone
                             ? nullptr
                             : m_frame->getCanvas()->getWindowFactory().create(
                                   placement.type, m_frame, placement.parent, placement.name);
  if (window) {
    // The point is in Frame coordinates and the window's rect in those of its parent. A click at
    // (120, 80) with the parent at (100, 50) gives (20, 30).
    const Point origin = placement.parent ? placement.parent->getFramePosition() : Point();
    const Point topLeft{point.x - origin.x, point.y - origin.y};
    // The second corner is the last pixel inside, hence the -1: from (20, 30), a window of 40 by
    // 10 ends at (59, 39).
    applyRect(window, topLeft,
              {topLeft.x + static_cast<int>(window->getWidth()) - 1,
               topLeft.y + static_cast<int>(window->getHeight()) - 1},
              kMoveHandle);
    selectWindow(window);
    window->restyle();
  }
  closePrompt();
  if (!window) showMessage(String("Could not create ") + placement.type + " '" + placement.name + "'");
}

// New parents ---------------------------------------------------------------------------------------------

void Design::askForNewParent() {
  if (m_selection.empty() || !areAllDynamic(m_selection))
    return showMessage("Select one or more dynamically created windows to allow reparenting");
  beginReparent(m_selection);
}

// Does not ask whether the windows were created dynamically; finishReparent skips those that were
// not.
void Design::beginReparent(const Windows& windows) {
  if (windows.empty()) return;
  m_reparenting = windows;
  openPrompt(kNewParentPrompt);
}

/// The one selected window becomes the parent. One that would come under itself is refused.
void Design::finishReparent() {
  // Needs a selected window, as front() on an empty selection is undefined. A refusal returns
  // before closePrompt, so the pending list is kept for another choice.
  Window* const parent = m_selection.front();
  if (std::any_of(m_reparenting.begin(), m_reparenting.end(),
                  [parent](const Window* window) { return window->isAncestorOf(parent, true); }))
    return showMessage(String("Select a window that is not part of ") + joinWindowNames(m_reparenting));

  closePrompt();
  invalidateSelection();
  // The loop runs over a copy because m_reparenting can shrink while windows are moved. Each
  // window is looked up in the live list before it is dereferenced.
  const Windows windows = m_reparenting;
  bool moved = false;
  for (Window* const window : windows) {
    // The list only holds windows that still exist.
    if (std::find(m_reparenting.begin(), m_reparenting.end(), window) == m_reparenting.end() ||
        !window->isCreatedDynamically())
      continue;
    window->setParent(parent, nullptr);
    // Read after setParent, so that applyRect gets the rect the window has under its new parent.
    const Rect rect = window->getRect();
    applyRect(window, {rect.left, rect.top}, {rect.right, rect.bottom}, kMoveHandle);
    moved = true;
  }
  if (!moved) return;
  showMessage(String("Reparented ") + joinWindowNames(m_reparenting));
  if (DesignAid* const aid = getAid()) aid->treeChanged();
}

// Deleting ------------------------------------------------------------------------------------------------

void Design::deleteSelectedWindows() {
  invalidateSelection();
  bool deleted = false;
  // Each leaves the selection when it goes, and takes along those in it.
  const auto findNext = [this] {
    // Searches from the start each time, since a deletion changes m_selection and spoils its
    // iterators. With A, its child B and C selected, deleting A takes B out too, and the next
    // search finds C. The loop ends only because deleted windows leave the selection.
    return std::find_if(m_selection.begin(), m_selection.end(),
                        [](const Window* window) { return window->isCreatedDynamically(); });
  };
  for (auto next = findNext(); next != m_selection.end(); next = findNext()) {
    delete *next;
    deleted = true;
  }
  if (!deleted) return;
  // Steps are recorded with the selection of their time, which may name windows that are now gone,
  // so none of them may be replayed.
  m_history.clearSteps();
  selectionChanged();
}

// Finding -------------------------------------------------------------------------------------------------

void Design::findWindowByName() {
  showMessage("Enter search text to find a window by name");
  searchWindows(true, true, false);
}

void Design::dumpWindowTree() {
  searchWindows(false, false, true);
  showMessage("Window tree dumped to debug console");
}

/// All windows of the Frame, each before its children.
std::vector<Design::TreeEntry> Design::flattenWindows() const {
  std::vector<TreeEntry> entries;
  // A lambda cannot name itself, so it gets itself as an argument. The return type is spelled out
  // because the body calls it before one could be deduced.
  const auto add = [&entries](const auto& self, Window* window, unsigned depth) -> void {
    entries.push_back({window, depth});
    for (Window* const child : window->getChildren()) self(self, child, depth + 1);
  };
  for (Window* const window : m_frame->getWindows()) add(add, window, 0);
  return entries;
}

void Design::searchWindows(bool prompt, bool forward, bool dump) {
  if (dump) {
    const std::vector<TreeEntry> entries = flattenWindows();
    // Prints the index, one tab more than the depth, and the name: a window at depth 2 gets three
    // tabs.
    for (size_t index = 0; index < entries.size(); ++index)
      std::fprintf(stderr, "%zu%s%s\n", index, std::string(entries[index].depth + 1, '\t').c_str(),
                   entries[index].window->GetName().CStr());
    return;
  }
  if (prompt) {
    String text = m_searchText;
    // The Design may be destroyed while the user types. The weak pointer is a local and can tell
    // so afterwards; no member may be touched until it has been checked.
    const std::weak_ptr<const void> alive = m_lifetime;
    const bool accepted = askForText(text);
    if (alive.expired()) return;
    // Comes before the test of the answer, so the status is also updated when the user cancels.
    // The previous search text then stays.
    updateStatus();
    if (!accepted) return;
    m_searchText = text.Replace(" ", "");
  }
  // Collected only after the prompt, as the windows may have changed while it was open.
  const std::vector<TreeEntry> entries = flattenWindows();
  const size_t count = entries.size();
  size_t start = 0;
  for (size_t index = 0; index < count && !m_selection.empty(); ++index)
    if (entries[index].window == m_selection.front()) start = index;
  // Goes once round the list and tries the starting window last. With 5 entries and start 3,
  // forward visits 4, 0, 1, 2, 3 and backward 2, 1, 0, 4, 3. Adding count - step keeps the
  // unsigned sum from going below zero, and an empty list never reaches the modulo.
  for (size_t step = 1; step <= count; ++step) {
    Window* const window = entries[(start + (forward ? step : count - step)) % count].window;
    if (window == m_proxy || !containsInOrder(window->GetName(), m_searchText)) continue;
    return selectWindow(window);
  }
}

// Geometry history ----------------------------------------------------------------------------------------

void Design::pushUndo() {
  m_nudging = false;
  m_history.pushUndo(m_selection);
}

void Design::undo() {
  invalidateSelection();
  showStep(m_history.undo(m_selection));
}

void Design::redo() {
  invalidateSelection();
  showStep(m_history.redo(m_selection));
}

// An empty result means that there was no step to take, and the selection stays as it is.
void Design::showStep(const checked_value<Windows>& selection) {
  if (!selection) return;
  setSelectedWindows(*selection);
  if (DesignAid* const aid = getAid()) aid->refresh();
}

void Design::toggleGeometry(bool all) {
  // Pushed before anything changes, so that the swap itself can be undone.
  pushUndo();
  invalidateSelection();
  invalidateLabels(false);
  m_history.toggle(m_selection, all);
  geometryChanged(false);
}

}  // namespace UI
