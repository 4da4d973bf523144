#include "Canvas/UI/Accessibility/DotGraph.h"

#include <cstdio>

namespace UI::Native {
namespace {

String addressOf(const Platform::AccessibleElement* element) {
  char address[32];
  std::snprintf(address, sizeof address, "%p", static_cast<const void*>(element));
  return String(address);
}

}  // namespace

String dotElement(const Platform::AccessibleElement* element, const String& label, const char* style) {
  const String address = addressOf(element);
  const char* const gap = *style ? " " : "";
  return "\"" + address + "\" [label=\"" + label.Replace("\"", "\\\"") + "\\n" + address + "\"" + gap +
         style + "];\n";
}

String dotArrow(const Platform::AccessibleElement* from, const Platform::AccessibleElement* to,
                const char* style) {
  const String arrow = "\"" + addressOf(from) + "\" -> \"" + addressOf(to) + "\"";
  return *style ? arrow + " [" + style + "];\n" : arrow + ";\n";
}

}  // namespace UI::Native
