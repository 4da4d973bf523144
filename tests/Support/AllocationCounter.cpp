#include "tests/Support/AllocationCounter.h"

#include <cerrno>

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define TARVO_OWN_MALLOC 0
#else
#define TARVO_OWN_MALLOC 1
#endif

namespace {
// Plain thread-locals of the program itself: reading them never allocates.
__attribute__((tls_model("initial-exec"))) thread_local std::size_t allocationCount = 0;
__attribute__((tls_model("initial-exec"))) thread_local std::size_t allocatedBytes = 0;

[[maybe_unused]] void count(std::size_t bytes) {
  ++allocationCount;
  allocatedBytes += bytes;
}
}  // namespace

#if TARVO_OWN_MALLOC
extern "C" {
void* __libc_malloc(std::size_t);
void* __libc_calloc(std::size_t, std::size_t);
void* __libc_realloc(void*, std::size_t);
void* __libc_memalign(std::size_t, std::size_t);

__attribute__((visibility("default"))) void* malloc(std::size_t size) {
  count(size);
  return __libc_malloc(size);
}
__attribute__((visibility("default"))) void* calloc(std::size_t number, std::size_t size) {
  count(number * size);
  return __libc_calloc(number, size);
}
__attribute__((visibility("default"))) void* realloc(void* memory, std::size_t size) {
  count(size);
  return __libc_realloc(memory, size);
}
__attribute__((visibility("default"))) void* aligned_alloc(std::size_t alignment, std::size_t size) {
  count(size);
  return __libc_memalign(alignment, size);
}
__attribute__((visibility("default"))) int posix_memalign(void** out, std::size_t alignment,
                                                          std::size_t size) {
  count(size);
  *out = __libc_memalign(alignment, size);
  return *out != nullptr || size == 0 ? 0 : ENOMEM;
}
}
#endif

AllocationCounter::AllocationCounter() : m_startCount(allocationCount), m_startBytes(allocatedBytes) {}
AllocationCounter::~AllocationCounter() = default;

std::size_t AllocationCounter::Count() const {
  return allocationCount - m_startCount;
}

std::size_t AllocationCounter::Bytes() const {
  return allocatedBytes - m_startBytes;
}

bool AllocationCounter::IsAvailable() {
  return TARVO_OWN_MALLOC;
}
