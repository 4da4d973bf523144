#include "DSP/Elements/ElementDispatcherParam.h"

namespace DSP {

ElementDispatcherParamEnum::ElementDispatcherParamEnum(String id, ElementImpl* element, DispatchTable* table,
                                                       std::uint32_t index, value_range<unsigned int> range,
                                                       unsigned int defaultValue,
                                                       const char* const* valueNames, ParamInfo info)
    : ElementDispatcherParam(std::move(id), element, table, index, range, defaultValue, std::move(info)) {
  if (!valueNames || range.max < range.min) return;
  m_valueNames.assign(valueNames, valueNames + (range.max - range.min + 1));
}

String ElementDispatcherParamEnum::GetValueName(unsigned int value) const {
  const value_range<unsigned int> range = GetRange();
  if (value < range.min || value > range.max || value - range.min >= m_valueNames.size()) return String();
  return m_valueNames[value - range.min];
}

}  // namespace DSP
