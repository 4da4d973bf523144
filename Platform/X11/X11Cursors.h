#pragma once

#include <xcb/xcb_cursor.h>

#include <map>
#include <memory>

#include "Platform/Desktop/DesktopCursor.h"
#include "Platform/X11/X11Connection.h"

namespace Platform {

/// Shows cursors in windows: those of the desktop's theme, and others from pictures.
class X11Cursors {
 public:
  explicit X11Cursors(std::shared_ptr<X11Connection> connection);
  ~X11Cursors();

  /// 0 when the theme has none.
  xcb_cursor_t standard(DesktopCursor::Shape shape);
  /// The arrow when that one can't be made.
  void show(const DesktopCursor& cursor, xcb_window_t window);

 private:
  xcb_cursor_t make(const DesktopCursor::Picture& picture);
  uint32_t pictureFormat();

  std::shared_ptr<X11Connection> m_connection;
  xcb_cursor_context_t* m_theme = nullptr;
  std::map<DesktopCursor::Shape, xcb_cursor_t> m_standard;
};

}  // namespace Platform
