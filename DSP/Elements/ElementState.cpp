#include "DSP/Elements/ElementState.h"

#include <cmath>
#include <cstring>
#include <memory>

#include "DSP/Elements/DSPSetImpl.h"
#include "qBBase/Util/Dictionary.h"

namespace DSP {
namespace {

constexpr char kSetKey[] = "DSP Elements";
constexpr char kNameKey[] = "Element Name";
constexpr char kVersionKey[] = "Param Version";
constexpr char kExtraBytesKey[] = "Extra Bytes";

enum class StateKind { Current, Default };

/// A batch of parameter writes, closed on every way out.
class ParamBatch {
 public:
  explicit ParamBatch(Element& element) : m_element(element) { m_element.BeginParamBatch(); }
  ~ParamBatch() { m_element.EndParamBatch(); }
  ParamBatch(const ParamBatch&) = delete;
  ParamBatch& operator=(const ParamBatch&) = delete;

 private:
  Element& m_element;
};

template <typename T>
T valueFor(const ElementParam<T>& param, StateKind kind) {
  return kind == StateKind::Current ? param.GetValue(kUIThread) : param.GetDefault();
}

std::vector<std::uint8_t> extraBytesFor(Element& element, StateKind kind) {
  std::vector<std::uint8_t> bytes(kind == StateKind::Current ? element.GetExtraBytesSize()
                                                             : element.GetDefaultExtraBytesSize());
  if (bytes.empty()) return bytes;
  if (kind == StateKind::Current) {
    element.GetExtraBytes(bytes);
  } else {
    element.GetDefaultExtraBytes(bytes);
  }
  return bytes;
}

void writeValue(Util::DictionaryWriter& writer, const String& id, float value) {
  writer.WriteFloat(id, value);
}
void writeValue(Util::DictionaryWriter& writer, const String& id, bool value) {
  writer.WriteBool(id, value);
}
void writeValue(Util::DictionaryWriter& writer, const String& id, unsigned int value) {
  writer.WriteUInt(id, value);
}

void writeExtraBytes(Util::DictionaryWriter& writer, const std::vector<std::uint8_t>& bytes) {
  if (!bytes.empty()) {
    writer.WriteBase64(kExtraBytesKey, bytes.data(), static_cast<unsigned int>(bytes.size()));
  }
}

void writeRecord(Element& element, Util::DictionaryWriter& writer, StateKind kind) {
  writer.WriteString(kNameKey, element.GetName());
  writer.WriteUInt(kVersionKey, element.GetParamVersion());
  for (const auto& entry : element.GetParams()) {
    if (!IsParamSaved(entry.second)) continue;
    std::visit([&](const auto& param) { writeValue(writer, entry.first, valueFor(param, kind)); },
               entry.second);
  }
  writeExtraBytes(writer, extraBytesFor(element, kind));
}

void writeSet(Util::DictionaryWriter& writer, DSPSetBase& dspSet, StateKind kind) {
  writer.BeginDictionary(kSetKey);
  for (const auto& [name, element] : dspSet.GetElements()) {
    writer.BeginDictionary(name);
    writeRecord(*element, writer, kind);
    writer.EndDictionary(name);
  }
  writer.EndDictionary(kSetKey);
}

/// Collects one element's record. Dictionaries nested in it deliver their entries here as well.
class ElementDictionaryActions : public Util::DictionaryActions {
 public:
  void OnFloat(const String& key, float value) override { data.SetFloat(key, value); }
  void OnBool(const String& key, bool value) override { data.SetBool(key, value); }
  void OnUInt(const String& key, unsigned int value) override {
    if (key == kVersionKey) {
      data.paramVersion = value;
    } else {
      data.SetUInt(key, value);
    }
  }
  void OnInt(const String&, int) override {}
  void OnString(const String& key, String text) override {
    if (key == kNameKey) data.elementName = text;
  }
  void OnBase64(const String& key, const std::vector<std::uint8_t>& bytes) override {
    if (key == kExtraBytesKey) data.SetExtraBytes(bytes);
  }
  std::shared_ptr<DictionaryActions> BeginDictionary(const String&) override { return nullptr; }
  void EndDictionary(const String&) override {}
  void ChildFinished(std::shared_ptr<DictionaryActions>) override {}

  ElementParamData data{String(), {}};
};

/// Collects the records of all elements. Nothing is applied before the whole text has been read.
class DSPSetDictionaryActions : public Util::DictionaryActions {
 public:
  void OnFloat(const String&, float) override {}
  void OnBool(const String&, bool) override {}
  void OnUInt(const String&, unsigned int) override {}
  void OnInt(const String&, int) override {}
  void OnString(const String&, String) override {}
  void OnBase64(const String&, const std::vector<std::uint8_t>&) override {}
  std::shared_ptr<DictionaryActions> BeginDictionary(const String& key) override {
    if (key == kSetKey) return nullptr;
    return std::make_shared<ElementDictionaryActions>();
  }
  void EndDictionary(const String&) override {}
  void ChildFinished(std::shared_ptr<DictionaryActions> child) override {
    if (auto* element = dynamic_cast<ElementDictionaryActions*>(child.get()))
      records.push_back(element->data);
  }

