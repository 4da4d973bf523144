#pragma once

#include <cstdint>
#include <cstdio>
#include <vector>

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

namespace Util {

/// A file by its path and, while it is open, a buffered stream on it. Queries answer false or nothing when
/// they fail; everything else throws `Util::Exception::FileIO`. An object belongs to one thread at a time.
class File {
 public:
  // Flags of `Open`. Without one that reads or writes, the file is opened for reading.
  static constexpr uint32_t kRead = 0x02;
  static constexpr uint32_t kWrite = 0x04;
  static constexpr uint32_t kReadWrite = 0x08;
  static constexpr uint32_t kAppend = 0x10;
  /// Together with `kRead` and writing: start with an empty file.
  static constexpr uint32_t kTruncate = 0x20;
  static constexpr uint32_t kText = 0x40;
  /// Fail when the file exists.
  static constexpr uint32_t kCreateNew = 0x80;

  /// Whole seconds since 1970, the low 32 bits.
  struct FileTime {
    uint32_t accessTime = 0;
    uint32_t modificationTime = 0;
  };

  File() = default;
  explicit File(const String& path) : m_path(path) {}
  /// Closes the file if need be, whether that succeeds or not.
  ~File();
  File(File&& other) noexcept;
  File& operator=(File&& other) noexcept;

  const String& GetPath() const { return m_path; }

  bool Exists() const;
  bool IsWritable() const;
  bool IsOpen() const { return m_stream != nullptr; }
  /// In bytes, without those that still wait in the buffer of an open file.
  checked_value<uint64_t> GetSize() const;
  checked_value<uint64_t> Tell() const;
  checked_value<uint64_t> GetBytesRemaining() const;
  /// True once a read has run into the end, not before.
  bool AtEnd() const;
  bool Flush();
  /// The four-character type that some desktops keep for a file; 0 where there is none, as here.
  uint32_t GetFileType() const { return 0; }

  /// Closes the file first.
  void SetPath(const String& path);

  /// Takes the flags above. `kRead | kWrite` keeps what the file holds; `kWrite` or `kReadWrite` alone empty
  /// it.
  void Open(uint32_t flags);
  void Close();
  /// Reads exactly `count` bytes.
  void Read(void* buffer, uint32_t count);
  std::vector<uint8_t> ReadRemaining();
  void Write(const void* buffer, uint32_t count);
  /// To `offset` bytes from the start.
  void Seek(uint64_t offset);
  void GetFileTime(FileTime& time) const;

  /// Deletes the file. Without `reportFailure` it may be missing or stay.
  void Remove(bool reportFailure);
  /// Moves the file, or a folder, to a new path in one step and replaces a file that is there. This object
  /// keeps the old path.
  void Rename(const String& newPath);
  /// The same, but fails when there is something at the new path.
  void RenameNoReplace(const String& newPath);
  /// Copies the data with permissions and extended attributes. Mode 0 replaces the destination, mode 1 fails
  /// when it exists, others do nothing.
  void Copy(const File& destination, int mode);
  /// Moves the file, or a folder, to the user's trash.
  void MoveToTrash();

 private:
  String m_path;
  std::FILE* m_stream = nullptr;
  uint32_t m_flags = 0;
};

}  // namespace Util
