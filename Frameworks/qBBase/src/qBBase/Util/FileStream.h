#pragma once

#include <cstdint>
#include <type_traits>
#include <vector>

#include "qBBase/Util/DataStreamEncoding.h"
#include "qBBase/Util/File.h"

namespace Util {

/// A stream over a file. A failure leaves the position where the file's own operation left it, and in the
/// destination what was read until then.
class FileStream : public DataStreamEncoding<FileStream> {
 public:
  /// Opens the file with flags of `File::Open`.
  FileStream(const String& path, unsigned int mode);

  /// The destructor closes an open file as well, but keeps a failure to itself.
  void Close();

  using DataStreamEncoding::operator>>;
  using DataStreamEncoding::operator<<;
  DataStream& operator>>(String& text) override;
  DataStream& operator>>(std::vector<uint8_t>& bytes) override;
  void Read(unsigned int count, void* destination) override;
  DataStream& operator<<(const std::vector<uint8_t>& bytes) override;
  void Write(unsigned int count, const void* source) override;

  /// True only after a read has run into the end, not at the last byte already.
  bool AtEnd() const override { return m_file.AtEnd(); }
  /// The position and the size are 0 when the file can't tell them. The size leaves out what still waits in
  /// the file's write buffer.
  unsigned int GetPosition() const override { return static_cast<unsigned int>(m_file.Tell().value_or(0)); }
  unsigned int GetSize() const override { return static_cast<unsigned int>(m_file.GetSize().value_or(0)); }
  void SetPosition(unsigned int position) override;

 private:
  friend DataStreamEncoding<FileStream>;

  /// Runs a file operation and turns its failure into one of this stream. `what` is asked for then only: it
  /// may show what a partial read has left.
  template <typename Operation, typename What>
  static void attempt(Operation operation, What what) {
    try {
      operation();
    } catch (const Exception::FileIO& error) {
      QB_THROW(Exception::DataStreamIO(what() + ": " + error.GetDescription()));
    }
  }

  template <typename T>
  void readValue(T& value) {
    attempt([&] { m_file.Read(&value, sizeof(T)); }, [&] { return describe("Can't extract %1", value); });
  }
  template <typename T>
  void writeValue(T value, const T& stored) {
    attempt([&] { m_file.Write(&stored, sizeof(T)); }, [&] { return describe("Can't insert %1", value); });
  }
  void writeText(const String& text);

  template <typename T>
  static String describe(const char* what, T value) {
    if constexpr (std::is_same_v<T, signed char> || std::is_same_v<T, unsigned char>) {
      return String(what).Arg(int{value});
    } else if (std::is_same_v<T, char> && value == T()) {
      return String(what).Arg(0);  // the character itself would end the message
    } else {
      return String(what).Arg(value);
    }
  }

  File m_file;
};

}  // namespace Util