  std::vector<ElementParamData> records;
};

/// Absent for damaged text.
checked_value<std::vector<ElementParamData>> readRecords(Util::DictionaryReader& reader,
                                                         const std::vector<std::uint8_t>& text) {
  const auto actions = std::make_shared<DSPSetDictionaryActions>();
  if (!text.empty() && !reader.Read(actions, text)) return {};
  return actions->records;
}

/// Records belong to elements by the name inside them, not by the key under which they stand.
Element* findElement(DSPSetBase& dspSet, const String& name) {
  for (const auto& entry : dspSet.GetElements()) {
    if (entry.second->GetName() == name) return entry.second.get();
  }
  return nullptr;
}

bool matches(float saved, float live, float tolerance) {
  return std::fabs(saved - live) <= tolerance;
}
bool matches(bool saved, bool live, float) {
  return saved == live;
}
bool matches(unsigned int saved, unsigned int live, float) {
  return saved == live;
}

bool matchesLive(Element& element, const String& id, const ParamValue& saved, float tolerance) {
  return std::visit(
      [&]<typename T>(T value) {
        return matches(value, ValueOr0<T>(element.GetParamValueByID(kUIThread, id)), tolerance);
      },
      saved);
}

}  // namespace

// The whole set

void DSPSetBase::WriteState(Util::DictionaryWriter& writer, DSPSetBase& dspSet) {
  writeSet(writer, dspSet, StateKind::Current);
}

void DSPSetBase::WriteStateAlternate(Util::DictionaryWriter& writer, DSPSetBase& dspSet) {
  writeSet(writer, dspSet, StateKind::Default);
}

bool DSPSetBase::ReadState(Util::DictionaryReader& reader, DSPSetBase& dspSet,
                           const std::vector<std::uint8_t>& text) {
  const auto records = readRecords(reader, text);
  if (!records) return false;
  bool isOurs = text.empty();
  for (ElementParamData data : *records) {
    Element* element = findElement(dspSet, data.elementName);
    if (!element || !data.paramVersion) continue;
    isOurs = true;
    ApplyElementState(*element, data);
  }
  return isOurs;
}

checked_value<bool> DSPSetBase::CompareState(Util::DictionaryReader& reader, DSPSetBase& dspSet,
                                             const std::vector<std::uint8_t>& text, float tolerance) {
  const auto records = readRecords(reader, text);
  if (!records) return {};
  bool isOurs = records->empty();
  for (const ElementParamData& data : *records) {
    Element* element = findElement(dspSet, data.elementName);
    if (!element || !data.paramVersion) continue;
    isOurs = true;
    const auto equal = CompareElementState(*element, data, tolerance);
    if (!equal || !*equal) return equal;
  }
  return isOurs ? checked_value<bool>(true) : checked_value<bool>();
}

// One element

void WriteElementState(Element& element, Util::DictionaryWriter& writer) {
  writeRecord(element, writer, StateKind::Current);
}

void WriteElementStateAlternate(Element& element, Util::DictionaryWriter& writer) {
  writeRecord(element, writer, StateKind::Default);
}

void WriteElementParamData(const ElementParamData& data, Util::DictionaryWriter& writer) {
  writer.WriteString(kNameKey, data.elementName);
  writer.WriteUInt(kVersionKey, *data.paramVersion);
  for (const auto& entry : data.GetValues()) {
    std::visit([&](auto value) { writeValue(writer, entry.first, value); }, entry.second);
  }
  std::vector<std::uint8_t> bytes;
  data.GetExtraBytes(bytes);
  writeExtraBytes(writer, bytes);
}

void ApplyElementState(Element& element, ElementParamData& data) {
  if (!(element.GetName() == data.elementName) || !data.paramVersion) return;
  if (element.GetParamVersion() != *data.paramVersion) element.UpgradeParams(&data);
  ParamBatch batch(element);
  for (const auto& [id, value] : data.GetValues()) {
    if (element.GetParamInfo(id).GetSerialization() == ParamSerialization::State) {
      element.SetParamValueByID(kUIThread, id, value);
    }
  }
  std::vector<std::uint8_t> bytes;
  data.GetExtraBytes(bytes);
  if (!bytes.empty()) element.SetExtraBytes(bytes);
}

checked_value<bool> CompareElementState(Element& element, const ElementParamData& data, float tolerance) {
  if (!(element.GetName() == data.elementName) || !data.paramVersion) return {};
  for (const auto& [id, value] : data.GetValues()) {
    if (element.GetParamInfo(id).GetSerialization() != ParamSerialization::State) continue;
    if (!matchesLive(element, id, value, tolerance)) return false;
  }
  std::vector<std::uint8_t> bytes;
  data.GetExtraBytes(bytes);
  return bytes == extraBytesFor(element, StateKind::Current);
}

// The packed form

bool IsParamSaved(const ElementParamVariant& param) {
  return GetParamInfo(param).GetSerialization() == ParamSerialization::State;
}

namespace {

std::uint32_t packedSize(float) {
  return 4;
}
std::uint32_t packedSize(bool) {
  return 1;
}
std::uint32_t packedSize(unsigned int) {
  return 4;
}

/// Takes fields from the front of a block; false when one doesn't fit.
class PackedReader {
 public:
  explicit PackedReader(std::span<const std::uint8_t> bytes) : m_rest(bytes) {}

