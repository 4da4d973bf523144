#pragma once

#include <xcb/shm.h>

#include <cstdint>
#include <memory>

#include "Platform/X11/X11Connection.h"

namespace Platform {

/// Pixels that the server reads where they lie. Nothing is left behind when the process dies.
class X11SharedPixels {
 public:
  /// Null when the server refuses, as a distant or sandboxed one does.
  static std::unique_ptr<X11SharedPixels> create(std::shared_ptr<X11Connection> connection, int width,
                                                 int height);
  ~X11SharedPixels();

  uint32_t* pixels() const { return m_pixels; }
  int width() const { return m_width; }
  int height() const { return m_height; }
  xcb_shm_seg_t segment() const { return m_segment; }

 private:
  X11SharedPixels() = default;

  std::shared_ptr<X11Connection> m_connection;
  uint32_t* m_pixels = nullptr;
  int m_width = 0;
  int m_height = 0;
  xcb_shm_seg_t m_segment = 0;
};

}  // namespace Platform
