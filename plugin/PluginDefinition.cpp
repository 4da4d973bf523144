#include "plugin/PluginDefinition.h"

#include "Canvas/UI/Basics/Translator.h"

PluginDefinition::PluginDefinition() : m_translator(std::make_shared<Language::Translator>()) {}

PluginDefinition::~PluginDefinition() = default;

checked_value<unsigned int> PluginDefinition::GetMaxEditorWidth() const {
  return GetDefaultEditorWidth();
}
checked_value<unsigned int> PluginDefinition::GetMaxEditorHeight() const {
  return GetDefaultEditorHeight();
}
checked_value<unsigned int> PluginDefinition::GetMinEditorWidth() const {
  return GetDefaultEditorWidth();
}
checked_value<unsigned int> PluginDefinition::GetMinEditorHeight() const {
  return GetDefaultEditorHeight();
}

void PluginDefinition::GetOptionalQuery3(uint32_t, String& text, std::vector<uint8_t>& bytes) const {
  text = String();
  bytes.clear();
}
