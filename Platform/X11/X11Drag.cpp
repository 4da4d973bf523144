#include "Platform/X11/X11Drag.h"

#include <algorithm>
#include <utility>

#include "Platform/Desktop/DesktopCursor.h"
#include "Platform/Desktop/DesktopEvent.h"
#include "Platform/Desktop/Screen.h"
#include "Platform/RunLoop.h"

namespace Platform {
namespace {

constexpr uint32_t kVersion = 5;
constexpr std::chrono::seconds kDropPatience(3);

constexpr struct {
  unsigned operation;
  const char* name;
} kDragActions[] = {
    {kDragCopy, "XdndActionCopy"}, {kDragMove, "XdndActionMove"}, {kDragLink, "XdndActionLink"}};

std::shared_ptr<const DesktopCursor> cursorFor(const DragSource& source) {
  DesktopCursor::Picture picture{source.image.width, source.image.height, source.hotX, source.hotY, {}};
  for (int y = 0; source.image.pixels && y < source.image.height; ++y) {
    const uint32_t* row = source.image.pixels + size_t(y) * source.image.stride;
    picture.pixels.insert(picture.pixels.end(), row, row + source.image.width);
  }
  if (auto cursor = DesktopCursor::fromPicture(std::move(picture))) return cursor;
  return DesktopCursor::standard(DesktopCursor::Shape::ClosedHand);
}

}  // namespace

X11Drag::X11Drag(std::shared_ptr<X11Display> display, xcb_window_t from, const DragSource& source)
    : m_display(std::move(display)), m_from(from), m_source(source) {}

X11Drag::~X11Drag() = default;

unsigned X11Drag::run() {
  X11Connection& server = *m_display->connection;
  m_display->selection.offer("XdndSelection", m_source.items);
  std::vector<uint32_t> types;
  for (const auto& item : m_source.items) types.push_back(server.atom(item.type));
  server.setNumbers(m_from, server.atom("XdndTypeList"), XCB_ATOM_ATOM, types);

  const auto cursorBefore = DesktopCursor::current();
  DesktopCursor::setCurrent(cursorFor(m_source));
  const auto exists = [&] { return m_display->find(m_from) && server.isAlive(); };
  {
    EventFilter filter([&](DesktopView&, const DesktopEvent& event) {
      if (event.kind == DesktopEvent::Kind::MouseMove) move();
      if (event.kind == DesktopEvent::Kind::MouseUp) m_isReleased = true;
      if (event.kind == DesktopEvent::Kind::KeyDown && event.character == kKeyEscape) m_isOver = true;
      return EventFilter::Verdict::Drop;
    });
    RunLoop::main().runUntil([&] { return m_isReleased || m_isOver || !exists(); });
    // The answer to the last move decides.
    const auto end = RunLoop::Clock::now() + kDropPatience;
    const auto timer = RunLoop::main().runAfter(kDropPatience, [] {});
    const auto isLate = [&] { return RunLoop::Clock::now() >= end; };
    RunLoop::main().runUntil([&] { return !m_isAwaitingStatus || m_isOver || isLate() || !exists(); });
    if (exists()) drop();
    RunLoop::main().runUntil([&] { return m_isOver || isLate() || !exists(); });
    RunLoop::main().removeTimer(timer);
  }
  DesktopCursor::setCurrent(cursorBefore);
  return m_result;
}

/// The outermost window there that takes drags, or another one for it.
X11Drag::Target X11Drag::findTarget(int x, int y) const {
  X11Connection& server = *m_display->connection;
  for (const xcb_window_t window : server.windowsAt(x, y)) {
    const auto proxy = server.numbers(window, server.atom("XdndProxy"));
    const bool isProxyAlive = !proxy.empty() && server.numbers(proxy[0], server.atom("XdndProxy")) == proxy;
    const xcb_window_t receiver = isProxyAlive ? proxy[0] : window;
    if (server.hasProperty(receiver, server.atom("XdndAware"))) return {window, receiver};
  }
  return {};
}

void X11Drag::send(const char* type, std::vector<uint32_t> data) {
  if (!m_target.receiver) return;
  data.insert(data.begin(), m_from);
  m_display->connection->sendMessage(m_target.receiver, m_target.window, m_display->connection->atom(type),
                                     data);
}

void X11Drag::enter() {
  std::vector<uint32_t> data{kVersion << 24 | uint32_t(m_source.items.size() > 3)};
  for (size_t i = 0; i < 3; ++i) {
    data.push_back(i < m_source.items.size() ? m_display->connection->atom(m_source.items[i].type) : 0);
  }
  send("XdndEnter", data);
}

void X11Drag::move() {
  if (m_source.moved) m_source.moved(Screen::mouseLocation());
  const auto pointer = DisplayBackend::current().pointer();
  const Target now = findTarget(pointer.x, pointer.y);
  if (now != m_target) {
    send("XdndLeave", {0});
    m_target = now;
    m_accepted = 0;
    m_isAwaitingStatus = false;
    enter();
  }
  m_isMoveWaiting = m_isAwaitingStatus;
  if (m_isAwaitingStatus || !m_target.receiver) return;
  uint32_t action = 0;
  for (const auto& candidate : kDragActions) {
    if (!action && m_source.operations & candidate.operation)
      action = m_display->connection->atom(candidate.name);
  }
  m_isAwaitingStatus = true;
  send("XdndPosition", {0, uint32_t(pointer.x) << 16 | uint32_t(pointer.y & 0xFFFF),
                        m_display->selection.serverTime(), action});
}

void X11Drag::drop() {
  if (m_isReleased && m_accepted) {
    send("XdndDrop", {0, m_display->selection.serverTime()});
  } else {
    send("XdndLeave", {0});
    m_isOver = true;
  }
}

bool X11Drag::handle(const xcb_client_message_event_t& message) {
  X11Connection& server = *m_display->connection;
  const auto* data = message.data.data32;
  const bool isStatus = message.type == server.atom("XdndStatus");
  const bool isFinished = message.type == server.atom("XdndFinished");
  if (!isStatus && !isFinished) return false;
  if (data[0] != m_target.window) return true;
  const uint32_t action = isStatus ? data[4] : data[2];
  unsigned operation = 0;
  for (const auto& candidate : kDragActions) {
    if (action == server.atom(candidate.name)) operation = candidate.operation;
  }
  const bool isAccepted = data[1] & 1;
  if (isFinished) {
    m_result = isAccepted ? operation : 0;
    m_isOver = true;
    return true;
  }
  m_accepted = isAccepted ? operation : 0;
  m_isAwaitingStatus = false;
  if (m_isMoveWaiting) move();
  return true;
}

}  // namespace Platform
