#include "qBBase/Util/ResourceManager.h"

#include <algorithm>
#include <system_error>
#include <tuple>

#include "qBBase/Util/Dir.h"
#include "qBBase/Util/Exception.h"
#include "qBBase/Util/File.h"
#include "qBBase/Util/Path.h"

namespace {

constexpr uint64_t kLargestFile = 100'000'000;

uint32_t readLittleEndian(const uint8_t* bytes) {
  return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<uint32_t>(bytes[3]) << 24;
}

std::pair<const uint8_t*, uint32_t> view(const std::vector<uint8_t>& bytes) {
  if (bytes.empty()) return {nullptr, 0};
  return {bytes.data(), static_cast<uint32_t>(bytes.size())};
}

}  // namespace

ResourceManager& ResourceManager::Instance() {
  static ResourceManager manager;
  return manager;
}

bool ResourceManager::Load(const String& bundleFolder, const checked_value<String>& fileName) try {
  std::lock_guard lock(m_loading);
  if (m_data) return true;
  const String name = fileName.value_or("resources.resembed");
  Bytes bytes;
  bool found = false;
  for (const char* folder : {"Contents/Resources/", "Resources/"}) {
    Util::File file(Util::Path::WithTrailingSeparator(bundleFolder) + folder + name);
    if (!file.Exists()) continue;
    file.Open(Util::File::kRead);
    const checked_value<uint64_t> size = file.GetSize();
    if (!size || *size > kLargestFile) return false;
    bytes = file.ReadRemaining();
    found = true;
  }
  Directory directory;
  if (!found || !readDirectory(bytes, directory)) return false;
  m_file = std::move(bytes);
  m_directory = std::move(directory);
  m_data = m_file.data();
  return true;
} catch (const Util::Exception::FileIO&) {
  return false;
}

/// Per resource a name with a 0 behind it, its offset and its size; another 0 ends the directory. False when
/// it runs past the end of the file. A resource that does is left out.
bool ResourceManager::readDirectory(const Bytes& file, Directory& directory) {
  const uint8_t* position = file.data();
  const uint8_t* const end = position + file.size();
  while (position < end && *position != 0) {
    const uint8_t* nameEnd = std::find(position, end, 0);
    if (end - nameEnd < 9) return false;
    const String name(reinterpret_cast<const char*>(position));
    const Span span{readLittleEndian(nameEnd + 1), readLittleEndian(nameEnd + 5)};
    if (uint64_t{span.offset} + span.size <= file.size()) directory[name] = span;
    position = nameEnd + 9;
  }
  return position < end;
}

void ResourceManager::GetResource(const String& name, const uint8_t*& data, uint32_t& size) {
  std::tie(data, size) = GetResourceData(name);
}

std::pair<const uint8_t*, uint32_t> ResourceManager::GetResourceData(const String& name) {
  if (name.IsEmpty()) return {nullptr, 0};
  if (m_hasOverride) {
    const auto found = findOverride(name);
    if (found.first) return found;
  }
  return GetPackedData(name);
}

std::pair<const uint8_t*, uint32_t> ResourceManager::GetPackedData(const String& name) const {
  const uint8_t* data = m_data;
  if (!data) return {nullptr, 0};
  const auto entry = m_directory.find(name);
  if (entry == m_directory.end()) return {nullptr, 0};
  return {data + entry->second.offset, entry->second.size};
}

/// A file that can't be read, for instance because it has just been deleted, counts as none.
std::pair<const uint8_t*, uint32_t> ResourceManager::findOverride(const String& name) try {
  std::lock_guard lock(m_overrideLock);
  if (!m_override.folder || !Util::Dir(*m_override.folder).Exists()) return {nullptr, 0};
  const String path = Util::Path::WithTrailingSeparator(*m_override.folder) + name;
  Util::File file(path);
  if (!file.Exists()) return {nullptr, 0};
  // Asked before reading, as what is written meanwhile has a later one. Finer than seconds: a layout may be
  // saved twice within one.
  std::error_code error;
  const auto time = std::filesystem::last_write_time(Util::Path::ToNative(path).CStr(), error);
  std::unique_ptr<Bytes>& bytes = m_override.versions[path][time];
  if (!bytes) {
    file.Open(Util::File::kRead);
    bytes = std::make_unique<Bytes>(file.ReadRemaining());
  }
  return view(*bytes);
} catch (const Util::Exception::FileIO&) {
  return {nullptr, 0};
}

std::vector<ResourceManager::DirectoryEntry> ResourceManager::GetDirectory() const {
  std::vector<DirectoryEntry> entries;
  if (!m_data) return entries;
  for (const auto& [name, span] : m_directory) entries.push_back({name, span.offset, span.size});
  return entries;
}

void ResourceManager::SetOverrideFolder(checked_value<String> folder) {
  std::lock_guard lock(m_overrideLock);
  if (folder->IsEmpty()) folder.reset();
  m_hasOverride = folder.has_value();
  m_override.folder = std::move(folder);
}

checked_value<String> ResourceManager::GetOverrideFolder() const {
  std::lock_guard lock(m_overrideLock);
  return m_override.folder;
}
