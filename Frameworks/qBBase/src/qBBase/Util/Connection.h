#pragma once

#include <memory>
#include <utility>

#include "qBBase/Util/noncopyable.h"

namespace boost::signals2 {
class connection;
class shared_connection_block;
}  // namespace boost::signals2

/// Names the connection of one slot to a signal. Copies name the same one; dropping them changes nothing.
/// Used by the thread that uses the signal.
class Connection {
 public:
  /// Names no connection.
  Connection() = default;
  explicit Connection(const boost::signals2::connection& connection);

  void disconnect() const;
  /// False once it was disconnected, or the signal or an object tracked by the slot has died.
  bool connected() const;

 private:
  friend class ConnectionBlock;

  std::shared_ptr<const boost::signals2::connection> m_connection;
};

/// Disconnects when it dies, and when another connection takes its place.
class ScopedConnection : public noncopyable {
 public:
  ScopedConnection() = default;
  ScopedConnection(Connection connection) : m_connection(std::move(connection)) {}
  ~ScopedConnection() { disconnect(); }
  ScopedConnection& operator=(Connection connection) {
    disconnect();
    m_connection = std::move(connection);
    return *this;
  }

  const Connection& get() const { return m_connection; }
  void disconnect() const { m_connection.disconnect(); }
  bool connected() const { return m_connection.connected(); }

 private:
  Connection m_connection;
};

/// Emissions leave the slot out for as long as this lives. Blocks of one connection may overlap.
class ConnectionBlock : public noncopyable {
 public:
  explicit ConnectionBlock(const Connection& connection);

 private:
  std::shared_ptr<const boost::signals2::shared_connection_block> m_block;
};
