#pragma once

/// CRC-16 with the reflected polynomial 0xA001. The caller holds the running value: started from 0 it becomes
/// CRC-16/ARC, from 0xFFFF CRC-16/MODBUS.
namespace Util {

/// Advances `crc` by one byte.
void CRC16Update(unsigned short& crc, unsigned char byte);
/// Advances `crc` by `count` bytes in order.
void CRC16(unsigned short& crc, const unsigned char* data, unsigned count);

}  // namespace Util
