#pragma once

#include <pthread.h>

#include <atomic>
#include <functional>
#include <vector>

#include "qBBase/Util/CriticalSection.h"

/// Keeps operations that a host asks for from inside its own callback, where they can't be carried out: the
/// thread may hold the processing section, with which it must not wait for the user-interface section, and
/// elements that the operation replaces may be at work further up its stack.
///
/// Any thread may use it. Each carries out the operations that it was asked for, in their order.
class NestedOperations {
 public:
  NestedOperations();

  /// The calling thread is inside a callback of the host while it lives, where elements may be at work.
  class HostCall {
   public:
    explicit HostCall(NestedOperations& operations);
    ~HostCall();
    HostCall(const HostCall&) = delete;
    HostCall& operator=(const HostCall&) = delete;

   private:
    NestedOperations& m_operations;
  };

  bool isInsideHostCall() const;

  void add(std::function<void()> operation);
  /// Carries out what the calling thread was asked for. Call it after everything that may have called the
  /// host, once the thread holds no section any more. Inside a callback it does nothing.
  void run();
  /// Forgets them all.
  void clear();

 private:
  struct Operation {
    pthread_t thread;
    std::function<void()> run;
  };

  std::function<void()> takeNext();

  mutable Atomic::CriticalSection m_lock{"PluginCore Nested Operations"};
  std::vector<pthread_t> m_callingThreads;  ///< once for each callback that is under way
  std::vector<Operation> m_operations;
  std::atomic<bool> m_hasOperations = false;
};
