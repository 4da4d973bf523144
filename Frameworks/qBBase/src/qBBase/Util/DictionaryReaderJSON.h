#pragma once

#include <json/value.h>

#include <memory>
#include <vector>

#include "qBBase/Util/Dictionary.h"

namespace Util {

/// Reads what `JSONDictionaryWriter` has written. Entries of an unknown type are passed over.
class DictionaryReaderJSON : public DictionaryReader {
 public:
  DictionaryReaderJSON() = default;
  /// For `ReadDocument`, without a text.
  explicit DictionaryReaderJSON(Json::Value const& document) : m_document(document) {}

  bool Read(std::shared_ptr<DictionaryActions> actions, std::vector<uint8_t> const& bytes) override;
  bool ReadDocument(std::shared_ptr<DictionaryActions> actions) override;

  void PushActions(std::shared_ptr<DictionaryActions> actions) override;
  void PopActions() override;
  std::shared_ptr<DictionaryActions> GetCurrentActions() const override;
  std::shared_ptr<DictionaryActions> GetParentActions() const override;

 private:
  void walk(std::shared_ptr<DictionaryActions> actions);
  void ReadObject(Json::Value const& object);
  void ReadEntry(String const& key, Json::Value const& type, Json::Value const& value);
  void ReadBase64(String const& key, Json::Value const& value);
  void ReadDictionary(String const& key, Json::Value const& value);

  std::vector<std::shared_ptr<DictionaryActions>> m_actionsStack;
  Json::Value m_document;
};

}  // namespace Util
