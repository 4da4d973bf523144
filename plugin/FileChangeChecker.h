#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "Canvas/UI/Basics/SimpleTimer.h"
#include "qBBase/Util/Signal.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

/// Watches files by looking at their modification times, in whole seconds, again and again. Its listeners run
/// on the main thread and may destroy it.
class FileChangeChecker : public noncopyable {
 public:
  /// Files that don't exist now are never watched.
  FileChangeChecker(unsigned int intervalMs, std::vector<String>&& files);

  /// Emitted with the path, as it was given, of each file that was changed, removed or made anew.
  Signal<const String&> fileChanged;

 private:
  void checkFiles();
  static uint32_t getFileStamp(const String& path);

  std::vector<String> m_files;
  std::vector<uint32_t> m_stamps;  // of the files, as last seen
  const std::shared_ptr<const void> m_lifetime = std::make_shared<char>();
  std::unique_ptr<SimpleTimer> m_timer;
};

}  // namespace UI
