#include "Canvas/UI/Core/WindowFactory.h"

#include <typeinfo>
#include <utility>

#include "Canvas/UI/Core/Window.h"

bool WindowFactory::registerType(const String& typeName, Creator creator, std::type_index type) {
  if (isRegistered(typeName) || m_names.count(type) != 0) return false;
  m_creators.emplace(typeName, std::move(creator));
  m_names.emplace(type, typeName);
  return true;
}

bool WindowFactory::isRegistered(const String& typeName) const {
  return m_creators.count(typeName) != 0;
}

UI::Window* WindowFactory::create(const String& typeName, UI::Frame* frame, UI::Window* parent,
                                  const String& name) const {
  const auto creator = m_creators.find(typeName);
  UI::Window* const window = creator == m_creators.end() ? nullptr : creator->second(frame, parent, name);
  if (!window) return nullptr;
  window->setCreatedDynamically(true);
  window->setLayoutSaveMode(UI::Window::kSave);
  return window;
}

checked_value<String> WindowFactory::getClassName(const UI::Window* window) const {
  if (!window) return {};
  const auto name = m_names.find(typeid(*window));
  return name == m_names.end() ? checked_value<String>() : name->second;
}

std::vector<String> WindowFactory::getTypeNames() const {
  std::vector<String> names;
  for (const auto& [name, creator] : m_creators) names.push_back(name);
  return names;
}
