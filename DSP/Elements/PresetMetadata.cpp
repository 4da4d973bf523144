#include "DSP/Elements/PresetMetadata.h"

#include "DSP/Elements/Element.h"

namespace Preset {
namespace {

bool IsStateSaved(const DSP::ElementParamVariant& param) {
  return DSP::GetParamInfo(param).GetSerialization() == DSP::ParamSerialization::State;
}

template <typename Map, typename Key>
checked_value<String> find(const Map& map, const Key& key) {
  const auto found = map.find(key);
  return found == map.end() ? checked_value<String>() : found->second;
}

}  // namespace

checked_value<String> PresetMetadataBase::Get(const String& elementName, const String& paramID) const {
  return find(m_paramTexts, std::make_pair(elementName, paramID));
}

bool PresetMetadataBase::Has(const String& elementName, const String& paramID) const {
  return m_paramTexts.count({elementName, paramID}) != 0;
}

checked_value<String> PresetMetadataBase::Get(const String& name) const {
  return find(m_texts, name);
}
bool PresetMetadataBase::Has(const String& name) const {
  return m_texts.count(name) != 0;
}

void PresetMetadataBase::Set(const String& elementName, const String& paramID,
                             const checked_value<String>& text) {
  m_paramTexts[{elementName, paramID}] = text;
}

void PresetMetadataBase::Set(const String& name, const checked_value<String>& text) {
  m_texts[name] = text;
}
void PresetMetadataBase::SetText(const String& name, const String& text) {
  m_texts[name] = text;
}

void PresetMetadataBase::Remove(const String& elementName, const String& paramID) {
  m_removedParams.emplace(elementName, paramID);
  m_paramTexts.erase({elementName, paramID});
}

void PresetMetadataBase::Remove(const String& name) {
  m_removedNames.insert(name);
  m_texts.erase(name);
}

void PresetMetadataBase::SetForElement(DSP::Element* element, const String& elementName, const String& text) {
  if (!element) return;
  for (const auto& entry : element->GetParams()) {
    if (IsStateSaved(entry.second)) Set(elementName, entry.first, text);
  }
  SetText(elementName, text);
}

void PresetMetadataBase::RemoveForElement(DSP::Element* element, const String& elementName) {
  if (!element) return;
  for (const auto& entry : element->GetParams()) {
    if (IsStateSaved(entry.second)) Remove(elementName, entry.first);
  }
  Remove(elementName);
}

}  // namespace Preset
