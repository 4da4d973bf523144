#pragma once

#include <sys/resource.h>

#include <csignal>

/// While it exists, no file gets longer than a few bytes: the nearest thing to a full disk.
class FullDisk {
 public:
  explicit FullDisk(rlim_t bytes = 10) {
    getrlimit(RLIMIT_FSIZE, &m_limit);
    const rlimit small = {bytes, m_limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &m_limit);
    std::signal(SIGXFSZ, m_handler);
  }
  FullDisk(const FullDisk&) = delete;
  FullDisk& operator=(const FullDisk&) = delete;

 private:
  void (*const m_handler)(int) = std::signal(SIGXFSZ, SIG_IGN);
  rlimit m_limit;
};
