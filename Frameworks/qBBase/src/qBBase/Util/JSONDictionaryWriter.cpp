#include "qBBase/Util/JSONDictionaryWriter.h"

#include <cmath>

#include "qBBase/Util/Base64.h"
#include "qBBase/Util/JSONText.h"

namespace Util {
namespace {

std::string bytesOf(const String& text) {
  return std::string(text.CStr(), text.Length());
}

}  // namespace

JSONDictionaryWriter::JSONDictionaryWriter() {
  m_stack.push_back({String(), &m_root});
}

void JSONDictionaryWriter::WriteBool(const String& key, bool value) {
  WriteEntry(key, "Bool", value);
}

void JSONDictionaryWriter::WriteFloat(const String& key, float value) {
  WriteEntry(key, "Float", std::isfinite(value) ? Json::Value(double{value}) : Json::Value());
}

void JSONDictionaryWriter::WriteUInt(const String& key, unsigned int value) {
  WriteEntry(key, "UInt", value);
}

void JSONDictionaryWriter::WriteInt(const String& key, int value) {
  WriteEntry(key, "Int", value);
}

void JSONDictionaryWriter::WriteString(const String& key, const String& text) {
  WriteEntry(key, "String", bytesOf(text));
}

void JSONDictionaryWriter::WriteBase64(const String& key, const uint8_t* data, unsigned int count) {
  WriteEntry(key, "Base64", bytesOf(Base64Encode(count, data)));
}

void JSONDictionaryWriter::BeginDictionary(const String& key) {
  Json::Value& entries = WriteEntry(key, "Dictionary", Json::Value(Json::objectValue));
  m_stack.push_back({key, &entries});
}

void JSONDictionaryWriter::EndDictionary(const String&) {
  if (!m_stack.empty()) m_stack.pop_back();
}

std::string JSONDictionaryWriter::GetText() const {
  return StyledJSON(m_root);
}

const Json::Value& JSONDictionaryWriter::GetCurrentNode() const {
  return m_stack.empty() ? m_root : *m_stack.back().node;
}

Json::Value& JSONDictionaryWriter::currentNode() {
  return m_stack.empty() ? m_root : *m_stack.back().node;
}

/// Returns the value in its place.
Json::Value& JSONDictionaryWriter::WriteEntry(const String& key, const char* type, Json::Value value) {
  Json::Value& entry = currentNode()[bytesOf(key)];
  entry["Type"] = type;
  return entry["Value"] = std::move(value);
}

}  // namespace Util
