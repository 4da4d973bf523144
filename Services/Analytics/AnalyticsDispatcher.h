#pragma once

namespace Analytics {

struct Event;

/// Where events go. May be used on any thread.
class AnalyticsDispatcher {
 public:
  /// Answers whether the event was handed to the network; that it arrived isn't known then.
  virtual bool Dispatch(const Event& event) = 0;
  virtual ~AnalyticsDispatcher() = default;
};

}  // namespace Analytics
