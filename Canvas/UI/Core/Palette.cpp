#include "Canvas/UI/Core/Palette.h"

namespace UI {
namespace {

template <typename T>
void setOrRemove(std::map<String, T>& entries, const String& key, const checked_value<T>& value) {
  if (value) {
    entries[key] = *value;
  } else {
    entries.erase(key);
  }
}

template <typename T>
checked_value<T> find(const std::map<String, T>& entries, const String& key) {
  const auto entry = entries.find(key);
  return entry == entries.end() ? checked_value<T>() : checked_value<T>(entry->second);
}

template <typename T>
void appendKeys(const std::map<String, T>& entries, std::vector<String>& keys) {
  for (const auto& entry : entries) keys.push_back(entry.first);
}

}  // namespace

std::unique_ptr<Palette> Palette::clone() const {
  return std::make_unique<Palette>(*this);
}

void Palette::SetColor(const String& key, uint32_t color) {
  m_colors[key] = color;
}

void Palette::SetAlpha(const String& key, uint8_t alpha) {
  m_alphas[key] = alpha;
}

void Palette::SetBool(const String& key, const checked_value<bool>& value) {
  setOrRemove(m_bools, key, value);
}

void Palette::SetInt(const String& key, const checked_value<int>& value) {
  setOrRemove(m_ints, key, value);
}

bool Palette::HasColor(const String& key) const {
  return m_colors.count(key) != 0;
}

bool Palette::HasAlpha(const String& key) const {
  return m_alphas.count(key) != 0;
}

bool Palette::HasBool(const String& key) const {
  return m_bools.count(key) != 0;
}

bool Palette::HasInt(const String& key) const {
  return m_ints.count(key) != 0;
}

checked_value<uint32_t> Palette::GetColor(const String& key) const {
  return find(m_colors, key);
}

checked_value<uint8_t> Palette::GetAlpha(const String& key) const {
  return find(m_alphas, key);
}

checked_value<bool> Palette::GetBool(const String& key) const {
  return find(m_bools, key);
}

checked_value<int> Palette::GetInt(const String& key) const {
  return find(m_ints, key);
}

void Palette::GetColorKeys(std::vector<String>& keys) const {
  appendKeys(m_colors, keys);
}

void Palette::GetAlphaKeys(std::vector<String>& keys) const {
  appendKeys(m_alphas, keys);
}

void Palette::GetBoolKeys(std::vector<String>& keys) const {
  appendKeys(m_bools, keys);
}

void Palette::GetIntKeys(std::vector<String>& keys) const {
  appendKeys(m_ints, keys);
}

}  // namespace UI
