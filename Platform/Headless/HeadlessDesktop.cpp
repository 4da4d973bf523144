/*
 * Keeps a stack of windows in memory, from the rearmost to the topmost, and turns simulated input
 * into what a real display would report. Mouse and key actions pick a target from position, grab,
 * pressed button or focus, then add an event to the main queue, or to the keys of a host window,
 * which is one without a client. Changes of focus, frame and state wait in `news`, whereas drags
 * and removals call the client directly. Windows refer to each other by id, with 0 for none, so a
 * stale id simply finds nothing.
 */
#include "Platform/Headless/HeadlessDesktop.h"

#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>
#include <utility>

#include "Platform/Desktop/DesktopState.h"
#include "Platform/Desktop/EventQueue.h"
#include "Platform/Text/TextEncoding.h"

namespace Platform {
namespace {

using Kind = DesktopEvent::Kind;

// Added to the clock for each input event, so that no two share a time: from 500, the next two
// carry 510 and 520.
constexpr uint32_t kMillisecondsAStep = 10;

/// Characters that a keyboard types with Shift.
bool needsShift(char32_t character) {
  // The bound of 127 has to come before the cast to char: 0x121 could otherwise be cut down to
  // 0x21 and pass for an exclamation mark.
  return (character >= 'A' && character <= 'Z') ||
         (character > ' ' && character < 127 &&
          std::string("~!@#$%^&*()_+{}|:\"<>?").find(char(character)) != std::string::npos);
}

// Whether a key yields text. Control characters, backspace and Unicode's private use area, 0xE000
// to 0xF8FF, do not.
bool isTyped(char32_t character) {
  return character >= ' ' && character != kKeyBackspace && !(character >= 0xE000 && character <= 0xF8FF);
}

}  // namespace

// Keeps the upper left part that old and new size share and fills the rest with opaque black.
// Width and height must not be negative; setFrame passes at least 1.
void HeadlessWindow::resize(int width, int height) {
  std::vector<uint32_t> larger(size_t(width) * height, 0xFF000000);
  for (int y = 0; y < std::min(height, frame.height); ++y) {
    std::copy_n(pixels.begin() + size_t(y) * frame.width, std::min(width, frame.width),
                larger.begin() + size_t(y) * width);
  }
  // The copy above needs the old width as its row length, so the frame may change only now.
  pixels = std::move(larger);
  frame.width = width;
  frame.height = height;
}

// Nonblocking, so that a read with nothing signalled returns at once. If this throws, the
// destructor does not run and never closes an invalid descriptor.
HeadlessDesktop::HeadlessDesktop() : descriptor(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {
  if (descriptor < 0) throw std::system_error(errno, std::generic_category(), "eventfd");
}

HeadlessDesktop::~HeadlessDesktop() {
  ::close(descriptor);
}

HeadlessWindow* HeadlessDesktop::find(uint32_t id) const {
  const auto found =
      std::find_if(windows.begin(), windows.end(), [=](auto& window) { return window->id == id; });
  return found != windows.end() ? found->get() : nullptr;
}

// Climbs from parent to parent. Null when the id, or a parent on the way, is not in the list.
HeadlessWindow* HeadlessDesktop::topLevel(uint32_t id) const {
  HeadlessWindow* window = find(id);
  while (window && window->parent) window = find(window->parent);
  return window;
}

// The frame on the screen. An embedded window's position counts from its parent's corner: 10, 10
// inside a parent at 100, 50 gives 110, 60.
PixelRect HeadlessDesktop::place(const HeadlessWindow& window) const {
  PixelRect frame = window.frame;
  for (const HeadlessWindow* outer = find(window.parent); outer; outer = find(outer->parent)) {
    frame.x += outer->frame.x;
    frame.y += outer->frame.y;
  }
  return frame;
}

HeadlessWindow* HeadlessDesktop::at(int px, int py, uint32_t parent) const {
  // From the back of the list, because the topmost window comes last.
  for (auto window = windows.rbegin(); window != windows.rend(); ++window) {
    const HeadlessWindow& candidate = **window;
    if (candidate.parent == parent && candidate.isShown && !candidate.isMinimized &&
        !candidate.passesMouseOn && place(candidate).contains(px, py)) {
      return window->get();
    }
  }
  return nullptr;
}

// Goes down one level of embedding at a time, so an inner window is found only where its parent is
// hit as well.
HeadlessWindow* HeadlessDesktop::innermostAt(int px, int py) const {
  HeadlessWindow* found = at(px, py, 0);
  while (found) {
    HeadlessWindow* inner = at(px, py, found->id);
    if (!inner) break;
    found = inner;
  }
  return found;
}

// Moves a window to the end or the start of the list, then sorts by level without disturbing
// equals. With A and B at level 0 and M at level 1, raising A turns A, B, M into B, M, A and then
// into B, A, M. Only the owning pointers move, so a HeadlessWindow pointer stays valid.
void HeadlessDesktop::raise(uint32_t id, bool toTop) {
  const auto found =
      std::find_if(windows.begin(), windows.end(), [=](auto& window) { return window->id == id; });
  if (found == windows.end()) return;
  if (toTop) {
    std::rotate(found, found + 1, windows.end());
  } else {
    std::rotate(windows.begin(), found, found + 1);
  }
  std::stable_sort(windows.begin(), windows.end(), [](auto& a, auto& b) { return a->level < b->level; });
}

void HeadlessDesktop::tell(uint32_t id, std::function<void(SurfaceClient&)> what) {
  // Holds the id and not the window, which may be gone by the time this runs; then nobody is told.
  news.push_back([this, id, what = std::move(what)] {
    if (const HeadlessWindow* window = find(id); window && window->client) what(*window->client);
  });
}

void HeadlessDesktop::setFocus(uint32_t id) {
  if (id == focused) return;
  const uint32_t old = std::exchange(focused, id);
  tell(old, [](SurfaceClient& client) { client.focusChanged(false); });
  tell(id, [](SurfaceClient& client) { client.focusChanged(true); });
}

// Sizes below 1 become 1. Only what was added is exposed: growing from 100 by 50 to 120 by 80
// reports 20 by 80 at the right and 120 by 30 at the bottom.
void HeadlessDesktop::setFrame(HeadlessWindow& window, const PixelRect& frame) {
  const PixelRect old = window.frame;
  window.resize(std::max(frame.width, 1), std::max(frame.height, 1));
  window.frame.x = frame.x;
  window.frame.y = frame.y;
  if (window.frame.width > old.width) {
    expose(window.id, {old.width, 0, window.frame.width - old.width, window.frame.height});
  }
  if (window.frame.height > old.height) {
    expose(window.id, {0, old.height, window.frame.width, window.frame.height - old.height});
  }
}

void HeadlessDesktop::expose(uint32_t id, const PixelRect& part) {
  tell(id, [part](SurfaceClient& client) { client.exposed(part); });
}

// Setting a state to what it already is does nothing, not even news.
void HeadlessDesktop::setState(uint32_t id, bool HeadlessWindow::*state, bool on) {
  HeadlessWindow* window = find(id);
  if (!window || window->*state == on) return;
  const bool wasNormal = !window->isZoomed && !window->isFullScreen;
  // Saved only on leaving the normal state. A zoomed window that goes full screen keeps its
  // earlier frame here, and gets it back once both states are off.
  if (wasNormal && state != &HeadlessWindow::isMinimized) window->normalFrame = window->frame;
  window->*state = on;
  if (state != &HeadlessWindow::isMinimized) {
    const bool isNormal = !window->isZoomed && !window->isFullScreen;
    // Needs at least one screen in the options.
    setFrame(*window, isNormal ? window->normalFrame : options.screens.front());
    tell(id, [frame = window->frame](SurfaceClient& client) { client.placed(frame); });
  }
  tell(id, [](SurfaceClient& client) { client.stateChanged(); });
}

// Takes the window and all it contains out of the list before any client hears of it, so a client
// that calls back finds none of them. Inner windows are told first.
void HeadlessDesktop::remove(uint32_t id) {
  std::vector<uint32_t> gone;
  take(id, gone);
  for (const uint32_t window : gone) {
    // Extracting the entry before the call keeps a client from being told twice, and skips windows
    // without one.
    if (const auto owner = dying.extract(window)) owner.mapped()->removed();
  }
}

void HeadlessDesktop::take(uint32_t id, std::vector<uint32_t>& gone) {
  // Ids are collected first, since each recursive call erases from the list being walked.
  std::vector<uint32_t> inner;
  for (const auto& window : windows) {
    if (window->parent == id) inner.push_back(window->id);
  }
  for (const uint32_t child : inner) take(child, gone);
  const HeadlessWindow* window = find(id);
  if (!window) return;
  gone.push_back(id);
  if (window->client) dying.emplace(id, window->client);
  // Cleared without news, as the window is going away. Other ids kept elsewhere, such as
  // `pressed`, may go stale, which is why they pass through find.
  if (focused == id) focused = 0;
  if (grabbing == id) grabbing = 0;
  std::erase_if(windows, [=](auto& other) { return other->id == id; });
}

// Fills in what all input shares: position on the screen and in the target, modifiers and time. It
// also advances the clock, so call it once per event and in the order of delivery.
SurfaceInput HeadlessDesktop::input(Kind kind, const HeadlessWindow& target) {
  const PixelRect frame = place(target);
  SurfaceInput event;
  event.surface = target.id;
  event.kind = kind;
  event.modifiers = modifiers;
  event.screenX = x;
  event.screenY = y;
  event.x = x - frame.x;
  event.y = y - frame.y;
  event.isDragging = buttons;
  // With several buttons held, the lowest bit wins. Presses and releases overwrite this with their
  // own button.
  event.button = buttons & 1   ? MouseButton::Left
                 : buttons & 2 ? MouseButton::Right
                 : buttons & 4 ? MouseButton::Middle
                               : MouseButton::Left;
  event.time = time += kMillisecondsAStep;
  return event;
}

// A window that was pressed keeps the mouse, wherever the pointer is. Otherwise it is the
// innermost one under the pointer, or the grabbing one where that is a host's window or none.
HeadlessWindow* HeadlessDesktop::mouseTarget() const {
  if (HeadlessWindow* window = find(pressed)) return window;
  HeadlessWindow* window = innermostAt(x, y);
  if (grabbing && (!window || !window->client)) window = find(grabbing);
  return window && window->client ? window : nullptr;
}

void HeadlessDesktop::movePointer(int newX, int newY) {
  x = newX;
  y = newY;
  const HeadlessWindow* window = innermostAt(x, y);
  const uint32_t now = window && window->client ? window->id : 0;
  if (const uint32_t old = std::exchange(underPointer, now); old != now) {
    // The exit comes before the enter and already carries the new position, which may lie outside
    // the window left.
    if (const HeadlessWindow* left = find(old)) EventQueue::main().add(input(Kind::MouseExit, *left));
    if (now) EventQueue::main().add(input(Kind::MouseEnter, *window));
  }
  if (const HeadlessWindow* target = mouseTarget()) EventQueue::main().add(input(Kind::MouseMove, *target));
}

void HeadlessDesktop::press(MouseButton button) {
  HeadlessWindow* target = mouseTarget();
  buttons |= 1u << unsigned(button);
  if (!target) {
    // The press is the host's, and so is the keyboard from now on.
    const HeadlessWindow* window = innermostAt(x, y);
    const HeadlessWindow* outer = window ? topLevel(window->id) : nullptr;
    setFocus(outer ? outer->id : 0);
    return;
  }
  pressed = target->id;
  SurfaceInput event = input(Kind::MouseDown, *target);
  event.button = button;
  // Embedded windows and popups neither come to the front nor take the focus when pressed.
  if (!target->parent && !target->isPopup) {
    raise(target->id, true);
    setFocus(target->id);
  }
  EventQueue::main().add(event);
}

void HeadlessDesktop::release(MouseButton button) {
  // Looked up before `pressed` is cleared, so that the window that got the press also gets the
  // release. With two buttons held, it keeps the mouse until the second is up.
  const HeadlessWindow* target = mouseTarget();
  buttons &= ~(1u << unsigned(button));
  if (!buttons) pressed = 0;
  if (!target) return;
  SurfaceInput event = input(Kind::MouseUp, *target);
  event.button = button;
  EventQueue::main().add(event);
}

void HeadlessDesktop::turnWheel(double deltaY, double deltaX, bool isPrecise, bool isMomentum) {
  const HeadlessWindow* target = mouseTarget();
  if (!target) return;
  SurfaceInput event = input(Kind::Wheel, *target);
  event.deltaX = deltaX;
  event.deltaY = deltaY;
  event.isPrecise = isPrecise;
  event.isMomentum = isMomentum;
  EventQueue::main().add(event);
}

void HeadlessDesktop::key(Kind kind, char32_t character, bool isRepeat) {
  // A grab goes before the focus, so an open popup that grabs gets the keys.
  HeadlessWindow* target = find(grabbing ? grabbing : focused);
  if (!target) return;
  SurfaceInput event = input(kind, *target);
  event.character = character;
  event.isRepeat = isRepeat;
  // Both cases of a letter share one code: 'A' is 65 and becomes 97, the same as 'a'.
  event.scanCode = character >= 'A' && character <= 'Z' ? character + 32 : character;
  // Only for this event; the held modifiers stay as they are.
  if (needsShift(character)) event.modifiers |= kShift;
  const bool isShortcut = event.modifiers & (kCommand | kControl | kOption);
  if (kind == Kind::KeyDown && isTyped(character) && !isShortcut)
    event.text = utf32ToUtf8({&character, 1}).value_or("");
  if (target->client) {
    EventQueue::main().add(event);
  } else {
    giveToHost(*target, event);
  }
}

void HeadlessDesktop::giveToHost(HeadlessWindow& host, const SurfaceInput& input) {
  DesktopEvent event;
  event.kind = input.kind;
  event.modifiers = input.modifiers;
  event.character = input.character;
  event.text = input.text;
  event.isRepeat = input.isRepeat;
  event.scanCode = input.scanCode;
  host.keys.push_back(event);
}

// The nearest window that accepts drags, from the innermost one under the pointer outwards.
HeadlessWindow* HeadlessDesktop::dropTarget() const {
  HeadlessWindow* window = innermostAt(x, y);
  while (window && !window->acceptsDrags) window = find(window->parent);
  return window && window->client ? window : nullptr;
}

void HeadlessDesktop::placeDrag(const HeadlessWindow& target) {
  const PixelRect frame = place(target);
  const PointSpace space = PointSpace::inside(frame.height, Screen::backingScale());
  drag->moveTo(space.pixelToPoint(x - frame.x, y - frame.y));
}

void HeadlessDesktop::moveDrag() {
  HeadlessWindow* target = dropTarget();
  const uint32_t now = target ? target->id : 0;
  const uint32_t old = std::exchange(dragTarget, now);
  if (old != now) {
    if (const HeadlessWindow* left = find(old)) left->client->dragExited(*drag);
    // Looked up again, because the client just told may have removed windows.
    target = find(now);
  }
  dragOperation = 0;
  if (!target || !drag) return;
  placeDrag(*target);
  dragOperation = old != now ? target->client->dragEntered(*drag) : target->client->dragMoved(*drag);
  // Only what the source offers counts: an answer of 3 to a source that allows 1 leaves 1.
  dragOperation &= drag->sourceOperations();
}

void HeadlessDesktop::endDrag(bool isDrop) {
  if (!drag) return;
  const auto ending = std::move(drag);
  // The target is forgotten before its client is called, so a call back from there finds no drag
  // target.
  const HeadlessWindow* target = find(std::exchange(dragTarget, 0));
  wasDropTaken = isDrop && dragOperation && target && target->client->dropped(*ending);
  if (target && !isDrop) target->client->dragExited(*ending);
}

// Draws a window with its corner at px, py, then what is embedded in it, rearmost first. Rows and
// columns outside the picture are cut: at px -10, a window 100 wide in a picture 50 wide gives
// left 10 and right 60, so 50 pixels land from column 0.
void HeadlessDesktop::compose(const HeadlessWindow& window, int px, int py,
                              HeadlessBackend::Picture& picture) const {
  const int left = std::max(0, -px);
  const int right = std::min(window.frame.width, picture.width - px);
  for (int y = std::max(0, -py); left < right && y < std::min(window.frame.height, picture.height - py);
       ++y) {
    std::copy_n(window.pixels.begin() + size_t(y) * window.frame.width + left, right - left,
                picture.pixels.begin() + size_t(py + y) * picture.width + px + left);
  }
  for (const auto& inner : windows) {
    if (inner->parent == window.id && inner->isShown) {
      compose(*inner, px + inner->frame.x, py + inner->frame.y, picture);
    }
  }
}

}  // namespace Platform
