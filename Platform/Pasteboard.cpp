#include "Platform/Pasteboard.h"

#include <utility>

namespace Platform {
namespace {

std::unique_ptr<Pasteboard>& generalPasteboard() {
  static std::unique_ptr<Pasteboard> pasteboard = std::make_unique<LocalPasteboard>();
  return pasteboard;
}

}  // namespace

Pasteboard& Pasteboard::general() {
  return *generalPasteboard();
}

void Pasteboard::setGeneral(std::unique_ptr<Pasteboard> pasteboard) {
  generalPasteboard() = pasteboard ? std::move(pasteboard) : std::make_unique<LocalPasteboard>();
}

std::optional<Pasteboard::Bytes> LocalPasteboard::read(const std::string& type) {
  for (const Item& item : m_items) {
    if (item.type == type) return item.bytes;
  }
  return {};
}

}  // namespace Platform
