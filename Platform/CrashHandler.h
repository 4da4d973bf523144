#pragma once

#include <signal.h>

#include <cstdint>
#include <map>
#include <memory>
#include <string>

namespace Platform {

/// Writes a dump when the process crashes: what it was told about the program, the signal, the registers and
/// the map of the memory, as text. Then the handler that was there before has its turn, usually the system's,
/// which ends the process. Nothing is sent.
///
/// Make and destroy it on the main thread, whose stack may run over all the same. Of several the latest
/// works.
class CrashHandler {
 public:
  /// Says whether a crash gets a dump. Runs on the thread that has crashed, in whatever state that has left
  /// the process: nothing here may allocate, lock or wait.
  using Filter = bool (*)(int signal, int code, uint32_t thread, void* context);
  using Notes = std::map<std::string, std::string>;

  /// The notes stand at the head of every dump, a line each. Null when the folder can't be made, or isn't the
  /// user's alone: a dump may hold secrets.
  static std::unique_ptr<CrashHandler> create(const std::string& folder, const Notes& notes);
  ~CrashHandler();
  CrashHandler(const CrashHandler&) = delete;
  CrashHandler& operator=(const CrashHandler&) = delete;

  /// Without one every crash gets a dump.
  void setFilter(Filter filter, void* context);

 private:
  CrashHandler(std::string folder, std::string head);
  static void handle(int signal, siginfo_t* info, void* registers);
  void writeDump(int signal, const siginfo_t& info, const void* registers) const;

  const std::string m_folder;
  const std::string m_head;
  Filter m_filter = nullptr;
  void* m_context = nullptr;
};

}  // namespace Platform
