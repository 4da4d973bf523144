#include "Platform/AccessibilityAdaptor.h"

#include <atk-bridge.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <string>
#include <thread>
#include <utility>

#include "Platform/AccessibilityBus.h"
#include "Platform/AtkNodes.h"
#include "Platform/GLibEvents.h"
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

const std::shared_ptr<Program>& program() {
  static const std::shared_ptr<Program>& only = *new std::shared_ptr<Program>(std::make_shared<Program>());
  return only;
}

bool s_running = false;

/// Nodes are replaced many times while an editor is built: readers hear of it once, when that is over.
void announceLayoutLater(const std::shared_ptr<AccessibleElement>& element) {
  static AccessibleElements changed;
  if (std::find(changed.begin(), changed.end(), element) != changed.end()) return;
  changed.push_back(element);
  if (changed.size() > 1) return;
  RunLoop::main().post([] {
    dropGoneAtkNodes();
    for (const auto& parent : std::exchange(changed, {})) {
      const std::shared_ptr<const void> hold = parent->accessibilityHold();
      if (hold) announceChildren(parent);
    }
  });
}

void announce(const std::shared_ptr<AccessibleElement>& element, AccessibilityNotification notification) {
  switch (notification) {
    case AccessibilityNotification::kFocusedUIElementChanged:
      return announceFocus(element);
    case AccessibilityNotification::kValueChanged:
      return announceValue(element);
    case AccessibilityNotification::kLayoutChanged:
      return announceLayoutLater(element);
    case AccessibilityNotification::kWindowActivated:
      return announceActivation(element, true);
    case AccessibilityNotification::kWindowDeactivated:
      return announceActivation(element, false);
  }
}

/// `bus` is known to answer, so this takes a few milliseconds at most.
void startBridge(const std::string& bus) {
  // A process has one tree only. This one is the host's.
  if (atk_get_root()) return;
  // Left to itself, the bridge would look for the address through Xlib, whose errors end the process.
  setenv("AT_SPI_BUS_ADDRESS", bus.c_str(), 0);
  auto* const tree = ATK_UTIL_CLASS(g_type_class_ref(ATK_TYPE_UTIL));
  tree->get_root = [] { return atkNodeOf(program()); };
  tree->get_toolkit_name = [] { return "Tarvo"; };
  tree->get_toolkit_version = [] { return "1"; };
  if (atk_bridge_adaptor_init(nullptr, nullptr) != 0) {
    tree->get_root = nullptr;
    return;
  }
  s_running = true;
  setAccessibilityListener(announce);
  serveGLibEvents();
}

void startOnce() {
  static const bool started = [] {
    const char* const off = std::getenv("NO_AT_BRIDGE");
    if (off && std::atoi(off) == 1) return false;
    std::thread([] {
      const std::string bus = findAccessibilityBus();
      if (!bus.empty()) RunLoop::main().post([bus] { startBridge(bus); });
    }).detach();
    return true;
  }();
  static_cast<void>(started);
}

}  // namespace

void AccessibilityAdaptor::addWindow(const std::shared_ptr<AccessibleElement>& window) {
  program()->windows.push_back(window);
  if (s_running)
    announceLayoutLater(program());
  else
    startOnce();
}

void AccessibilityAdaptor::removeWindow(const std::shared_ptr<AccessibleElement>& window) {
  std::erase(program()->windows, window);
  if (s_running) announceLayoutLater(program());
}

bool AccessibilityAdaptor::isRunning() {
  return s_running;
}

}  // namespace Platform
