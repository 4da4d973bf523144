#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Platform/Desktop/DragSession.h"
#include "Platform/Headless/HeadlessBackend.h"

namespace Platform {

/// Things dragged from another program, or from a view of ours.
class MemoryDrag : public DragSession {
 public:
  MemoryDrag(std::vector<Pasteboard::Item> items, unsigned operations) : m_operations(operations) {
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

/// A window with its pixels.
struct HeadlessWindow {
  uint32_t id = 0;
  uint32_t parent = 0;
  /// Null for windows of other programs.
  SurfaceClient* client = nullptr;
  PixelRect frame;
  /// Before it was zoomed or filled the screen.
  PixelRect normalFrame;
  std::vector<uint32_t> pixels;
  bool isShown = false;
  bool isPopup = false;
  bool isZoomed = false;
  bool isMinimized = false;
  bool isFullScreen = false;
  bool acceptsDrags = false;
  bool passesMouseOn = false;
  int level = 0;
  unsigned style = 0;
  /// Who had the keyboard before.
  uint32_t focusBefore = 0;
  /// What its program has got from the keyboard.
  std::vector<DesktopEvent> keys;

  /// Keeps the upper left part of the picture.
  void resize(int width, int height);
};

/// Everything that there is on a desktop in memory. Outlives the HeadlessBackend for the sake of surfaces
/// whose owners still hold them.
struct HeadlessDesktop {
  struct Step {
    std::function<void()> run;
    bool isMove = false;
  };

  HeadlessBackend::Options options;
  bool isAlive = true;
  /// Never readable: everything comes from this thread. But the run loop waits on something.
  int descriptor;
  /// Those on the desktop and inside others, the topmost last.
  std::vector<std::unique_ptr<HeadlessWindow>> windows;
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
  unsigned buttons = 0;
  uint32_t underPointer = 0;
  /// Gets everything from the press to the release.
  uint32_t pressed = 0;
  uint32_t grabbing = 0;
  uint32_t focused = 0;
  uint64_t drawnPixels = 0;
  LocalPasteboard pasteboard;
  std::unique_ptr<MemoryDrag> drag;
  uint32_t dragTarget = 0;
  unsigned dragOperation = 0;
  bool wasDropTaken = false;

  HeadlessDesktop();
  ~HeadlessDesktop();

  HeadlessWindow* find(uint32_t id) const;
  HeadlessWindow* topLevel(uint32_t id) const;
  /// On the screen.
  PixelRect place(const HeadlessWindow& window) const;
  HeadlessWindow* at(int px, int py, uint32_t parent) const;
  HeadlessWindow* innermostAt(int px, int py) const;

  void raise(uint32_t id, bool toTop);

  /// Tells a window's owner something before the next step, if both are still there then.
  void tell(uint32_t id, std::function<void(SurfaceClient&)> what);
  void setFocus(uint32_t id);
  void setFrame(HeadlessWindow& window, const PixelRect& frame);
  void expose(uint32_t id, const PixelRect& part);
  /// As the window manager does it: the owner hears of it later.
  void setState(uint32_t id, bool HeadlessWindow::*state, bool on);

  /// With all that lies in it. Each owner hears of it, unless an earlier one has destroyed it meanwhile.
  void remove(uint32_t id);
  void take(uint32_t id, std::vector<uint32_t>& gone);

  SurfaceInput input(DesktopEvent::Kind kind, const HeadlessWindow& target);
  /// Who gets what the mouse does now: null when it is another program.
  HeadlessWindow* mouseTarget() const;
  void movePointer(int newX, int newY);
  void press(MouseButton button);
  void release(MouseButton button);
  void turnWheel(double deltaY, double deltaX, bool isPrecise, bool isMomentum);
  void key(DesktopEvent::Kind kind, char32_t character, bool isRepeat);
  static void giveToHost(HeadlessWindow& host, const SurfaceInput& input);

  /// The window that a drag over the pointer is for.
  HeadlessWindow* dropTarget() const;
  void placeDrag(const HeadlessWindow& target);
  void moveDrag();
  void endDrag(bool isDrop);

  void compose(const HeadlessWindow& window, int px, int py, HeadlessBackend::Picture& picture) const;
};

}  // namespace Platform
