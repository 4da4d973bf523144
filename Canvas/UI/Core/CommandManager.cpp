#include "Canvas/UI/Core/CommandManager.h"

namespace Command {

struct CommandManager::command_struct {
  Controller::BoolParamMemory enabled{true};
  checked_value<String> label;
  HandlerSignal handlers;
};

std::shared_ptr<CommandManager::command_struct> CommandManager::find(const String& id) const {
  const auto command = m_commands.find(id);
  return command == m_commands.end() ? nullptr : command->second;
}

CommandManager::HandlerSignal& CommandManager::registerCommand(const String& id,
                                                               const checked_value<String>& label) {
  std::shared_ptr<command_struct>& command = m_commands[id];
  if (!command) {
    command = std::make_shared<command_struct>();
    command->label = label;
  }
  return command->handlers;
}

void CommandManager::connectCommandImpl(HandlerSignal& handlers, Trackable* owner, const Handler& handler) {
  handlers.connect(
      [handler](const CommandInvocation& invocation, bool& handled) { handled = handler(invocation); },
      owner);
}

void CommandManager::removeCommand(const String& id) {
  m_commands.erase(id);
}

bool CommandManager::performCommand(const CommandInvocation& invocation) {
  const std::shared_ptr<command_struct> command = find(invocation.getCommandId());
  bool handled = false;
  if (command) command->handlers(invocation, handled);
  return handled;
}

bool CommandManager::performCommand(const String& id, UI::Window* sender) {
  return performCommand(CommandInvocation(id, sender));
}

bool CommandManager::isCommandEnabled(const String& id) const {
  const std::shared_ptr<command_struct> command = find(id);
  return command && command->enabled.GetValue();
}

void CommandManager::setCommandEnabled(const String& id, bool enabled) {
  if (const std::shared_ptr<command_struct> command = find(id)) command->enabled.SetValueAsEdit(enabled);
}

Signal<const bool&>& CommandManager::commandEnabledChanged(const String& id) {
  const std::shared_ptr<command_struct> command = find(id);
  return command ? command->enabled.ValueChangedSignal : m_spareSignal;
}

checked_value<String> CommandManager::getCommandLabel(const String& id) const {
  const std::shared_ptr<command_struct> command = find(id);
  return command ? command->label : checked_value<String>();
}

std::set<String> CommandManager::getCommandIds() const {
  std::set<String> ids;
  for (const auto& [id, command] : m_commands) ids.insert(id);
  return ids;
}

std::set<String> CommandManager::getLabelledCommandIds() const {
  std::set<String> ids;
  for (const auto& [id, command] : m_commands) {
    if (command->label) ids.insert(id);
  }
  return ids;
}

}  // namespace Command
