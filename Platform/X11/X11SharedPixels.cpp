#include "Platform/X11/X11SharedPixels.h"

#include <sys/mman.h>
#include <unistd.h>

#include <utility>

namespace Platform {

std::unique_ptr<X11SharedPixels> X11SharedPixels::create(std::shared_ptr<X11Connection> connection, int width,
                                                         int height) {
  const size_t bytes = size_t(width) * size_t(height) * sizeof(uint32_t);
  const int file = memfd_create("window", MFD_CLOEXEC);
  if (file < 0) return nullptr;
  if (ftruncate(file, off_t(bytes)) < 0) {
    ::close(file);
    return nullptr;
  }
  void* memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
  if (memory == MAP_FAILED) {
    ::close(file);
    return nullptr;
  }
  std::unique_ptr<X11SharedPixels> shared(new X11SharedPixels);
  shared->m_pixels = static_cast<uint32_t*>(memory);
  shared->m_width = width;
  shared->m_height = height;
  const xcb_shm_seg_t segment = xcb_generate_id(*connection);
  // The library closes the file.
  const auto cookie = xcb_shm_attach_fd_checked(*connection, segment, file, true);
  const X11Reply<xcb_generic_error_t> error(xcb_request_check(*connection, cookie));
  shared->m_connection = std::move(connection);
  if (error) return nullptr;
  shared->m_segment = segment;
  return shared;
}

X11SharedPixels::~X11SharedPixels() {
  if (m_segment) xcb_shm_detach(*m_connection, m_segment);
  munmap(m_pixels, size_t(m_width) * size_t(m_height) * sizeof(uint32_t));
}

}  // namespace Platform
