#include "qBBase/Util/Connection.h"

#include <boost/signals2/connection.hpp>
#include <boost/signals2/shared_connection_block.hpp>

Connection::Connection(const boost::signals2::connection& connection)
    : m_connection(std::make_shared<boost::signals2::connection>(connection)) {}

void Connection::disconnect() const {
  if (m_connection) m_connection->disconnect();
}

bool Connection::connected() const {
  return m_connection && m_connection->connected();
}

ConnectionBlock::ConnectionBlock(const Connection& connection) {
  if (connection.m_connection) {
    m_block = std::make_shared<boost::signals2::shared_connection_block>(*connection.m_connection);
  }
}
