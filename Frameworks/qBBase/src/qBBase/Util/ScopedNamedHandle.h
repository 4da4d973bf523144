#pragma once

#include <concepts>
#include <utility>

#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/String.h"

namespace Util {

/// A preference that an object keeps in memory: read when the handle is made, written back when it is
/// destroyed. Belongs to its owner's thread. The store must outlive the handle; a handle without one only
/// holds a value.
template <typename T>
requires(std::same_as<T, String> || std::same_as<T, float> || std::same_as<T, bool> || std::same_as<T, int> ||
         std::same_as<T, unsigned int>) class ScopedNamedHandle {
 public:
  ScopedNamedHandle() = default;
  ScopedNamedHandle(ConfigFile* provider, const String& key, const T& defaultValue)
      : m_provider(provider), m_key(key), m_value(defaultValue) {
    Reload();
  }
  /// The other handle gives up its store.
  ScopedNamedHandle(ScopedNamedHandle&& other) noexcept
      : m_provider(std::exchange(other.m_provider, nullptr)), m_key(other.m_key), m_value(other.m_value) {}
  ScopedNamedHandle& operator=(ScopedNamedHandle&& other) noexcept {
    std::swap(m_provider, other.m_provider);
    std::swap(m_key, other.m_key);
    std::swap(m_value, other.m_value);
    return *this;
  }
  ~ScopedNamedHandle() { Flush(); }

  T Get() const { return m_value; }
  /// Changes the value in memory alone.
  void Set(const T& value) { m_value = value; }
  ScopedNamedHandle& operator=(const T& value) {
    Set(value);
    return *this;
  }

  /// Writes the value now.
  void Flush() {
    if (!m_provider) return;
    if constexpr (std::same_as<T, String>) m_provider->SetString(m_key, m_value);
    if constexpr (std::same_as<T, float>) m_provider->SetFloat(m_key, m_value);
    if constexpr (std::same_as<T, bool>) m_provider->SetBool(m_key, m_value);
    if constexpr (std::same_as<T, int>) m_provider->SetInt(m_key, m_value);
    if constexpr (std::same_as<T, unsigned int>) m_provider->SetUInt(m_key, m_value);
  }

  /// Takes the stored value; keeps its own when there is none.
  void Reload() {
    if (!m_provider) return;
    if constexpr (std::same_as<T, String>) m_value = m_provider->GetString(m_key, m_value);
    if constexpr (std::same_as<T, float>) m_value = m_provider->GetFloat(m_key, m_value);
    if constexpr (std::same_as<T, bool>) m_value = m_provider->GetBool(m_key, m_value);
    if constexpr (std::same_as<T, int>) m_value = m_provider->GetInt(m_key, m_value);
    if constexpr (std::same_as<T, unsigned int>) m_value = m_provider->GetUInt(m_key, m_value);
  }

 private:
  ConfigFile* m_provider = nullptr;
  String m_key;
  T m_value{};
};

}  // namespace Util
