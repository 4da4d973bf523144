/*
 * Simulates a desktop in memory: windows with pixels, a pointer, a keyboard, focus and drags,
 * driven by a script instead of a user. Calls such as click() or type() only queue steps;
 * collect() runs them from the run loop, one at a time and only when the event queue is empty. A
 * step changes the shared Desktop and either adds input events to the queue or leaves news for
 * window owners, which collect() delivers before the next step. Surfaces hold the same Desktop and
 * refer to their windows by id, so a call on a window that has gone finds nothing. settle() runs
 * the loop until nothing is left to do, after which the pictures can be read.
 */
#include "Platform/HeadlessBackend.h"

#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <deque>
#include <map>
#include <system_error>
#include <utility>

#include "Platform/DesktopState.h"
#include "Platform/DragSession.h"
#include "Platform/EventQueue.h"
#include "Platform/RunLoop.h"
#include "Platform/TextEncoding.h"

namespace Platform {
namespace {

using Kind = DesktopEvent::Kind;

constexpr uint32_t kBackground = 0xFF3A6EA5;
// Each event made by Desktop::input() moves the clock on by this much, so no two share a time
// until the counter wraps. Longer gaps, such as between two separate clicks, need pause().
constexpr uint32_t kMillisecondsAStep = 10;

/// Characters that a keyboard types with Shift.
bool needsShift(char32_t character) {
  // The range check comes first because the cast to char would fold larger characters onto ASCII
  // ones.
  return (character >= 'A' && character <= 'Z') ||
         (character > ' ' && character < 127 &&
          std::string("~!@#$%^&*()_+{}|:\"<>?").find(char(character)) != std::string::npos);
}

// Control characters and the private range U+E000 to U+F8FF yield no text; key() still sends their
// events.
bool isTyped(char32_t character) {
  return character >= ' ' && character != kKeyBackspace && !(character >= 0xE000 && character <= 0xF8FF);
}

/// Things dragged from another program, or from a view of ours.
class MemoryDrag : public DragSession {
 public:
  MemoryDrag(std::vector<Pasteboard::Item> items, unsigned operations) : m_operations(operations) {
    // The types have to be collected before the items are moved away in the next line.
    for (const auto& item : items) m_types.push_back(item.type);
    m_items.replace(std::move(items));
  }

  unsigned sourceOperations() const override { return m_operations; }
  Point location() const override { return m_location; }
  const std::vector<std::string>& types() const override { return m_types; }
  std::optional<Pasteboard::Bytes> read(const std::string& type) override { return m_items.read(type); }

  void moveTo(Point location) { m_location = location; }

 private:
  LocalPasteboard m_items;
  std::vector<std::string> m_types;
  unsigned m_operations;
  Point m_location;
};

}  // namespace

// Windows of clients and of other programs share this type and one flat list. A parent of 0 means
// that the window lies directly on the desktop.
struct HeadlessBackend::Window {
  uint32_t id = 0;
  uint32_t parent = 0;
  /// Null for windows of other programs.
  SurfaceClient* client = nullptr;
  // Relative to the parent's upper left corner, or to the screen for a top level window;
  // Desktop::place() adds up the chain.
  PixelRect frame;
  /// Before it was zoomed or filled the screen.
  PixelRect normalFrame;
  // Row after row without gaps, frame.width times frame.height in all. Whoever changes the size
  // must go through resize(), or the two no longer match.
  std::vector<uint32_t> pixels;
  bool isShown = false;
  bool isPopup = false;
  bool isZoomed = false;
  bool isMinimized = false;
  bool isFullScreen = false;
  bool acceptsDrags = false;
  int level = 0;
  unsigned style = 0;
  std::shared_ptr<const DesktopCursor> cursor;
  /// Who had the keyboard before.
  uint32_t focusBefore = 0;
  /// What its program has got from the keyboard.
  std::vector<DesktopEvent> keys;

  // Keeps the upper left part of the picture and makes the rest opaque black. From 4x3 to 6x2,
  // rows 0 and 1 are kept, their 4 pixels going to offsets 0 and 6. Neither size may be negative.
  void resize(int width, int height) {
    std::vector<uint32_t> larger(size_t(width) * height, 0xFF000000);
    for (int y = 0; y < std::min(height, frame.height); ++y) {
      std::copy_n(pixels.begin() + size_t(y) * frame.width, std::min(width, frame.width),
                  larger.begin() + size_t(y) * width);
    }
    pixels = std::move(larger);
    // Only now, since the copying above needs the old width to find the rows.
    frame.width = width;
    frame.height = height;
  }
};

// The state that the backend and all its surfaces share. Windows are remembered by id and looked
// up again on each use, because any call to a client may destroy some of them; 0 stands for none.
struct HeadlessBackend::Desktop {
  struct Step {
    std::function<void()> run;
    bool isMove = false;
  };

