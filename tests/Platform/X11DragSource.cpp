#include "X11DragSource.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

X11DragSource::X11DragSource(X11Server& server, std::string uriList)
    : m_server(server),
      m_uriList(std::move(uriList)),
      m_connection(xcb_connect(nullptr, nullptr)),
      m_window(xcb_generate_id(m_connection)) {
  xcb_create_window(m_connection, XCB_COPY_FROM_PARENT, m_window, server.root(), 0, 0, 1, 1, 0,
                    XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
  xcb_set_selection_owner(m_connection, m_window, server.atom("XdndSelection"), XCB_CURRENT_TIME);
  std::free(xcb_get_input_focus_reply(m_connection, xcb_get_input_focus(m_connection), nullptr));
  m_thread = std::thread([this] { serve(); });
}

X11DragSource::~X11DragSource() {
  m_target = m_receiver = m_window;
  send("END", {});
  m_thread.join();
  xcb_disconnect(m_connection);
}

void X11DragSource::serve() {
  for (bool isOver = false; !isOver;) {
    xcb_generic_event_t* event = xcb_wait_for_event(m_connection);
    if (!event) return;
    const int kind = event->response_type & 0x7f;
    if (kind == XCB_SELECTION_REQUEST) give(*reinterpret_cast<xcb_selection_request_event_t*>(event));
    if (kind == XCB_CLIENT_MESSAGE) {
      const auto* message = reinterpret_cast<xcb_client_message_event_t*>(event);
      const std::lock_guard guard(m_lock);
      isOver = message->data.data32[0] == m_window;
      // Under another number than the one we know it isn't for us.
      if (message->data.data32[0] == m_target) m_answers[message->type] = message->data.data32[1];
    }
    std::free(event);
  }
}

void X11DragSource::give(const xcb_selection_request_event_t& request) {
  xcb_change_property(m_connection, XCB_PROP_MODE_REPLACE, request.requestor, request.property,
                      request.target, 8, uint32_t(m_uriList.size()), m_uriList.data());
  xcb_selection_notify_event_t answer{};
  answer.response_type = XCB_SELECTION_NOTIFY;
  answer.requestor = request.requestor;
  answer.selection = request.selection;
  answer.target = request.target;
  answer.property = request.property;
  xcb_send_event(m_connection, false, request.requestor, 0, reinterpret_cast<const char*>(&answer));
  xcb_flush(m_connection);
}

xcb_window_t X11DragSource::numberAt(xcb_window_t window, const char* property) {
  const auto cookie =
      xcb_get_property(m_server.connection(), false, window, m_server.atom(property), XCB_ATOM_ANY, 0, 1);
  auto* reply = xcb_get_property_reply(m_server.connection(), cookie, nullptr);
  const uint32_t number =
      reply && reply->value_len ? *static_cast<uint32_t*>(xcb_get_property_value(reply)) : 0;
  std::free(reply);
  return number;
}

void X11DragSource::send(const char* type, std::vector<uint32_t> data) {
  xcb_client_message_event_t message{};
  message.response_type = XCB_CLIENT_MESSAGE;
  message.format = 32;
  message.window = m_target;
  message.type = m_server.atom(type);
  message.data.data32[0] = m_window;
  std::copy(data.begin(), data.end(), message.data.data32 + 1);
  xcb_send_event(m_server.connection(), false, m_receiver, 0, reinterpret_cast<const char*>(&message));
  m_server.sync();
}

bool X11DragSource::moveOver(xcb_window_t topLevel, int x, int y) {
  if (m_target != topLevel) {
    const xcb_window_t proxy = numberAt(topLevel, "XdndProxy");
    const xcb_window_t receiver = proxy && numberAt(proxy, "XdndProxy") == proxy ? proxy : topLevel;
    constexpr uint32_t kVersion = 5;
    if (numberAt(receiver, "XdndAware") != kVersion) return false;
    const std::lock_guard guard(m_lock);
    m_receiver = receiver;
    m_target = topLevel;
    send("XdndEnter", {kVersion << 24, m_server.atom("text/uri-list"), 0, 0});
  }
  passOver(x, y);
  return isAccepted("XdndStatus");
}

void X11DragSource::passOver(int x, int y) {
  send("XdndPosition",
       {0, uint32_t(x) << 16 | uint32_t(y), XCB_CURRENT_TIME, m_server.atom("XdndActionCopy")});
}

bool X11DragSource::drop() {
  send("XdndDrop", {0, XCB_CURRENT_TIME, 0, 0});
  return isAccepted("XdndFinished");
}

bool X11DragSource::isAccepted(const char* type) {
  const xcb_atom_t kind = m_server.atom(type);
  uint32_t answer = 0;
  const bool isAnswered = X11Server::until([&] {
    const std::lock_guard guard(m_lock);
    const auto found = m_answers.extract(kind);
    if (found) answer = found.mapped();
    return !found.empty();
  });
  return isAnswered && answer & 1;
}
