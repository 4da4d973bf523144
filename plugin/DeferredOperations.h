#pragma once

#include <pthread.h>

#include <atomic>
#include <functional>
#include <vector>

#include "qBBase/Util/CriticalSection.h"

/// Keeps what a thread has to do for an instance as soon as it holds none of the instance's sections:
///
/// - Notices for the host. A host may hold a lock of its own around its calls and in its callback; with a
///   section held, the two threads that meet there would wait for each other for ever.
/// - Operations that a host asks for from inside its own callback, where they can't be carried out: elements
///   that they replace may be at work further up the thread's stack.
///
/// Any thread may use it. Each carries out its own operations, in their order. Nothing allocates for an
/// operation of two words as long as few of them wait.
class DeferredOperations {
  using Threads = std::vector<pthread_t>;

  /// Notes the calling thread in one of the lists while it lives.
  class Mark {
   public:
    Mark(DeferredOperations& operations, Threads& threads);
    ~Mark();
    Mark(const Mark&) = delete;
    Mark& operator=(const Mark&) = delete;

   private:
    DeferredOperations& m_operations;
    Threads& m_threads;
  };

 public:
  DeferredOperations();

  /// The calling thread is inside a callback of the host while it lives, where elements may be at work.
  struct HostCall : Mark {
    explicit HostCall(DeferredOperations& operations) : Mark(operations, operations.m_callingThreads) {}
  };
  /// The calling thread holds a section of the instance, or is about to, while it lives.
  struct HeldSection : Mark {
    explicit HeldSection(DeferredOperations& operations) : Mark(operations, operations.m_holdingThreads) {}
  };

  bool isInsideHostCall() const;

  void add(std::function<void()> operation);
  /// Carries out what waits for the calling thread, unless it holds a section or is inside a callback.
  void run();
  /// Whether anything waits for any thread.
  bool isEmpty() const { return !m_hasOperations; }
  /// Forgets them all.
  void clear();

 private:
  struct Operation {
    pthread_t thread;
    std::function<void()> run;
  };

  std::function<void()> takeNext();

  mutable Atomic::CriticalSection m_lock{"PluginCore Deferred Operations"};
  // Once for each callback and each section.
  Threads m_callingThreads;
  Threads m_holdingThreads;
  std::vector<Operation> m_operations;
  std::atomic<bool> m_hasOperations = false;
};