  Options options;
  bool isAlive = true;
  int descriptor = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
  /// Those on the desktop and inside others, the topmost last.
  std::vector<std::unique_ptr<Window>> windows;
  /// Owners that must still hear that their windows are gone.
  std::map<uint32_t, SurfaceClient*> dying;
  uint32_t lastId = 0x200000;  // as an X server begins
  std::deque<Step> steps;
  /// What windows still have to hear, before the next step.
  std::deque<std::function<void()>> news;
  uint32_t time = 1000;
  int x = 0;
  int y = 0;
  unsigned modifiers = 0;
  // One bit for each button held, 1 shifted by the button's value. input() tests the same bits.
  unsigned buttons = 0;
  // The client window that last got MouseEnter; 0 over the bare desktop and over other programs'
  // windows.
  uint32_t underPointer = 0;
  /// Gets everything from the press to the release.
  uint32_t pressed = 0;
  // Gets all keys in place of the focused window, and the mouse where no client window lies under
  // the pointer.
  uint32_t grabbing = 0;
  uint32_t focused = 0;
  uint64_t drawnPixels = 0;
  LocalPasteboard pasteboard;
  std::unique_ptr<MemoryDrag> drag;
  uint32_t dragTarget = 0;
  // What the target last agreed to, limited to what the source offers. It outlasts the drag,
  // because runDrag() reads it after endDrag().
  unsigned dragOperation = 0;
  bool wasDropTaken = false;

  Desktop() {
    // When this throws, the destructor does not run, so close() is not called with an invalid
    // descriptor.
    if (descriptor < 0) throw std::system_error(errno, std::generic_category(), "eventfd");
  }
  ~Desktop() { ::close(descriptor); }

  Window* find(uint32_t id) const {
    const auto found =
        std::find_if(windows.begin(), windows.end(), [=](auto& window) { return window->id == id; });
    return found != windows.end() ? found->get() : nullptr;
  }
  Window* topLevel(uint32_t id) const {
    // Climbs until a window has no parent. The result is null if the id, or a parent on the way,
    // is not found.
    Window* window = find(id);
    while (window && window->parent) window = find(window->parent);
    return window;
  }
  /// On the screen.
  PixelRect place(const Window& window) const {
    PixelRect frame = window.frame;
    for (const Window* outer = find(window.parent); outer; outer = find(outer->parent)) {
      frame.x += outer->frame.x;
      frame.y += outer->frame.y;
    }
    return frame;
  }
  Window* at(int px, int py, uint32_t parent) const {
    // From the back, since the topmost window comes last. Siblings are compared only with each
    // other, as candidates must have the given parent.
    for (auto window = windows.rbegin(); window != windows.rend(); ++window) {
      const Window& candidate = **window;
      if (candidate.parent == parent && candidate.isShown && !candidate.isMinimized &&
          place(candidate).contains(px, py)) {
        return window->get();
      }
    }
    return nullptr;
  }
  // Goes down from the top level window one layer at a time, taking the topmost child that
  // contains the point, until no child does.
  Window* innermostAt(int px, int py) const {
    Window* found = at(px, py, 0);
    while (found) {
      Window* inner = at(px, py, found->id);
      if (!inner) break;
      found = inner;
    }
    return found;
  }

