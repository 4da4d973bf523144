#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "DSP/Elements/DispatchTable.h"
#include "DSP/Elements/ElementHost.h"
#include "DSP/Elements/ElementImpl.h"
#include "DSP/Elements/ElementParam.h"
#include "qBBase/Util/noncopyable.h"

namespace DSP {

/// What the handles on one registered parameter share: its identity and description. The value stays in the
/// element's dispatch table. It must not be used once the element is gone.
template <typename T, typename Interface = ElementParamImplBase<T>>
class ElementDispatcherParam : public Interface, public noncopyable2 {
 public:
  ElementDispatcherParam(String id, ElementImpl* element, DispatchTable* table, std::uint32_t index,
                         value_range<T> range, T defaultValue, ParamInfo info)
      : m_id(std::move(id)),
        m_element(element),
        m_table(table),
        m_index(index),
        m_range(range),
        m_default(defaultValue),
        m_info(std::move(info)) {}

  T GetValue(ElementThreadID thread) const override {
    const ParamValue value = m_table->GetValue(m_index, thread);
    const T* typed = std::get_if<T>(&value);
    return typed ? *typed : m_default;
  }
  void SetValue(ElementThreadID thread, T value, ParamValueSource source) override {
    m_table->SetValue(thread, m_index, value, source);
  }
  value_range<T> GetRange() const override { return m_range; }
  T GetDefault() const override { return m_default; }
  ParamInfo& GetInfo() const override { return m_info; }
  void BeginEdit() override { m_element->GetElementHost()->BeginParamEdit(m_element, m_id); }
  void EndEdit() override { m_element->GetElementHost()->EndParamEdit(m_element, m_id); }
  Element* GetElement() const override { return m_element; }
  String GetID() const override { return m_id; }

  std::uint32_t GetIndex() const { return m_index; }
  ParamInfo* GetInfoPtr() const { return &m_info; }

 private:
  String m_id;
  ElementImpl* m_element;
  DispatchTable* m_table;
  std::uint32_t m_index;
  value_range<T> m_range;
  T m_default;
  mutable ParamInfo m_info;
};

class ElementDispatcherParamEnum : public ElementDispatcherParam<unsigned int, ElementParamEnumImplBase> {
 public:
  /// `valueNames` has one name for each value of the range, or is null.
  ElementDispatcherParamEnum(String id, ElementImpl* element, DispatchTable* table, std::uint32_t index,
                             value_range<unsigned int> range, unsigned int defaultValue,
                             const char* const* valueNames, ParamInfo info);

  String GetValueName(unsigned int value) const override;

 private:
  std::vector<String> m_valueNames;
};

}  // namespace DSP
