#include "Platform/DisplayAccess.h"

#include <X11/Xlib.h>

namespace Platform {

bool canOpenDisplay() {
  Display* display = XOpenDisplay(nullptr);
  if (!display) return false;
  XCloseDisplay(display);
  return true;
}

}  // namespace Platform
