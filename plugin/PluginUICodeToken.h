#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "Canvas/UI/Basics/CanvasUICodeToken.h"
#include "plugin/DeferredOperations.h"

class PluginCore;

/// The token of one plug-in instance: while anybody holds it, the instance's user-interface section is
/// locked, so that host calls for that side never run beside user-interface code. The host is told when such
/// code is entered and left. What that code has to tell the host follows at the next turn of the run loop.
///
/// It may outlive the instance. Retained and released on the main thread only, and owned by shared pointers.
class PluginUICodeToken : public UI::CanvasUICodeToken,
                          public std::enable_shared_from_this<PluginUICodeToken> {
 public:
  PluginUICodeToken(std::shared_ptr<Atomic::CriticalSection> section, PluginCore* instance);

  Atomic::CriticalSection* getCriticalSection() override { return m_section.get(); }

  /// The instance is about to go, and is never called again. On any thread; waits until the main thread has
  /// left the user-interface code that it runs and has told the host.
  void detach();
  bool isDetached() const { return m_instance == nullptr; }

  /// Stand around every call to the host. A host that is called by user-interface code may call back: the
  /// leave hook runs before the outermost call and the enter hook after it.
  void beginHostCall();
  void endHostCall();

  /// What user-interface code does beside locking when it is entered and left; empty for nothing.
  void setHooks(std::function<void()> enter, std::function<void()> leave);

 protected:
  void enter() override;
  void leave() override;

 private:
  void tellHost(void (PluginCore::*notice)());

  const std::shared_ptr<Atomic::CriticalSection> m_section;
  const std::shared_ptr<DeferredOperations> m_deferredOperations;
  std::optional<DeferredOperations::HeldSection> m_held;
  Atomic::CriticalSection m_noticeLock{"PluginUICodeToken Notices"};  // held while the instance is called
  std::atomic<PluginCore*> m_instance;
  uint32_t m_hostCalls = 0;  // under way
  bool m_entered = false;
  std::function<void()> m_enterHook;
  std::function<void()> m_leaveHook;
};

/// The calling thread runs user-interface code while it lives.
class InsideUICode {
 public:
  explicit InsideUICode(UI::CanvasUICodeToken& token) : m_token(token) { m_token.retain(); }
  ~InsideUICode() { m_token.release(); }
  InsideUICode(const InsideUICode&) = delete;
  InsideUICode& operator=(const InsideUICode&) = delete;

 private:
  UI::CanvasUICodeToken& m_token;
};
