#include "plugin/PluginUICodeToken.h"

#include <utility>

#include "plugin/PluginCore.h"

PluginUICodeToken::PluginUICodeToken(std::shared_ptr<Atomic::CriticalSection> section, PluginCore* instance)
    : m_section(std::move(section)),
      m_deferredOperations(instance->GetDeferredOperations()),
      m_instance(instance) {}

void PluginUICodeToken::detach() {
  // One lock after the other: a host that is being told may call the instance, which takes its section.
  { Atomic::ScopedLock codeIsLeft(*m_section); }
  Atomic::ScopedLock hostIsTold(m_noticeLock);
  m_instance = nullptr;
}

void PluginUICodeToken::tellHost(void (PluginCore::*notice)()) {
  Atomic::ScopedLock lock(m_noticeLock);
  if (PluginCore* const instance = m_instance) (instance->*notice)();
}

void PluginUICodeToken::setHooks(std::function<void()> enter, std::function<void()> leave) {
  m_enterHook = std::move(enter);
  m_leaveHook = std::move(leave);
}

void PluginUICodeToken::enter() {
  tellHost(&PluginCore::sendUICodeEntered);
  m_held.emplace(*m_deferredOperations);
  m_section->Lock();
  if (m_enterHook) m_enterHook();
  m_hostCalls = 0;
  m_entered = true;
}

void PluginUICodeToken::leave() {
  m_entered = false;
  if (m_leaveHook) m_leaveHook();
  m_section->Unlock();
  m_held.reset();
  tellHost(&PluginCore::sendUICodeLeft);
  // Whoever called the code that is left here goes on with objects that the host may destroy.
  if (m_deferredOperations->isEmpty()) return;
  Platform::RunLoop::main().post([token = weak_from_this()] {
    if (const auto self = token.lock()) self->tellHost(&PluginCore::runDeferredOperations);
  });
}

void PluginUICodeToken::beginHostCall() {
  if (!m_entered) return;
  if (m_hostCalls++ == 0 && m_leaveHook) m_leaveHook();
}

void PluginUICodeToken::endHostCall() {
  if (!m_entered || m_hostCalls == 0) return;
  if (--m_hostCalls == 0 && m_enterHook) m_enterHook();
}
