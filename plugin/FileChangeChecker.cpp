#include "plugin/FileChangeChecker.h"

#include <utility>

#include "qBBase/Util/Exception.h"
#include "qBBase/Util/File.h"

namespace UI {
namespace {

constexpr uint32_t kNoFile = 0xFFFFFFFF;

}  // namespace

FileChangeChecker::FileChangeChecker(unsigned int intervalMs, std::vector<String>&& files)
    : m_files(std::move(files)) {
  std::erase_if(m_files, [](const String& path) { return !Util::File(path).Exists(); });
  for (const String& path : m_files) m_stamps.push_back(getFileStamp(path));
  m_timer = std::make_unique<SimpleTimer>([this] { checkFiles(); }, intervalMs, SimpleTimer::kWaitForSection,
                                          std::shared_ptr<CanvasUICodeToken>());
}

void FileChangeChecker::checkFiles() {
  const std::weak_ptr<const void> alive = m_lifetime;
  for (size_t i = 0; i < m_files.size(); ++i) {
    const uint32_t stamp = getFileStamp(m_files[i]);
    if (stamp == std::exchange(m_stamps[i], stamp)) continue;
    const String path = m_files[i];
    fileChanged(path);
    if (alive.expired()) return;
  }
}

uint32_t FileChangeChecker::getFileStamp(const String& path) {
  try {
    Util::File::FileTime time;
    Util::File(path).GetFileTime(time);
    return time.modificationTime;
  } catch (const Util::Exception::FileIO&) {
    return kNoFile;
  }
}

}  // namespace UI
