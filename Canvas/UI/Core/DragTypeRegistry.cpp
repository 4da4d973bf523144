#include "Canvas/UI/Core/DragTypeRegistry.h"

namespace UI {

bool DragTypeRegistry::set(Window* window, const std::set<String>& types) {
  if (types.empty()) return m_types.erase(window) > 0;
  m_types[window] = types;
  return true;
}

std::set<String> DragTypeRegistry::all() const {
  std::set<String> types;
  for (const auto& [window, accepted] : m_types) types.insert(accepted.begin(), accepted.end());
  return types;
}

}  // namespace UI
