#include "Platform/X11Backend.h"

#include <xcb/xcb.h>

namespace Platform {

std::unique_ptr<DisplayBackend> X11Backend::connect() {
  return nullptr;
}

bool X11Backend::canConnect() {
  xcb_connection_t* connection = xcb_connect(nullptr, nullptr);
  const bool isConnected = !xcb_connection_has_error(connection);
  xcb_disconnect(connection);
  return isConnected;
}

}  // namespace Platform
