/// What an instance reports of its use, if the user allows that.

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/CommandManager.h"
#include "Services/Analytics/AnalyticsCommands.h"
#include "Services/Analytics/AnalyticsManager.h"
#include "plugin/HostDetection.h"
#include "plugin/Plugin.h"
#include "plugin/PluginDefinition.h"
#include "qBBase/Util/System.h"

void Plugin::analyticsStartup() {
  const PluginDefinition& product = GetDefinition();
  const String version = String("%1.%2").Arg(product.GetVersionString()).Arg(product.GetBuildNumber());
  const auto start = [&](Util::ConfigFile& preferences) {
    m_analytics =
        Analytics::CreateAnalyticsManager(product.GetProductName(), version, product.GetAnalyticsTrackingId(),
                                          preferences, product.IsAnalyticsEnabled());
  };
  if (const checked_value<String> domain = product.GetAnalyticsDomain()) {
    Util::ConfigFile preferences(*domain);
    start(preferences);
  } else {
    start(m_preferences);
  }
}

void Plugin::connectAnalyticsCommands() {
  Command::CommandManager& commands = m_canvas->getCommandManager();
  const auto connect = [&](const char* command, const Command::CommandManager::Handler& handler) {
    commands.connectCommandImpl(commands.registerCommand(command, {}), this, handler);
  };
  connect(Command::kEnableAnalytics, [this](const Command::CommandInvocation& invocation) {
    const auto* command = dynamic_cast<const Command::EnableAnalyticsCommand*>(&invocation);
    if (command) m_analytics->SetEnabled(command->isEnabling());
    return command != nullptr;
  });
  connect(Command::kPostEvent, [this](const Command::CommandInvocation& invocation) {
    const auto* command = dynamic_cast<const Command::PostEventCommand*>(&invocation);
    if (command) m_analytics->Send(command->getEvent(), true);
    return command != nullptr;
  });
}

void Plugin::reportEditorOpening() {
  const String label = String("%1 (Days)").Arg(GetDefinition().GetProductName());
  if (!Analytics::SendUseFrequency(*m_analytics, m_preferences, label)) return;
  String host = GetDetectedHostName().value_or(Util::GetProcessName()).ToLower();
  if (host.IsEmpty()) return;
  host += String(" %1").Arg(*GetDetectedHostVersion());
  m_analytics->Send({"Plugin Host", host, true, Analytics::HitType::kEvent, {{4, host}}}, true);
}
