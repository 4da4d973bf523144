#include <algorithm>
#include <cmath>
#include <exception>
#include <utility>

#include "Canvas/UI/Basics/Translator.h"
#include "DSP/Elements/DenormalGuard.h"
#include "plugin/Plugin.h"
#include "plugin/PluginDefinition.h"
#include "plugin/TextField.h"
#include "qBBase/Util/Exception.h"

namespace {

constexpr uint32_t kMaxPresetCategory = 25;

/// The host's float as a value of the parameter.
float fromHost(const DSP::ElementParam<float>&, float value) {
  return value;
}
bool fromHost(const DSP::ElementParam<bool>&, float value) {
  return value >= 0.5f;
}
unsigned int fromHost(const DSP::ElementParam<unsigned int>& param, float value) {
  const auto range = param.GetRange();
  if (range.max < range.min) return param.GetDefault();
  const double limited =
      std::clamp(static_cast<double>(value), static_cast<double>(range.min), static_cast<double>(range.max));
  return static_cast<unsigned int>(limited + 0.5);
}

String translate(const String& text) {
  const Language::Translator& translator = *GetPluginDefinition().GetTranslator();
  return translator.getLanguage() == Language::kEnglish ? text : translator.translate(text, String());
}

/// The names of all values, separated by TABs; empty when a value has none.
String joinValueNames(const DSP::ElementParamEnum& param) {
  const auto range = param.GetRange();
  std::vector<String> names;
  for (uint64_t value = range.min; value <= range.max; ++value) {
    names.push_back(translate(param.GetValueName(static_cast<unsigned int>(value))));
    if (names.back().IsEmpty()) return {};
  }
  return String::Join("\t", names);
}

/// Fills the fields that both kinds of description have.
template <typename Info>
void describeParam(const DSP::ElementParamVariant& param, const String& name, Info& info) {
  setText(info.name, translate(name));
  const auto* const enumeration = std::get_if<DSP::ElementParamEnum>(&param);
  setText(info.valueNames, enumeration != nullptr ? joinValueNames(*enumeration) : String());
  info.kind = static_cast<uint32_t>(param.index());
  info.zero4368 = 0;
  std::visit(
      [&info](const auto& handle) {
        info.minimum = static_cast<float>(handle.GetRange().min);
        info.maximum = static_cast<float>(handle.GetRange().max);
        info.defaultValue = static_cast<float>(handle.GetDefault());
      },
      param);
  const DSP::ParamInfo& description = DSP::GetParamInfo(param);
  setText(info.units, description.GetUnits());
  info.serialization = static_cast<uint32_t>(description.GetSerialization());
  info.displayFlag = description.GetFlag();
  info.presetCategory = std::min(description.GetPresetCategory(), kMaxPresetCategory);
}

}  // namespace

// ---- Values ----

float Plugin::getElementParamAsFloat(const DSP::ElementParamVariant& param,
                                     DSP::ElementThreadID thread) const {
  return std::visit([thread](const auto& handle) { return static_cast<float>(handle.GetValue(thread)); },
                    param);
}

float Plugin::readParam(uint32_t threadIndex, const DSP::ElementParamVariant& param) {
  if (threadIndex != kPluginThreadProcessing) return getElementParamAsFloat(param, DSP::kUIThread);
  ProcessingThreadMark mark(*this);
  return getElementParamAsFloat(param, DSP::kProcessingThread);
}

void Plugin::setElementParamFromHost(uint32_t threadIndex, DSP::ElementParamVariant& param, float value) {
  if (!std::isfinite(value)) return;
  DSP::DenormalGuard denormals;
  const bool processing = threadIndex == kPluginThreadProcessing;
  const auto thread = processing ? DSP::kProcessingThread : DSP::kUIThread;
  const auto write = [&](auto& handle) {
    const auto converted = fromHost(handle, value);
    const auto before = handle.GetValue(thread);
    // The user interface may not show yet what automation has done; there the element finds out whether the
    // value changes anything.
    if (processing && converted == before) return;
    handle.SetValue(thread, converted, {DSP::ParamOrigin::Host, thread});
    if (processing)
      m_paramSyncPending = true;
    else if (handle.GetValue(thread) != before)
      requestEditorRefresh();
  };
  if (processing) {
    ProcessingThreadMark mark(*this);
    std::visit(write, param);
  } else {
    std::visit(write, param);
  }
  finishSystemDelay(threadIndex);
  if (processing) finishSystemDelayOnUISide();
}

uint32_t Plugin::getAutomatableParamValue(uint32_t threadIndex, PluginValueRecord& record) {
  const auto& entries = GetAutomatableParamSet().GetEntries();
  if (record.index >= entries.size()) return kPluginNotSupported;
  record.value = readParam(threadIndex, entries[record.index].handle);
  return kPluginDone;
}

