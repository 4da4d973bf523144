#pragma once

#include <algorithm>
#include <cstddef>

#include "qBBase/Util/DataStream.h"

namespace Util {

/// The encoding of values, shared by the streams. `Stream` derives from this class and moves the bytes:
///
///     template <typename T> void readValue(T& value);
///     template <typename T> void writeValue(T value, const T& stored);
///     void writeText(const String& text);
///
/// `stored` is `value` in the byte order of the stream, and `text` is never empty.
template <typename Stream>
class DataStreamEncoding : public DataStream {
 public:
  unsigned int GetByteOrder() const override { return m_byteOrder; }
  void SetByteOrder(unsigned int mode) override { m_byteOrder = mode; }
  bool GetStringLengthPrefix() const override { return m_stringLengthPrefix; }
  void SetStringLengthPrefix(bool enabled) override { m_stringLengthPrefix = enabled; }

  DataStream& operator>>(bool& value) override {
    signed char byte = 0;
    extract(byte);
    value = byte != 0;
    return *this;
  }
  DataStream& operator>>(char& value) override { return extract(value); }
  DataStream& operator>>(signed char& value) override { return extract(value); }
  DataStream& operator>>(unsigned char& value) override { return extract(value); }
  DataStream& operator>>(short& value) override { return extract(value); }
  DataStream& operator>>(unsigned short& value) override { return extract(value); }
  DataStream& operator>>(int& value) override { return extract(value); }
  DataStream& operator>>(unsigned int& value) override { return extract(value); }
  DataStream& operator>>(long long& value) override { return extract(value); }
  DataStream& operator>>(unsigned long long& value) override { return extract(value); }
  DataStream& operator>>(long& value) override { return extract(value); }
  DataStream& operator>>(unsigned long& value) override { return extract(value); }
  DataStream& operator>>(float& value) override { return extract(value); }
  DataStream& operator>>(double& value) override { return extract(value); }

  DataStream& operator<<(bool value) override { return insert(static_cast<signed char>(value)); }
  DataStream& operator<<(char value) override { return insert(value); }
  DataStream& operator<<(signed char value) override { return insert(value); }
  DataStream& operator<<(unsigned char value) override { return insert(value); }
  DataStream& operator<<(short value) override { return insert(value); }
  DataStream& operator<<(unsigned short value) override { return insert(value); }
  DataStream& operator<<(int value) override { return insert(value); }
  DataStream& operator<<(unsigned int value) override { return insert(value); }
  DataStream& operator<<(long long value) override { return insert(value); }
  DataStream& operator<<(unsigned long long value) override { return insert(value); }
  DataStream& operator<<(long value) override { return insert(value); }
  DataStream& operator<<(unsigned long value) override { return insert(value); }
  DataStream& operator<<(float value) override { return insert(value); }
  DataStream& operator<<(double value) override { return insert(value); }

  DataStream& operator<<(const String& text) override {
    if (m_stringLengthPrefix) *this << text.Length();
    if (!text.IsEmpty()) stream().writeText(text);
    return *this;
  }

  // The other overloads of the two operators.
  using DataStream::operator>>;
  using DataStream::operator<<;

 protected:
  /// Reads the length in front of a text.
  unsigned int extractTextLength() {
    constexpr unsigned int kMaxTextLength = 200000;
    unsigned int length = 0;
    *this >> length;
    if (length > kMaxTextLength) {
      QB_THROW(Exception::DataStreamIO(String("Improbable string length %1").Arg(length)));
    }
    return length;
  }

 private:
  Stream& stream() { return static_cast<Stream&>(*this); }

  template <typename T>
  DataStream& extract(T& value) {
    stream().readValue(value);
    toByteOrder(value);
    return *this;
  }

  template <typename T>
  DataStream& insert(T value) {
    T stored = value;
    toByteOrder(stored);
    stream().writeValue(value, stored);
    return *this;
  }

  template <typename T>
  void toByteOrder(T& value) const {
    if (m_byteOrder <= 1) return;
    auto* bytes = reinterpret_cast<std::byte*>(&value);
    std::reverse(bytes, bytes + sizeof(T));
  }

  unsigned int m_byteOrder = 0;
  bool m_stringLengthPrefix = true;
};

}  // namespace Util
