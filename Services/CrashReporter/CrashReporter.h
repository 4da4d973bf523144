#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>

#include "qBBase/Util/CriticalSection.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

namespace Platform {
class CrashHandler;
}

/// Writes a dump when a stand-alone program crashes, and helps it not to crash again: a component that may be
/// at fault (a renderer, a device) registers a recovery key and acquires it while it works. When the program
/// crashes meanwhile, the next start finds the preference of that name set to true, and can do without the
/// component.
///
/// Threads that run the program's own code stand in a scope each; crashes of other threads are somebody
/// else's, unless all are to be caught. Plug-ins never make one of these: the process isn't theirs.
///
/// All operations may be used on any thread, but for construction, destruction and the setters.
class CrashReporter : public noncopyable {
 public:
  static constexpr unsigned kRecoveryKeyCount = 32;
  static constexpr unsigned kThreadCount = 128;

  /// First carries out the recovery from an earlier crash. The preferences that all products of the maker
  /// share say whether crashes are reported ("CrashReporterEnabled") and whether those of all threads are
  /// ("CrashReporterCatchAll").
  CrashReporter(const String& product, const String& version, const String& build, bool sendAndExitOff);
  ~CrashReporter();

  /// Makes one that catches everything, and starts it. `Application::setCrashReporterMaker` takes this.
  static std::shared_ptr<CrashReporter> Start(const String& product, const String& version,
                                              const String& build, const String& displayName);

  // To be set before the first scope.
  void SetDisplayName(const String& name) { m_displayName = name; }
  void SetCatchAll(bool catchAll) { m_catchAll = catchAll; }

  bool IsInstalled() const { return m_handler != nullptr; }
  const String& GetVersion() const { return m_version; }

  /// Covers the calling thread until as many calls of `LeaveThreadScope`. The first scope of all begins to
  /// catch crashes.
  void EnterThreadScope();
  void LeaveThreadScope();

  /// Answers the slot of the key, a new one if need be. All keys belong to one preferences domain, which must
  /// be the product's own; keys have up to 31 plain characters. No result for others, and when all slots are
  /// taken.
  checked_value<unsigned> RegisterRecoveryKey(const String& domain, const String& key);
  /// The component of the key begins and ends its work; calls may nest.
  void AcquireRecoveryKey(unsigned slot);
  void ReleaseRecoveryKey(unsigned slot);

  /// Whether a crash of that thread would go unreported, if not all are caught. Changes nothing.
  bool IsThreadIgnored(uint32_t thread) const;
  /// The thread's place in the table of covered threads.
  checked_value<unsigned> FindThreadEntry(uint32_t thread) const;
  /// Takes a free place for the thread; no result when there is none, or when other threads were always
  /// quicker.
  checked_value<unsigned> ClaimThreadEntry(uint32_t thread);

  /// Decides whether a crash is reported, and then notes the acquired keys for the next start. Runs inside
  /// the signal handler: it takes no lock and allocates nothing. The context is the reporter.
  static bool FilterCallback(int exceptionType, int code, uint32_t thread, void* context);

 private:
  /// Stands on both sides of what a crash reads: when one has changed, something has written over it.
  static constexpr uint32_t kSentinel = 0x5AFEC0DE;
  struct RecoveryKey {
    std::atomic<bool> used = false;
    std::atomic<int32_t> useCount = 0;
    char key[32] = {};
  };
  struct Recovery {
    uint32_t start = kSentinel;
    char domain[1024] = {};
    char filePath[1024] = {};  ///< empty when there is no safe place for the file
    RecoveryKey keys[kRecoveryKeyCount];
    uint32_t end = kSentinel;

    bool isIntact() const { return start == kSentinel && end == kSentinel; }
  };
  struct ThreadEntry {
    std::atomic<uint32_t> thread = 0;  ///< 0 for a free place
    std::atomic<int32_t> depth = 0;
  };
  struct Threads {
    uint32_t start = kSentinel;
    ThreadEntry entries[kThreadCount];
    uint32_t end = kSentinel;

    bool isIntact() const { return start == kSentinel && end == kSentinel; }
  };

  void Install();
  void WriteRecoveryFile() const;
  void recover();
  bool recoverFrom(const String& text) const;
  bool isOwnDomain(const String& domain) const;

  const String m_product;
  const String m_version;
  String m_displayName;
  std::map<String, String> m_serverParameters;
  Atomic::CriticalSection m_recoveryLock{"Crash Recovery"};  ///< for registering
  Recovery m_recovery;
  const bool m_enabled;
  std::atomic<bool> m_catchAll;
  Threads m_threads;
  std::atomic<int32_t> m_scopeCount = 0;
  /// Scopes whose thread found no place in the table.
  std::atomic<int32_t> m_overflowCount = 0;
  std::atomic<int32_t> m_installCount = 0;
  const bool m_sendAndExitOff;
  std::atomic<bool> m_handled = false;  ///< a crash has been reported
  std::unique_ptr<Platform::CrashHandler> m_handler;
};
