#include "qBBase/Util/Clock.h"

#include <time.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <fstream>
#include <memory>
#include <string>

namespace Util {
namespace {

std::atomic<MonotonicClock> monotonicClock = nullptr;
std::atomic<TocAlert> tocAlert = nullptr;

struct TocStatistics {
  double tic = 0;
  uint32_t count = 0;
  double sum = 0;
  float max = 0;
  bool fileOpened = false;
};
TocStatistics tocStatistics;

uint64_t nanoseconds(clockid_t clock) {
  timespec now;
  clock_gettime(clock, &now);
  return static_cast<uint64_t>(now.tv_sec) * 1000000000 + static_cast<uint64_t>(now.tv_nsec);
}

void logToc(const char* path, float ms) {
  TocStatistics& s = tocStatistics;
  ++s.count;
  s.sum += ms;
  s.max = std::max(s.max, ms);
  std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path, s.fileOpened ? "a+t" : "wt"), &std::fclose);
  if (!file) return;
  s.fileOpened = true;
  std::fprintf(file.get(), "%1.3f  mean = %1.4f  max = %1.4f  sum = %1.3f\n", ms,
               static_cast<float>(s.sum / s.count), s.max, static_cast<float>(s.sum));
}

}  // namespace

uint64_t GetTimeMs() {
  return (nanoseconds(CLOCK_REALTIME) + 500000) / 1000000;
}

uint64_t GetMonotonicMs() {
  MonotonicClock clock = monotonicClock;
  return clock ? clock() : nanoseconds(CLOCK_MONOTONIC) / 1000000;
}

void SetMonotonicClock(MonotonicClock clock) {
  monotonicClock = clock;
}

double GetSeconds() {
  return static_cast<double>(nanoseconds(CLOCK_MONOTONIC)) * 1e-9;
}

double GetCPUFrequency() {
  std::ifstream info("/proc/cpuinfo");
  for (std::string line; std::getline(info, line);) {
    if (!line.starts_with("cpu MHz")) continue;
    checked_value<double> megahertz = String(line.substr(line.find(':') + 1)).ToDouble();
    return megahertz.value_or(0) * 1e6;
  }
  return 0;
}

Stopwatch::Stopwatch(bool start) {
  if (start) Start();
}

void Stopwatch::Start() {
  if (m_running) return;
  m_running = true;
  m_start = GetSeconds();
}

double Stopwatch::Stop() {
  if (!m_running) return 0;
  m_running = false;
  return GetSeconds() - m_start;
}

void Tic() {
  tocStatistics.tic = GetSeconds();
}

void Toc(const char* logPath) {
  auto ms = static_cast<float>((GetSeconds() - tocStatistics.tic) * 1000);
  if (logPath) {
    logToc(logPath, ms);
  } else if (TocAlert alert = tocAlert) {
    char message[64];
    std::snprintf(message, sizeof(message), "Time elapsed: %1.1f ms", ms);
    alert(message);
  }
}

void SetTocAlert(TocAlert alert) {
  tocAlert = alert;
}

}  // namespace Util
