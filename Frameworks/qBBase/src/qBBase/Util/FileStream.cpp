#include "qBBase/Util/FileStream.h"

namespace Util {

FileStream::FileStream(const String& path, unsigned int mode) : m_file(path) {
  attempt([&] { m_file.Open(mode); }, [] { return String("Can't open file"); });
}

void FileStream::Close() {
  attempt([&] { m_file.Close(); }, [] { return String("Can't close file"); });
}

DataStream& FileStream::operator>>(String& text) {
  const unsigned int length = extractTextLength();
  std::vector<char> buffer(length + 1);
  attempt([&] { m_file.Read(buffer.data(), length); }, [] { return String("Can't extract string"); });
  text = length == 0 ? String() : String(buffer.data());
  return *this;
}

DataStream& FileStream::operator>>(std::vector<uint8_t>& bytes) {
  const auto count = static_cast<unsigned int>(bytes.size());
  attempt([&] { m_file.Read(bytes.data(), count); },
          [&] { return describe("Can't extract %1 bytes", count); });
  return *this;
}

void FileStream::Read(unsigned int count, void* destination) {
  attempt([&] { m_file.Read(destination, count); }, [&] { return describe("Can't read %1 bytes", count); });
}

DataStream& FileStream::operator<<(const std::vector<uint8_t>& bytes) {
  const auto count = static_cast<unsigned int>(bytes.size());
  attempt([&] { m_file.Write(bytes.data(), count); },
          [&] { return describe("Can't insert %1 bytes", count); });
  return *this;
}

void FileStream::Write(unsigned int count, const void* source) {
  attempt([&] { m_file.Write(source, count); }, [&] { return describe("Can't write %1 bytes", count); });
}

void FileStream::SetPosition(unsigned int position) {
  attempt([&] { m_file.Seek(position); }, [&] { return describe("Can't seek to %1", position); });
}

void FileStream::writeText(const String& text) {
  attempt([&] { m_file.Write(text.CStr(), text.Length()); },
          [&] { return describe("Can't insert %1", text); });
}

}  // namespace Util
