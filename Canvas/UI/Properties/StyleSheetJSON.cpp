#include <json/value.h>
#include <json/writer.h>

#include "Canvas/UI/Properties/PropertySerializer.h"
#include "Canvas/UI/Properties/StyleSheet.h"
#include "qBBase/Util/JSONText.h"

namespace Util {
namespace {

/// The member when it is a list, which may be written as an object or null, too; else a null pointer.
const Json::Value* listMember(const Json::Value& object, const char* name) {
  if (!object.isObject() || !object.isMember(name)) return nullptr;
  const Json::Value& list = object[name];
  return list.isArray() || list.isObject() || list.isNull() ? &list : nullptr;
}

/// Numbers and booleans count as their text.
checked_value<String> textMember(const Json::Value& object, const char* name) {
  if (!object.isObject()) return {};
  const Json::Value& value = object[name];
  if (value.isNull() || value.isObject() || value.isArray()) return {};
  return String(value.asString());
}

}  // namespace

bool StyleSheet::ReadJSON(const String& text, const PropertySerializer& types) {
  Json::Value root;
  if (!ParseJSON(text.CStr(), root)) return false;
  const Json::Value* classes = listMember(root, "Classes");
  if (!classes) return false;
  for (const Json::Value& styleClass : *classes) {
    const checked_value<String> className = textMember(styleClass, "ClassName");
    const Json::Value* properties = listMember(styleClass, "Properties");
    if (!className || !properties) return false;
    for (const Json::Value& property : *properties) {
      const checked_value<String> name = textMember(property, "PropertyName");
      const checked_value<String> typeName = textMember(property, "PropertyType");
      const checked_value<String> valueText = textMember(property, "Value");
      if (!name || !typeName || !valueText) return false;
      const boost::any value = types.Deserialize(*typeName, *valueText);
      if (value.empty()) return false;
      SetProperty(*className, *name, *typeName, value);
    }
  }
  return true;
}

checked_value<String> StyleSheet::WriteJSON(const PropertySerializer& types) const {
  Json::Value classes(Json::arrayValue);
  const String* className = nullptr;
  for (const auto& [key, entry] : m_entries) {
    const checked_value<String> text = types.Serialize(entry.typeName, entry.value);
    if (!text) return {};
    if (!className || !(*className == key.first)) {
      className = &key.first;
      Json::Value& styleClass = classes.append(Json::Value());
      styleClass["ClassName"] = className->CStr();
      styleClass["Properties"] = Json::Value(Json::arrayValue);
    }
    Json::Value property;
    property["PropertyName"] = key.second.CStr();
    property["PropertyType"] = entry.typeName.CStr();
    property["Value"] = text->CStr();
    classes[classes.size() - 1]["Properties"].append(property);
  }
  Json::Value root;
  root["Classes"] = classes;
  return String(Json::FastWriter().write(root));
}

}  // namespace Util
