#include "Platform/Desktop/DragSession.h"

#include <unistd.h>

#include <algorithm>
#include <climits>
#include <string_view>

#include "Platform/Desktop/DesktopState.h"
#include "Platform/Desktop/EventQueue.h"
#include "Platform/Text/PercentEncoding.h"

namespace Platform {
namespace {

constexpr std::string_view kScheme = "file://";

int hexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  const char lower = char(c | 0x20);
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

std::string percentDecode(std::string_view text) {
  std::string decoded;
  for (size_t i = 0; i < text.size(); ++i) {
    const bool isEscape =
        text[i] == '%' && i + 2 < text.size() && hexDigit(text[i + 1]) >= 0 && hexDigit(text[i + 2]) >= 0;
    decoded += isEscape ? char(hexDigit(text[i + 1]) * 16 + hexDigit(text[i + 2])) : text[i];
    if (isEscape) i += 2;
  }
  return decoded;
}

bool isThisMachine(std::string_view host) {
  char name[HOST_NAME_MAX + 1] = "";
  gethostname(name, sizeof name - 1);
  return host.empty() || host == "localhost" || host == name;
}

/// Empty when it isn't a file of this machine.
std::string pathOf(std::string_view address) {
  if (!address.starts_with(kScheme)) return {};
  address.remove_prefix(kScheme.size());
  const size_t slash = address.find('/');
  if (slash == address.npos || !isThisMachine(address.substr(0, slash))) return {};
  std::string path = percentDecode(address.substr(slash));
  return path.find('\0') == path.npos ? path : std::string();
}

}  // namespace

std::string toUriList(const std::vector<std::string>& paths) {
  std::string list;
  for (const std::string& path : paths) {
    list.append(kScheme).append(percentEncode(path, isPlainInPath)).append("\r\n");
  }
  return list;
}

std::vector<std::string> fromUriList(const std::string& list) {
  std::vector<std::string> paths;
  for (size_t begin = 0; begin < list.size();) {
    const size_t end = std::min(list.find_first_of("\r\n", begin), list.size());
    if (std::string path = pathOf(std::string_view(list).substr(begin, end - begin)); !path.empty()) {
      paths.push_back(std::move(path));
    }
    begin = end + 1;
  }
  return paths;
}

bool DragSession::has(const std::string& type) const {
  return std::find(types().begin(), types().end(), type) != types().end();
}

std::vector<std::string> DragSession::files() {
  const auto list = read(Pasteboard::kFiles);
  return list ? fromUriList(std::string(list->begin(), list->end())) : std::vector<std::string>();
}

bool DragSource::run(DesktopView& view) {
  const SurfaceInput* input = EventQueue::main().currentInput();
  const auto state = ViewState::ofSurface(view.nativeId());
  const bool isHeld = input && (input->kind == DesktopEvent::Kind::MouseDown || input->isDragging);
  if (!isHeld || !state) return false;
  if (began) began(Screen::mouseLocation());
  const unsigned operation = state->surface ? DisplayBackend::current().runDrag(*state->surface, *this) : 0;
  if (ended) ended(Screen::mouseLocation(), operation);
  return true;
}

}  // namespace Platform
