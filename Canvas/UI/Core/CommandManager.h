#pragma once

#include <boost/function.hpp>
#include <map>
#include <memory>
#include <set>

#include "Controller/Param.h"
#include "qBBase/Util/Signal.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {
class Window;
}

namespace Command {

/// A request to perform a command. Subclasses add parameters; handlers know them by their dynamic type.
class CommandInvocation : public noncopyable {
 public:
  /// The sender is the window that asks, or null.
  CommandInvocation(const String& commandId, UI::Window* sender) : m_id(commandId), m_sender(sender) {}
  virtual ~CommandInvocation() = default;

  const String& getCommandId() const { return m_id; }
  UI::Window* getSender() const { return m_sender; }

 private:
  String m_id;
  UI::Window* m_sender;
};

/// Brings those who want something done together with those who do it, by the name of a command such as
/// "Post Event". One for each canvas. Main thread only.
///
///     connectCommandImpl(registerCommand("Post Event", {}), this, [](const CommandInvocation& command) {
///       const auto* post = dynamic_cast<const PostEventCommand*>(&command);
///       ...
///       return post != nullptr;
///     });
class CommandManager : public noncopyable {
 public:
  /// Called with the command and the place for the answer.
  using HandlerSignal = Signal<const CommandInvocation&, bool&>;
  /// Answers whether the command was handled.
  using Handler = boost::function<bool(const CommandInvocation&)>;

  /// Answers what handlers are connected to. A known command stays as it is and keeps its label.
  HandlerSignal& registerCommand(const String& id, const checked_value<String>& label);
  /// Connects a handler behind the others, for as long as its owner lives.
  void connectCommandImpl(HandlerSignal& handlers, Trackable* owner, const Handler& handler);
  void removeCommand(const String& id);

  /// Calls all handlers and gives the answer of the last one; false without any. Also performs what is
  /// disabled.
  bool performCommand(const CommandInvocation& invocation);
  bool performCommand(const String& id, UI::Window* sender);

  /// Whether widgets should offer the command. False for an unknown one.
  bool isCommandEnabled(const String& id) const;
  void setCommandEnabled(const String& id, bool enabled);
  /// For an unknown command a signal that never fires.
  Signal<const bool&>& commandEnabledChanged(const String& id);

  checked_value<String> getCommandLabel(const String& id) const;
  std::set<String> getCommandIds() const;
  std::set<String> getLabelledCommandIds() const;

 private:
  struct command_struct;

  /// Null for an unknown command. Who calls slots holds it, since they may remove the command.
  std::shared_ptr<command_struct> find(const String& id) const;

  std::map<String, std::shared_ptr<command_struct>> m_commands;
  Signal<const bool&> m_spareSignal;
};

}  // namespace Command
