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
}  // namespace

#if TARVO_OWN_MALLOC
extern "C" {
void* __libc_malloc(std::size_t);
void* __libc_calloc(std::size_t, std::size_t);
void* __libc_realloc(void*, std::size_t);
void* __libc_memalign(std::size_t, std::size_t);

__attribute__((visibility("default"))) void* malloc(std::size_t size) {
  ++allocationCount;
  return __libc_malloc(size);
}
__attribute__((visibility("default"))) void* calloc(std::size_t count, std::size_t size) {
  ++allocationCount;
  return __libc_calloc(count, size);
}
__attribute__((visibility("default"))) void* realloc(void* memory, std::size_t size) {
  ++allocationCount;
  return __libc_realloc(memory, size);
}
__attribute__((visibility("default"))) void* aligned_alloc(std::size_t alignment, std::size_t size) {
  ++allocationCount;
  return __libc_memalign(alignment, size);
}
__attribute__((visibility("default"))) int posix_memalign(void** out, std::size_t alignment,
                                                          std::size_t size) {
  ++allocationCount;
  *out = __libc_memalign(alignment, size);
  return *out != nullptr || size == 0 ? 0 : ENOMEM;
}
}
#endif

AllocationCounter::AllocationCounter() : m_start(allocationCount) {}
AllocationCounter::~AllocationCounter() = default;

std::size_t AllocationCounter::Count() const {
  return allocationCount - m_start;
}

bool AllocationCounter::IsAvailable() {
  return TARVO_OWN_MALLOC;
}
