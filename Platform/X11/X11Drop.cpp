#include "Platform/X11/X11Drop.h"

#include <algorithm>
#include <utility>

#include "Platform/Desktop/DesktopState.h"

namespace Platform {
namespace {

constexpr char kSelection[] = "XdndSelection";

constexpr struct {
  unsigned operation;
  const char* name;
} kDropActions[] = {
    {kDragCopy, "XdndActionCopy"}, {kDragLink, "XdndActionLink"}, {kDragMove, "XdndActionMove"}};

bool isText(const std::string& type) {
  return type == Pasteboard::kText || type == "text/plain;charset=utf-8";
}

}  // namespace

class X11Drop::Session : public DragSession {
 public:
  Session(std::shared_ptr<X11Display> display, std::vector<std::string> types)
      : m_display(std::move(display)), m_types(std::move(types)) {
    // The pasteboard's name for a text, whatever the source calls it.
    const bool hasText = std::any_of(m_types.begin(), m_types.end(), isText);
    if (hasText && !has(Pasteboard::kText)) m_types.push_back(Pasteboard::kText);
  }

  unsigned sourceOperations() const override { return m_operations; }
  Point location() const override { return m_location; }
  const std::vector<std::string>& types() const override { return m_types; }
  std::optional<Pasteboard::Bytes> read(const std::string& type) override {
    if (!has(type)) return {};
    auto bytes = m_display->selection.read(kSelection, type, m_time);
    if (!bytes && isText(type))
      bytes = m_display->selection.read(kSelection, "text/plain;charset=utf-8", m_time);
    return bytes;
  }

  void moveTo(Point location) { m_location = location; }
  void setOperations(unsigned operations) { m_operations = operations; }
  void setTime(uint32_t time) { m_time = time; }

 private:
  std::shared_ptr<X11Display> m_display;
  std::vector<std::string> m_types;
  unsigned m_operations = kDragCopy;
  Point m_location;
  uint32_t m_time = 0;
};

X11Drop::X11Drop(std::shared_ptr<X11Display> display) : m_display(std::move(display)) {}

X11Drop::~X11Drop() = default;

bool X11Drop::handle(const xcb_client_message_event_t& message) {
  X11Connection& server = *m_display->connection;
  if (message.format != 32) return false;
  if (message.type == server.atom("XdndEnter")) {
    enter(message);
  } else if (message.type == server.atom("XdndPosition")) {
    move(message);
  } else if (message.type == server.atom("XdndLeave")) {
    leave(message);
  } else if (message.type == server.atom("XdndDrop")) {
    drop(message);
  } else {
    return false;
  }
  return true;
}

/// Ours that the source means; null when it has gone meanwhile.
X11Window* X11Drop::target() const {
  if (X11Window* window = m_display->find(m_named)) return window;
  for (const auto& [id, window] : m_display->windows) {
    if (window->proxiedWindow() == m_named) return window;
  }
  return nullptr;
}

void X11Drop::enter(const xcb_client_message_event_t& message) {
  X11Connection& server = *m_display->connection;
  const auto* data = message.data.data32;
  m_entering = message;
  m_source = data[0];
  m_named = message.window;
  m_isOverHost = false;
  m_isInView = false;
  m_operation = 0;
  constexpr uint32_t kHasMoreTypes = 1;
  std::vector<uint32_t> atoms{data[2], data[3], data[4]};
  if (data[1] & kHasMoreTypes) atoms = server.numbers(m_source, server.atom("XdndTypeList"));
  std::vector<std::string> types;
  for (const xcb_atom_t atom : atoms) {
    if (atom) types.push_back(server.atomName(atom));
  }
  m_session = std::make_unique<Session>(m_display, std::move(types));
}

void X11Drop::move(const xcb_client_message_event_t& message) {
  const auto* data = message.data.data32;
  if (!m_session || data[0] != m_source) return;
  X11Window* window = target();
  if (!window) return;
  const int x = int16_t(data[2] >> 16);
  const int y = int16_t(data[2] & 0xFFFF);
  const PixelRect frame = window->screenFrame();
  const bool isOutside = m_named != window->id() && !frame.contains(x, y);
  if (isOutside != m_isOverHost) {
    auto crossing = m_entering;
    if (!isOutside) {
      crossing.type = m_display->connection->atom("XdndLeave");
      crossing.data = {};
      crossing.data.data32[0] = m_source;
    }
    giveToHost(crossing);
    m_isOverHost = isOutside;
    if (isOutside) leaveView();
  }
  if (m_isOverHost) {
    giveToHost(message);  // which answers the source itself
    return;
  }
  // What the source proposes; a copy is always allowed.
  unsigned operations = kDragCopy;
  for (const auto& action : kDropActions) {
    if (m_display->connection->atom(action.name) == data[4]) operations |= action.operation;
  }
  m_session->setTime(data[3]);
  m_session->setOperations(operations);
  m_session->moveTo(
      PointSpace::inside(frame.height, Screen::backingScale()).pixelToPoint(x - frame.x, y - frame.y));
  SurfaceClient& client = *window->client();
  m_operation =
      std::exchange(m_isInView, true) ? client.dragMoved(*m_session) : client.dragEntered(*m_session);
  m_operation &= operations;
  // Go on telling every move, or the border would never be noticed.
  constexpr uint32_t kAccept = 1, kTellMoves = 2;
  answer(m_source, m_named, "XdndStatus", (m_operation ? kAccept : 0) | kTellMoves, m_operation);
}

void X11Drop::leaveView() {
  X11Window* window = target();
  if (std::exchange(m_isInView, false) && window && m_session) window->client()->dragExited(*m_session);
}

void X11Drop::leave(const xcb_client_message_event_t& message) {
  if (!m_session || message.data.data32[0] != m_source) return;
  if (m_isOverHost) giveToHost(message);
  leaveView();
  m_session.reset();
}

void X11Drop::drop(const xcb_client_message_event_t& message) {
  if (!m_session || message.data.data32[0] != m_source) return;
  if (m_isOverHost) {
    giveToHost(message);
    m_session.reset();
    return;
  }
  m_session->setTime(message.data.data32[2]);
  // The handler may wait for the user, and the next drag may begin meanwhile.
  const std::unique_ptr<Session> session = std::move(m_session);
  const xcb_window_t source = m_source;
  const xcb_window_t named = m_named;
  const unsigned operation = m_operation;
  X11Window* window = target();
  const bool isTaken = window && operation && window->client()->dropped(*session);
  answer(source, named, "XdndFinished", isTaken, isTaken ? operation : 0);
}

void X11Drop::giveToHost(const xcb_client_message_event_t& message) {
  auto copy = message;
  copy.response_type = XCB_CLIENT_MESSAGE;
  xcb_send_event(*m_display->connection, false, m_named, 0, reinterpret_cast<const char*>(&copy));
}

/// Under the number that the source knows, or it would wait for ever.
void X11Drop::answer(xcb_window_t source, xcb_window_t named, const char* type, uint32_t flags,
                     unsigned operation) {
  X11Connection& server = *m_display->connection;
  uint32_t action = 0;
  for (const auto& candidate : kDropActions) {
    if (!action && operation & candidate.operation) action = server.atom(candidate.name);
  }
  // The action stands last in one message and third in the other.
  const bool isStatus = std::string(type) == "XdndStatus";
  server.sendMessage(source, source, server.atom(type),
                     {named, flags, isStatus ? 0 : action, 0, isStatus ? action : 0});
  xcb_flush(server);
}

}  // namespace Platform
