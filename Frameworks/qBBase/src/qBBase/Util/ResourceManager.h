#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

/// Images, layouts, tables and recordings that come with the product, by name ("UI/StyleSheet.json"). All of
/// them lie in one file of the bundle, which is read into memory once. Every pointer stays valid until the
/// process ends. May be used on any thread; a lookup neither locks nor touches the disk, unless there is an
/// override folder.
///
/// Designers set an override folder: a file of the same name in it comes first, and a changed file is read
/// anew by the next lookup.
class ResourceManager : public noncopyable {
 public:
  struct DirectoryEntry {
    String name;
    /// From the start of the packed file.
    uint32_t offset;
    uint32_t size;
  };

  /// An empty store of its own, as tests want it; everybody else shares `Instance`.
  ResourceManager() = default;
  static ResourceManager& Instance();

  /// Reads "resources.resembed", or another file name, from the bundle; does nothing once that has succeeded.
  /// False when there is no sound file.
  bool Load(const String& bundleFolder, const checked_value<String>& fileName = {});

  /// Null and 0 for a name that is unknown.
  void GetResource(const String& name, const uint8_t*& data, uint32_t& size);
  std::pair<const uint8_t*, uint32_t> GetResourceData(const String& name);
  /// The one that came with the product, whatever the override folder holds.
  std::pair<const uint8_t*, uint32_t> GetPackedData(const String& name) const;

  /// What the packed file holds, sorted by name.
  std::vector<DirectoryEntry> GetDirectory() const;

  /// An absent or empty path switches the override off.
  void SetOverrideFolder(checked_value<String> folder);
  checked_value<String> GetOverrideFolder() const;

 private:
  struct Span {
    uint32_t offset;
    uint32_t size;
  };
  using Bytes = std::vector<uint8_t>;
  using Directory = std::map<String, Span>;

  /// The files of the override folders that were ever handed out, by path and modification time.
  struct Override {
    checked_value<String> folder;
    std::map<String, std::map<std::filesystem::file_time_type, std::unique_ptr<Bytes>>> versions;
  };

  static bool readDirectory(const Bytes& file, Directory& directory);
  std::pair<const uint8_t*, uint32_t> findOverride(const String& name);

  std::mutex m_loading;
  Bytes m_file;
  Directory m_directory;
  /// The first byte of the file, once it and its directory are complete.
  std::atomic<const uint8_t*> m_data = nullptr;

  mutable std::mutex m_overrideLock;
  Override m_override;
  std::atomic<bool> m_hasOverride = false;
};
