#include "Services/Analytics/AnalyticsManager.h"

#include <algorithm>
#include <limits>
#include <random>
#include <utility>

#include "Services/Analytics/AnalyticsDispatcher.h"
#include "Services/Analytics/GoogleAnalyticsDispatcher.h"
#include "qBBase/Util/Clock.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/System.h"

namespace Analytics {
namespace {

uint32_t secondsSince1970() {
  return static_cast<uint32_t>(Util::GetTimeMs() / 1000);
}

void sendOperatingSystem(AnalyticsManager& manager, Util::ConfigFile& preferences) {
  const String version = Util::GetOSVersionString();
  if (preferences.GetString("Usage/OS", {}) == version) return;
  preferences.SetString("Usage/OS", version);
  manager.Send({"OS", version, version, HitType::kEvent, {{3, version}}}, true);
}

void sendProcessorCount(AnalyticsManager& manager, Util::ConfigFile& preferences) {
  const auto count = static_cast<unsigned>(Util::GetProcessorCount());
  if (preferences.GetUInt("Usage/NumCpuCores", 0) == count) return;
  preferences.SetUInt("Usage/NumCpuCores", count);
  const String text = String::Number(count);
  manager.Send({"LogicalCores", text, text, HitType::kEvent}, true);
}

}  // namespace

AnalyticsManager::AnalyticsManager(std::shared_ptr<AnalyticsDispatcher> dispatcher)
    : m_dispatcher(std::move(dispatcher)) {}

std::shared_ptr<AnalyticsManager> AnalyticsManager::Create(std::shared_ptr<AnalyticsDispatcher> dispatcher) {
  return std::shared_ptr<AnalyticsManager>(new AnalyticsManager(std::move(dispatcher)));
}

void AnalyticsManager::Send(const Event& event, bool immediate) {
  if (!m_enabled) return;
  if (immediate) {
    m_dispatcher->Dispatch(event);
  } else {
    Atomic::ScopedLock lock(m_lock);
    m_pending.push_back(event);
  }
}

void AnalyticsManager::Flush() {
  if (!m_enabled) return;
  std::vector<Event> events;
  {
    Atomic::ScopedLock lock(m_lock);
    events.swap(m_pending);
  }
  for (const Event& event : events) m_dispatcher->Dispatch(event);
}

unsigned AnalyticsManager::GetPendingCount() const {
  Atomic::ScopedLock lock(m_lock);
  return static_cast<unsigned>(m_pending.size());
}

std::shared_ptr<AnalyticsManager> CreateAnalyticsManager(const String& applicationName,
                                                         const String& applicationVersion,
                                                         const String& trackingId,
                                                         Util::ConfigFile& preferences,
                                                         bool productHasAnalytics) {
  const bool isAllowed = preferences.GetBool("EnableAnalytics", false);
  const String clientId = GetClientId(preferences);
  const auto manager = AnalyticsManager::Create(
      std::make_shared<GoogleAnalyticsDispatcher>(GoogleAnalyticsDispatcher::Identity{
          trackingId, clientId, clientId, applicationName, applicationVersion}));
  if (isAllowed && productHasAnalytics) {
    manager->SetEnabled(true);
    sendOperatingSystem(*manager, preferences);
    sendProcessorCount(*manager, preferences);
  }
  return manager;
}

String GetClientId(Util::ConfigFile& preferences) {
  constexpr char kKey[] = "GenteratedRandomID";  // so spelled in everybody's preferences
  String id = preferences.GetString(kKey, {});
  if (id.IsEmpty()) {
    id = String::Number(MakeClientId(secondsSince1970()));
    preferences.SetString(kKey, id);
  }
  return id;
}

uint32_t MakeClientId(uint32_t seconds) {
  constexpr uint32_t kLargest = 0x7FFFFFFE;
  std::mt19937 random(seconds);
  uint32_t number;
  do {
    number = static_cast<uint32_t>(random()) >> 1;
  } while (number > kLargest);
  return number + 1;
}

bool SendUseFrequency(AnalyticsManager& manager, Util::ConfigFile& preferences, const String& label) {
  constexpr uint32_t kSecondsPerDay = 86'400;
  constexpr char kKey[] = "AnalyticsDayLastOpened";
  const auto today = static_cast<int>(secondsSince1970() / kSecondsPerDay);
  const int64_t days = int64_t{today} - preferences.GetInt(kKey, today - 1);
  preferences.SetInt(kKey, today);
  if (days < 1) return false;
  const auto sent = static_cast<int32_t>(std::min<int64_t>(days, std::numeric_limits<int32_t>::max()));
  manager.Send({"Use Frequency", label, sent, HitType::kEvent}, true);
  return true;
}

}  // namespace Analytics
