#include "DSP/Elements/ForwardedParams.h"

#include <utility>

#include "DSP/Elements/ElementDispatcherData.h"
#include "DSP/Elements/ParamHandles.h"
#include "qBBase/Util/Diagnostics.h"

namespace DSP {
namespace {

using FloatImpl = ElementDispatcherParam<float>;
using BoolImpl = ElementDispatcherParam<bool>;
using EnumImpl = ElementDispatcherParamEnum;
using Convert = boost::function<unsigned int(unsigned int)>;

/// The target's implementation. A target of another kind is a mistake of the element's constructor.
template <typename Impl>
Impl* findTarget(const ElementDispatcher& target, const String& targetId) {
  if (!target.GetParams().count(targetId)) return nullptr;
  auto* impl = FindDispatcherParam<Impl>(target, targetId);
  if (!impl) Util::ReportDiagnostic(String("Forwarded parameter \"%1\" is of another kind").Arg(targetId));
  return impl;
}

/// An inverted range asks for the target's; one that holds NaN counts as inverted.
template <typename T, typename Impl>
value_range<T> chooseRange(value_range<T> range, const Impl& target) {
  return range.min <= range.max ? range : target.GetRange();
}

template <typename T, typename Impl>
T chooseDefault(checked_value<T>* value, const Impl& target) {
  *value = value->value_or(target.GetDefault());
  return **value;
}

/// Names of the target's values that the range converts to. `texts` keeps them alive.
std::vector<const char*> makeValueNames(const EnumImpl& target, value_range<unsigned int> range,
                                        const Convert& convert, std::vector<String>& texts) {
  std::vector<const char*> names;
  if (range.min > range.max) return names;
  texts.reserve(range.max - range.min + 1);
  for (unsigned int value = range.min;; ++value) {
    texts.push_back(target.GetValueName(convert(value)));
    names.push_back(texts.back().CStr());
    if (value == range.max) return names;
  }
}

}  // namespace

/// Sets the target to the forwarded parameter's default and lets its listeners know.
void ElementDispatcher::initialiseForwardTarget(ElementDispatcher* target, std::uint32_t targetIndex,
                                                ParamValue value) {
  target->m_params->dispatchTable.SetValue(kProcessingThread, targetIndex, value,
                                           target->m_params->currentSource(kProcessingThread));
  target->UpdateParamsFromDSP();
}

void ElementDispatcher::forwardFloat(std::uint32_t index, const String& id, ElementDispatcher* target,
                                     const String& targetId, value_range<float> range, float defaultValue) {
  float* field = &m_params->forwardedFloats.emplace_back();
  RegisterFloatParam(index, id, range, defaultValue, field, nullptr, nullptr)
      .Bind(target, FindDispatcherParam<FloatImpl>(*target, targetId)->GetIndex())
      .GetParamInfo() = target->GetParamInfo(targetId);
}

void ElementDispatcher::forwardBool(std::uint32_t index, const String& id, ElementDispatcher* target,
                                    const String& targetId, bool defaultValue) {
  bool* field = &m_params->forwardedBools.emplace_back();
  RegisterBoolParam(index, id, defaultValue, field, nullptr, nullptr)
      .Bind(target, FindDispatcherParam<BoolImpl>(*target, targetId)->GetIndex())
      .GetParamInfo() = target->GetParamInfo(targetId);
}

void ElementDispatcher::forwardEnum(std::uint32_t index, const String& id, ElementDispatcher* target,
                                    const String& targetId, Convert convert, value_range<unsigned int> range,
                                    unsigned int defaultValue, const char* const* valueNames) {
  unsigned int* field = &m_params->forwardedUnsigneds.emplace_back();
  RegisterEnumParam(index, id, range, defaultValue, valueNames, field, nullptr, nullptr)
      .Bind(target, FindDispatcherParam<EnumImpl>(*target, targetId)->GetIndex(), std::move(convert))
      .GetParamInfo() = target->GetParamInfo(targetId);
}

const char* const* ElementDispatcher::keepValueNames(ElementDispatcher* target, const String& targetId,
                                                     value_range<unsigned int> range,
                                                     const Convert& convert) {
  auto& texts = m_params->forwardedValueNameTexts.emplace_back();
  auto names = makeValueNames(*FindDispatcherParam<EnumImpl>(*target, targetId), range, convert, texts);
  return m_params->forwardedValueNames.emplace_back(std::move(names)).data();
}

void ElementDispatcher::registerForwardedParam(std::uint32_t index, const String& id,
                                               ElementDispatcher* target, const String& targetId) {
  if (const auto* floatParam = FindDispatcherParam<FloatImpl>(*target, targetId)) {
    forwardFloat(index, id, target, targetId, floatParam->GetRange(), floatParam->GetDefault());
  } else if (const auto* boolParam = FindDispatcherParam<BoolImpl>(*target, targetId)) {
    forwardBool(index, id, target, targetId, boolParam->GetDefault());
  } else if (const auto* enumParam = FindDispatcherParam<EnumImpl>(*target, targetId)) {
    const Convert same = [](unsigned int value) { return value; };
    const auto range = enumParam->GetRange();
    forwardEnum(index, id, target, targetId, same, range, enumParam->GetDefault(),
                keepValueNames(target, targetId, range, same));
  }
}

void ElementDispatcher::registerForwardedParam(std::uint32_t index, const String& id,
                                               ElementDispatcher* target, const String& targetId,
                                               value_range<float> range, checked_value<float>* defaultValue) {
  const auto* impl = findTarget<FloatImpl>(*target, targetId);
  if (!impl) return;
  const float value = chooseDefault(defaultValue, *impl);
  forwardFloat(index, id, target, targetId, chooseRange(range, *impl), value);
  initialiseForwardTarget(target, impl->GetIndex(), value);
}

void ElementDispatcher::registerForwardedParam(std::uint32_t index, const String& id,
                                               ElementDispatcher* target, const String& targetId,
                                               checked_value<bool>* defaultValue) {
  const auto* impl = findTarget<BoolImpl>(*target, targetId);
  if (!impl) return;
  const bool value = chooseDefault(defaultValue, *impl);
  forwardBool(index, id, target, targetId, value);
  initialiseForwardTarget(target, impl->GetIndex(), value);
}

void ElementDispatcher::registerForwardedParam(std::uint32_t index, const String& id,
                                               ElementDispatcher* target, const String& targetId,
                                               Convert convert, value_range<unsigned int> range,
                                               checked_value<unsigned int>* defaultValue,
                                               std::span<const char* const> valueNames) {
  const auto* impl = findTarget<EnumImpl>(*target, targetId);
  if (!impl) return;
  range = chooseRange(range, *impl);
  const unsigned int value = chooseDefault(defaultValue, *impl);
  const char* const* names =
      valueNames.empty() ? keepValueNames(target, targetId, range, convert) : valueNames.data();
  forwardEnum(index, id, target, targetId, convert, range, value, names);
  initialiseForwardTarget(target, impl->GetIndex(), convert(value));
}

void ElementDispatcher::registerForwardedParam(std::uint32_t index, const String& id,
                                               ElementDispatcher* target, const String& targetId,
                                               value_range<unsigned int> range,
                                               checked_value<unsigned int> defaultValue) {
  registerForwardedParam(index, id, target, targetId, [](unsigned int value) { return value; }, range,
                         &defaultValue, {});
}

checked_value<unsigned int> ElementDispatcher::GetParamIndexForID(const String& id) const {
  if (const auto* floatParam = FindDispatcherParam<FloatImpl>(*this, id)) return floatParam->GetIndex();
  if (const auto* boolParam = FindDispatcherParam<BoolImpl>(*this, id)) return boolParam->GetIndex();
  if (const auto* enumParam = FindDispatcherParam<EnumImpl>(*this, id)) return enumParam->GetIndex();
  return {};
}

}  // namespace DSP
