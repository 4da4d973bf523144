#include "qBBase/Util/DictionaryReaderJSON.h"

#include <string>

#include "qBBase/Util/Base64.h"
#include "qBBase/Util/JSONText.h"

namespace Util {
namespace {

/// A walk with this one finds every fault of a document before the real receiver hears of it.
class NoActions : public DictionaryActions {
  void OnFloat(String const&, float) override {}
  void OnBool(String const&, bool) override {}
  void OnUInt(String const&, unsigned int) override {}
  void OnInt(String const&, int) override {}
  void OnString(String const&, String) override {}
  void OnBase64(String const&, std::vector<uint8_t> const&) override {}
  std::shared_ptr<DictionaryActions> BeginDictionary(String const&) override { return nullptr; }
  void EndDictionary(String const&) override {}
  void ChildFinished(std::shared_ptr<DictionaryActions>) override {}
};

}  // namespace

bool DictionaryReaderJSON::Read(std::shared_ptr<DictionaryActions> actions,
                                std::vector<uint8_t> const& bytes) {
  m_document = Json::Value();
  if (!bytes.empty()) {
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size() - 1);
    if (!ParseJSON(text, m_document)) return false;
  }
  return ReadDocument(std::move(actions));
}

bool DictionaryReaderJSON::ReadDocument(std::shared_ptr<DictionaryActions> actions) {
  if (m_document.isNull()) return true;
  if (!m_document.isObject()) return false;
  try {
    walk(std::make_shared<NoActions>());
  } catch (Json::Exception const&) {
    return false;
  }
  walk(std::move(actions));
  return true;
}

void DictionaryReaderJSON::PushActions(std::shared_ptr<DictionaryActions> actions) {
  m_actionsStack.push_back(std::move(actions));
}

void DictionaryReaderJSON::PopActions() {
  m_actionsStack.pop_back();
}

std::shared_ptr<DictionaryActions> DictionaryReaderJSON::GetCurrentActions() const {
  return m_actionsStack.back();
}

std::shared_ptr<DictionaryActions> DictionaryReaderJSON::GetParentActions() const {
  return m_actionsStack.size() < 2 ? nullptr : m_actionsStack[m_actionsStack.size() - 2];
}

void DictionaryReaderJSON::walk(std::shared_ptr<DictionaryActions> actions) {
  struct StackGuard {
    std::vector<std::shared_ptr<DictionaryActions>>& stack;
    ~StackGuard() { stack.clear(); }
  } guard{m_actionsStack};
  PushActions(std::move(actions));
  ReadObject(m_document);
}

void DictionaryReaderJSON::ReadObject(Json::Value const& object) {
  for (std::string const& name : object.getMemberNames()) {
    Json::Value const& entry = object[name];
    if (entry.isObject() && entry.isMember("Type") && entry.isMember("Value")) {
      ReadEntry(String(name), entry["Type"], entry["Value"]);
    }
  }
}

void DictionaryReaderJSON::ReadEntry(String const& key, Json::Value const& type, Json::Value const& value) {
  const std::string name = type.asString();
  const std::shared_ptr<DictionaryActions> actions = GetCurrentActions();
  if (name == "Float") {
    actions->OnFloat(key, JSONToFloat(value));
  } else if (name == "UInt") {
    actions->OnUInt(key, value.asUInt());
  } else if (name == "Int") {
    actions->OnInt(key, value.asInt());
  } else if (name == "Bool") {
    actions->OnBool(key, value.asBool());
  } else if (name == "String") {
    actions->OnString(key, String(value.asString()));
  } else if (name == "Base64") {
    ReadBase64(key, value);
  } else if (name == "Dictionary") {
    ReadDictionary(key, value);
  }
}

void DictionaryReaderJSON::ReadBase64(String const& key, Json::Value const& value) {
  if (!value.isString()) return;
  std::vector<uint8_t> bytes;
  Base64Decode(String(value.asString()), bytes);
  GetCurrentActions()->OnBase64(key, bytes);
}

void DictionaryReaderJSON::ReadDictionary(String const& key, Json::Value const& value) {
  const std::shared_ptr<DictionaryActions> child = GetCurrentActions()->BeginDictionary(key);
  if (child) PushActions(child);
  ReadObject(value);
  GetCurrentActions()->EndDictionary(key);
  if (child) {
    GetParentActions()->ChildFinished(child);
    PopActions();
  }
}

}  // namespace Util
