#pragma once

#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

/// Timing lines for developers on the standard error stream, switched on by the preference "PerfLogLevel".
/// Every line has a level, 0 being the most basic. May be used on any thread.
class PerfLog : public noncopyable {
 public:
  /// The log of the process. The first call reads the preference; later changes count from the next start on.
  static PerfLog& Instance();

  /// `preference`: 0 writes nothing, 1 level 0, 2 levels 0 and 1, everything else levels 0 to 2.
  explicit PerfLog(int preference);

  bool IsEnabled() const { return m_threshold.has_value(); }

  /// Writes how long something took.
  void Print(int level, const char* name, double ms) const;
  [[gnu::format(printf, 3, 4)]] void Printf(int level, const char* format, ...) const;

  /// Writes a line with the time from its construction to its destruction.
  class ScopedTimer : public noncopyable {
   public:
    /// `name` must outlive the timer.
    ScopedTimer(PerfLog* log, int level, const char* name);
    ~ScopedTimer();

   private:
    PerfLog* m_log;
    int m_level;
    const char* m_name;
    double m_start = 0;
  };

 private:
  bool writes(int level) const { return m_threshold && *m_threshold >= level; }

  checked_value<int> m_threshold;
};
