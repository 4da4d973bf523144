#include "DSP/Elements/ElementParam.h"

namespace DSP {
namespace {

template <typename T>
checked_value<T> find(const ParamValueMap& values, const String& id) {
  const auto found = values.find(id);
  if (found == values.end()) return {};
  return std::get<T>(found->second);
}

}  // namespace

ElementParamData::ElementParamData(String name, checked_value<unsigned int> version)
    : elementName(std::move(name)), paramVersion(version) {}

void ElementParamData::SetBool(const String& id, bool value) {
  m_values[id] = value;
}
checked_value<bool> ElementParamData::GetBool(const String& id) const {
  return find<bool>(m_values, id);
}

void ElementParamData::SetFloat(const String& id, float value) {
  m_values[id] = value;
}
checked_value<float> ElementParamData::GetFloat(const String& id) const {
  return find<float>(m_values, id);
}

void ElementParamData::SetUInt(const String& id, unsigned int value) {
  m_values[id] = value;
}
checked_value<unsigned int> ElementParamData::GetUInt(const String& id) const {
  return find<unsigned int>(m_values, id);
}

void ElementParamData::SetExtraBytes(const std::vector<std::uint8_t>& bytes) {
  m_extraBytes = bytes;
}
void ElementParamData::GetExtraBytes(std::vector<std::uint8_t>& bytes) const {
  bytes = m_extraBytes;
}

void ElementParamData::RemoveValue(const String& id) {
  m_values.erase(id);
}
ParamValueMap ElementParamData::GetValues() const {
  return m_values;
}

}  // namespace DSP
