#pragma once

#include <json/value.h>

#include <string>
#include <vector>

#include "qBBase/Util/Dictionary.h"
#include "qBBase/Util/noncopyable.h"

namespace Util {

/// Writes a dictionary as JSON: an object whose members are {"Type": the type's name, "Value": the value}.
///
/// One writer serves many saves: what is written again under its key replaces the old entry, everything else
/// stays. Floats that are not finite are written as null, which reads as 0.
class JSONDictionaryWriter : public DictionaryWriter, public noncopyable {
 public:
  JSONDictionaryWriter();

  void WriteBool(const String& key, bool value) override;
  void WriteFloat(const String& key, float value) override;
  void WriteUInt(const String& key, unsigned int value) override;
  void WriteInt(const String& key, int value) override;
  void WriteString(const String& key, const String& text) override;
  void WriteBase64(const String& key, const uint8_t* data, unsigned int count) override;
  void BeginDictionary(const String& key) override;
  void EndDictionary(const String& key) override;
  std::string GetText() const override;

  /// The object that receives the next entry; null until the first one is written.
  const Json::Value& GetCurrentNode() const;
  Json::Value GetRoot() const { return m_root; }

 private:
  struct OpenDictionary {
    String name;
    Json::Value* node;
  };

  Json::Value& currentNode();
  Json::Value& WriteEntry(const String& key, const char* type, Json::Value value);

  Json::Value m_root;
  std::vector<OpenDictionary> m_stack;
};

}  // namespace Util
