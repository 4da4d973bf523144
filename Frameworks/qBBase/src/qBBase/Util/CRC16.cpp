#include "qBBase/Util/CRC16.h"

#include <array>
#include <cstdint>

namespace Util {
namespace {

constexpr std::array<uint16_t, 256> makeTable() {
  std::array<uint16_t, 256> table{};
  for (unsigned i = 0; i < table.size(); ++i) {
    unsigned value = i;
    for (int step = 0; step < 8; ++step) value = value & 1 ? value >> 1 ^ 0xA001 : value >> 1;
    table[i] = static_cast<uint16_t>(value);
  }
  return table;
}

constexpr std::array<uint16_t, 256> kTable = makeTable();

}  // namespace

void CRC16Update(unsigned short& crc, unsigned char byte) {
  crc = static_cast<unsigned short>(crc >> 8 ^ kTable[(crc ^ byte) & 0xFF]);
}

void CRC16(unsigned short& crc, const unsigned char* data, unsigned count) {
  for (unsigned i = 0; i < count; ++i) CRC16Update(crc, data[i]);
}

}  // namespace Util
