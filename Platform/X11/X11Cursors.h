#pragma once

#include <xcb/xcb_cursor.h>

#include <map>
#include <memory>

#include "Platform/Desktop/DesktopCursor.h"
#include "Platform/X11/X11Connection.h"

namespace Platform {

/// Makes the server's cursors, each once: those of the desktop's theme, and others from pictures.
class X11Cursors {
 public:
  explicit X11Cursors(std::shared_ptr<X11Connection> connection);
  ~X11Cursors();

  /// 0 when the theme has none.
  xcb_cursor_t standard(DesktopCursor::Shape shape);
  /// That of the arrow when it can't be made.
  xcb_cursor_t find(const DesktopCursor& cursor);

 private:
  xcb_cursor_t make(const DesktopCursor::Picture& picture);
  uint32_t pictureFormat();

  std::shared_ptr<X11Connection> m_connection;
  xcb_cursor_context_t* m_theme = nullptr;
  std::map<DesktopCursor::Shape, xcb_cursor_t> m_standard;
  std::map<uint64_t, xcb_cursor_t> m_made;
};

}  // namespace Platform
