#include "Platform/AccessibilityBus.h"

#include <dbus/dbus.h>
#include <unistd.h>

#include <cstdlib>
#include <memory>

namespace Platform {
namespace {

constexpr int kTimeoutMs = 5000;

struct Close {
  void operator()(DBusConnection* connection) const {
    dbus_connection_close(connection);
    dbus_connection_unref(connection);
  }
  void operator()(DBusMessage* message) const { dbus_message_unref(message); }
};
using Connection = std::unique_ptr<DBusConnection, Close>;
using Message = std::unique_ptr<DBusMessage, Close>;

/// Without starting a bus, as the library itself would.
std::string sessionBusAddress() {
  if (const char* const address = std::getenv("DBUS_SESSION_BUS_ADDRESS"); address && *address)
    return address;
  const char* const folder = std::getenv("XDG_RUNTIME_DIR");
  const std::string socket = folder ? std::string(folder) + "/bus" : std::string();
  return !socket.empty() && access(socket.c_str(), F_OK) == 0 ? "unix:path=" + socket : std::string();
}

/// Null unless a bus at that address says hello. It belongs to nobody else in the process, and its end
/// doesn't end the process.
Connection connect(const std::string& address) {
  if (address.empty()) return nullptr;
  Connection connection(dbus_connection_open_private(address.c_str(), nullptr));
  return connection && dbus_bus_register(connection.get(), nullptr) ? std::move(connection) : nullptr;
}

}  // namespace

std::string findAccessibilityBus() {
  dbus_connection_set_change_sigpipe(false);  // signals are the host's
  const Connection session = connect(sessionBusAddress());
  if (!session) return {};
  const Message question(
      dbus_message_new_method_call("org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress"));
  const Message answer(
      dbus_connection_send_with_reply_and_block(session.get(), question.get(), kTimeoutMs, nullptr));
  const char* address = nullptr;
  if (!answer || !dbus_message_get_args(answer.get(), nullptr, DBUS_TYPE_STRING, &address, DBUS_TYPE_INVALID))
    return {};
  return connect(address) ? address : std::string();
}

}  // namespace Platform
