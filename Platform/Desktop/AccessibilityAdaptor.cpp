#include "Platform/Desktop/AccessibilityAdaptor.h"

#include <dlfcn.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <string>
#include <thread>
#include <utility>

#include "Platform/RunLoop.h"

namespace Platform {
namespace {

using namespace Accessible;

/// The whole program, with all windows in it.
class Program : public AccessibleElement {
 public:
  AccessibleElements windows;

  std::shared_ptr<const void> accessibilityHold() override { return std::make_shared<char>(); }
  std::vector<std::string_view> accessibilityAttributeNames() override {
    return {kRole, kDescription, kChildren};
  }
  AccessibleValue accessibilityAttributeValue(std::string_view attribute) override {
    if (attribute == kRole) return std::string(kApplicationRole);
    if (attribute == kDescription) return std::string(program_invocation_short_name);
    if (attribute == kChildren) return unignoredElements(windows);
    return {};
  }
  bool accessibilityIsAttributeSettable(std::string_view) override { return false; }
  void accessibilitySetValue(const AccessibleValue&, std::string_view) override {}
  std::vector<std::string_view> accessibilityActionNames() override { return {}; }
  void accessibilityPerformAction(std::string_view) override {}
  bool accessibilityIsIgnored() override { return false; }
  std::shared_ptr<AccessibleElement> accessibilityHitTest(Point) override { return nullptr; }
  std::shared_ptr<AccessibleElement> accessibilityFocusedUIElement() override { return nullptr; }
};

/// Never destroyed: readers may ask until the process has ended.
const std::shared_ptr<Program>& theProgram() {
  static const auto& only = *new std::shared_ptr<Program>(std::make_shared<Program>());
  return only;
}

/// Empty without one. None is started.
std::string sessionBusAddress() {
  if (const char* const address = std::getenv("DBUS_SESSION_BUS_ADDRESS"); address && *address)
    return address;
  const char* const folder = std::getenv("XDG_RUNTIME_DIR");
  const std::string socket = folder ? std::string(folder) + "/bus" : std::string();
  return !socket.empty() && access(socket.c_str(), F_OK) == 0 ? "unix:path=" + socket : std::string();
}

/// The library beside this one that speaks with screen readers. It brings a dozen others along, which take
/// longer to load than all of the plug-in, so it comes only when it may have something to do, and on a thread
/// of its own.
void showToScreenReaders(const std::string& sessionBus) {
  Dl_info self;
  if (!dladdr(reinterpret_cast<void*>(&sessionBusAddress), &self)) return;
  const std::string path(self.dli_fname);
  const std::string folder = path.substr(0, path.rfind('/') + 1);
  void* const library = dlopen((folder + "libTarvoAccessibility.so").c_str(), RTLD_NOW | RTLD_LOCAL);
  void* const show = library ? dlsym(library, "TarvoShowToScreenReaders") : nullptr;
  if (show) reinterpret_cast<void (*)(const char*)>(show)(sessionBus.c_str());
}

void start() {
  const char* const off = std::getenv("NO_AT_BRIDGE");
  const std::string sessionBus = off && std::atoi(off) == 1 ? std::string() : sessionBusAddress();
  if (!sessionBus.empty()) std::thread(showToScreenReaders, sessionBus).detach();
}

/// When the editor stands: until then the processor has enough to do.
void startOnceSoon() {
  static bool started = false;
  if (!std::exchange(started, true)) RunLoop::main().runAfter(std::chrono::milliseconds(200), start);
}

}  // namespace

void AccessibilityAdaptor::addWindow(const std::shared_ptr<AccessibleElement>& window) {
  theProgram()->windows.push_back(window);
  postAccessibilityNotification(theProgram(), AccessibilityNotification::kLayoutChanged);
  startOnceSoon();
}

void AccessibilityAdaptor::removeWindow(const std::shared_ptr<AccessibleElement>& window) {
  std::erase(theProgram()->windows, window);
  postAccessibilityNotification(theProgram(), AccessibilityNotification::kLayoutChanged);
}

std::shared_ptr<AccessibleElement> AccessibilityAdaptor::program() {
  return theProgram();
}

}  // namespace Platform
