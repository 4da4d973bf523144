#include "qBBase/Util/Dictionary.h"

#include <json/value.h>

#include <cmath>

#include "qBBase/Util/Base64.h"
#include "qBBase/Util/JSONText.h"

namespace Util {
namespace {

/// Absent for an unknown type; throws `Json::Exception` for a value that doesn't fit its type.
checked_value<DictionaryValue> valueFromJSON(const std::string& type, const Json::Value& value) {
  if (type == "Float") return DictionaryValue(JSONToFloat(value));
  if (type == "UInt") return DictionaryValue(static_cast<unsigned int>(value.asUInt()));
  if (type == "Int") return DictionaryValue(static_cast<int>(value.asInt()));
  if (type == "Bool") return DictionaryValue(value.asBool());
  if (type == "String") return DictionaryValue(String(value.asString()));
  if (type == "Base64") {
    std::vector<uint8_t> bytes;
    Base64Decode(String(value.asString()), bytes);
    return DictionaryValue(std::move(bytes));
  }
  if (type == "Dictionary") return DictionaryValue(*JSONToDictionary(value));
  return {};
}

struct ToJSON : boost::static_visitor<Json::Value> {
  static Json::Value entry(const char* type, Json::Value value) {
    Json::Value result(Json::objectValue);
    result["Type"] = type;
    result["Value"] = std::move(value);
    return result;
  }
  Json::Value operator()(unsigned int value) const { return entry("UInt", value); }
  Json::Value operator()(int value) const { return entry("Int", value); }
  Json::Value operator()(float value) const {
    return entry("Float", std::isfinite(value) ? Json::Value(double{value}) : Json::Value());
  }
  Json::Value operator()(bool value) const { return entry("Bool", value); }
  Json::Value operator()(const String& text) const {
    return entry("String", std::string(text.CStr(), text.Length()));
  }
  Json::Value operator()(const std::vector<uint8_t>& bytes) const {
    return entry("Base64", Base64Encode(bytes).CStr());
  }
  Json::Value operator()(Dictionary& nested) const {
    return entry("Dictionary", DictionaryToJSON(std::move(nested)));
  }
};

}  // namespace

checked_value<Dictionary> ParseJSONDictionary(const uint8_t* data, unsigned int count) {
  if (count == 0) return Dictionary();
  Json::Value document;
  if (!ParseJSON(std::string_view(reinterpret_cast<const char*>(data), count - 1), document)) return {};
  return JSONToDictionary(document);
}

checked_value<Dictionary> JSONToDictionary(const Json::Value& value) try {
  if (!value.isObject()) return {};
  Dictionary result;
  for (const std::string& name : value.getMemberNames()) {
    const Json::Value& entry = value[name];
    if (!entry.isObject() || !entry.isMember("Type") || !entry.isMember("Value")) return {};
    const checked_value<DictionaryValue> item = valueFromJSON(entry["Type"].asString(), entry["Value"]);
    if (!item) return {};
    result[String(name)] = *item;
  }
  return result;
} catch (const Json::Exception&) {
  return {};
}

Json::Value DictionaryToJSON(Dictionary dictionary) {
  Json::Value result(Json::objectValue);
  for (auto& [key, value] : dictionary) {
    result[std::string(key.CStr(), key.Length())] = boost::apply_visitor(ToJSON(), value);
  }
  return result;
}

std::string DictionaryToJSONText(Dictionary dictionary) {
  return StyledJSON(DictionaryToJSON(std::move(dictionary)));
}

}  // namespace Util
