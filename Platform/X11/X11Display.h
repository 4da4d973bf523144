#pragma once

#include <map>
#include <memory>

#include "Platform/X11/X11Connection.h"
#include "Platform/X11/X11Cursors.h"
#include "Platform/X11/X11Keyboard.h"
#include "Platform/X11/X11Presses.h"
#include "Platform/X11/X11Screens.h"
#include "Platform/X11/X11Selection.h"

namespace Platform {

class X11Window;

/// What all windows on one X server share. Lives as long as one of them.
struct X11Display {
  explicit X11Display(std::shared_ptr<X11Connection> opened);

  std::shared_ptr<X11Connection> connection;
  X11Selection selection;
  X11Keyboard keyboard;
  X11Cursors cursors;
  X11Screens screens;
  X11Presses presses;
  /// Those of this process that exist.
  std::map<xcb_window_t, X11Window*> windows;
  bool hasSharedMemory = false;

  X11Window* find(xcb_window_t id) const;
};

}  // namespace Platform