uint32_t Plugin::setAutomatableParamValue(uint32_t threadIndex, const PluginValueRecord& record) {
  auto& entries = GetAutomatableParamSet().GetEntries();
  if (record.index >= entries.size()) return kPluginNotSupported;
  setElementParamFromHost(threadIndex, entries[record.index].handle, record.value);
  return kPluginDone;
}

uint32_t Plugin::getElementParamValue(uint32_t threadIndex, PluginValueRecord& record) {
  if (record.index >= m_elementParams.size()) return kPluginNotSupported;
  record.value = readParam(threadIndex, m_elementParams[record.index]);
  return kPluginDone;
}

uint32_t Plugin::setElementParamValue(uint32_t threadIndex, const PluginValueRecord& record) {
  if (record.index >= m_elementParams.size()) return kPluginNotSupported;
  setElementParamFromHost(threadIndex, m_elementParams[record.index], record.value);
  return kPluginDone;
}

// ---- Descriptions ----

uint32_t Plugin::getAutomatableParamCount(PluginCountRecord& record) {
  record.count = static_cast<uint32_t>(GetAutomatableParamSet().GetEntries().size());
  return kPluginDone;
}

uint32_t Plugin::getElementParamCount(PluginCountRecord& record) {
  record.count = 0;
  for (const auto& [name, element] : GetDSPSet().GetElements()) record.count += element->GetParamCount();
  return kPluginDone;
}

uint32_t Plugin::getAutomatableParamInfo(uint32_t count, PluginAutomatableParamInfo* infos) {
  const auto& entries = GetAutomatableParamSet().GetEntries();
  if (count != entries.size()) return kPluginNotSupported;
  for (uint32_t i = 0; i < count; ++i) {
    describeParam(entries[i].handle, entries[i].hostName, infos[i]);
    infos[i].automatable = infos[i].automatable2 = 1;
  }
  return kPluginDone;
}

uint32_t Plugin::getElementParamInfo(uint32_t count, PluginElementParamInfo* infos) {
  PluginCountRecord present{};
  getElementParamCount(present);
  if (count != present.count) return kPluginNotSupported;
  for (const auto& [name, element] : GetDSPSet().GetElements()) {
    for (const auto& [id, param] : element->GetParams()) {
      PluginElementParamInfo& info = *infos++;
      describeParam(param, name + " " + id, info);
      const auto index = GetAutomatableParamSet().FindParamIndex(element.get(), id);
      info.automatable = info.automatable2 = index.has_value();
      if (index) info.automatableIndex = *index;
    }
  }
  return kPluginDone;
}

// ---- Notices for the host ----

void Plugin::notifyParamEditBegin(const DSP::Element* element, const String& paramID) {
  if (IsEditorOpen()) notifyHostOfParam(kAutomationBegin, element, paramID);
}

void Plugin::notifyParamEditEnd(const DSP::Element* element, const String& paramID) {
  if (IsEditorOpen()) notifyHostOfParam(kAutomationEnd, element, paramID);
}

void Plugin::notifyParamValueChanged(const DSP::Element* element, const String& paramID) {
  notifyHostOfParam(kAutomationValue, element, paramID);
}

/// Values that settle while the engine is replaced are no edits.
void Plugin::notifyHostOfParam(PluginAutomationKind kind, const DSP::Element* element,
                               const String& paramID) {
  if (m_noticesSuppressed || m_rebuilding) return;
  const auto index = GetAutomatableParamSet().FindParamIndex(element, paramID);
  if (!index) return;
  if (kind == kAutomationBegin) m_openGestures.push_back(*index);
  if (kind == kAutomationEnd) {
    const auto gesture = std::find(m_openGestures.begin(), m_openGestures.end(), *index);
    if (gesture != m_openGestures.end()) m_openGestures.erase(gesture);
  }
  const auto& entry = GetAutomatableParamSet().GetEntries()[*index];
  sendAutomation(kind, *index, getElementParamAsFloat(entry.handle, DSP::kUIThread));
}

/// The editor goes while the user holds one of its controls. A host that isn't told would ignore its own
/// automation of that parameter from then on.
void Plugin::endOpenGestures() {
  for (const uint32_t index : std::exchange(m_openGestures, {})) {
    const auto& entry = GetAutomatableParamSet().GetEntries()[index];
    sendAutomation(kAutomationEnd, index, getElementParamAsFloat(entry.handle, DSP::kUIThread));
  }
}

// ---- Parameters of the earlier product generation ----

bool Plugin::importTaggedParameterBlock(uint32_t size, const uint8_t* bytes) {
  bool done = false;
  try {
    GetDSPSet().UpdateParamsFromDSP();
    done = m_engine->importTaggedParameterBlock(size, bytes);
    if (done) m_measuredState.clear();  // no host may save what has just been replaced
  } catch (const std::exception&) {
  } catch (const Exception::Base&) {
  }
  m_engine->onTaggedParametersImported();
  return done;
}
