#include "qBBase/Util/ByteStream.h"

#include <limits>
#include <stdexcept>

#include "DSP/Toolkit/IPPMemory.h"

namespace Util {

ByteStream::ByteStream(unsigned int reserve) {
  m_data.reserve(reserve);
}

ByteStream::ByteStream(std::vector<uint8_t>&& bytes) : m_data(std::move(bytes)) {
  bytes.clear();
}

ByteStream::ByteStream(unsigned int count, const void* bytes) : m_data(count) {
  IPP::Copy_Byte(count, static_cast<const uint8_t*>(bytes), m_data.data());
}

ByteStream::ByteStream(const std::span<const uint8_t>& bytes)
    : ByteStream(static_cast<unsigned int>(bytes.size()), bytes.data()) {}

void ByteStream::Clear() {
  m_data.clear();
  m_position = 0;
}

DataStream& ByteStream::operator>>(String& text) {
  text = String();
  const unsigned int length = extractTextLength();
  if (!holds(length)) {
    QB_THROW(Exception::DataStreamIO(String("Can't read string of length %1").Arg(length)));
  }
  if (length == 0) return *this;
  std::vector<char> buffer(length + 1);
  take(length, buffer.data());
  text = String(buffer.data());
  return *this;
}

DataStream& ByteStream::operator>>(std::vector<uint8_t>& bytes) {
  const auto count = static_cast<unsigned int>(bytes.size());
  if (!holds(count)) bytes.clear();
  Read(count, bytes.data());
  return *this;
}

void ByteStream::Read(unsigned int count, void* destination) {
  if (count == 0) return;
  if (!holds(count)) QB_THROW(Exception::DataStreamIO(String("Can't read %1 bytes").Arg(count)));
  take(count, destination);
}

DataStream& ByteStream::operator<<(const std::vector<uint8_t>& bytes) {
  Write(static_cast<unsigned int>(bytes.size()), bytes.data());
  return *this;
}

void ByteStream::Write(unsigned int count, const void* source) {
  if (count == 0) return;
  const uint64_t end = uint64_t{m_position} + count;
  if (end > std::numeric_limits<unsigned int>::max()) throw std::length_error("Util::ByteStream");
  if (end > m_data.size()) m_data.resize(end);
  IPP::Copy_Byte(count, static_cast<const uint8_t*>(source), m_data.data() + m_position);
  m_position += count;
}

void ByteStream::take(unsigned int count, void* destination) {
  IPP::Copy_Byte(count, m_data.data() + m_position, static_cast<uint8_t*>(destination));
  m_position += count;
}

void ByteStream::throwCannotExtract(unsigned int count) const {
  QB_THROW(Exception::DataStreamIO(String("Can't extract %1 bytes at position %2, total size %3")
                                       .Arg(count)
                                       .Arg(m_position)
                                       .Arg(GetSize())));
}

}  // namespace Util