  bool Read(float& value) { return copy(&value, 4); }
  bool Read(unsigned int& value) { return copy(&value, 4); }
  bool Read(bool& value) {
    std::uint8_t byte = 0;
    if (!copy(&byte, 1)) return false;
    value = byte != 0;
    return true;
  }
  std::span<const std::uint8_t> Rest() const { return m_rest; }

 private:
  bool copy(void* target, std::size_t size) {
    if (m_rest.size() < size) return false;
    std::memcpy(target, m_rest.data(), size);
    m_rest = m_rest.subspan(size);
    return true;
  }
  std::span<const std::uint8_t> m_rest;
};

class PackedWriter {
 public:
  explicit PackedWriter(std::span<std::uint8_t> bytes) : m_rest(bytes) {}

  bool Write(const void* source, std::size_t size) {
    if (m_rest.size() < size) return false;
    if (size != 0) std::memcpy(m_rest.data(), source, size);
    m_rest = m_rest.subspan(size);
    return true;
  }
  bool IsFull() const { return m_rest.empty(); }

 private:
  std::span<std::uint8_t> m_rest;
};

bool writePacked(Element& element, std::span<std::uint8_t> bytes, StateKind kind) {
  PackedWriter writer(bytes);
  for (const auto& entry : element.GetParams()) {
    if (!IsParamSaved(entry.second)) continue;
    const bool fits = std::visit(
        [&](const auto& param) {
          const auto value = valueFor(param, kind);
          return writer.Write(&value, packedSize(value));
        },
        entry.second);
    if (!fits) return false;
  }
  const std::vector<std::uint8_t> extra = extraBytesFor(element, kind);
  const auto count = static_cast<std::uint32_t>(extra.size());
  return writer.Write(&count, sizeof count) && writer.Write(extra.data(), extra.size()) && writer.IsFull();
}

}  // namespace

std::uint32_t GetParamStateSize(const ElementParamVariant& param) {
  if (!IsParamSaved(param)) return 0;
  return std::visit([](const auto& handle) { return packedSize(handle.GetDefault()); }, param);
}

std::uint32_t GetElementParamsStateSize(Element& element) {
  std::uint32_t size = 0;
  for (const auto& entry : element.GetParams()) size += GetParamStateSize(entry.second);
  return size;
}

std::uint32_t GetElementStateSize(Element& element) {
  return GetElementParamsStateSize(element) + 4 + element.GetExtraBytesSize();
}

std::uint32_t GetElementDefaultStateSize(Element& element) {
  return GetElementParamsStateSize(element) + 4 + element.GetDefaultExtraBytesSize();
}

namespace {

/// The element's own bytes at the end of a block; invalid when the block is not exactly as long as it should
/// be.
checked_value<std::span<const std::uint8_t>> packedExtraBytes(Element& element,
                                                              std::span<const std::uint8_t> bytes) {
  const std::uint32_t paramBytes = GetElementParamsStateSize(element);
  if (bytes.size() < paramBytes) return {};
  PackedReader reader(bytes.subspan(paramBytes));
  unsigned int count = 0;
  if (!reader.Read(count) || count != reader.Rest().size()) return {};
  return reader.Rest();
}

}  // namespace

bool WriteElementStateBinary(Element& element, std::span<std::uint8_t> bytes) {
  return writePacked(element, bytes, StateKind::Current);
}

bool WriteElementDefaultStateBinary(Element& element, std::span<std::uint8_t> bytes) {
  return writePacked(element, bytes, StateKind::Default);
}

bool ReadElementStateBinary(Element& element, std::span<const std::uint8_t> bytes) {
  constexpr ParamValueSource kSavedState = {ParamOrigin::SavedState, kUIThread};
  const auto extra = packedExtraBytes(element, bytes);
  if (!extra) return false;
  ParamBatch batch(element);
  PackedReader reader(bytes);
  for (auto& entry : element.GetParams()) {
    if (!IsParamSaved(entry.second)) continue;
    std::visit(
        [&](auto& param) {
          auto value = param.GetDefault();
          reader.Read(value);
          param.SetValue(kUIThread, value, kSavedState);
        },
        entry.second);
  }
  if (!extra->empty()) element.SetExtraBytes(*extra);
  return true;
}

checked_value<bool> CompareElementStateBinary(Element& element, std::span<const std::uint8_t> bytes,
                                              float tolerance) {
  if (!packedExtraBytes(element, bytes)) return {};
  PackedReader reader(bytes);
  bool equal = true;
  for (const auto& entry : element.GetParams()) {
    if (!IsParamSaved(entry.second)) continue;
    std::visit(
        [&](const auto& param) {
          auto value = param.GetDefault();
          reader.Read(value);
          equal &= matches(value, param.GetValue(kUIThread), tolerance);
        },
        entry.second);
  }
  return equal;
}

}  // namespace DSP
