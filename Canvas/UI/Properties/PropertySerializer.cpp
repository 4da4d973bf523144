#include "Canvas/UI/Properties/PropertySerializer.h"

#include "Canvas/UI/Basics/DiagnosticHooks.h"

namespace Util {

// Types ---------------------------------------------------------------------------------------------------

bool PropertySerializer::AddType(const String& typeName, const ToText& toText, const FromText& fromText) {
  if (IsRegistered(typeName)) return false;
  m_toText[typeName] = toText;
  m_fromText[typeName] = fromText;
  return true;
}

const std::vector<String>* PropertySerializer::GetValueNames(const String& typeName) const {
  const auto names = m_valueNames.find(typeName);
  return names == m_valueNames.end() ? nullptr : &names->second;
}

// Values --------------------------------------------------------------------------------------------------

checked_value<String> PropertySerializer::Serialize(const String& typeName, const boost::any& value) const {
  const auto toText = m_toText.find(typeName);
  return toText == m_toText.end() ? checked_value<String>() : toText->second(value);
}

boost::any PropertySerializer::Deserialize(const String& typeName, const String& text) const {
  const auto fromText = m_fromText.find(typeName);
  if (fromText != m_fromText.end()) return fromText->second(text);
  UI::ReportDiagnostic(
      String("Could not find deserialization function for property of type \"%2\"").Arg(typeName));
  return {};
}

// Properties ----------------------------------------------------------------------------------------------

bool PropertySerializer::SerializeProperty(const PropertyHolder::PropertyEntry& entry, String& name,
                                           String& typeName, String& value) const {
  const PropertyHolder::PropertyRecord& record = entry.second;
  const checked_value<String> text = Serialize(*record.typeName, record.baseValue);
  if (!text) return false;
  name = entry.first;
  typeName = *record.typeName;
  value = *text;
  return record.persistent;
}

bool PropertySerializer::SerializeProperties(const PropertyHolder& holder,
                                             std::vector<SerializedProperty>& list) const {
  for (const PropertyHolder::PropertyEntry* entry : holder.GetPropertyEntries()) {
    SerializedProperty property;
    if (entry->second.persistent &&
        SerializeProperty(*entry, property.name, property.typeName, property.value)) {
      list.push_back(property);
    }
  }
  return true;
}

PropertyHolder::PendingSignal PropertySerializer::DeserializeProperty(PropertyHolder& holder,
                                                                      const String& name,
                                                                      const String& typeName,
                                                                      const String& text) const {
  const boost::any value = Deserialize(typeName, text);
  if (value.empty()) {
    UI::ReportDiagnostic(String("Deserializing property \"%1\" of type \"%2\" and value \"%3\" failed.")
                             .Arg(name)
                             .Arg(typeName)
                             .Arg(text));
    return {};
  }
  PropertyHolder::PropertyRecord* record = holder.FindProperty(name);
  if (!record) {
    UI::ReportDiagnostic(String("Could not find property \"%1\" to serialize").Arg(name));
    return {};
  }
  if (!(record->typeName == checked_value<String>(typeName))) {
    UI::ReportDiagnostic(String("Deserializing property \"%1\" failed because type \"%2\" does not match "
                                "specified type \"%3\" .")
                             .Arg(name)
                             .Arg(*record->typeName)
                             .Arg(typeName));
    return {};
  }
  if (PropertyHolder::AssignBaseValue(*record, value) == PropertyHolder::kRefused) return {};
  record->persistent = true;
  return PropertyHolder::PendingSignal({&holder, record});
}

}  // namespace Util
