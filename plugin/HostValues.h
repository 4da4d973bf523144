#pragma once

#include <cstdint>
#include <map>
#include <mutex>

/// The value of each automatable parameter that the host hears last. Several threads may tell it at once, in
/// another order than the values were set in, and may wait for locks of the host meanwhile; with this they
/// see that a newer value has overtaken theirs. For any thread.
class HostValues {
 public:
  struct Notice {
    uint32_t index;
    float value;
    uint64_t number;
  };

  /// Belongs to where the value is set, under its lock: later values get higher numbers.
  Notice add(uint32_t index, float value);

  /// Call it before the host is told. False when a newer value has gone out already, which the notice then
  /// holds.
  bool begin(Notice& notice);

  /// Call it after the host was told. True when a newer value went out meanwhile, which the notice then
  /// holds: the host may have heard that first, and must hear it again.
  bool wasOvertaken(Notice& notice);

 private:
  std::mutex m_lock;
  uint64_t m_lastNumber = 0;
  std::map<uint32_t, Notice> m_newest;
};
