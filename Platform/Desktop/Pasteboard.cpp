#include "Platform/Desktop/Pasteboard.h"

#include <utility>

#include "Platform/Desktop/DisplayBackend.h"

namespace Platform {

Pasteboard& Pasteboard::general() {
  return DisplayBackend::current().pasteboard();
}

void Pasteboard::setText(const std::string& text) {
  replace({{kText, Bytes(text.begin(), text.end())}});
}

std::string Pasteboard::text() {
  const auto bytes = read(kText);
  return bytes ? std::string(bytes->begin(), bytes->end()) : std::string();
}

void LocalPasteboard::replace(std::vector<Item> items) {
  m_items = std::move(items);
}

std::optional<Pasteboard::Bytes> LocalPasteboard::read(const std::string& type) {
  const Bytes* bytes = find(type);
  return bytes ? std::optional(*bytes) : std::nullopt;
}

std::vector<std::string> LocalPasteboard::types() {
  std::vector<std::string> names;
  for (const Item& item : m_items) names.push_back(item.type);
  return names;
}

const Pasteboard::Bytes* LocalPasteboard::find(const std::string& type) const {
  for (const Item& item : m_items) {
    if (item.type == type) return &item.bytes;
  }
  return nullptr;
}

}  // namespace Platform
