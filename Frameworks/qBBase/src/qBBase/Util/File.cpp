#include "qBBase/Util/File.h"

#include <fcntl.h>
#include <linux/limits.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>

#include "Platform/Descriptor.h"
#include "Platform/Files/RenameFile.h"
#include "Platform/Files/Trash.h"
#include "qBBase/Util/Exception.h"
#include "qBBase/Util/Path.h"

namespace Util {
namespace {

using Platform::Descriptor;
using Platform::renameWithoutReplacing;
using Code = Exception::FileIO::Code;

struct OpenMode {
  std::string text;
  int flags;
};

OpenMode chooseMode(uint32_t flags) {
  const bool write = flags & (File::kWrite | File::kReadWrite | File::kAppend);
  const bool read = !write || flags & (File::kRead | File::kReadWrite);
  const bool append = flags & File::kAppend;
  if (!write) return {"r", O_RDONLY};
  if (!read)
    return append ? OpenMode{"a", O_WRONLY | O_CREAT | O_APPEND}
                  : OpenMode{"w", O_WRONLY | O_CREAT | O_TRUNC};
  if (!(flags & File::kRead) || flags & File::kTruncate) return {"w+", O_RDWR | O_CREAT | O_TRUNC};
  return append ? OpenMode{"a+", O_RDWR | O_CREAT | O_APPEND} : OpenMode{"r+", O_RDWR};
}

bool copyData(const Descriptor& from, const Descriptor& to) {
  std::vector<char> buffer(1 << 18);
  for (;;) {
    const ssize_t count = read(from.get(), buffer.data(), buffer.size());
    if (count == 0) return true;
    if (count < 0 && errno == EINTR) continue;
    if (count < 0 || !to.write({buffer.data(), static_cast<size_t>(count)})) return false;
  }
}

/// Access-control lists are among these attributes. What the other file system doesn't keep is left out.
bool copyAttributes(const Descriptor& from, const Descriptor& to) {
  std::vector<char> names(XATTR_LIST_MAX);
  const ssize_t length = flistxattr(from.get(), names.data(), names.size());
  if (length < 0) return errno == ENOTSUP;
  std::vector<char> value(XATTR_SIZE_MAX);
  for (const char* name = names.data(); name < names.data() + length;
       name += std::string_view(name).size() + 1) {
    const ssize_t size = fgetxattr(from.get(), name, value.data(), value.size());
    if (size < 0) return false;
    if (fsetxattr(to.get(), name, value.data(), static_cast<size_t>(size), 0) != 0 && errno != ENOTSUP &&
        errno != EPERM) {
      return false;
    }
  }
  return true;
}

/// The copy gets its name when it is complete, so a failure leaves an old destination as it was.
bool copyFile(const String& source, const String& destination, bool replace) {
  Descriptor from(open(source.CStr(), O_RDONLY | O_CLOEXEC));
  struct stat sourceStatus, destinationStatus;
  if (!from || fstat(from.get(), &sourceStatus) != 0) return false;
  if (stat(destination.CStr(), &destinationStatus) == 0) {
    if (!replace) return false;
    const bool same =
        sourceStatus.st_dev == destinationStatus.st_dev && sourceStatus.st_ino == destinationStatus.st_ino;
    if (same) return true;
  }
  std::string temporary = std::string(destination.CStr()) + ".XXXXXX";
  Descriptor to(mkostemp(temporary.data(), O_CLOEXEC));
  if (!to) return false;
  const bool copied = copyData(from, to) && copyAttributes(from, to) &&
                      fchmod(to.get(), sourceStatus.st_mode & 07777) == 0 && fsync(to.get()) == 0 &&
                      to.close() &&
                      (replace ? rename(temporary.c_str(), destination.CStr()) == 0
                               : renameWithoutReplacing(temporary, destination.CStr()));
  if (!copied) unlink(temporary.c_str());
  return copied;
}

}  // namespace

File::~File() {
  if (m_stream) std::fclose(m_stream);
}

File::File(File&& other) noexcept
    : m_path(std::exchange(other.m_path, {})),
      m_stream(std::exchange(other.m_stream, nullptr)),
      m_flags(std::exchange(other.m_flags, 0)) {}

File& File::operator=(File&& other) noexcept {
  File moved(std::move(other));
  std::swap(m_path, moved.m_path);
  std::swap(m_stream, moved.m_stream);
  std::swap(m_flags, moved.m_flags);
  return *this;
}

bool File::Exists() const {
  return !m_path.IsEmpty() && access(Path::ToNative(m_path).CStr(), F_OK) == 0;
}

bool File::IsWritable() const {
  return !m_path.IsEmpty() && access(Path::ToNative(m_path).CStr(), W_OK) == 0;
}

checked_value<uint64_t> File::GetSize() const {
  if (m_path.IsEmpty()) return {};
  struct stat status;
  const int result =
      m_stream ? fstat(fileno(m_stream), &status) : stat(Path::ToNative(m_path).CStr(), &status);
  if (result != 0) return {};
  return static_cast<uint64_t>(status.st_size);
}

checked_value<uint64_t> File::Tell() const {
  if (!m_stream) return {};
  const off_t position = ftello(m_stream);
  if (position < 0) return {};
  return static_cast<uint64_t>(position);
}

checked_value<uint64_t> File::GetBytesRemaining() const {
  const checked_value<uint64_t> position = Tell();
  const checked_value<uint64_t> size = GetSize();
  if (!position || !size) return {};
  return *position < *size ? *size - *position : 0;
}

bool File::AtEnd() const {
  return m_stream && std::feof(m_stream);
}

bool File::Flush() {
  return m_stream && std::fflush(m_stream) == 0;
}

void File::SetPath(const String& path) {
  *this = File(path);
}

void File::Open(uint32_t flags) {
  if (m_stream) Close();
  OpenMode mode = chooseMode(flags);
  mode.text += flags & kText ? 't' : 'b';
  if (flags & kCreateNew) mode.flags |= O_CREAT | O_EXCL;
  const int descriptor = open(Path::ToNative(m_path).CStr(), mode.flags | O_CLOEXEC, 0666);
  if (descriptor >= 0) m_stream = fdopen(descriptor, mode.text.c_str());
  if (!m_stream) {
    if (descriptor >= 0) close(descriptor);
    QB_THROW(Exception::FileIO("Error opening file", *this, Code::kOpenError));
  }
  m_flags = flags;
}

void File::Close() {
  if (!m_stream) return;
  m_flags = 0;
  if (std::fclose(std::exchange(m_stream, nullptr)) != 0) {
    QB_THROW(Exception::FileIO("Close failed", *this, Code::kCloseError));
  }
}

void File::Read(void* buffer, uint32_t count) {
  if (!buffer || count == 0) return;
  if (!m_stream) {
    QB_THROW(Exception::FileIO(String("Attempt to read %1 bytes when not open").Arg(count), *this,
                               Code::kReadError));
  }
  const uint64_t before = Tell().value_or(0);
  uint64_t read = std::fread(buffer, 1, count, m_stream);
  if (m_flags & kText) read = Tell().value_or(0) - before;
  if (read != count) {
    QB_THROW(Exception::FileIO(String("Attempt to read %1 bytes, only read %2 bytes").Arg(count).Arg(read),
                               *this, Code::kReadError));
  }
}

std::vector<uint8_t> File::ReadRemaining() {
  const checked_value<uint64_t> remaining = GetBytesRemaining();
  if (!remaining) {
    QB_THROW(Exception::FileIO("Could not get the number of bytes remaining", *this, Code::kReadError));
  }
  std::vector<uint8_t> bytes(*remaining);
  constexpr size_t kLargestRead = 1u << 30;  // one call takes no more than 32 bits
  for (size_t done = 0; done < bytes.size(); done += kLargestRead) {
    Read(bytes.data() + done, static_cast<uint32_t>(std::min(kLargestRead, bytes.size() - done)));
  }
  return bytes;
}

void File::Write(const void* buffer, uint32_t count) {
  if (!buffer || count == 0) return;
  if (!m_stream) {
    QB_THROW(Exception::FileIO(String("Attempt to write %1 bytes when not open").Arg(count), *this,
                               Code::kWriteError));
  }
  const size_t written = std::fwrite(buffer, 1, count, m_stream);
  if (written < count) {
    QB_THROW(
        Exception::FileIO(String("Attempt to write %1 bytes, only wrote %2 bytes").Arg(count).Arg(written),
                          *this, Code::kWriteError));
  }
}

void File::Seek(uint64_t offset) {
  if (!m_stream) {
    QB_THROW(Exception::FileIO(String("Attempt to seek to %1 when not open").Arg(offset), *this,
                               Code::kUnexpectedError));
  }
  if (fseeko(m_stream, static_cast<off_t>(offset), SEEK_SET) != 0) {
    QB_THROW(Exception::FileIO(String("Seek to %1 failed").Arg(offset), *this, Code::kUnexpectedError));
  }
}

void File::GetFileTime(FileTime& time) const {
  struct stat status;
  if (stat(Path::ToNative(m_path).CStr(), &status) != 0) {
    QB_THROW(Exception::FileIO("Error getting file time", *this, Code::kUnexpectedError));
  }
  time = {static_cast<uint32_t>(status.st_atime), static_cast<uint32_t>(status.st_mtime)};
}

void File::Remove(bool reportFailure) {
  Close();
  if (std::remove(Path::ToNative(m_path).CStr()) != 0 && reportFailure) {
    QB_THROW(Exception::FileIO("Remove failed", *this, Code::kRemoveError));
  }
}

void File::Rename(const String& newPath) {
  if (std::rename(Path::ToNative(m_path).CStr(), Path::ToNative(newPath).CStr()) != 0) {
    QB_THROW(Exception::FileIO("Rename failed", *this, Code::kRenameError));
  }
}

void File::RenameNoReplace(const String& newPath) {
  if (!renameWithoutReplacing(Path::ToNative(m_path).CStr(), Path::ToNative(newPath).CStr())) {
    QB_THROW(Exception::FileIO("Rename failed", *this, Code::kRenameError));
  }
}

void File::Copy(const File& destination, int mode) {
  if (mode != 0 && mode != 1) return;
  if (!copyFile(Path::ToNative(m_path), Path::ToNative(destination.m_path), mode == 0)) {
    QB_THROW(Exception::FileIO("CopyFile failed", *this, Code::kRenameError));
  }
}

void File::MoveToTrash() {
  if (std::error_code error = Platform::moveToTrash(m_path.CStr())) {
    QB_THROW(Exception::FileIO(String("Moving to the trash failed: ") + error.message().c_str(), *this,
                               Code::kRemoveError));
  }
}

}  // namespace Util
