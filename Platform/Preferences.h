#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

/// What the system remembers for the user between runs: typed values by key, in one file for each domain
/// below the user's configuration folder.
///
/// One cache serves the whole process, so a value that was set is seen at once by every reader, in every
/// plug-in too; `synchronize` makes it last and takes over what other processes have written. May be used on
/// any thread.
namespace Platform::Preferences {

using Data = std::vector<uint8_t>;
using Value = std::variant<std::string, bool, int32_t, int64_t, double, Data>;

/// Whether a value counts on every machine that shares the user's folders, or on this one alone. The value
/// for this machine wins.
enum class Scope { kAnyHost, kThisHost };

/// Nothing when no scope has the key.
std::optional<Value> get(const std::string& domain, const std::string& key);

/// Without a value the key is removed.
void set(const std::string& domain, const std::string& key, std::optional<Value> value,
         Scope scope = Scope::kAnyHost);

/// The keys of one scope, sorted.
std::vector<std::string> keys(const std::string& domain, Scope scope);

/// Writes this process's changes into the domain's file and reads those of others. Cheap when there are none.
/// False when the file could not be read or written: it is left as it was, and the changes are kept for the
/// next time.
bool synchronize(const std::string& domain);

}  // namespace Platform::Preferences
