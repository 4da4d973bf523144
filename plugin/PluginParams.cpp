#include <algorithm>
#include <cmath>
#include <cstring>
#include <exception>

#include "Canvas/UI/Translator.h"
#include "DSP/Elements/DenormalGuard.h"
#include "plugin/Plugin.h"
#include "plugin/PluginDefinition.h"
#include "qBBase/Util/Exception.h"

namespace {

constexpr uint32_t kMaxPresetCategory = 25;

/// Cuts the text between two characters when it is too long for the field.
template <size_t size>
void setText(char (&field)[size], String text) {
  text.Truncate(size - 1);
  std::memcpy(field, text.CStr(), text.Length() + 1);
}

/// The host's float as a value of the parameter.
float fromHost(DSP::ElementParam<float> const&, float value) {
  return value;
}
bool fromHost(DSP::ElementParam<bool> const&, float value) {
  return value >= 0.5f;
}
unsigned int fromHost(DSP::ElementParam<unsigned int> const& param, float value) {
  auto const range = param.GetRange();
  if (range.max < range.min) return param.GetDefault();
  double const limited =
      std::clamp(static_cast<double>(value), static_cast<double>(range.min), static_cast<double>(range.max));
  return static_cast<unsigned int>(limited + 0.5);
}

String translate(String const& text) {
  Language::Translator const& translator = *GetPluginDefinition().GetTranslator();
  return translator.getLanguage() == Language::kEnglish ? text : translator.translate(text, String());
}

/// The names of all values, separated by TABs; empty when a value has none.
String joinValueNames(DSP::ElementParamEnum const& param) {
  auto const range = param.GetRange();
  std::vector<String> names;
  for (uint64_t value = range.min; value <= range.max; ++value) {
    names.push_back(translate(param.GetValueName(static_cast<unsigned int>(value))));
    if (names.back().IsEmpty()) return {};
  }
  return String::Join("\t", names);
}

/// Fills the fields that both kinds of description have.
template <typename Info>
void describeParam(DSP::ElementParamVariant const& param, String const& name, Info& info) {
  setText(info.name, translate(name));
  auto const* const enumeration = std::get_if<DSP::ElementParamEnum>(&param);
  setText(info.valueNames, enumeration != nullptr ? joinValueNames(*enumeration) : String());
  info.kind = static_cast<uint32_t>(param.index());
  info.zero4368 = 0;
  std::visit(
      [&info](auto const& handle) {
        info.minimum = static_cast<float>(handle.GetRange().min);
        info.maximum = static_cast<float>(handle.GetRange().max);
        info.defaultValue = static_cast<float>(handle.GetDefault());
      },
      param);
  DSP::ParamInfo const& description = DSP::GetParamInfo(param);
  setText(info.units, description.GetUnits());
  info.serialization = static_cast<uint32_t>(description.GetSerialization());
  info.displayFlag = description.GetFlag();
  info.presetCategory = std::min(description.GetPresetCategory(), kMaxPresetCategory);
}

}  // namespace

// ---- Values ----

float Plugin::getElementParamAsFloat(DSP::ElementParamVariant const& param,
                                     DSP::ElementThreadID thread) const {
  return std::visit([thread](auto const& handle) { return static_cast<float>(handle.GetValue(thread)); },
                    param);
}

float Plugin::readParam(uint32_t threadIndex, DSP::ElementParamVariant const& param) {
  if (threadIndex != kPluginThreadProcessing) return getElementParamAsFloat(param, DSP::kUIThread);
  ProcessingThreadMark mark(*this);
  return getElementParamAsFloat(param, DSP::kProcessingThread);
}

void Plugin::setElementParamFromHost(uint32_t threadIndex, DSP::ElementParamVariant& param, float value) {
  if (!std::isfinite(value)) return;
  DSP::DenormalGuard denormals;
  bool const processing = threadIndex == kPluginThreadProcessing;
  auto const thread = processing ? DSP::kProcessingThread : DSP::kUIThread;
  auto const write = [&](auto& handle) {
    auto const converted = fromHost(handle, value);
    if (converted == handle.GetValue(thread)) return;
    handle.SetValue(thread, converted, {DSP::ParamOrigin::Host, thread});
    if (processing) m_paramSyncPending = true;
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
  auto const& entries = GetAutomatableParamSet().GetEntries();
  if (record.index >= entries.size()) return kPluginNotSupported;
  record.value = readParam(threadIndex, entries[record.index].handle);
  return kPluginDone;
}

uint32_t Plugin::setAutomatableParamValue(uint32_t threadIndex, PluginValueRecord const& record) {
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

uint32_t Plugin::setElementParamValue(uint32_t threadIndex, PluginValueRecord const& record) {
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
  for (auto const& [name, element] : GetDSPSet().GetElements()) record.count += element->GetParamCount();
  return kPluginDone;
}

uint32_t Plugin::getAutomatableParamInfo(uint32_t count, PluginAutomatableParamInfo* infos) {
  auto const& entries = GetAutomatableParamSet().GetEntries();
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
  for (auto const& [name, element] : GetDSPSet().GetElements()) {
    for (auto const& [id, param] : element->GetParams()) {
      PluginElementParamInfo& info = *infos++;
      describeParam(param, name + " " + id, info);
      auto const index = GetAutomatableParamSet().FindParamIndex(element.get(), id);
      info.automatable = info.automatable2 = index.has_value();
      if (index) info.automatableIndex = *index;
    }
  }
  return kPluginDone;
}

// ---- Notices for the host ----

void Plugin::notifyParamEditBegin(DSP::Element const* element, String const& paramID) {
  if (IsEditorOpen()) notifyHostOfParam(kAutomationBegin, element, paramID);
}

void Plugin::notifyParamEditEnd(DSP::Element const* element, String const& paramID) {
  if (IsEditorOpen()) notifyHostOfParam(kAutomationEnd, element, paramID);
}

void Plugin::notifyParamValueChanged(DSP::Element const* element, String const& paramID) {
  notifyHostOfParam(kAutomationValue, element, paramID);
}

/// Values that settle while the engine is replaced are no edits.
void Plugin::notifyHostOfParam(PluginAutomationKind kind, DSP::Element const* element,
                               String const& paramID) {
  if (m_noticesSuppressed || m_rebuilding) return;
  auto const index = GetAutomatableParamSet().FindParamIndex(element, paramID);
  if (!index) return;
  auto const& entry = GetAutomatableParamSet().GetEntries()[*index];
  sendAutomation(kind, *index, getElementParamAsFloat(entry.handle, DSP::kUIThread));
}

// ---- Parameters of the earlier product generation ----

bool Plugin::importTaggedParameterBlock(uint32_t size, uint8_t const* bytes) {
  bool done = false;
  try {
    GetDSPSet().UpdateParamsFromDSP();
    done = m_engine->importTaggedParameterBlock(size, bytes);
  } catch (std::exception const&) {
  } catch (Exception::Base const&) {
  }
  m_engine->onTaggedParametersImported();
  return done;
}
