#pragma once

#include <memory>
#include <string>
#include <vector>

#include "Platform/Desktop/DragSession.h"
#include "Platform/X11/X11Window.h"

namespace Platform {

/// The receiving end of drags from other programs. As the host's outermost window names an editor as the one
/// to talk to, everything dragged over that window comes here; what isn't over the editor goes back to the
/// host.
class X11Drop {
 public:
  explicit X11Drop(std::shared_ptr<X11Display> display);
  ~X11Drop();

  /// True when the message was about a drag to here.
  bool handle(const xcb_client_message_event_t& message);

 private:
  class Session;

  X11Window* target() const;
  void enter(const xcb_client_message_event_t& message);
  void move(const xcb_client_message_event_t& message);
  void leave(const xcb_client_message_event_t& message);
  void drop(const xcb_client_message_event_t& message);
  void giveToHost(const xcb_client_message_event_t& message);
  void leaveView();
  void answer(xcb_window_t source, xcb_window_t named, const char* type, uint32_t flags, unsigned operation);

  std::shared_ptr<X11Display> m_display;
  std::unique_ptr<Session> m_session;
  xcb_window_t m_source = 0;
  /// Whom the source believes to talk to: the host's window, when one of ours is its proxy.
  xcb_window_t m_named = 0;
  xcb_client_message_event_t m_entering{};
  bool m_isOverHost = false;
  bool m_isInView = false;
  unsigned m_operation = 0;
};

}  // namespace Platform
