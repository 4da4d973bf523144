#pragma once

#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

namespace DSP {
class Element;
}

namespace Preset {

/// Optional texts that describe a preset: one for each name, such as an element's, and one for each
/// parameter, named by its element and ID. It also remembers what had its text removed; setting a text again
/// doesn't clear that. One thread at a time.
class PresetMetadataBase {
 public:
  virtual ~PresetMetadataBase() = default;

  virtual const std::set<String>& GetNames() const { return m_names; }
  /// Invalid when there is no text.
  virtual checked_value<String> Get(const String& elementName, const String& paramID) const;
  /// True also for an entry whose text is invalid.
  virtual bool Has(const String& elementName, const String& paramID) const;
  virtual checked_value<String> Get(const String& name) const;
  virtual bool Has(const String& name) const;

  void Set(const String& elementName, const String& paramID, const checked_value<String>& text);
  void Set(const String& name, const checked_value<String>& text);
  void SetText(const String& name, const String& text);
  void Remove(const String& elementName, const String& paramID);
  void Remove(const String& name);

  /// All parameters of an element that are saved in its state, and the element's name. Null does nothing.
  void SetForElement(DSP::Element* element, const String& elementName, const String& text);
  void RemoveForElement(DSP::Element* element, const String& elementName);

  std::pair<std::set<String>::iterator, bool> AddName(const String& name) { return m_names.insert(name); }
  void FlagName(const String& name) { m_flaggedNames.insert(name); }

 private:
  std::set<String> m_names;
  std::map<std::pair<String, String>, checked_value<String>> m_paramTexts;
  std::map<String, checked_value<String>> m_texts;
  std::unordered_multimap<String, String> m_removedParams;
  std::unordered_set<String> m_removedNames;
  std::unordered_set<String> m_flaggedNames;
};

}  // namespace Preset
