#include "qBBase/Util/DataStream.h"

namespace Util {

String Exception::DataStreamIO::GetDescription() const {
  return Base::GetDescription() + "\nDataStreamIO\n";
}

namespace {

/// The next value. It starts as 0, because messages show what a failed extraction leaves behind.
template <typename T>
T extract(DataStream& stream) {
  T value{};
  stream >> value;
  return value;
}

}  // namespace

bool DataStream::GetBool() {
  return extract<bool>(*this);
}
char DataStream::GetChar() {
  return extract<char>(*this);
}
signed char DataStream::GetSChar() {
  return extract<signed char>(*this);
}
unsigned char DataStream::GetUChar() {
  return extract<unsigned char>(*this);
}
short DataStream::GetShort() {
  return extract<short>(*this);
}
unsigned short DataStream::GetUShort() {
  return extract<unsigned short>(*this);
}
int DataStream::GetInt() {
  return extract<int>(*this);
}
unsigned int DataStream::GetUInt() {
  return extract<unsigned int>(*this);
}
long long DataStream::GetLongLong() {
  return extract<long long>(*this);
}
unsigned long long DataStream::GetULongLong() {
  return extract<unsigned long long>(*this);
}
long DataStream::GetLong() {
  return extract<long>(*this);
}
unsigned long DataStream::GetULong() {
  return extract<unsigned long>(*this);
}
float DataStream::GetFloat() {
  return extract<float>(*this);
}
double DataStream::GetDouble() {
  return extract<double>(*this);
}

unsigned int DataStream::GetBytesRemaining() const {
  const unsigned int position = GetPosition();
  const unsigned int size = GetSize();
  return position < size ? size - position : 0;
}

void DataStream::Skip(int amount) {
  SetPosition(GetPosition() + static_cast<unsigned int>(amount));
}

}  // namespace Util
