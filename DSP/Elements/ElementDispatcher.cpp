#include "DSP/Elements/ElementDispatcher.h"

#include <stdexcept>
#include <utility>

#include "Controller/ControllerSet.h"
#include "DSP/Elements/ElementDispatcherControllerSet.h"
#include "DSP/Elements/ElementDispatcherData.h"
#include "DSP/Elements/ElementDispatcherParam.h"
#include "DSP/Elements/ForwardedParams.h"
#include "DSP/Elements/ParamHandles.h"
#include "qBBase/Util/Diagnostics.h"

namespace DSP {
namespace {

template <typename T>
boost::function<void(T)> bindMember(ElementDispatcher* element, void (ElementDispatcher::*member)(T)) {
  if (!member) return {};
  return [element, member](T value) { (element->*member)(value); };
}

const ParamInfo& defaultInfo() {
  static const ParamInfo info;
  return info;
}

/// The parameter of a registration, as the handles see it.
template <typename T>
ElementParamVariant makeParam(const ParamRegistrationInfo<T>& r, ElementDispatcher* element,
                              DispatchTable* table, std::uint32_t index, const ParamInfo& info) {
  return ElementParam<T>(std::make_shared<ElementDispatcherParam<T>>(r.id, element, table, index, r.range,
                                                                     r.defaultValue, info));
}
ElementParamVariant makeParam(const EnumParamRegistrationInfo& r, ElementDispatcher* element,
                              DispatchTable* table, std::uint32_t index, const ParamInfo& info) {
  return ElementParamEnum(std::make_shared<ElementDispatcherParamEnum>(r.id, element, table, index, r.range,
                                                                       r.defaultValue, r.valueNames, info));
}

}  // namespace

ElementDispatcher::ElementDispatcher(ElementHost* host, String name, ChannelConfig config,
                                     std::uint32_t extraInputSets, std::uint32_t extraOutputSets,
                                     std::uint32_t stageCount, float sampleRate)
    : ElementImpl(host, std::move(name), config, extraInputSets, extraOutputSets, stageCount, sampleRate),
      m_params(std::make_unique<ParamData>(this)) {}

ElementDispatcher::ElementDispatcher(ElementHost* host, String name, ChannelConfig config,
                                     ElementOptions options, float sampleRate)
    : ElementImpl(host, std::move(name), config, options, sampleRate),
      m_params(std::make_unique<ParamData>(this)) {}

ElementDispatcher::~ElementDispatcher() = default;

// Registration

template <typename Info>
void ElementDispatcher::addRegistration(std::uint32_t index, Info info) {
  *info.field = info.defaultValue;
  auto& records = m_params->records;
  if (index >= records.size()) records.resize(std::size_t(index) + 1);
  m_params->registeredIndexes[info.id] = index;
  records[index].registration = std::move(info);
}

ElementDispatcher::RegisterFloatParamHandle ElementDispatcher::RegisterFloatParam(
    std::uint32_t index, const String& id, value_range<float> range, float defaultValue, float* field,
    FloatCallback processing, FloatCallback ui) {
  return RegisterFloatParam(index, id, range, defaultValue, field, bindMember(this, processing),
                            bindMember(this, ui));
}

ElementDispatcher::RegisterFloatParamHandle ElementDispatcher::RegisterFloatParam(
    std::uint32_t index, const String& id, value_range<float> range, float defaultValue, float* field,
    boost::function<void(float)> processing, boost::function<void(float)> ui) {
  addRegistration(index, FloatParamRegistrationInfo{
                             {id, range, defaultValue, field, std::move(processing), std::move(ui)}});
  return {this, index};
}

ElementDispatcher::RegisterBoolParamHandle ElementDispatcher::RegisterBoolParam(
    std::uint32_t index, const String& id, bool defaultValue, bool* field, BoolCallback processing,
    BoolCallback ui) {
  return RegisterBoolParamWithCallback(index, id, defaultValue, field, bindMember(this, processing),
                                       bindMember(this, ui));
}

ElementDispatcher::RegisterBoolParamHandle ElementDispatcher::RegisterBoolParamWithCallback(
    std::uint32_t index, const String& id, bool defaultValue, bool* field,
    boost::function<void(bool)> processing, boost::function<void(bool)> ui) {
  addRegistration(index, BoolParamRegistrationInfo{
                             {id, {false, true}, defaultValue, field, std::move(processing), std::move(ui)}});
  return {this, index};
}

ElementDispatcher::RegisterEnumParamHandle ElementDispatcher::RegisterEnumParam(
    std::uint32_t index, const String& id, value_range<unsigned int> range, unsigned int defaultValue,
    const char* const* valueNames, unsigned int* field, EnumCallback processing, EnumCallback ui) {
  return RegisterEnumParamWithCallback(index, id, range, defaultValue, valueNames, field,
                                       bindMember(this, processing), bindMember(this, ui));
}

ElementDispatcher::RegisterEnumParamHandle ElementDispatcher::RegisterEnumParamWithCallback(
    std::uint32_t index, const String& id, value_range<unsigned int> range, unsigned int defaultValue,
    const char* const* valueNames, unsigned int* field, boost::function<void(unsigned int)> processing,
    boost::function<void(unsigned int)> ui) {
  addRegistration(
      index, EnumParamRegistrationInfo{{id, range, defaultValue, field, std::move(processing), std::move(ui)},
                                       valueNames});
  return {this, index};
}

void ElementDispatcher::FinishParamRegistration() {
  if (std::exchange(m_params->finished, true)) return;
  for (const auto& [id, index] : m_params->registeredIndexes) {
    if (index >= m_params->ids.size()) m_params->ids.resize(std::size_t(index) + 1);
    m_params->ids[index] = id;
  }
  for (std::uint32_t index = 0; index < m_params->records.size(); ++index) {
    std::visit(
        [&]<typename Info>(const Info& info) {
          if constexpr (std::is_same_v<Info, std::monostate>) {
            Util::ReportDiagnostic(String("Parameter index %1 has not been registered").Arg(index));
          } else {
            finishParam(index, info);
          }
        },
        m_params->records[index].registration);
  }
  BeginParamBatch();
  m_params->dispatchTable.PushInitialValues();
  EndParamBatch();
  for (Element* element : SubElements()) element->UpdateParamsFromDSP();
  GetElementHost()->ReserveMemory(GetTotalScratchMemorySize());
  m_params->records.clear();
}

/// Turns one registration into its dispatch record and its handle.
template <typename Info>
void ElementDispatcher::finishParam(std::uint32_t index, const Info& registration) {
  using T = std::remove_pointer_t<decltype(registration.field)>;
  ParamData& data = *m_params;
  if (data.params.count(registration.id)) {
    if constexpr (!std::is_same_v<T, unsigned int>) {
      Util::ReportDiagnostic(String("Parameter \"%1\" has already been registered").Arg(registration.id));
    }
    Util::ReportDiagnostic(String("Parameter registration for parameter index %1 failed. "
                                  "Was there already a parameter with the same ID?")
                               .Arg(index));
    return;
  }
  *registration.field = registration.defaultValue;
  const std::uint32_t dispatchIndex = AddDispatchInfo<T>(
      registration.field, registration.range,
      BindSetterIfNotNull<T>(registration.processingCallback, &data.processingSourceOverride),
      BindSetterIfNotNull<T>(registration.uiCallback, &data.uiSourceOverride));
  data.dispatchTable.SetChangeCallback<T>(
      dispatchIndex, [this, id = registration.id](T) { GetElementHost()->ParamValueChanged(this, id); });
  data.params[registration.id] =
      makeParam(registration, this, &data.dispatchTable, dispatchIndex, data.records[index].info);
  if (dispatchIndex != index) {
    Util::ReportDiagnostic(
        String("Parameter registration for parameter index %1 returned in the wrong index: %2")
            .Arg(index)
            .Arg(dispatchIndex));
    return;
  }
  for (const auto& bind : data.records[index].bindActions) bind();
}

template <typename T>
std::uint32_t ElementDispatcher::AddDispatchInfo(T* field, value_range<T> range,
                                                 boost::function<void(T, ParamValueSource)> processingHandler,
                                                 boost::function<void(T, ParamValueSource)> uiHandler) {
  return m_params->dispatchTable.Add<T>(field, range, std::move(processingHandler), std::move(uiHandler));
}

// Access

void ElementDispatcher::UpdateParamsFromDSP() {
  for (Element* element : SubElements()) element->UpdateParamsFromDSP();
  const bool anyChanged = m_params->dispatchTable.PollAll();
  try {
    ParamsUpdatedFromDSP(anyChanged);
  } catch (...) {
    m_params->dispatchTable.FlushAll();
    throw;
  }
  m_params->dispatchTable.FlushAll();
}

ElementParamMap& ElementDispatcher::GetParams() {
  return m_params->params;
}
const ElementParamMap& ElementDispatcher::GetParams() const {
  return m_params->params;
}

std::uint32_t ElementDispatcher::GetParamCount() const {
  return static_cast<std::uint32_t>(m_params->params.size());
}

const ParamInfo& ElementDispatcher::GetParamInfo(const String& id) const {
  if (m_params->finished) {
    const auto found = m_params->params.find(id);
    return found == m_params->params.end() ? defaultInfo() : DSP::GetParamInfo(found->second);
  }
  const auto found = m_params->registeredIndexes.find(id);
  return found == m_params->registeredIndexes.end() ? defaultInfo() : m_params->records[found->second].info;
}

ParamValue ElementDispatcher::GetParamValueByID(ElementThreadID thread, const String& id) const {
  const auto found = m_params->params.find(id);
  if (found == m_params->params.end()) return 0.0f;
  return std::visit([thread](const auto& param) -> ParamValue { return param.GetValue(thread); },
                    found->second);
}

void ElementDispatcher::SetParamValueByID(ElementThreadID thread, const String& id, const ParamValue& value) {
  const auto found = m_params->params.find(id);
  if (found == m_params->params.end()) return;
  std::visit(
      [thread]<typename Param, typename T>(Param& param, T typed) {
        if constexpr (std::is_same_v<decltype(param.GetDefault()), T>) {
          param.SetValue(thread, typed, {ParamOrigin::Ordinary, thread});
        }
      },
      found->second, value);
}

float ElementDispatcher::GetFloatParamValue(ElementThreadID thread, std::uint32_t index) const {
  return m_params->dispatchTable.GetValueAs<float>(index, thread);
}

bool ElementDispatcher::GetBoolParamValue(ElementThreadID thread, std::uint32_t index) const {
  return m_params->dispatchTable.GetValueAs<bool>(index, thread);
}

unsigned int ElementDispatcher::GetEnumParamValue(ElementThreadID thread, std::uint32_t index) const {
  return m_params->dispatchTable.GetValueAs<unsigned int>(index, thread);
}

void ElementDispatcher::SetFloatParamValue(ElementThreadID thread, std::uint32_t index, float value) {
  m_params->dispatchTable.SetValue(thread, index, value, m_params->currentSource(thread));
}

void ElementDispatcher::SetBoolParamValue(ElementThreadID thread, std::uint32_t index, bool value) {
  m_params->dispatchTable.SetValue(thread, index, value, m_params->currentSource(thread));
}

void ElementDispatcher::SetEnumParamValue(ElementThreadID thread, std::uint32_t index, unsigned int value) {
  m_params->dispatchTable.SetValue(thread, index, value, m_params->currentSource(thread));
}

String ElementDispatcher::GetParamIDForIndex(std::uint32_t index) const {
  return index < m_params->ids.size() ? m_params->ids[index] : String();
}

bool ElementDispatcher::IsDirectAccessAllowed(ElementThreadID thread) const {
  const ElementHost& host = *GetElementHost();
  return host.IsNotProcessingThread() == (thread != kProcessingThread) || host.IsConfiguring() ||
         !host.IsProcessingActive();
}

ValueSourceOverride ElementDispatcher::GetValueSourceOverride(ElementThreadID thread) const {
  if (thread != kProcessingThread && thread != kUIThread) return {};
  return m_params->sourceOverride(thread);
}

DispatchTable& ElementDispatcher::GetDispatchTable() {
  return m_params->dispatchTable;
}
void ElementDispatcher::IncrementPending(std::uint32_t index) {
  m_params->dispatchTable.IncrementPending(index);
}
void ElementDispatcher::DecrementPending(std::uint32_t index) {
  m_params->dispatchTable.DecrementPending(index);
}
bool ElementDispatcher::HasPendingChange(std::uint32_t index) const {
  return m_params->dispatchTable.HasPendingChange(index);
}

void ElementDispatcher::SetUIValue(std::uint32_t index, float value) {
  m_params->dispatchTable.SetUIValue(index, value);
}
void ElementDispatcher::SetUIValue(std::uint32_t index, unsigned int value) {
  m_params->dispatchTable.SetUIValue(index, value);
}
void ElementDispatcher::SetUIValue(std::uint32_t index, bool value) {
  m_params->dispatchTable.SetUIValue(index, value);
}
void ElementDispatcher::SetProcessingValue(std::uint32_t index, float value) {
  m_params->dispatchTable.SetProcessingValue(index, value);
}
void ElementDispatcher::SetProcessingValue(std::uint32_t index, unsigned int value) {
  m_params->dispatchTable.SetProcessingValue(index, value);
}
void ElementDispatcher::SetProcessingValue(std::uint32_t index, bool value) {
  m_params->dispatchTable.SetProcessingValue(index, value);
}

// Controllers

Controller::ControllerSet* ElementDispatcher::CreateControllerSet() {
  return new Controller::ElementDispatcherControllerSet(this);
}

Controller::ControllerSet* ElementDispatcher::GetControllerSet() {
  bool& creating = m_params->creatingControllerSet;
  if (creating) {
    throw std::logic_error(
        "Calling ElementDispatcher::GetControllerSet() recursively. Make sure your custom controller set's "
        "constructor does not call through to GetControllerSet()!");
  }
  if (!m_params->controllerSet) {
    Util::ScopedValue mark(creating, true);
    m_params->controllerSet.reset(CreateControllerSet());
  }
  return m_params->controllerSet.get();
}

Controller::FloatParam* ElementDispatcher::GetFloatController(const String& id) {
  return GetControllerSet()->GetFloatParam(id);
}
Controller::BoolParam* ElementDispatcher::GetBoolController(const String& id) {
  return GetControllerSet()->GetBoolParam(id);
}
Controller::EnumParam* ElementDispatcher::GetEnumController(const String& id) {
  return GetControllerSet()->GetEnumParam(id);
}

}  // namespace DSP
