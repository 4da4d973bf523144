#include "plugin/ThreadController.h"

#include "plugin/PluginRecords.h"

ThreadController::ThreadController(const String& owner)
    : m_name(owner),
      m_processing(std::make_shared<Atomic::CriticalSection>(String("%1 Processing CritSec").Arg(owner))),
      m_ui(std::make_shared<Atomic::CriticalSection>(String("%1 UI CritSec").Arg(owner))) {}

const std::shared_ptr<Atomic::CriticalSection>& ThreadController::GetCriticalSection(
    unsigned threadIndex) const {
  return threadIndex == kPluginThreadUI ? m_ui : m_processing;
}

ThreadController::BothSectionsLock::BothSectionsLock(ThreadController& controller)
    : m_processing(controller.m_processing), m_ui(controller.m_ui) {
  // The user-interface section first: it may be held for as long as a menu is open, the processing section
  // never.
  for (;;) {
    m_ui->Lock();
    if (m_processing->TryLock()) return;
    m_ui->Unlock();
    m_processing->Lock();
    if (m_ui->TryLock()) return;
    m_processing->Unlock();
  }
}

ThreadController::BothSectionsLock::~BothSectionsLock() {
  m_ui->Unlock();
  m_processing->Unlock();
}
