#include "Platform/Accessibility/AccessibilityBus.h"

#include <dbus/dbus.h>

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

/// Null unless a bus at that address says hello. It belongs to nobody else in the process, and its end
/// doesn't end the process.
Connection connect(const std::string& address) {
  Connection connection(dbus_connection_open_private(address.c_str(), nullptr));
  return connection && dbus_bus_register(connection.get(), nullptr) ? std::move(connection) : nullptr;
}

}  // namespace

std::string findAccessibilityBus(const std::string& sessionBus) {
  dbus_connection_set_change_sigpipe(false);  // signals are the host's
  const Connection session = connect(sessionBus);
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
