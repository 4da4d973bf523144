#include "Platform/Preferences.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <charconv>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <string_view>
#include <system_error>
#include <thread>
#include <utility>

#include "Platform/Descriptor.h"
#include "Platform/Files/ResolveLinks.h"
#include "Platform/Folders.h"
#include "Platform/Text/PercentEncoding.h"

// The file of a domain has one line for each value: host, key, type and value, with one blank between them.
// The host is "*" for a value that counts everywhere. Blanks, control characters and '%' are written as "%20"
// and so on. A line that makes no sense is left out.

namespace Platform::Preferences {
namespace {

constexpr char kAnyHostName[] = "*";

struct Key {
  std::string host;
  std::string name;
  auto operator<=>(const Key&) const = default;
};
using Values = std::map<Key, Value>;
using Changes = std::map<Key, std::optional<Value>>;

/// In the order of the alternatives of `Value`.
constexpr std::array<std::string_view, std::variant_size_v<Value>> kTypeNames = {"text",  "bool",   "int32",
                                                                                 "int64", "double", "data"};

std::optional<uint8_t> readHex(std::string_view digits) {
  uint8_t byte;
  const char* end = digits.data() + digits.size();
  auto [rest, error] = std::from_chars(digits.data(), end, byte, 16);
  if (digits.size() != 2 || error != std::errc() || rest != end) return {};
  return byte;
}

std::string escapeField(std::string_view text) {
  return percentEncode(text, [](char c) { return static_cast<uint8_t>(c) > ' ' && c != '%' && c != '\x7F'; });
}

std::optional<std::string> unescape(std::string_view text) {
  std::string out;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '%') {
      out += text[i];
      continue;
    }
    std::optional<uint8_t> byte = readHex(text.substr(i + 1, 2));
    if (!byte) return {};
    out += static_cast<char>(*byte);
    i += 2;
  }
  return out;
}

struct Formatter {
  std::string operator()(const std::string& text) const { return escapeField(text); }
  std::string operator()(bool value) const { return value ? "true" : "false"; }
  std::string operator()(const Data& data) const {
    std::string out;
    out.reserve(data.size() * 2);
    for (uint8_t byte : data) appendHex(out, byte);
    return out;
  }
  template <typename Number>
  std::string operator()(Number value) const {
    char buffer[64];
    return {buffer, std::to_chars(buffer, buffer + sizeof(buffer), value).ptr};
  }
};

template <typename Number>
std::optional<Value> parseNumber(std::string_view text) {
  Number value;
  const char* end = text.data() + text.size();
  auto [rest, error] = std::from_chars(text.data(), end, value);
  if (error != std::errc() || rest != end) return {};
  return value;
}

std::optional<Value> parseData(std::string_view text) {
  Data data;
  data.reserve(text.size() / 2);
  for (size_t i = 0; i < text.size(); i += 2) {
    std::optional<uint8_t> byte = readHex(text.substr(i, 2));
    if (!byte) return {};
    data.push_back(*byte);
  }
  return data;
}

std::optional<Value> parseValue(std::string_view type, std::string_view text) {
  if (type == "text") {
    std::optional<std::string> plain = unescape(text);
    if (plain) return *std::move(plain);
  }
  if (type == "bool" && (text == "true" || text == "false")) return text == "true";
  if (type == "int32") return parseNumber<int32_t>(text);
  if (type == "int64") return parseNumber<int64_t>(text);
  if (type == "double") return parseNumber<double>(text);
  if (type == "data") return parseData(text);
  return {};
}

std::string formatValues(const Values& values) {
  std::string out;
  for (const auto& [key, value] : values) {
    out += escapeField(key.host);
    out += ' ';
    out += escapeField(key.name);
    out += ' ';
    out += kTypeNames[value.index()];
    out += ' ';
    out += std::visit(Formatter(), value);
    out += '\n';
  }
  return out;
}

std::string_view cutAt(std::string_view& rest, char separator) {
  const size_t at = rest.find(separator);
  std::string_view piece = rest.substr(0, at);
  rest.remove_prefix(at == std::string_view::npos ? rest.size() : at + 1);
  return piece;
}

