#include "Platform/Desktop/DisplayBackend.h"

#include <atomic>
#include <utility>

#include "Platform/Desktop/DesktopState.h"
#include "Platform/Desktop/EventQueue.h"
#include "Platform/Headless/HeadlessBackend.h"
#include "Platform/RunLoop.h"
#include "Platform/X11/X11Backend.h"

namespace Platform {
namespace {

enum class User { Unknown, Present, Absent };

/// The display in use, and what pumps it.
struct Connection {
  std::shared_ptr<DisplayBackend> backend;
  int descriptor = -1;
  /// Stands in for a display that isn't there.
  bool isSubstitute = false;
  /// Is there somebody in front of it? The only thing here that other threads read.
  std::atomic<User> user = User::Unknown;
};

Connection& connection() {
  static auto* const connection = new Connection;  // views may outlive the statics
  return *connection;
}

bool drawViews() {
  bool any = false;
  for (const auto& view : ViewState::all()) any |= view->draw();
  return any;
}

void disconnect() {
  Connection& now = connection();
  if (now.descriptor >= 0) RunLoop::main().removeInput(now.descriptor);
  now.descriptor = -1;
  now.user = User::Unknown;
  now.isSubstitute = false;
  WindowBorders::forget();
  EventQueue::main().clear();
}

/// All that wait: a host may pump only now and then. But while somebody waits for the user, the one event
/// that ends this leaves the next to the loop around it.
bool dispatchEvents() {
  bool any = false;
  while (EventQueue::main().dispatchNext()) {
    any = true;
    if (EventQueue::main().hasFilters() || WindowState::modal()) break;
  }
  return any;
}

/// A turn of the run loop: news from the display, the user's input, and then what has to be drawn.
bool turn() {
  const auto backend = connection().backend;  // an event may install another one
  if (!backend) return false;
  bool any = backend->collect();
  if (!backend->isAlive()) {
    // Its descriptor would report the end for ever.
    if (backend == connection().backend) disconnect();
    return true;
  }
  any |= dispatchEvents();
  if (EventQueue::main().isIdle()) any |= drawViews();
  backend->flush();
  return any;
}

void connect(std::shared_ptr<DisplayBackend> backend, User user) {
  disconnect();
  Connection& now = connection();
  now.backend = std::move(backend);
  now.user = user;
  now.descriptor = now.backend ? now.backend->descriptor() : -1;
  if (now.descriptor >= 0) RunLoop::main().addInput(now.descriptor, turn);
}

}  // namespace

DisplayBackend& DisplayBackend::current() {
  Connection& now = connection();
  if (now.backend && now.backend->isAlive()) return *now.backend;
  // It died since the last turn, and its surfaces don't know yet. Who asks here may be in the middle of one.
  if (now.backend) RunLoop::main().runAfter({}, [dead = now.backend] { dead->shutDown(); });
  if (auto display = X11Backend::connect()) {
    connect(std::move(display), User::Present);
  } else {
    HeadlessBackend::Options options;
    options.hasUser = false;
    connect(std::make_shared<HeadlessBackend>(options), User::Unknown);
    now.isSubstitute = true;
  }
  return *now.backend;
}

DisplayBackend& DisplayBackend::currentForNewWindow() {
  Connection& now = connection();
  if (now.isSubstitute) {
    if (auto display = X11Backend::connect()) {
      const auto old = now.backend;
      connect(std::move(display), User::Present);
      old->shutDown();
    }
  }
  return current();
}

void DisplayBackend::install(std::unique_ptr<DisplayBackend> backend) {
  const auto old = connection().backend;
  const User user = !backend ? User::Unknown : backend->hasUser() ? User::Present : User::Absent;
  connect(std::move(backend), user);
  if (old) old->shutDown();
}

bool canOpenDisplay() {
  switch (connection().user.load()) {
    case User::Present:
      return true;
    case User::Absent:
      return false;
    case User::Unknown:
      break;
  }
  return X11Backend::canConnect();
}

}  // namespace Platform
