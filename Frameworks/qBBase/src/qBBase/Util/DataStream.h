#pragma once

#include <cstdint>
#include <vector>

#include "qBBase/Util/Exception.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace Util {

namespace Exception {

/// A failure of a stream operation.
class DataStreamIO : public ::Exception::Base {
 public:
  explicit DataStreamIO(String message) : Base(std::move(message)) {}
  String GetDescription() const override;
};

}  // namespace Exception

/// A run of bytes with one position, at which typed values are read and written.
///
/// Values follow each other without anything in between. Integers and floating-point numbers are stored as
/// the memory holds them, `bool` as one byte, a `String` as its length (an `unsigned int`) and its bytes, a
/// vector as its bytes alone. Writing overwrites what is there and extends the data past the end. Sizes and
/// positions are 32-bit byte counts.
///
/// Every failure throws `Exception::DataStreamIO`; what was consumed until then stays consumed. A stream is
/// used by one thread at a time.
class DataStream : public noncopyable {
 public:
  /// 0 or 1: numbers are stored in the processor's byte order; anything else: in the opposite one. May change
  /// between two values.
  virtual unsigned int GetByteOrder() const = 0;
  virtual void SetByteOrder(unsigned int mode) = 0;
  /// Whether a `String` is written with its length. Reading one always expects the length.
  virtual bool GetStringLengthPrefix() const = 0;
  virtual void SetStringLengthPrefix(bool enabled) = 0;

  virtual DataStream& operator>>(bool& value) = 0;
  virtual DataStream& operator>>(char& value) = 0;
  virtual DataStream& operator>>(signed char& value) = 0;
  virtual DataStream& operator>>(unsigned char& value) = 0;
  virtual DataStream& operator>>(short& value) = 0;
  virtual DataStream& operator>>(unsigned short& value) = 0;
  virtual DataStream& operator>>(int& value) = 0;
  virtual DataStream& operator>>(unsigned int& value) = 0;
  virtual DataStream& operator>>(long long& value) = 0;
  virtual DataStream& operator>>(unsigned long long& value) = 0;
  virtual DataStream& operator>>(long& value) = 0;
  virtual DataStream& operator>>(unsigned long& value) = 0;
  virtual DataStream& operator>>(float& value) = 0;
  virtual DataStream& operator>>(double& value) = 0;
  /// Refuses texts of more than 200,000 bytes. The text ends at its first NUL.
  virtual DataStream& operator>>(String& text) = 0;
  /// Fills the vector at the size it has.
  virtual DataStream& operator>>(std::vector<uint8_t>& bytes) = 0;

  virtual bool GetBool();
  virtual char GetChar();
  virtual signed char GetSChar();
  virtual unsigned char GetUChar();
  virtual short GetShort();
  virtual unsigned short GetUShort();
  virtual int GetInt();
  virtual unsigned int GetUInt();
  virtual long long GetLongLong();
  virtual unsigned long long GetULongLong();
  virtual long GetLong();
  virtual unsigned long GetULong();
  virtual float GetFloat();
  virtual double GetDouble();
  virtual void Read(unsigned int count, void* destination) = 0;

  virtual DataStream& operator<<(bool value) = 0;
  virtual DataStream& operator<<(char value) = 0;
  virtual DataStream& operator<<(signed char value) = 0;
  virtual DataStream& operator<<(unsigned char value) = 0;
  virtual DataStream& operator<<(short value) = 0;
  virtual DataStream& operator<<(unsigned short value) = 0;
  virtual DataStream& operator<<(int value) = 0;
  virtual DataStream& operator<<(unsigned int value) = 0;
  virtual DataStream& operator<<(long long value) = 0;
  virtual DataStream& operator<<(unsigned long long value) = 0;
  virtual DataStream& operator<<(long value) = 0;
  virtual DataStream& operator<<(unsigned long value) = 0;
  virtual DataStream& operator<<(float value) = 0;
  virtual DataStream& operator<<(double value) = 0;
  virtual DataStream& operator<<(const String& text) = 0;
  virtual DataStream& operator<<(const std::vector<uint8_t>& bytes) = 0;
  virtual void Write(unsigned int count, const void* source) = 0;

  virtual bool AtEnd() const = 0;
  virtual unsigned int GetPosition() const = 0;
  virtual unsigned int GetSize() const = 0;
  /// 0 when the position lies beyond the end.
  virtual unsigned int GetBytesRemaining() const;
  virtual void SetPosition(unsigned int position) = 0;
  /// A negative amount moves back.
  virtual void Skip(int amount);

  virtual ~DataStream() = default;
};

}  // namespace Util