Values parseValues(std::string_view text) {
  Values values;
  while (!text.empty()) {
    std::string_view line = cutAt(text, '\n');
    std::optional<std::string> host = unescape(cutAt(line, ' '));
    std::optional<std::string> name = unescape(cutAt(line, ' '));
    std::string_view type = cutAt(line, ' ');
    std::optional<Value> value = parseValue(type, line);
    if (host && name && value) values.insert_or_assign(Key{*host, *name}, *std::move(value));
  }
  return values;
}

void applyChanges(const Changes& changes, Values& values) {
  for (const auto& [key, value] : changes) {
    if (value) {
      values.insert_or_assign(key, *value);
    } else {
      values.erase(key);
    }
  }
}

const std::string& thisHost() {
  static const std::string host = [] {
    char name[256] = "";
    gethostname(name, sizeof(name) - 1);
    return std::string(*name ? name : "localhost");
  }();
  return host;
}

/// Tells whether a file has been replaced since it was read.
struct Stamp {
  ino_t node = 0;
  off_t size = 0;
  time_t seconds = 0;
  long nanoseconds = 0;

  Stamp() = default;
  explicit Stamp(const struct stat& status)
      : node(status.st_ino),
        size(status.st_size),
        seconds(status.st_mtim.tv_sec),
        nanoseconds(status.st_mtim.tv_nsec) {}
  bool operator==(const Stamp&) const = default;
};

struct Content {
  Values values;
  Stamp stamp;
};

/// A missing file is an empty one; nothing when it can't be read.
std::optional<Content> readFile(const std::string& path) {
  Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
  if (!file) return errno == ENOENT ? std::optional<Content>(Content()) : std::nullopt;
  struct stat status;
  if (fstat(file.get(), &status) != 0 || !S_ISREG(status.st_mode)) return {};
  std::string text(static_cast<size_t>(status.st_size), '\0');
  for (size_t done = 0; done < text.size();) {
    const ssize_t count = read(file.get(), text.data() + done, text.size() - done);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return {};
    done += static_cast<size_t>(count);
  }
  return Content{parseValues(text), Stamp(status)};
}

/// Replaces the file in one step, so that a reader, or a crash at any moment, meets the old one or the new
/// one.
std::optional<Stamp> writeFile(const std::string& path, const Values& values) {
  const std::string temporary = path + ".new";
  Descriptor file(open(temporary.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, 0600));
  if (!file) return {};
  struct stat status;
  const bool written = file.write(formatValues(values)) && fsync(file.get()) == 0 &&
                       fstat(file.get(), &status) == 0 && file.close() &&
                       rename(temporary.c_str(), path.c_str()) == 0;
  if (written) return Stamp(status);
  unlink(temporary.c_str());
  return {};
}

/// Keeps other processes out while a file is read, changed and written. It is a file of its own, since the
/// other one is replaced. On a file system without locks it keeps nobody out.
class FileLock {
 public:
  FileLock(const std::string& path, std::chrono::milliseconds longestWait)
      : m_file(open((path + ".lock").c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600)) {
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + longestWait;
    while (m_file && flock(m_file.get(), LOCK_EX | LOCK_NB) != 0) {
      if (errno == EINTR) continue;
      if (errno != EWOULDBLOCK) return;
      if (Clock::now() >= end) m_file = Descriptor();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }
  /// Closing alone would leave the lock to processes forked meanwhile.
  ~FileLock() {
    if (m_file) flock(m_file.get(), LOCK_UN);
  }
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;

  /// False when nothing may be written now.
  explicit operator bool() const { return static_cast<bool>(m_file); }

 private:
  Descriptor m_file;
};

std::string filePath(const std::string& domain) {
  auto isPlain = [](char c) { return c != '/' && isPlainInPath(c); };
  return folderPath(Folder::kConfiguration) + percentEncode(domain, isPlain) + ".preferences";
}

/// One domain with what this process knows of it and what it has changed since it last wrote.
class Domain {
 public:
  explicit Domain(const std::string& name) : m_path(filePath(name)) { refresh(); }

