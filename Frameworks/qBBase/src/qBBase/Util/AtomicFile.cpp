#include "qBBase/Util/AtomicFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <string>

#include "Platform/Files/ResolveLinks.h"
#include "qBBase/Util/Path.h"

namespace Util {
namespace {

using Platform::Descriptor;

/// Makes a new file in the folder of `target` and says its path. Its name is short, since that of the target
/// may be as long as names can be.
Descriptor makeTemporaryFile(const std::string& target, std::string& path) {
  static std::atomic<unsigned> count = 0;
  const std::string folder = target.substr(0, target.rfind('/') + 1);
  for (;;) {
    path = folder + ".new-" + std::to_string(getpid()) + "-" + std::to_string(++count);
    Descriptor file(open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
    if (file || errno != EEXIST) return file;
  }
}

}  // namespace

AtomicFile::AtomicFile(const String& path) : m_target(Platform::resolveLinks(Path::ToNative(path).CStr())) {
  struct stat status;
  const bool replaces = stat(m_target.c_str(), &status) == 0;
  if (path.IsEmpty() || (replaces && (!S_ISREG(status.st_mode) || access(m_target.c_str(), W_OK) != 0)))
    return;
  m_file = makeTemporaryFile(m_target, m_temporary);
  if (m_file && replaces) fchmod(m_file.get(), status.st_mode & 0777);
}

AtomicFile::~AtomicFile() {
  if (m_file) unlink(m_temporary.c_str());
}

bool AtomicFile::Write(std::span<const uint8_t> bytes) {
  return m_file && m_file.write({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

bool AtomicFile::Commit() {
  if (!m_file || fsync(m_file.get()) != 0) return false;
  const bool renamed = m_file.close() && std::rename(m_temporary.c_str(), m_target.c_str()) == 0;
  if (!renamed) unlink(m_temporary.c_str());
  return renamed;
}

}  // namespace Util
