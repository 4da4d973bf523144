#include "Platform/Accessibility/GLibEvents.h"

#include <glib.h>
#include <poll.h>
#include <sys/epoll.h>
#include <sys/timerfd.h>

#include <map>
#include <utility>
#include <vector>

#include "Platform/Descriptor.h"
#include "Platform/RunLoop.h"

namespace Platform {
namespace {

/// One descriptor that becomes readable when GLib has something to do.
class GLibWatch {
 public:
  GLibWatch() { wait(m_timer.get(), EPOLLIN); }

  int descriptor() const { return m_epoll.get(); }

  /// `timeout` in milliseconds, negative for none.
  void watch(const std::vector<GPollFD>& sources, int timeout) {
    std::map<int, uint32_t> wanted;
    for (const GPollFD& source : sources)
      wanted[source.fd] |= source.events;  // poll's bits are those of epoll
    for (const auto& [descriptor, events] : m_watched)
      if (!wanted.contains(descriptor)) epoll_ctl(m_epoll.get(), EPOLL_CTL_DEL, descriptor, nullptr);
    for (const auto& [descriptor, events] : wanted) wait(descriptor, events);
    m_watched = std::move(wanted);

    itimerspec due{};
    // A time of 0 would stop the timer.
    if (timeout >= 0) due.it_value = {timeout / 1000, timeout % 1000 * 1000000L + 1};
    timerfd_settime(m_timer.get(), 0, &due, nullptr);
  }

 private:
  /// The number may have gone to another file meanwhile, which the system has forgotten then.
  void wait(int descriptor, uint32_t events) {
    epoll_event event{events, {}};
    if (epoll_ctl(m_epoll.get(), EPOLL_CTL_MOD, descriptor, &event) != 0)
      epoll_ctl(m_epoll.get(), EPOLL_CTL_ADD, descriptor, &event);
  }

  const Descriptor m_epoll{epoll_create1(EPOLL_CLOEXEC)};
  const Descriptor m_timer{timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK)};
  std::map<int, uint32_t> m_watched;
};

/// One turn of the context; false when there was nothing to do.
bool turn(GLibWatch& watch) {
  GMainContext* const context = g_main_context_default();
  // Its owner is the host, on this thread or another, or an outer turn of ours.
  if (g_main_context_is_owner(context) || !g_main_context_acquire(context)) {
    watch.watch({}, -1);
    return false;
  }
  int priority = 0;
  int timeout = -1;
  g_main_context_prepare(context, &priority);
  std::vector<GPollFD> sources(8);
  for (;;) {
    const int count =
        g_main_context_query(context, priority, &timeout, sources.data(), static_cast<int>(sources.size()));
    const bool fits = static_cast<size_t>(count) <= sources.size();
    sources.resize(static_cast<size_t>(count));
    if (fits) break;
  }
  g_poll(sources.data(), static_cast<unsigned>(sources.size()), 0);
  const bool ready =
      g_main_context_check(context, priority, sources.data(), static_cast<int>(sources.size()));
  if (ready)
    g_main_context_dispatch(context);
  else
    watch.watch(sources, timeout);
  g_main_context_release(context);
  return ready;
}

}  // namespace

void serveGLibEvents() {
  static GLibWatch* watch = nullptr;
  if (watch) return;
  watch = new GLibWatch;  // the run loop never ends
  RunLoop::main().addInput(watch->descriptor(), [] { return turn(*watch); });
}

}  // namespace Platform
