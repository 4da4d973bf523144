#pragma once

#include <unistd.h>

#include <cerrno>
#include <cstddef>
#include <string_view>
#include <utility>

namespace Platform {

/// Owns an open file descriptor and closes it.
class Descriptor {
 public:
  /// Takes what `open` has returned; negative when that failed.
  explicit Descriptor(int descriptor = -1) : m_descriptor(descriptor) {}
  Descriptor(Descriptor&& other) noexcept : m_descriptor(std::exchange(other.m_descriptor, -1)) {}
  Descriptor& operator=(Descriptor&& other) noexcept {
    std::swap(m_descriptor, other.m_descriptor);
    return *this;
  }
  ~Descriptor() {
    if (m_descriptor >= 0) ::close(m_descriptor);
  }

  explicit operator bool() const { return m_descriptor >= 0; }
  int get() const { return m_descriptor; }
  /// False when the system reports a failure, which may be that of an earlier write.
  bool close() { return ::close(std::exchange(m_descriptor, -1)) == 0; }

  /// Writes everything or returns false.
  bool write(std::string_view bytes) const {
    while (!bytes.empty()) {
      const ssize_t written = ::write(m_descriptor, bytes.data(), bytes.size());
      if (written < 0 && errno == EINTR) continue;
      if (written <= 0) return false;
      bytes.remove_prefix(static_cast<size_t>(written));
    }
    return true;
  }

 private:
  int m_descriptor;
};

}  // namespace Platform