  // Moves the window to one end of the list, then sorts by level. The sort must be stable to keep
  // the order within a level: with A and B at level 0 and C at 1, raising A gives B, C, A and then
  // B, A, C.
  void raise(uint32_t id, bool toTop) {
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

  /// Tells a window's owner something before the next step, if both are still there then.
  void tell(uint32_t id, std::function<void(SurfaceClient&)> what) {
    // The window is looked up when the news is delivered and not now, since it may be gone by
    // then. Capturing this is enough, as the queue belongs to the desktop.
    news.push_back([this, id, what = std::move(what)] {
      if (const Window* window = find(id); window && window->client) what(*window->client);
    });
  }
  // The focus changes at once, so keys already go to the new window, while both owners hear of it
  // later, the old one first. An id of 0 takes the focus from everyone.
  void setFocus(uint32_t id) {
    if (id == focused) return;
    const uint32_t old = std::exchange(focused, id);
    tell(old, [](SurfaceClient& client) { client.focusChanged(false); });
    tell(id, [](SurfaceClient& client) { client.focusChanged(true); });
  }
  // Changes the frame at once and exposes only what was added. Growing from 100x50 to 120x60
  // exposes {100, 0, 20, 60} and {0, 50, 120, 10}, which overlap in the corner. The owner isn't
  // told of the new frame itself; callers that need that send placed().
  void setFrame(Window& window, const PixelRect& frame) {
    // A copy, because resize() overwrites the size in the window.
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
  void expose(uint32_t id, const PixelRect& part) {
    tell(id, [part](SurfaceClient& client) { client.exposed(part); });
  }
  /// As the window manager does it: the owner hears of it later.
  void setState(uint32_t id, bool Window::*state, bool on) {
    Window* window = find(id);
    if (!window || window->*state == on) return;
    const bool wasNormal = !window->isZoomed && !window->isFullScreen;
    // Saved only on leaving the normal state. When a zoomed window goes on to fill the screen, the
    // frame from before the zoom is kept, and it returns only after both states are off.
    if (wasNormal && state != &Window::isMinimized) window->normalFrame = window->frame;
    window->*state = on;
    if (state != &Window::isMinimized) {
      const bool isNormal = !window->isZoomed && !window->isFullScreen;
      // There is at least one screen, as the constructor adds one if the options have none.
      setFrame(*window, isNormal ? window->normalFrame : options.screens.front());
      tell(id, [frame = window->frame](SurfaceClient& client) { client.placed(frame); });
    }
    tell(id, [](SurfaceClient& client) { client.stateChanged(); });
  }

  /// With all that lies in it. Each owner hears of it, unless an earlier one has destroyed it meanwhile.
  void remove(uint32_t id) {
    std::vector<uint32_t> gone;
    take(id, gone);
    for (const uint32_t window : gone) {
      // The entry leaves the map before the call. An owner that destroys other surfaces in
      // removed() erases their entries through ~WindowSurface(), so they are skipped when their
      // turn comes.
      if (const auto owner = dying.extract(window)) owner.mapped()->removed();
    }
  }
  // Takes a window and its descendants out of the list, children first, without calling any
  // client. Thus the desktop is consistent again before remove() tells the owners.
  void take(uint32_t id, std::vector<uint32_t>& gone) {
    // The ids are gathered first because each recursive call erases from the list that is being
    // walked.
    std::vector<uint32_t> inner;
    for (const auto& window : windows) {
      if (window->parent == id) inner.push_back(window->id);
    }
    for (const uint32_t child : inner) take(child, gone);
    const Window* window = find(id);
    if (!window) return;
    gone.push_back(id);
    if (window->client) dying.emplace(id, window->client);
    // No focusChanged() here, since the owner gets removed() instead. Other stored ids may stay,
    // as find() returns null for them.
    if (focused == id) focused = 0;
    if (grabbing == id) grabbing = 0;
    std::erase_if(windows, [=](auto& other) { return other->id == id; });
  }

  // Builds an event from the present state, so callers must update the pointer and the buttons
  // first. With the pointer at 130, 80 and a target placed at 100, 50, the event is at 30, 30
  // inside it. Each call also advances the clock.
  SurfaceInput input(Kind kind, const Window& target) {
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
    // The first held button in this order; press() and release() replace it with the one that
    // changed.
    event.button = buttons & 1   ? MouseButton::Left
                   : buttons & 2 ? MouseButton::Right
                   : buttons & 4 ? MouseButton::Middle
                                 : MouseButton::Left;
    event.time = time += kMillisecondsAStep;
    return event;
  }
  /// Who gets what the mouse does now: null when it is another program.
  Window* mouseTarget() const {
    // A press holds the mouse even when the pointer leaves the window, as long as the window
    // exists.
    if (Window* window = find(pressed)) return window;
    Window* window = innermostAt(x, y);
    if (grabbing && (!window || !window->client)) window = find(grabbing);
    return window && window->client ? window : nullptr;
  }
  void movePointer(int newX, int newY) {
    x = newX;
    y = newY;
    const Window* window = innermostAt(x, y);
    const uint32_t now = window && window->client ? window->id : 0;
    // Exit and enter are sent only when the client window under the pointer changes. The exit goes
    // first, and both carry the new position.
    if (const uint32_t old = std::exchange(underPointer, now); old != now) {
      if (const Window* left = find(old)) EventQueue::main().add(input(Kind::MouseExit, *left));
      if (now) EventQueue::main().add(input(Kind::MouseEnter, *window));
    }
    if (const Window* target = mouseTarget()) EventQueue::main().add(input(Kind::MouseMove, *target));
  }
  void press(MouseButton button) {
    Window* target = mouseTarget();
    // Before input() is called, so that the event already counts as dragging.
    buttons |= 1u << unsigned(button);
    if (!target) {
      // The press is the host's, and so is the keyboard from now on.
      const Window* window = innermostAt(x, y);
      const Window* outer = window ? topLevel(window->id) : nullptr;
      setFocus(outer ? outer->id : 0);
      return;
    }
    pressed = target->id;
    SurfaceInput event = input(Kind::MouseDown, *target);
    // With the left button still held, a right press would otherwise be reported as left.
    event.button = button;
    // Windows inside others and popups get the press but are neither raised nor given the keyboard
    // by it.
    if (!target->parent && !target->isPopup) {
      raise(target->id, true);
      setFocus(target->id);
    }
    EventQueue::main().add(event);
  }
  void release(MouseButton button) {
    // Found before pressed is cleared, so that the release reaches the window that got the press,
    // even if the pointer is elsewhere by now.
    const Window* target = mouseTarget();
    buttons &= ~(1u << unsigned(button));
    // The window keeps the mouse until the last button is up.
    if (!buttons) pressed = 0;
    if (!target) return;
    SurfaceInput event = input(Kind::MouseUp, *target);
    event.button = button;
    EventQueue::main().add(event);
  }
  void turnWheel(double deltaY, double deltaX, bool isPrecise, bool isMomentum) {
    const Window* target = mouseTarget();
    if (!target) return;
    SurfaceInput event = input(Kind::Wheel, *target);
    event.deltaX = deltaX;
    event.deltaY = deltaY;
    event.isPrecise = isPrecise;
    event.isMomentum = isMomentum;
    EventQueue::main().add(event);
  }
  // Makes one key event for the grabbing window, or else the focused one. An 'A' gets Shift in
  // this event only, the scan code of 'a' (65 + 32 = 97) and, on key down without a shortcut
  // modifier, the text "A".
  void key(Kind kind, char32_t character, bool isRepeat) {
    Window* target = find(grabbing ? grabbing : focused);
    if (!target) return;
    SurfaceInput event = input(kind, *target);
    event.character = character;
    event.isRepeat = isRepeat;
    event.scanCode = character >= 'A' && character <= 'Z' ? character + 32 : character;
    // Changes the event and not the desktop's modifiers, so the next character starts afresh.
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
  // Other programs have no client to call, so their keys are kept in the window for keysOfHost().
  // Position and time are left out.
  static void giveToHost(Window& host, const SurfaceInput& input) {
    DesktopEvent event;
    event.kind = input.kind;
    event.modifiers = input.modifiers;
    event.character = input.character;
    event.text = input.text;
    event.isRepeat = input.isRepeat;
    event.scanCode = input.scanCode;
    host.keys.push_back(event);
  }

  /// The window that a drag over the pointer is for.
  Window* dropTarget() const {
    // Starts at the innermost window and climbs to the first that accepts drags, so a child
    // without interest leaves the drag to its parent.
    Window* window = innermostAt(x, y);
    while (window && !window->acceptsDrags) window = find(window->parent);
    return window && window->client ? window : nullptr;
  }
  void placeDrag(const Window& target) {
    // The drag's location is in points inside the target, so it must be set again for each target
    // and each move.
    const PixelRect frame = place(target);
    const PointSpace space = PointSpace::inside(frame.height, Screen::backingScale());
    drag->moveTo(space.pixelToPoint(x - frame.x, y - frame.y));
  }
  // Brings the drag to the window now under the pointer: the old target hears dragExited(), a new
  // one dragEntered() and an unchanged one dragMoved().
  void moveDrag() {
    Window* target = dropTarget();
    const uint32_t now = target ? target->id : 0;
    const uint32_t old = std::exchange(dragTarget, now);
    if (old != now) {
      if (const Window* left = find(old)) left->client->dragExited(*drag);
      // Looked up again because the client just called may have destroyed the window.
      target = find(now);
    }
    dragOperation = 0;
    if (!target || !drag) return;
    placeDrag(*target);
    dragOperation = old != now ? target->client->dragEntered(*drag) : target->client->dragMoved(*drag);
    // An answer that the source doesn't offer becomes 0, and then endDrag() doesn't call
    // dropped().
    dragOperation &= drag->sourceOperations();
  }
  void endDrag(bool isDrop) {
    if (!drag) return;
    // Taken out first, so that the desktop has no drag any more while the client is called; the
    // local keeps it alive until the end.
    const auto ending = std::move(drag);
    const Window* target = find(std::exchange(dragTarget, 0));
    wasDropTaken = isDrop && dragOperation && target && target->client->dropped(*ending);
    if (target && !isDrop) target->client->dragExited(*ending);
  }

  void compose(const Window& window, int px, int py, Picture& picture) const {
    // These are columns of the window. At px = -10, a window 100 wide in a picture 50 wide gives
    // 10 to 60, so column 10 lands at the picture's left edge.
    const int left = std::max(0, -px);
    const int right = std::min(window.frame.width, picture.width - px);
    for (int y = std::max(0, -py); left < right && y < std::min(window.frame.height, picture.height - py);
         ++y) {
      std::copy_n(window.pixels.begin() + size_t(y) * window.frame.width + left, right - left,
                  picture.pixels.begin() + size_t(py + y) * picture.width + px + left);
    }
    // After the window's own pixels and in list order, so that children cover their parent and
    // higher ones cover lower ones.
    for (const auto& inner : windows) {
      if (inner->parent == window.id && inner->isShown) {
        compose(*inner, px + inner->frame.x, py + inner->frame.y, picture);
      }
    }
  }
};

/// What the owner of a window holds; it does nothing once the window has gone.
class HeadlessBackend::WindowSurface : public Surface {
 public:
  // Only an owning surface, from createSurface(), takes its window along when destroyed. Those
  // from wrapSurface() leave it in place.
  WindowSurface(std::shared_ptr<Desktop> desktop, uint32_t id, bool isOwner)
      : m_desktop(std::move(desktop)), m_id(id), m_isOwner(isOwner) {}
  ~WindowSurface() override {
    if (!m_isOwner) return;
    // With this entry erased and the client set to null, the owner gets no removed() for a surface
    // that it destroys itself. Owners of windows inside it still do.
    m_desktop->dying.erase(m_id);
    if (Window* window = m_desktop->find(m_id)) window->client = nullptr;
    m_desktop->remove(m_id);
  }

  uint32_t id() const override { return m_id; }
  void place(const PixelRect& frame) override {
    if (Window* window = find()) m_desktop->setFrame(*window, frame);
  }
  PixelRect screenFrame() const override {
    const Window* window = find();
    return window ? m_desktop->place(*window) : PixelRect{};
  }
  void show() override {
    Window* window = find();
    // Only the change from hidden to shown exposes the window; a second show() does nothing.
    if (!window || std::exchange(window->isShown, true)) return;
    m_desktop->expose(m_id, {0, 0, window->frame.width, window->frame.height});
  }
  void hide() override {
    if (Window* window = find()) window->isShown = false;
    if (m_desktop->focused == m_id) m_desktop->setFocus(0);
  }

  // Copies the parts to the same place in the window and makes them opaque. Parts are clipped to
  // the window but not to the picture, which must therefore cover them. The stride counts pixels,
  // not bytes.
  void put(const PixelBuffer& picture, const std::vector<PixelRect>& parts) override {
    Window* window = find();
    if (!window) return;
    for (const PixelRect& wanted : parts) {
      const PixelRect part = intersect(wanted, {0, 0, window->frame.width, window->frame.height});
      for (int y = part.y; y < part.bottom(); ++y) {
        std::transform(picture.pixels + size_t(y) * picture.stride + part.x,
                       picture.pixels + size_t(y) * picture.stride + part.right(),
                       window->pixels.begin() + size_t(y) * window->frame.width + part.x,
                       [](uint32_t pixel) { return pixel | 0xFF000000; });
      }
      // Counts what was copied and not what changed, so parts that overlap count twice.
      m_desktop->drawnPixels += uint64_t(part.width) * part.height;
    }
  }
  void fill(uint32_t colour, const std::vector<PixelRect>& parts) override {
    const PixelRect frame = screenFrame();
    const std::vector<uint32_t> row(size_t(frame.width), colour);
    for (const PixelRect& part : parts) {
      for (int y = part.y; y < part.bottom(); ++y) {
        // A stride of 0 lets the one row of colour serve for every y. The row is as wide as the
        // window, which is where put() clips.
        put({row.data(), frame.width, y + 1, 0}, {{part.x, y, part.width, 1}});
      }
    }
  }

  void setCursor(const DesktopCursor& cursor) override {
    if (Window* window = find()) window->cursor = std::make_shared<const DesktopCursor>(cursor);
  }
  void takeFocus(uint32_t) override {
    Window* window = find();
    // Without this check, a second call would record the window itself as the one that had the
    // keyboard before.
    if (!window || m_desktop->focused == m_id) return;
    window->focusBefore = m_desktop->focused;
    m_desktop->setFocus(m_id);
  }
  void returnFocus() override {
    const Window* window = find();
    if (!window || m_desktop->focused != m_id) return;
    // If the former holder is gone, the parent gets the keyboard; for a top level window that is
    // 0, so nobody does.
    m_desktop->setFocus(m_desktop->find(window->focusBefore) ? window->focusBefore : window->parent);
  }
  bool grabInput() override {
    if (find()) m_desktop->grabbing = m_id;
    return true;
  }
  void releaseInput() override {
    // Another window may have taken the grab meanwhile, and it must keep it.
    if (m_desktop->grabbing == m_id) m_desktop->grabbing = 0;
  }
  // Hands a key to the top level window around this one. A client gets it through the event queue,
  // marked as sent; another program's window just records it.
  void passKeyOn(const SurfaceInput& key) override {
    Window* host = m_desktop->topLevel(m_id);
    if (!host) return;
    if (!host->client) return Desktop::giveToHost(*host, key);
    SurfaceInput sent = key;
    sent.surface = host->id;
    sent.wasSent = true;
    EventQueue::main().add(std::move(sent));
  }
  void acceptDrags(bool accept) override {
    if (Window* window = find()) window->acceptsDrags = accept;
  }

  void raise() override { m_desktop->raise(m_id, true); }
  void lower() override { m_desktop->raise(m_id, false); }
  void activate() override {
    raise();
    takeFocus(0);
  }
  void setPopup(bool isPopup) override {
    if (Window* window = find()) window->isPopup = isPopup;
  }
  void setLevel(int level) override {
    if (Window* window = find()) window->level = level;
    // raise() does the sorting, so the window ends up topmost within its new level.
    if (find()) m_desktop->raise(m_id, true);
  }
  void setStyle(unsigned style) override {
    if (Window* window = find()) window->style = style;
  }
  bool isZoomed() const override { return find() && find()->isZoomed; }
  void setZoomed(bool zoomed) override { m_desktop->setState(m_id, &Window::isZoomed, zoomed); }
  bool isMinimized() const override { return find() && find()->isMinimized; }
  void setMinimized(bool minimized) override { m_desktop->setState(m_id, &Window::isMinimized, minimized); }
  bool isFullScreen() const override { return find() && find()->isFullScreen; }
  void setFullScreen(bool full) override { m_desktop->setState(m_id, &Window::isFullScreen, full); }

 private:
  Window* find() const { return m_desktop->find(m_id); }

  std::shared_ptr<Desktop> m_desktop;
  uint32_t m_id;
  bool m_isOwner;
};

HeadlessBackend& HeadlessBackend::install(Options options) {
  auto backend = std::make_unique<HeadlessBackend>(std::move(options));
  // Taken before the pointer is moved away; the display backend owns the object from then on.
  HeadlessBackend& installed = *backend;
  DisplayBackend::install(std::move(backend));
  return installed;
}

HeadlessBackend::HeadlessBackend(Options options) : m_desktop(std::make_shared<Desktop>()) {
  // setState() relies on there being a first screen.
  if (options.screens.empty()) options.screens.push_back({0, 0, 1440, 900});
  m_desktop->options = std::move(options);
}

HeadlessBackend::~HeadlessBackend() = default;

// The user and the host -----------------------------------------------------------------------------------

void HeadlessBackend::then(std::function<void()> step) {
  // Steps are stored in the desktop itself, which is why the other calls capture it as a plain
  // pointer: a shared one would keep it alive for good.
  m_desktop->steps.push_back({std::move(step)});
}

void HeadlessBackend::pause(unsigned milliseconds) {
  then([desktop = m_desktop.get(), milliseconds] { desktop->time += milliseconds; });
}

void HeadlessBackend::moveMouse(int x, int y) {
  // The mark lets collect() run neighbouring moves together.
  m_desktop->steps.push_back({[desktop = m_desktop.get(), x, y] { desktop->movePointer(x, y); }, true});
}

void HeadlessBackend::pressMouse(MouseButton button) {
  then([desktop = m_desktop.get(), button] { desktop->press(button); });
}

void HeadlessBackend::releaseMouse(MouseButton button) {
  then([desktop = m_desktop.get(), button] { desktop->release(button); });
}

void HeadlessBackend::click(int x, int y, MouseButton button) {
  moveMouse(x, y);
  pressMouse(button);
  releaseMouse(button);
}

// Finds the front window when the step runs, not when it is queued; at least one must be on the
// screen by then. Negative positions count from the right or bottom edge: -5 in a window that ends
// at 300 clicks at 295.
void HeadlessBackend::clickInFront(int x, int y, int times) {
  then([=, this] {
    // click() appends to the queue, so the waiting steps are set aside and put back behind the new
    // clicks. Otherwise the clicks would come after everything already queued.
    const auto later = std::exchange(m_desktop->steps, {});
    const PixelRect frame = frameOf(windowsOnScreen().front());
    for (int i = 0; i < times; ++i)
      click(x < 0 ? frame.right() + x : frame.x + x, y < 0 ? frame.bottom() + y : frame.y + y);
    m_desktop->steps.insert(m_desktop->steps.end(), later.begin(), later.end());
  });
}

void HeadlessBackend::drag(int fromX, int fromY, int toX, int toY) {
  moveMouse(fromX, fromY);
  pressMouse();
  // The press in between keeps the two moves from being run as one bunch.
  moveMouse(toX, toY);
  releaseMouse();
}

void HeadlessBackend::wheel(double deltaY, double deltaX) {
  then([=, desktop = m_desktop.get()] { desktop->turnWheel(deltaY, deltaX, false, false); });
}

void HeadlessBackend::scroll(double deltaY, double deltaX, bool isMomentum) {
  then([=, desktop = m_desktop.get()] { desktop->turnWheel(deltaY, deltaX, true, isMomentum); });
}

// Replaces the whole set, which then holds for all later events until the next call.
void HeadlessBackend::setModifiers(unsigned modifiers) {
  then([desktop = m_desktop.get(), modifiers] { desktop->modifiers = modifiers; });
}

void HeadlessBackend::keyDown(char32_t character, bool isRepeat) {
  then([=, desktop = m_desktop.get()] { desktop->key(Kind::KeyDown, character, isRepeat); });
}

void HeadlessBackend::keyUp(char32_t character) {
  then([=, desktop = m_desktop.get()] { desktop->key(Kind::KeyUp, character, false); });
}

void HeadlessBackend::press(char32_t character) {
  keyDown(character);
  keyUp(character);
}

void HeadlessBackend::type(const std::string& text) {
  // Text that can't be decoded types nothing at all.
  for (const char32_t character : utf8ToUtf32(text).value_or(U"")) press(character);
}

void HeadlessBackend::dragIn(int x, int y, std::vector<Pasteboard::Item> items, unsigned operations) {
  then([=, desktop = m_desktop.get(), items = std::move(items)] {
    // Only the first call starts a drag. Later ones move it, and their items and operations are
    // ignored until it has ended.
    if (!desktop->drag) desktop->drag = std::make_unique<MemoryDrag>(items, operations);
    // Set directly and not through movePointer(), so views get no mouse events from a drag that
    // comes from outside.
    desktop->x = x;
    desktop->y = y;
    desktop->moveDrag();
  });
}

void HeadlessBackend::dropHere() {
  then([desktop = m_desktop.get()] { desktop->endDrag(true); });
}

void HeadlessBackend::dragAway() {
  then([desktop = m_desktop.get()] { desktop->endDrag(false); });
}

unsigned HeadlessBackend::dragOperation() const {
  return m_desktop->dragOperation;
}

bool HeadlessBackend::wasDropTaken() const {
  return m_desktop->wasDropTaken;
}

// Works at once and not as a step, so the id can be used straight away. The window is shown and on
// top of its level, but the focus stays where it was.
uint32_t HeadlessBackend::createHostWindow(const PixelRect& frame) {
  auto window = std::make_unique<Window>();
  window->id = ++m_desktop->lastId;
  // Starts with an empty size, so that resize() has no old pixels to copy.
  window->frame = {frame.x, frame.y, 0, 0};
  window->resize(frame.width, frame.height);
  window->isShown = true;
  m_desktop->windows.push_back(std::move(window));
  m_desktop->raise(m_desktop->lastId, true);
  return m_desktop->lastId;
}

void HeadlessBackend::moveHostWindow(uint32_t window, const PixelRect& frame) {
  then([=, desktop = m_desktop.get()] {
    if (Window* host = desktop->find(window)) desktop->setFrame(*host, frame);
  });
}

void HeadlessBackend::destroyHostWindow(uint32_t window) {
  then([=, desktop = m_desktop.get()] { desktop->remove(window); });
}

std::vector<DesktopEvent> HeadlessBackend::keysOfHost(uint32_t window) const {
  const Window* host = m_desktop->find(window);
  return host ? host->keys : std::vector<DesktopEvent>();
}

void HeadlessBackend::closeByUser(uint32_t window) {
  // Only asks the owner: the window stays until its client lets go of the surface.
  then([=, desktop = m_desktop.get()] {
    desktop->tell(window, [](SurfaceClient& client) { client.closeRequested(); });
  });
}

void HeadlessBackend::resizeByUser(uint32_t window, int width, int height) {
  then([=, desktop = m_desktop.get()] {
    Window* resized = desktop->find(window);
    if (!resized) return;
    desktop->setFrame(*resized, {resized->frame.x, resized->frame.y, width, height});
    // The frame is read after setFrame(), so the owner hears the size it really got, at least 1 by
    // 1.
    desktop->tell(window, [frame = resized->frame](SurfaceClient& client) { client.placed(frame); });
  });
}

void HeadlessBackend::die() {
  then([this] { shutDown(); });
}

// Pictures ------------------------------------------------------------------------------------------------

void HeadlessBackend::settle() {
  const auto isBusy = [this] {
    // Comes first, because nothing more is awaited from a dead desktop.
    if (!m_desktop->isAlive) return false;
    if (!m_desktop->news.empty() || !EventQueue::main().isIdle()) return true;
    // Behind a filter that holds an event nothing goes on.
    if (!m_desktop->steps.empty() && EventQueue::main().isEmpty()) return true;
    const auto views = ViewState::all();
    return std::any_of(views.begin(), views.end(), [](auto& view) { return view->needsDrawing(); });
  };
  do {
    RunLoop::main().runFor(0);
  } while (isBusy());
}

// The window with its shown children, even if it is hidden or covered itself. An unknown id gives
// an empty picture.
HeadlessBackend::Picture HeadlessBackend::pictureOf(uint32_t id) const {
  const Window* window = m_desktop->find(id);
  if (!window) return {};
  Picture picture{window->frame.width, window->frame.height, window->pixels};
  m_desktop->compose(*window, 0, 0, picture);
  return picture;
}

HeadlessBackend::Picture HeadlessBackend::pictureOfScreen() const {
  int width = 0;
  int height = 0;
  // Reaches from 0, 0 to the farthest edges. Screens at {0, 0, 1440, 900} and {1440, 0, 800, 600}
  // give 2240 by 900, with background where no screen lies.
  for (const PixelRect& screen : m_desktop->options.screens) {
    width = std::max(width, screen.right());
    height = std::max(height, screen.bottom());
  }
  Picture picture{width, height, std::vector<uint32_t>(size_t(width) * height, kBackground)};
  // From the lowest to the topmost, so that later windows cover earlier ones. Children are drawn
  // by compose().
  for (const auto& window : m_desktop->windows) {
    if (!window->parent && window->isShown && !window->isMinimized) {
      m_desktop->compose(*window, window->frame.x, window->frame.y, picture);
    }
  }
  return picture;
}

// Starts the count again, so each call tells what was drawn since the last one.
uint64_t HeadlessBackend::takeDrawnPixels() {
  return std::exchange(m_desktop->drawnPixels, 0);
}

PixelRect HeadlessBackend::frameOf(uint32_t id) const {
  const Window* window = m_desktop->find(id);
  return window ? m_desktop->place(*window) : PixelRect{};
}

std::vector<uint32_t> HeadlessBackend::windowsOnScreen() const {
  std::vector<uint32_t> shown;
  // Backwards, so that the front window comes first; clickInFront() depends on this.
  for (auto window = m_desktop->windows.rbegin(); window != m_desktop->windows.rend(); ++window) {
    if (!(*window)->parent && (*window)->isShown && !(*window)->isMinimized) shown.push_back((*window)->id);
  }
  return shown;
}

std::shared_ptr<const DesktopCursor> HeadlessBackend::shownCursor() const {
  // The innermost window alone decides. If it has set no cursor the result is null, without asking
  // its parents.
  const Window* window = m_desktop->innermostAt(m_desktop->x, m_desktop->y);
  return window ? window->cursor : nullptr;
}

// What the desktop stands on ------------------------------------------------------------------------------

bool HeadlessBackend::isAlive() const {
  return m_desktop->isAlive;
}

void HeadlessBackend::shutDown() {
  const auto desktop = m_desktop;  // owners may let go of everything
  // Set before any owner is called: a second shutDown() then returns here, and createSurface()
  // refuses new windows.
  if (!std::exchange(desktop->isAlive, false)) return;
  desktop->steps.clear();
  desktop->news.clear();
  while (!desktop->windows.empty()) desktop->remove(desktop->windows.back()->id);
}

bool HeadlessBackend::hasUser() const {
  return m_desktop->options.hasUser;
}

int HeadlessBackend::descriptor() const {
  return m_desktop->descriptor;
}

/// One thing at a time, so that each is handled before the next happens. Only moves come in a bunch, as from
/// a mouse that is faster than the program.
bool HeadlessBackend::collect() {
  // Keeps the desktop alive while a client or step runs, whatever that does to the backend.
  const auto desktop = m_desktop;
  if (!desktop->news.empty()) {
    // Taken out before it runs, since the call may add news or clear the queue through shutDown().
    const auto news = std::move(desktop->news.front());
    desktop->news.pop_front();
    news();
    return true;
  }
  // An event still waiting holds back the next step, so the program has answered one thing before
  // the user does another.
  if (desktop->steps.empty() || !EventQueue::main().isEmpty()) return false;
  bool isBunch;
  do {
    const auto step = std::move(desktop->steps.front());
    desktop->steps.pop_front();
    step.run();
    // Three moves and a press take two calls: the first runs all three moves, the second the
    // press. The empty check is needed because a step may have cleared the queue.
    isBunch = step.isMove && !desktop->steps.empty() && desktop->steps.front().isMove;
  } while (isBunch);
  return true;
}

// Returns null once the desktop is dead or if the parent is unknown. The client is kept by
// address, so it must live until it hears removed() or destroys the surface. The window stays
// hidden until show().
std::unique_ptr<Surface> HeadlessBackend::createSurface(const SurfaceRequest& request,
                                                        SurfaceClient& client) {
  if (!m_desktop->isAlive || (request.parent && !m_desktop->find(request.parent))) return nullptr;
  auto window = std::make_unique<Window>();
  window->id = ++m_desktop->lastId;
  window->parent = request.parent;
  window->client = &client;
  window->frame = {request.frame.x, request.frame.y, 0, 0};
  window->resize(std::max(request.frame.width, 1), std::max(request.frame.height, 1));
  window->style = request.style;
  window->isPopup = request.isPopup;
  const uint32_t id = window->id;
  m_desktop->windows.push_back(std::move(window));
  // Needed even for a new window, as those of a higher level must stay above it.
  m_desktop->raise(id, true);
  return std::make_unique<WindowSurface>(m_desktop, id, true);
}

// For any window on the desktop, including other programs'. The caller gets access but not
// ownership.
std::unique_ptr<Surface> HeadlessBackend::wrapSurface(uint32_t id) {
  return m_desktop->find(id) ? std::make_unique<WindowSurface>(m_desktop, id, false) : nullptr;
}

uint32_t HeadlessBackend::topLevelOf(uint32_t surface) const {
  const Window* window = m_desktop->topLevel(surface);
  return window ? window->id : 0;
}

uint32_t HeadlessBackend::topLevelAt(int x, int y) const {
  const Window* window = m_desktop->at(x, y, 0);
  return window ? window->id : 0;
}

uint32_t HeadlessBackend::surfaceAt(int x, int y) const {
  const Window* window = m_desktop->innermostAt(x, y);
  return window ? window->id : 0;
}

uint32_t HeadlessBackend::focusedSurface() const {
  return m_desktop->focused;
}

std::vector<DisplayBackend::ScreenInfo> HeadlessBackend::screens() const {
  std::vector<ScreenInfo> screens;
  for (const PixelRect& frame : m_desktop->options.screens) {
    // Ids count from 1 in the order of the options.
    screens.push_back({uint32_t(screens.size() + 1), frame, frame, m_desktop->options.refreshRate});
  }
  return screens;
}

double HeadlessBackend::backingScale() const {
  return m_desktop->options.backingScale;
}

DisplayBackend::Pointer HeadlessBackend::pointer() const {
  return {m_desktop->x, m_desktop->y, m_desktop->modifiers};
}

uint32_t HeadlessBackend::pixelAt(int x, int y) const {
  // Puts the whole screen together for a single pixel. To look at many, call pictureOfScreen()
  // once.
  const Picture picture = pictureOfScreen();
  return x >= 0 && x < picture.width && y >= 0 && y < picture.height ? picture.at(x, y) : 0xFF000000;
}

bool HeadlessBackend::hasCursor(DesktopCursor::Shape) const {
  return true;
}

Pasteboard& HeadlessBackend::pasteboard() {
  return m_desktop->pasteboard;
}

// Runs a loop of its own until the drag ends, and returns the operation used, or 0 if nothing took
// the drop. The steps for moving and releasing the mouse must be queued beforehand or come from
// within the loop.
unsigned HeadlessBackend::runDrag(Surface& from, const DragSource& source) {
  const auto desktop = m_desktop;
  // Remembered by id, since the surface may be destroyed while the loop runs.
  const uint32_t origin = from.id();
  desktop->drag = std::make_unique<MemoryDrag>(source.items, source.operations);
  bool isOver = false;
  bool isDropped = false;
  const auto tell = [&](const std::function<void(Point)>& listener) {
    if (listener) listener(Screen::mouseLocation());
  };
  // Drops every event it gets, so views don't react to the mouse and keys that steer the drag. It
  // lasts until this function returns.
  EventFilter filter([&](DesktopView&, const DesktopEvent& event) {
    if (event.kind == Kind::MouseMove) {
      desktop->moveDrag();
      tell(source.moved);
    }
    isDropped |= event.kind == Kind::MouseUp;
    // Releasing a button drops; Escape ends the drag without a drop, and endDrag() then sends
    // dragExited().
    isOver |= isDropped || (event.kind == Kind::KeyDown && event.character == kKeyEscape);
    return EventFilter::Verdict::Drop;
  });
  // Also stops when the desktop dies or the window where the drag began is gone; both count as no
  // drop.
  RunLoop::main().runUntil([&] { return isOver || !desktop->isAlive || !desktop->find(origin); });
  desktop->endDrag(isDropped);
  return desktop->wasDropTaken ? desktop->dragOperation : 0;
}

void HeadlessBackend::beep() {}

}  // namespace Platform
