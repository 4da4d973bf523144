#include "Platform/ThreadPriority.h"

#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

namespace Platform {

void leaveRealTime() {
  const sched_param noPriority{};
  pthread_setschedparam(pthread_self(), SCHED_OTHER, &noPriority);
  const auto thread = static_cast<id_t>(gettid());
  if (getpriority(PRIO_PROCESS, thread) < 0) setpriority(PRIO_PROCESS, thread, 0);
}

}  // namespace Platform
