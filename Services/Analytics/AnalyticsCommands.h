#pragma once

#include <utility>

#include "Canvas/UI/Core/CommandManager.h"
#include "Services/Analytics/Event.h"

/// What widgets may ask of the instance's analytics.
namespace Command {

inline constexpr char kEnableAnalytics[] = "Enable Analytics";
inline constexpr char kPostEvent[] = "Post Event";

class EnableAnalyticsCommand : public CommandInvocation {
 public:
  EnableAnalyticsCommand(UI::Window* sender, bool enable)
      : CommandInvocation(kEnableAnalytics, sender), m_enable(enable) {}
  bool isEnabling() const { return m_enable; }

 private:
  const bool m_enable;
};

class PostEventCommand : public CommandInvocation {
 public:
  PostEventCommand(UI::Window* sender, Analytics::Event event)
      : CommandInvocation(kPostEvent, sender), m_event(std::move(event)) {}
  const Analytics::Event& getEvent() const { return m_event; }

 private:
  const Analytics::Event m_event;
};

}  // namespace Command
