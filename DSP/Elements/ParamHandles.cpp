#include "DSP/Elements/ParamHandles.h"

#include <utility>

#include "DSP/Elements/ElementDispatcherData.h"

namespace DSP {

/// A listener that passes a parameter's changes on to another one. A change is passed on only on the thread
/// where it began; the target brings it to its other thread by itself.
template <typename TFrom, typename TTo>
DispatchTable::Listener<TFrom> ElementDispatcher::MakeBindForwardingFunction(
    ElementDispatcher* target, std::uint32_t targetIndex, boost::function<TTo(TFrom)> convert) {
  return [=](ElementThreadID thread, TFrom value, ParamValueSource source) {
    if (source.thread != thread) return;
    ValueSourceScope scope(target->m_params->sourceOverride(thread), source);
    target->m_params->dispatchTable.SetValue(thread, targetIndex, ParamValue(convert(value)), source);
  };
}

/// Notes the bind; it is installed when the source parameter gets its dispatch record.
template <typename TFrom, typename TTo>
void ElementDispatcher::addBind(std::uint32_t index, ElementDispatcher* target, std::uint32_t targetIndex,
                                boost::function<TTo(TFrom)> convert) {
  if (index >= m_params->records.size()) return;
  DispatchTable* table = &m_params->dispatchTable;
  auto listener = MakeBindForwardingFunction<TFrom, TTo>(target, targetIndex, std::move(convert));
  m_params->records[index].bindActions.push_back([=] { table->AddListener<TFrom>(index, listener); });
}

template <typename T>
ParamInfo& ElementDispatcher::RegisterParamHandle<T>::GetParamInfo() {
  return m_dispatcher->m_params->records[m_index].info;
}

template <typename T>
auto ElementDispatcher::RegisterParamHandle<T>::SetSerialization(unsigned int serialization)
    -> RegisterParamHandle& {
  GetParamInfo().SetSerialization(static_cast<ParamSerialization>(serialization));
  return *this;
}

template <typename T>
auto ElementDispatcher::RegisterParamHandle<T>::SetRemembered() -> RegisterParamHandle& {
  GetParamInfo().SetSerialization(ParamSerialization::Remembered);
  return *this;
}

template <typename T>
auto ElementDispatcher::RegisterParamHandle<T>::SetNotSaved() -> RegisterParamHandle& {
  GetParamInfo().SetSerialization(ParamSerialization::NotSaved);
  return *this;
}

template <typename T>
auto ElementDispatcher::RegisterParamHandle<T>::SetUnits(const String& units) -> RegisterParamHandle& {
  GetParamInfo().SetUnits(units);
  return *this;
}

template <typename T>
auto ElementDispatcher::RegisterParamHandle<T>::SetPresetCategory(unsigned int category)
    -> RegisterParamHandle& {
  GetParamInfo().SetPresetCategory(category);
  return *this;
}

template <typename T>
auto ElementDispatcher::RegisterParamHandle<T>::SetFlag() -> RegisterParamHandle& {
  GetParamInfo().SetFlag(true);
  return *this;
}

template <typename T>
auto ElementDispatcher::RegisterParamHandle<T>::Bind(ElementDispatcher* target, unsigned int targetIndex)
    -> RegisterParamHandle& {
  m_dispatcher->addBind<T, T>(m_index, target, targetIndex, [](T value) { return value; });
  return *this;
}

template class ElementDispatcher::RegisterParamHandle<float>;
template class ElementDispatcher::RegisterParamHandle<bool>;
template class ElementDispatcher::RegisterParamHandle<unsigned int>;

auto ElementDispatcher::RegisterFloatParamHandle::Bind(ElementDispatcher* target, unsigned int targetIndex,
                                                       float valueAtMin, float valueAtMax)
    -> RegisterFloatParamHandle& {
  const auto& records = m_dispatcher->m_params->records;
  if (m_index >= records.size()) return *this;
  const auto* registration = std::get_if<FloatParamRegistrationInfo>(&records[m_index].registration);
  if (!registration) return *this;
  const value_range<float> source = registration->range;
  m_dispatcher->addBind<float, float>(m_index, target, targetIndex, [=](float value) {
    if (source.min == source.max) return valueAtMin;
    return valueAtMin + (valueAtMax - valueAtMin) * ((value - source.min) / (source.max - source.min));
  });
  return *this;
}

auto ElementDispatcher::RegisterFloatParamHandle::Bind(ElementDispatcher* target, unsigned int targetIndex,
                                                       const value_range<float>& targetRange)
    -> RegisterFloatParamHandle& {
  return Bind(target, targetIndex, targetRange.min, targetRange.max);
}

auto ElementDispatcher::RegisterFloatParamHandle::Bind(ElementDispatcher* target, unsigned int targetIndex,
                                                       boost::function<float(float)> convert)
    -> RegisterFloatParamHandle& {
  m_dispatcher->addBind<float, float>(m_index, target, targetIndex, std::move(convert));
  return *this;
}

auto ElementDispatcher::RegisterEnumParamHandle::Bind(ElementDispatcher* target, unsigned int targetIndex,
                                                      boost::function<unsigned int(unsigned int)> convert)
    -> RegisterEnumParamHandle& {
  m_dispatcher->addBind<unsigned int, unsigned int>(m_index, target, targetIndex, std::move(convert));
  return *this;
}

auto ElementDispatcher::RegisterEnumParamHandle::BindToFloatParam(
    ElementDispatcher* target, unsigned int targetIndex, boost::function<float(unsigned int)> convert)
    -> RegisterEnumParamHandle& {
  m_dispatcher->addBind<unsigned int, float>(m_index, target, targetIndex, std::move(convert));
  return *this;
}

auto ElementDispatcher::RegisterBoolParamHandle::Bind(ElementDispatcher* target, unsigned int targetIndex,
                                                      boost::function<unsigned int(bool)> convert)
    -> RegisterBoolParamHandle& {
  m_dispatcher->addBind<bool, unsigned int>(m_index, target, targetIndex, std::move(convert));
  return *this;
}

auto ElementDispatcher::RegisterBoolParamHandle::BindInverted(ElementDispatcher* target,
                                                              unsigned int targetIndex)
    -> RegisterBoolParamHandle& {
  m_dispatcher->addBind<bool, bool>(m_index, target, targetIndex, [](bool value) { return !value; });
  return *this;
}

}  // namespace DSP
