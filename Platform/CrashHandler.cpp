#include "Platform/CrashHandler.h"

#include <fcntl.h>
#include <sched.h>
#include <sys/stat.h>
#include <time.h>
#include <ucontext.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <charconv>
#include <cstring>
#include <string_view>
#include <utility>

#include "Platform/Descriptor.h"
#include "Platform/Files/PrivateFolder.h"

namespace Platform {
namespace {

constexpr std::array kSignals = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTRAP};

std::atomic<CrashHandler*> currentHandler = nullptr;
/// Our own action is never taken back: another part of the process may have put its own above it, and calls
/// it.
struct sigaction earlierActions[kSignals.size()];

/// The calling thread's own may have run over, so it gets one for signals. That is never freed, since nobody
/// knows when the thread ends.
void giveThreadAStack() {
  constexpr size_t kSize = 64 * 1024;
  stack_t stack{};
  if (sigaltstack(nullptr, &stack) != 0 || !(stack.ss_flags & SS_DISABLE)) return;
  stack = {.ss_sp = new char[kSize], .ss_flags = 0, .ss_size = kSize};
  sigaltstack(&stack, nullptr);
}

struct Address {
  uint64_t value;
};

/// A text of limited length, made without the heap.
class Line {
 public:
  Line& operator<<(std::string_view text) {
    const size_t count = std::min(text.size(), sizeof(m_text) - m_size);
    std::memcpy(m_text + m_size, text.data(), count);
    m_size += count;
    return *this;
  }
  Line& operator<<(int64_t number) { return add(number, 10); }
  Line& operator<<(Address address) { return (*this << "0x").add(address.value, 16); }

  const char* cStr() {
    m_text[std::min(m_size, sizeof(m_text) - 1)] = '\0';
    return m_text;
  }
  operator std::string_view() const { return {m_text, m_size}; }

 private:
  template <typename Number>
  Line& add(Number number, int base) {
    char digits[32];
    return *this << std::string_view(
               digits, std::to_chars(digits, digits + sizeof(digits), number, base).ptr - digits);
  }

  char m_text[4096];
  size_t m_size = 0;
};

void writeRegisters(const Descriptor& file, const void* context) {
#ifdef __x86_64__
  static constexpr std::pair<int, std::string_view> kRegisters[] = {
      {REG_RIP, "rip"}, {REG_RSP, "rsp"}, {REG_RBP, "rbp"},  {REG_RAX, "rax"}, {REG_RBX, "rbx"},
      {REG_RCX, "rcx"}, {REG_RDX, "rdx"}, {REG_RSI, "rsi"},  {REG_RDI, "rdi"}, {REG_R8, "r8"},
      {REG_R9, "r9"},   {REG_R10, "r10"}, {REG_R11, "r11"},  {REG_R12, "r12"}, {REG_R13, "r13"},
      {REG_R14, "r14"}, {REG_R15, "r15"}, {REG_EFL, "flags"}};
  const auto& registers = static_cast<const ucontext_t*>(context)->uc_mcontext.gregs;
  Line lines;
  for (const auto& [index, name] : kRegisters)
    lines << name << " " << Address{static_cast<uint64_t>(registers[index])} << "\n";
  file.write(lines);
#else
  (void)file, (void)context;
#endif
}

void copyMemoryMap(const Descriptor& file) {
  const Descriptor map(open("/proc/self/maps", O_RDONLY | O_CLOEXEC));
  char bytes[4096];
  for (ssize_t count; (count = read(map.get(), bytes, sizeof(bytes))) > 0;)
    file.write({bytes, static_cast<size_t>(count)});
}

/// What would have happened without us. A signal that is sent again arrives when ours has returned.
void callEarlierAction(int signal, siginfo_t* info, void* context) {
  const struct sigaction& earlier =
      earlierActions[std::find(kSignals.begin(), kSignals.end(), signal) - kSignals.begin()];
  if (earlier.sa_flags & SA_SIGINFO) {
    earlier.sa_sigaction(signal, info, context);
  } else if (earlier.sa_handler == SIG_DFL || earlier.sa_handler == SIG_IGN) {
    ::signal(signal, earlier.sa_handler);
    raise(signal);
  } else {
    earlier.sa_handler(signal);
  }
}

}  // namespace

std::unique_ptr<CrashHandler> CrashHandler::create(const std::string& folder, const Notes& notes) {
  if (!makePrivateFolder(folder)) return nullptr;
  std::string head;
  for (const auto& [name, value] : notes) head += name + " " + value + "\n";
  return std::unique_ptr<CrashHandler>(new CrashHandler(folder, std::move(head)));
}

CrashHandler::CrashHandler(std::string folder, std::string head)
    : m_folder(std::move(folder)), m_head(std::move(head)) {
  giveThreadAStack();
  currentHandler = this;
  static const bool installed = [] {
    struct sigaction action {};
    action.sa_sigaction = &CrashHandler::handle;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    // A crash inside the handler ends the process.
    for (const int signal : kSignals) sigaddset(&action.sa_mask, signal);
    for (size_t i = 0; i < kSignals.size(); ++i) sigaction(kSignals[i], &action, &earlierActions[i]);
    return true;
  }();
  (void)installed;
}

CrashHandler::~CrashHandler() {
  CrashHandler* self = this;
  currentHandler.compare_exchange_strong(self, nullptr);
}

void CrashHandler::setFilter(Filter filter, void* context) {
  m_context = context;
  m_filter = filter;
}

void CrashHandler::handle(int signal, siginfo_t* info, void* registers) {
  // Threads may crash together. The first dump is the one that counts, so it is finished first.
  static std::atomic_flag isBusy;
  while (isBusy.test_and_set()) sched_yield();
  const CrashHandler* const handler = currentHandler;
  const auto thread = static_cast<uint32_t>(gettid());
  if (handler) {
    const Filter filter = handler->m_filter;
    if (!filter || filter(signal, info->si_code, thread, handler->m_context))
      handler->writeDump(signal, *info, registers);
  }
  isBusy.clear();
  callEarlierAction(signal, info, registers);
}

void CrashHandler::writeDump(int signal, const siginfo_t& info, const void* registers) const {
  Line path;
  path << m_folder << "/" << time(nullptr) << "-" << gettid() << ".crash";
  const Descriptor file(open(path.cStr(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600));
  if (!file) return;
  Line crash;
  crash << "signal " << signal << "\ncode " << info.si_code << "\naddress "
        << Address{reinterpret_cast<uintptr_t>(info.si_addr)} << "\nthread " << gettid() << "\n";
  file.write(m_head);
  file.write(crash);
  writeRegisters(file, registers);
  file.write("\n");
  copyMemoryMap(file);
}

}  // namespace Platform
