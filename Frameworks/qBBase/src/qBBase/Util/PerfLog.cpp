#include "qBBase/Util/PerfLog.h"

#include <cstdarg>
#include <cstdio>

#include "qBBase/Util/Clock.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/MakerDomain.h"

PerfLog& PerfLog::Instance() {
  static PerfLog log(Util::ConfigFile(Util::kMakerDomain).GetInt("PerfLogLevel", 0));
  return log;
}

PerfLog::PerfLog(int preference) {
  if (preference != 0) m_threshold = preference == 1 ? 0 : preference == 2 ? 1 : 2;
}

void PerfLog::Print(int level, const char* name, double ms) const {
  Printf(level, "%s: %f ms", name, ms);
}

void PerfLog::Printf(int level, const char* format, ...) const {
  if (!writes(level)) return;
  va_list arguments;
  va_start(arguments, format);
  flockfile(stderr);
  std::fputs("[PerfLog] ", stderr);
  std::vfprintf(stderr, format, arguments);
  std::fputc('\n', stderr);
  funlockfile(stderr);
  va_end(arguments);
}

PerfLog::ScopedTimer::ScopedTimer(PerfLog* log, int level, const char* name)
    : m_log(log), m_level(level), m_name(name) {
  if (m_log->IsEnabled()) m_start = Util::GetSeconds();
}

PerfLog::ScopedTimer::~ScopedTimer() {
  if (m_log->writes(m_level)) m_log->Print(m_level, m_name, (Util::GetSeconds() - m_start) * 1000);
}
