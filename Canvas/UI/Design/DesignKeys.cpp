#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <limits>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/InputEvents.h"
#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Design/Design.h"
#include "Canvas/UI/Design/DesignAid.h"
#include "Canvas/UI/Design/DesignSpan.h"
#include "Canvas/UI/Design/ParentsFirst.h"
#include "Canvas/UI/Design/PixelZoom.h"
#include "Canvas/UI/Design/WindowTree.h"

namespace UI {

namespace {

/// In the Frame's coordinates.
DesignSpan spanOf(const Window* window, unsigned axis) {
  return spanOf(window->getFrameRect(), axis);
}

/// Moves the window to `first` on one axis of the Frame.
void placeAt(Window* window, unsigned axis, int first) {
  const Rect rect = window->getFrameRect();
  window->setRectInFrame(axis == Design::kXAxis ? first : rect.left,
                         axis == Design::kYAxis ? first : rect.top, window->getWidth(), window->getHeight());
}

void resizeTo(Window* window, unsigned axis, int size) {
  const Rect& rect = window->getRect();
  window->setRect(rect.left, rect.top,
                  axis == Design::kXAxis ? static_cast<unsigned>(size) : window->getWidth(),
                  axis == Design::kYAxis ? static_cast<unsigned>(size) : window->getHeight());
}

/// What windows can have in common.
enum class Feature { kFirst, kLast, kSize, kCenter };

struct Alignment {
  char key;
  Feature feature;
  unsigned axis;
  const char* message;
};

constexpr Alignment kAlignments[] = {
    {'L', Feature::kFirst, Design::kXAxis, "Aligned left"},
    {'R', Feature::kLast, Design::kXAxis, "Aligned right"},
    {'T', Feature::kFirst, Design::kYAxis, "Aligned top"},
    {'B', Feature::kLast, Design::kYAxis, "Aligned bottom"},
    {'W', Feature::kSize, Design::kXAxis, "Matched widths"},
    {'H', Feature::kSize, Design::kYAxis, "Matched heights"},
    {'C', Feature::kCenter, Design::kXAxis, "Aligned horizontal centers"},
    {'V', Feature::kCenter, Design::kYAxis, "Aligned vertical centers"},
};

int featureOf(const Window* window, const Alignment& alignment) {
  const DesignSpan span = spanOf(window, alignment.axis);
  switch (alignment.feature) {
    case Feature::kFirst:
      return span.first;
    case Feature::kLast:
      return span.last;
    case Feature::kSize:
      return span.size();
    default:
      return span.center();
  }
}

void align(Window* window, const Alignment& alignment, int target) {
  const int size = spanOf(window, alignment.axis).size();
  switch (alignment.feature) {
    case Feature::kFirst:
      return placeAt(window, alignment.axis, target);
    case Feature::kLast:
      return placeAt(window, alignment.axis, target + 1 - size);
    case Feature::kSize:
      return resizeTo(window, alignment.axis, target);
    default:
      return placeAt(window, alignment.axis, target - size / 2);
  }
}

std::vector<Window*> sortedAlong(std::vector<Window*> windows, unsigned axis) {
  std::stable_sort(windows.begin(), windows.end(), [axis](const Window* a, const Window* b) {
    return spanOf(a, axis).first < spanOf(b, axis).first;
  });
  return windows;
}

bool mayRepeat(unsigned key) {
  return key == kKeyTab || key == kKey0 || key == kKey9 || key == 'F' || key == 'Z';
}

}  // namespace

/// Option with Space and with F4 are the desktop's.
bool Design::keyEvent(unsigned kind, unsigned key, char, unsigned, bool repeat) {
  constexpr unsigned kF4 = kKeyF1 + 3;
  if (!m_active || (IsOptionKeyDown() && (key == kKeySpace || key == kF4))) return false;
  handleKey(kind, key, repeat);
  return true;
}

void Design::handleKey(unsigned kind, unsigned key, bool repeat) {
  if (kind != kKeyPress || key == kKeyShift || key == kKeyControl || key == kKeyAlt) return;
  if (key >= kKeyLeft && key <= kKeyDown) return nudge(key);
  if (repeat && !mayRepeat(key)) return;
  if (m_prompt) return answerPrompt(key);
  const std::weak_ptr<const void> alive = m_lifetime;
  const bool leavesMessage = runCommand(key);
  if (!alive.expired() && !leavesMessage) updateStatus();
}

void Design::nudge(unsigned key) {
  const int distance = IsShiftKeyDown() ? 10 : 1;
  const int x = key == kKeyLeft ? -distance : key == kKeyRight ? distance : 0;
  const int y = key == kKeyUp ? -distance : key == kKeyDown ? distance : 0;
  const Rect frame = getFrameRect();
  invalidateGuides();
  m_guides[kXAxis].moveSelected(x, static_cast<uint32_t>(std::max(frame.right, 0)));
  m_guides[kYAxis].moveSelected(y, static_cast<uint32_t>(std::max(frame.bottom, 0)));
  guidesChanged();
  const bool resizes = IsControlKeyDown();
  const Windows windows = m_selection;
  if (!windows.empty() && !m_nudging) {
    pushUndo();
    m_nudging = true;
  }
  for (Window* const window : windows) {
    if (!isSelected(window)) continue;
    const Rect rect = window->getRect();
    const Point topLeft = resizes ? Point{rect.left, rect.top} : Point{rect.left + x, rect.top + y};
    applyRect(window, topLeft, {rect.right + x, rect.bottom + y}, resizes ? kBottomRightHandle : kMoveHandle);
  }
  updateStatus();
}

// Commands ------------------------------------------------------------------------------------------------

bool Design::runCommand(unsigned key) {
  const bool shift = IsShiftKeyDown();
  const bool command = IsCommandKeyDown();
  switch (key) {
    case kKeyBackspace:
    case kKeyDelete:
      deleteSelectedWindows();
      deleteSelectedGuides();
      return false;
    case kKeyTab:
    case 'N':
      selectSibling(!shift);
      return false;
    case '1':
      toggleNoSelect();
      return true;
    case 'A':
      beginAlign(shift);
      return true;
    case 'B':
      toggleGeometry(command);
      return false;
    case 'C':
      selectFirstChild();
      return false;
    case 'F':
      if (IsOptionKeyDown()) break;
      findWindowByName();
      return true;
    case 'I':
      toggleCursorLines();
      return true;
    case 'J':
      dumpWindowTree();
      return true;
    case 'L':
      if (command) reloadLayout();
      return true;
    case 'P':
      selectParent();
      return false;
    case 'R':
      askForNewParent();
      return true;
    case 'S':
      if (shift) {
        saveLayout();
      } else {
        beginSpace();
      }
      return true;
    case 'Z':
      if (command && shift) {
        redo();
      } else if (command) {
        undo();
      }
      return false;
    case kKeyLeftBracket:
      toggleCenterLines();
      return false;
    case kKeyRightBracket:
      toggleEdgeLines();
      return false;
    case kKeyBackslash:
      toggleSelectionFrames();
      return true;
    case 'D':
      if (!command) break;
      deselectAll();
      return false;
    default:
      break;
  }
  return runToolCommand(key);
}

/// Commands that other tools carry out.
bool Design::runToolCommand(unsigned key) {
  DesignAid* const aid = getAid();
  if (!aid) return false;
  WindowTree* const tree = aid->getWindowTree();
  switch (key) {
    case kKey0:
      if (tree) tree->selectNext();
      return false;
    case kKey9:
      if (tree) tree->selectPrevious();
      return false;
    case kKeyEquals:
      if (tree) tree->setSelectedExpanded(true);
      return false;
    case kKeyMinus:
      if (tree) tree->setSelectedExpanded(false);
      return false;
    case 'D':
      if (aid->isHostWindowShown()) aid->toggleForceDesign();
      return false;
    case 'E':
      aid->togglePropertyEditor();
      return false;
    case 'F':
      if (PixelZoom* const zoom = aid->getPixelZoom()) zoom->toggleFreeze();
      return false;
    case 'G':
      aid->toggleSnapToGuides();
      showMessage(aid->isSnapToGuides() ? "Snap to guides turned on" : "Snap to guides turned off");
      return true;
    case 'H':
      toggleDesignAid();
      return true;
    case 'M':
      aid->showWindowMaker();
      return false;
    case 'T':
      aid->showWindowTree();
      return false;
    default:
      return false;
  }
}

void Design::toggleSelectionFrames() {
  m_showFrames = !m_showFrames;
  invalidateSelection();
}

/// The lines go across the whole Frame, so both the old and the new state are painted.
void Design::toggleCenterLines() {
  invalidateSelection();
  m_showCenterLines = !m_showCenterLines;
  invalidateSelection();
}

void Design::toggleEdgeLines() {
  invalidateSelection();
  m_showEdgeLines = !m_showEdgeLines;
  invalidateSelection();
}

void Design::toggleCursorLines() {
  invalidateCursorLines();
  m_showCursorLines = !m_showCursorLines;
  placeCursorLines();
}

// Aligning ------------------------------------------------------------------------------------------------

void Design::beginAlign(bool maximum) {
  if (m_selection.size() < 2) return showMessage("Select two or more windows to align them");
  openPrompt(maximum ? kAlignMaximumPrompt : kAlignMinimumPrompt);
}

void Design::beginSpace() {
  if (m_selection.size() < 2) return showMessage("Select two or more windows to space them evenly");
  openPrompt(kSpacePrompt);
}

/// The prompts for a click aren't answered by keys.
void Design::answerPrompt(unsigned key) {
  const Prompt prompt = *m_prompt;
  if (prompt == kPlacementPrompt || prompt == kNewParentPrompt || m_selection.size() < 2) return;
  invalidateSelection();
  if (prompt == kSpacePrompt && (key == 'X' || key == 'Y')) return askForSpace(key == 'X' ? kXAxis : kYAxis);
  closePrompt();
  if (prompt == kSpacePrompt && (key == 'H' || key == 'V')) return spaceEvenly(key == 'H' ? kXAxis : kYAxis);
  const auto alignment = std::find_if(std::begin(kAlignments), std::end(kAlignments),
                                      [key](const Alignment& entry) { return unsigned(entry.key) == key; });
  if (prompt > kAlignMaximumPrompt || alignment == std::end(kAlignments)) return showMessage("Unknown key");

  std::vector<int> values;
  for (const Window* const window : m_selection) values.push_back(featureOf(window, *alignment));
  const auto [least, most] = std::minmax_element(values.begin(), values.end());
  const int target = prompt == kAlignMinimumPrompt ? *least : *most;
  placeSelected([&](Window* window) { align(window, *alignment, target); }, parentsFirst(m_selection));
  showMessage(alignment->message);
}

/// One step of the history. Leaves out those that another one's new place has destroyed.
void Design::placeSelected(const std::function<void(Window*)>& place, const Windows& windows) {
  pushUndo();
  invalidateSelection();
  for (Window* const window : windows)
    if (isSelected(window)) place(window);
  geometryChanged(true);
}

// Spacing -------------------------------------------------------------------------------------------------

void Design::spaceEvenly(Axis axis) {
  const Windows windows = sortedAlong(m_selection, axis);
  const int begin = spanOf(windows.front(), axis).first;
  int end = begin;
  int occupied = 0;
  for (const Window* const window : windows) {
    const DesignSpan span = spanOf(window, axis);
    end = std::max(end, span.last + 1);
    occupied += span.size();
  }
  const int gap = (end - begin - occupied) / (static_cast<int>(windows.size()) - 1);
  int position = begin;
  placeSelected(
      [&](Window* window) {
        placeAt(window, axis, position);
        position += gap + spanOf(window, axis).size();
      },
      windows);
  showMessage(axis == kXAxis ? "Spaced windows evenly horizontally" : "Spaced windows evenly vertically");
}

void Design::askForSpace(Axis axis) {
  m_prompt = axis == kXAxis ? kHorizontalSpacePrompt : kVerticalSpacePrompt;
  updateStatus();
  String text;
  const std::weak_ptr<const void> alive = m_lifetime;
  const bool accepted = askForText(text);
  if (alive.expired()) return;
  closePrompt();
  const checked_value<long long> distance = text.ToInt64();
  const bool isNumber = distance && std::abs(*distance) <= std::numeric_limits<uint32_t>::max();
  if (!accepted || !isNumber || m_selection.size() < 2) return updateStatus();
  spaceBy(axis, static_cast<uint32_t>(*distance));
}

/// Over the lower left corner of the Frame. The user may close the editor while typing: then this object is
/// gone.
bool Design::askForText(String& text) {
  constexpr int kWidth = 200;
  const Point center{100, static_cast<int>(m_frame->getHeight()) - 50};
  return Native::PlatformSupport::runInlineTextEditor(m_frame, center, text, kWidth, {}, false, 0);
}

/// The distance of a negative number is its two's complement, so windows can overlap.
void Design::spaceBy(Axis axis, uint32_t distance) {
  const Windows windows = sortedAlong(m_selection, axis);
  uint32_t position = static_cast<uint32_t>(spanOf(windows.front(), axis).first);
  placeSelected(
      [&](Window* window) {
        const int size = spanOf(window, axis).size();
        const DesignSpan outer =
            window->getParent() ? spanOf(window->getParent(), axis) : spanOf(getFrameRect(), axis);
        const int place = std::max(std::min(static_cast<int>(position), outer.last + 1 - size), outer.first);
        placeAt(window, axis, place);
        position = static_cast<uint32_t>(place) + static_cast<uint32_t>(size) + distance;
      },
      windows);
  showMessage(String("Spaced windows %1 by %2 pixels")
                  .Arg(axis == kXAxis ? "horizontally" : "vertically")
                  .Arg(static_cast<int>(distance)));
}

}  // namespace UI
