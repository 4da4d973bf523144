#pragma once

#include <cstdint>

#include "qBBase/Util/String.h"

/// Clocks and measuring aids. All may be used on any thread, save `Tic` and `Toc`.
namespace Util {

/// The time of day in milliseconds since 1970. It jumps when the user sets the clock: measure intervals with
/// `GetMonotonicMs`.
uint64_t GetTimeMs();

/// Milliseconds of a clock that never jumps. Take differences in the unsigned type that holds the times, then
/// a wrap does no harm.
uint64_t GetMonotonicMs();
/// Its lower half, for times that are kept in 32 bits.
inline uint32_t GetMonotonicMs32() {
  return static_cast<uint32_t>(GetMonotonicMs());
}

/// Puts another clock behind `GetMonotonicMs`, so that tests decide how time passes; null restores the real
/// one.
using MonotonicClock = uint64_t (*)();
void SetMonotonicClock(MonotonicClock clock);

/// Seconds of the real monotonic clock.
double GetSeconds();

/// The processor's clock in Hz; 0 when the system doesn't tell.
double GetCPUFrequency();

/// Measures one stretch of time after the other.
class Stopwatch {
 public:
  explicit Stopwatch(bool start = false);

  /// Does nothing while running.
  void Start();
  /// The seconds since `Start`; 0 when not running.
  double Stop();

 private:
  bool m_running = false;
  double m_start = 0;
};

/// A pair for measuring while debugging, on a single thread: `Toc` reports the time since the last `Tic`.
/// With a path it writes the time and the statistics of all such calls to that file, emptied by the first;
/// without one it shows an alert.
void Tic();
void Toc(const char* logPath);

/// Fills in how `Toc` shows its alert; without it there is none.
using TocAlert = void (*)(const String& message);
void SetTocAlert(TocAlert alert);

}  // namespace Util
