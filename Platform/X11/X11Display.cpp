#include "Platform/X11/X11Display.h"

#include <xcb/shm.h>

#include <utility>

namespace Platform {

X11Display::X11Display(std::shared_ptr<X11Connection> opened)
    : connection(std::move(opened)),
      selection(connection),
      keyboard(connection),
      cursors(connection),
      screens(connection),
      presses(connection) {
  const auto* extension = xcb_get_extension_data(*connection, &xcb_shm_id);
  if (!extension || !extension->present) return;
  const X11Reply<xcb_shm_query_version_reply_t> version(
      xcb_shm_query_version_reply(*connection, xcb_shm_query_version(*connection), nullptr));
  hasSharedMemory = version && (version->major_version > 1 || version->minor_version >= 2);
}

X11Window* X11Display::find(xcb_window_t id) const {
  const auto found = windows.find(id);
  return found != windows.end() ? found->second : nullptr;
}

}  // namespace Platform
