#include "Platform/X11/X11Cursors.h"

#include <xcb/render.h>

#include <utility>
#include <vector>

#include "Platform/Desktop/Screen.h"

namespace Platform {
namespace {

using Shape = DesktopCursor::Shape;

/// Their names in themes, the newest first; without a theme only the old ones exist.
constexpr struct {
  Shape shape;
  const char* names[3];
} kThemeNames[] = {
    {Shape::Arrow, {"default", "left_ptr"}},
    {Shape::PointingHand, {"pointer", "hand2"}},
    {Shape::OpenHand, {"grab", "openhand"}},
    {Shape::ClosedHand, {"grabbing", "closedhand", "fleur"}},
    {Shape::ResizeUpDown, {"ns-resize", "sb_v_double_arrow"}},
    {Shape::ResizeLeftRight, {"ew-resize", "sb_h_double_arrow"}},
    {Shape::ResizeNESW, {"nesw-resize", "fd_double_arrow", "top_right_corner"}},
    {Shape::ResizeNWSE, {"nwse-resize", "bd_double_arrow", "bottom_right_corner"}},
    {Shape::IBeam, {"text", "xterm"}},
    {Shape::IBeamVertical, {"vertical-text"}},
    {Shape::Crosshair, {"crosshair"}},
};

uint32_t premultiply(uint32_t pixel) {
  const uint32_t alpha = pixel >> 24;
  const auto channel = [&](int shift) { return ((pixel >> shift & 255) * alpha + 127) / 255 << shift; };
  return alpha << 24 | channel(16) | channel(8) | channel(0);
}

}  // namespace

X11Cursors::X11Cursors(std::shared_ptr<X11Connection> connection) : m_connection(std::move(connection)) {
  auto* screen = const_cast<xcb_screen_t*>(&m_connection->screen());
  if (xcb_cursor_context_new(*m_connection, screen, &m_theme) < 0) m_theme = nullptr;
}

X11Cursors::~X11Cursors() {
  if (m_theme) xcb_cursor_context_free(m_theme);
}

xcb_cursor_t X11Cursors::standard(Shape shape) {
  if (const auto known = m_standard.find(shape); known != m_standard.end()) return known->second;
  xcb_cursor_t cursor = XCB_NONE;
  for (const auto& entry : kThemeNames) {
    if (entry.shape != shape || !m_theme) continue;
    for (const char* name : entry.names) {
      if (name && !cursor) cursor = xcb_cursor_load_cursor(m_theme, name);
    }
  }
  return m_standard[shape] = cursor;
}

/// Pictures are made anew each time: every drag has its own, and each scale another size.
void X11Cursors::show(const DesktopCursor& cursor, xcb_window_t window) {
  const xcb_cursor_t made = cursor.shape() ? xcb_cursor_t{XCB_NONE} : make(cursor.picture());
  const xcb_cursor_t shown = made ? made : standard(cursor.shape().value_or(Shape::Arrow));
  xcb_change_window_attributes(*m_connection, window, XCB_CW_CURSOR, &shown);
  if (made) xcb_free_cursor(*m_connection, made);  // the server keeps it for the window
}

/// That of words 0xAARRGGBB; 0 when the server can't.
uint32_t X11Cursors::pictureFormat() {
  const auto cookie = xcb_render_query_pict_formats(*m_connection);
  const X11Reply<xcb_render_query_pict_formats_reply_t> formats(
      xcb_render_query_pict_formats_reply(*m_connection, cookie, nullptr));
  if (!formats) return 0;
  for (auto format = xcb_render_query_pict_formats_formats_iterator(formats.get()); format.rem;
       xcb_render_pictforminfo_next(&format)) {
    const auto& direct = format.data->direct;
    const bool isWanted = format.data->depth == 32 && format.data->type == XCB_RENDER_PICT_TYPE_DIRECT &&
                          direct.alpha_mask == 255 && direct.alpha_shift == 24 && direct.red_shift == 16 &&
                          direct.green_shift == 8 && direct.blue_shift == 0;
    if (isWanted) return format.data->id;
  }
  return 0;
}

xcb_cursor_t X11Cursors::make(const DesktopCursor::Picture& picture) {
  const uint32_t format = pictureFormat();
  if (!format) return XCB_NONE;
  X11Connection& display = *m_connection;
  // As large for the eye as everything else.
  const int scale = int(Screen::backingScale());
  const auto width = uint16_t(picture.width * scale);
  const auto height = uint16_t(picture.height * scale);
  std::vector<uint32_t> pixels;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      pixels.push_back(premultiply(picture.pixels[size_t(y / scale) * picture.width + x / scale]));
    }
  }
  const xcb_pixmap_t pixmap = xcb_generate_id(display);
  const xcb_gcontext_t context = xcb_generate_id(display);
  const xcb_render_picture_t source = xcb_generate_id(display);
  const xcb_cursor_t cursor = xcb_generate_id(display);
  xcb_create_pixmap(display, 32, pixmap, display.root(), width, height);
  xcb_create_gc(display, context, pixmap, 0, nullptr);
  xcb_put_image(display, XCB_IMAGE_FORMAT_Z_PIXMAP, pixmap, context, width, height, 0, 0, 0, 32,
                uint32_t(pixels.size() * sizeof pixels[0]), reinterpret_cast<const uint8_t*>(pixels.data()));
  xcb_render_create_picture(display, source, pixmap, format, 0, nullptr);
  xcb_render_create_cursor(display, cursor, source, uint16_t(picture.hotX * scale),
                           uint16_t(picture.hotY * scale));
  xcb_render_free_picture(display, source);
  xcb_free_gc(display, context);
  xcb_free_pixmap(display, pixmap);
  return cursor;
}

}  // namespace Platform