  std::optional<Value> get(const std::string& name) const {
    std::lock_guard lock(m_lock);
    auto found = m_values.find(Key{thisHost(), name});
    if (found == m_values.end()) found = m_values.find(Key{kAnyHostName, name});
    if (found == m_values.end()) return {};
    return found->second;
  }

  void set(const Key& key, std::optional<Value> value) {
    std::lock_guard lock(m_lock);
    Changes change{{key, std::move(value)}};
    applyChanges(change, m_values);
    m_changes.insert_or_assign(key, std::move(change.begin()->second));
  }

  std::vector<std::string> keys(const std::string& host) const {
    std::vector<std::string> names;
    std::lock_guard lock(m_lock);
    for (auto entry = m_values.lower_bound(Key{host, ""});
         entry != m_values.end() && entry->first.host == host; ++entry) {
      names.push_back(entry->first.name);
    }
    return names;
  }

  bool synchronize() {
    std::lock_guard writing(m_writing);
    Changes changes;
    {
      std::lock_guard lock(m_lock);
      changes = m_changes;
    }
    return changes.empty() ? refresh() : write(changes);
  }

 private:
  /// Takes over what other processes have written.
  bool refresh() {
    struct stat status;
    const bool exists = stat(m_path.c_str(), &status) == 0;
    if ((exists ? Stamp(status) : Stamp()) == m_stamp) return true;
    std::optional<Content> content = readFile(m_path);
    if (!content) return false;
    install(*std::move(content), {});
    return true;
  }

  /// The file is read again under the lock, so that only this process's own changes are put over it.
  bool write(const Changes& changes) {
    std::error_code error;
    std::filesystem::create_directories(std::filesystem::path(m_path).parent_path(), error);
    const std::string path = resolveLinks(m_path);
    // A process may be stopped while it holds the lock. Only the first try waits for that one.
    const FileLock lock(path, std::chrono::milliseconds(m_isStuck ? 0 : 1000));
    m_isStuck = !lock;
    if (m_isStuck) return false;
    std::optional<Content> content = readFile(path);
    if (!content) return false;
    Values merged = content->values;
    applyChanges(changes, merged);
    if (merged != content->values) {
      std::optional<Stamp> stamp = writeFile(path, merged);
      if (!stamp) return false;
      content = Content{std::move(merged), *stamp};
    }
    install(*std::move(content), changes);
    return true;
  }

  void install(Content content, const Changes& written) {
    std::lock_guard lock(m_lock);
    for (const auto& [key, value] : written) {
      auto change = m_changes.find(key);  // it may have changed again while the file was written
      if (change != m_changes.end() && change->second == value) m_changes.erase(change);
    }
    m_values = std::move(content.values);
    applyChanges(m_changes, m_values);
    m_stamp = content.stamp;
  }

  const std::string m_path;
  // Held while the file is read or written; readers of values don't wait for that.
  std::mutex m_writing;
  Stamp m_stamp;
  bool m_isStuck = false;
  mutable std::mutex m_lock;  // guards what follows
  Values m_values;
  Changes m_changes;
};

Domain& findDomain(const std::string& name) {
  struct Domains {
    std::mutex lock;
    std::map<std::string, std::unique_ptr<Domain>> byName;
  };
  // Never destroyed: objects that die while the process ends still write their settings.
  static auto* const domains = new Domains;
  std::lock_guard lock(domains->lock);
  std::unique_ptr<Domain>& domain = domains->byName[name];
  if (!domain) domain = std::make_unique<Domain>(name);
  return *domain;
}

std::string hostName(Scope scope) {
  return scope == Scope::kAnyHost ? kAnyHostName : thisHost();
}

}  // namespace

std::optional<Value> get(const std::string& domain, const std::string& key) {
  return findDomain(domain).get(key);
}

void set(const std::string& domain, const std::string& key, std::optional<Value> value, Scope scope) {
  findDomain(domain).set(Key{hostName(scope), key}, std::move(value));
}

std::vector<std::string> keys(const std::string& domain, Scope scope) {
  return findDomain(domain).keys(hostName(scope));
}

bool synchronize(const std::string& domain) {
  return findDomain(domain).synchronize();
}

}  // namespace Platform::Preferences
