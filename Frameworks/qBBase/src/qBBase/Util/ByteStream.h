#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "qBBase/Util/DataStreamEncoding.h"

namespace Util {

/// A stream over bytes in memory. Writing past the end grows it; a position set beyond the end leaves zeros
/// between. A failed extraction leaves the position where it was, that of a `String` leaves it behind the
/// length.
class ByteStream : public DataStreamEncoding<ByteStream> {
 public:
  /// Empty, with room for `reserve` bytes.
  explicit ByteStream(unsigned int reserve);
  explicit ByteStream(std::vector<uint8_t>&& bytes);
  ByteStream(unsigned int count, const void* bytes);
  explicit ByteStream(const std::span<const uint8_t>& bytes);

  const std::vector<uint8_t>& GetData() const { return m_data; }
  /// Empties the data and moves to the start. The byte order and the length prefix stay.
  void Clear();

  using DataStreamEncoding::operator>>;
  using DataStreamEncoding::operator<<;
  DataStream& operator>>(String& text) override;
  DataStream& operator>>(std::vector<uint8_t>& bytes) override;
  void Read(unsigned int count, void* destination) override;
  DataStream& operator<<(const std::vector<uint8_t>& bytes) override;
  void Write(unsigned int count, const void* source) override;

  bool AtEnd() const override { return m_position >= m_data.size(); }
  unsigned int GetPosition() const override { return m_position; }
  unsigned int GetSize() const override { return static_cast<unsigned int>(m_data.size()); }
  void SetPosition(unsigned int position) override { m_position = position; }

 private:
  friend DataStreamEncoding<ByteStream>;
  template <typename T>
  void readValue(T& value) {
    if (!holds(sizeof(T))) throwCannotExtract(sizeof(T));
    take(sizeof(T), &value);
  }
  template <typename T>
  void writeValue(T, const T& stored) {
    Write(sizeof(T), &stored);
  }
  void writeText(const String& text) { Write(text.Length(), text.CStr()); }

  bool holds(unsigned int count) const { return uint64_t{m_position} + count <= m_data.size(); }
  void take(unsigned int count, void* destination);
  [[noreturn]] void throwCannotExtract(unsigned int count) const;

  std::vector<uint8_t> m_data;
  unsigned int m_position = 0;
};

}  // namespace Util
