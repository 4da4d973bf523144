#pragma once

#include <concepts>
#include <cstdint>
#include <utility>

#include "qBBase/Util/String.h"

namespace Exception {

/// Root of everything the system throws for failures that no return value reports. It is no `std::exception`:
/// a place that must let nothing through catches both.
class Base {
 public:
  explicit Base(String message) : m_message(std::move(message)) {}
  virtual ~Base() = default;

  /// Several lines for developers: the message and the place of the throw. Derived classes append their part.
  virtual String GetDescription() const;

  const String& GetMessage() const { return m_message; }

  /// Notes the statement that throws; `QB_THROW` does so.
  void SetThrowSite(const char* file, int line);

 protected:
  Base(const Base&) = default;
  Base& operator=(const Base&) = default;

 private:
  String m_message;
  String m_file;
  int32_t m_line = -1;
};

template <std::derived_from<Base> E>
[[noreturn]] void throwFrom(const char* file, int line, E exception) {
  exception.SetThrowSite(file, line);
  throw exception;
}

}  // namespace Exception

/// Throws an `Exception::Base` that names the file and line of this statement:
///
///     QB_THROW(Util::Exception::FileIO("Read failed"));
#define QB_THROW(...) ::Exception::throwFrom(__FILE__, __LINE__, __VA_ARGS__)

namespace Util {

class File;
class Dir;

namespace Exception {

/// A failure of a file or a folder.
class FileIO : public ::Exception::Base {
 public:
  enum Code : uint32_t {
    kFileNotFound,
    kOpenError,
    kReadError,
    kWriteError,
    kCloseError,
    kRemoveError,
    kRenameError,
    kUnexpectedError
  };

  // Templates, so that the path is asked for where `File` and `Dir` are complete: both throw this class
  // themselves.
  template <std::same_as<File> F>
  FileIO(const String& message, const F& file, uint32_t code)
      : Base(message), m_filePath(file.GetPath()), m_code(code) {}
  template <std::same_as<Dir> D>
  FileIO(const String& message, const D& folder, uint32_t code)
      : Base(message), m_folderPath(folder.GetPath()), m_code(code) {}
  explicit FileIO(const String& message) : Base(message) {}

  String GetDescription() const override;

  uint32_t GetErrorCode() const { return m_code; }
  static String GetErrorCodeText(uint32_t code);

 private:
  String m_filePath;
  String m_folderPath;
  uint32_t m_code = kUnexpectedError;
};

}  // namespace Exception
}  // namespace Util
