#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "Services/Analytics/Event.h"
#include "qBBase/Util/CriticalSection.h"
#include "qBBase/Util/noncopyable.h"

namespace Util {
class ConfigFile;
}

/// Tells the maker a few facts about the use of the product, if the user has allowed that. Nothing here waits
/// for the network, and no failure is reported: the facts are lost then. May be used on any thread.
namespace Analytics {

class AnalyticsDispatcher;

class AnalyticsManager : public noncopyable {
 public:
  /// Makes a manager that is off.
  static std::shared_ptr<AnalyticsManager> Create(std::shared_ptr<AnalyticsDispatcher> dispatcher);

  /// Until the manager dies; the user's permission in the preferences stays as it is.
  void SetEnabled(bool enabled) { m_enabled = enabled; }
  bool IsEnabled() const { return m_enabled; }

  /// Sends at once, or with the next `Flush`. While the manager is off the event is lost.
  void Send(const Event& event, bool immediate);
  /// Sends what waits, in its order. While the manager is off, it goes on waiting.
  void Flush();
  unsigned GetPendingCount() const;

 private:
  explicit AnalyticsManager(std::shared_ptr<AnalyticsDispatcher> dispatcher);

  const std::shared_ptr<AnalyticsDispatcher> m_dispatcher;
  std::atomic<bool> m_enabled = false;
  mutable Atomic::CriticalSection m_lock{"Analytics Events"};
  std::vector<Event> m_pending;
};

/// Makes the manager of a product. It is on when the product has analytics and the user allows them
/// ("EnableAnalytics" in the preferences); then system and processor count are sent if they have changed.
std::shared_ptr<AnalyticsManager> CreateAnalyticsManager(const String& applicationName,
                                                         const String& applicationVersion,
                                                         const String& trackingId,
                                                         Util::ConfigFile& preferences,
                                                         bool productHasAnalytics);

/// The number that stands for this user, made when it is first asked for.
String GetClientId(Util::ConfigFile& preferences);
/// The number that is made at a time, in seconds since 1970: 1 to 2147483647.
uint32_t MakeClientId(uint32_t seconds);

/// Call it when the editor opens. Sends the days since it last did, at most once a day; true when there was
/// something to send, whether or not the manager is on.
bool SendUseFrequency(AnalyticsManager& manager, Util::ConfigFile& preferences, const String& label);

}  // namespace Analytics
