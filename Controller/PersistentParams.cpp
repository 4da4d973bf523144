#include "Controller/PersistentParams.h"

#include <algorithm>
#include <utility>

namespace Controller {
namespace {

/// Whether two ranges have the same lowest value and the same width, an upside-down range having none.
template <typename T>
bool isSameRange(const value_range<T>& a, const value_range<T>& b) {
  const auto width = [](const value_range<T>& range) {
    return range.max >= range.min ? range.max - range.min : T{};
  };
  return width(a) == width(b) && std::min(a.min, a.max) == std::min(b.min, b.max);
}

/// Moves `current` to another target and reports on `param` what has changed by that.
template <typename Param>
void moveTo(Param*& current, Param* target, Param& param) {
  Param* const old = std::exchange(current, target);
  if (!old) return;
  const auto oldValue = old->GetValue();
  const auto newValue = target->GetValue();
  if constexpr (!std::is_same_v<Param, BoolParam>) {
    if (!isSameRange(old->GetRange(), target->GetRange())) param.NotifyRangeChanged();
  }
  if (oldValue != newValue) param.NotifyValueChanged();
}

std::vector<String> namesOf(const EnumParam& param) {
  std::vector<String> names;
  const value_range<unsigned int> range = param.GetRange();
  for (uint64_t index = range.min; index <= range.max; ++index) {
    names.push_back(param.GetValueName(static_cast<unsigned int>(index)));
  }
  return names;
}

}  // namespace

PersistentBoolParam::PersistentBoolParam(bool defaultValue)
    : m_memory(std::make_unique<BoolParamMemory>(defaultValue)) {
  Bind(nullptr);
}

void PersistentBoolParam::Bind(BoolParam* target) {
  m_valueConnection.disconnect();
  if (target) {
    moveTo<BoolParam>(m_target, target, *this);
  } else {
    bindToMemory();
  }
  m_valueConnection =
      m_target->ValueChangedSignal.connect(boost::bind(&PersistentBoolParam::NotifyValueChanged, this));
}

void PersistentBoolParam::bindToMemory() {
  if (!m_memory) m_memory = std::make_unique<BoolParamMemory>(m_target && m_target->GetDefault());
  if (m_target) m_memory->SetValueAsEdit(m_target->GetValue());
  m_target = m_memory.get();
}

PersistentEnumParam::PersistentEnumParam(unsigned int defaultValue, std::vector<String> names)
    : m_memory(std::make_unique<EnumParamMemory>(defaultValue, std::move(names))) {
  Bind(nullptr);
}

void PersistentEnumParam::Bind(EnumParam* target) {
  m_valueConnection.disconnect();
  m_rangeConnection.disconnect();
  if (target) {
    moveTo<EnumParam>(m_target, target, *this);
  } else {
    bindToMemory();
  }
  m_valueConnection =
      m_target->ValueChangedSignal.connect(boost::bind(&PersistentEnumParam::NotifyValueChanged, this));
  m_rangeConnection =
      m_target->RangeChangedSignal.connect(boost::bind(&PersistentEnumParam::NotifyRangeChanged, this));
}

void PersistentEnumParam::bindToMemory() {
  if (!m_memory && m_target) {
    m_memory =
        std::make_unique<EnumParamMemory>(m_target->GetDefault(), m_target->GetRange(), namesOf(*m_target));
    m_memory->SetValueAsEdit(m_target->GetValue());
  } else if (!m_memory) {
    m_memory = std::make_unique<EnumParamMemory>(0, std::vector<String>());
  }
  m_target = m_memory.get();
}

PersistentFloatParam::PersistentFloatParam(String units, float defaultValue, value_range<float> range)
    : m_memory(std::make_unique<FloatParamMemory>(std::move(units), defaultValue, range)) {
  Bind(nullptr);
}

void PersistentFloatParam::Bind(FloatParam* target) {
  m_valueConnection.disconnect();
  m_rangeConnection.disconnect();
  if (target) {
    moveTo<FloatParam>(m_target, target, *this);
  } else {
    bindToMemory();
  }
  m_valueConnection =
      m_target->ValueChangedSignal.connect(boost::bind(&PersistentFloatParam::NotifyValueChanged, this));
  m_rangeConnection =
      m_target->RangeChangedSignal.connect(boost::bind(&PersistentFloatParam::NotifyRangeChanged, this));
}

void PersistentFloatParam::bindToMemory() {
  if (!m_memory && m_target) {
    m_memory = std::make_unique<FloatParamMemory>(m_target->GetUnits(), m_target->GetDefault(),
                                                  m_target->GetRange());
  } else if (!m_memory) {
    m_memory = std::make_unique<FloatParamMemory>(String(), 0.0f, value_range<float>{0, 1});
  }
  m_target = m_memory.get();
}

PersistentParamsHolder::~PersistentParamsHolder() {
  while (!m_owned.empty()) m_owned.pop_back();
}

void PersistentParamsHolder::AddBoolParam(const String& id, BoolParam* target) {
  add<PersistentBoolParam>(id, target);
}

void PersistentParamsHolder::AddEnumParam(const String& id, EnumParam* target) {
  add<PersistentEnumParam>(id, target);
}

void PersistentParamsHolder::AddFloatParam(const String& id, FloatParam* target) {
  add<PersistentFloatParam>(id, target);
}

PersistentBoolParam* PersistentParamsHolder::FindBoolParam(const String& id) const {
  return find<PersistentBoolParam>(id);
}

PersistentEnumParam* PersistentParamsHolder::FindEnumParam(const String& id) const {
  return find<PersistentEnumParam>(id);
}

PersistentFloatParam* PersistentParamsHolder::FindFloatParam(const String& id) const {
  return find<PersistentFloatParam>(id);
}

boost::any PersistentParamsHolder::valueForKey(const String& id) {
  if (BoolParam* param = FindBoolParam(id)) return param;
  if (EnumParam* param = FindEnumParam(id)) return param;
  if (FloatParam* param = FindFloatParam(id)) return param;
  return {};
}

boost::any PersistentParamsHolder::valueForKeyPath(const String& path) {
  return valueForKey(path);
}

std::set<String> PersistentParamsHolder::allKeys() {
  std::set<String> keys;
  for (const auto& [id, param] : m_params) keys.insert(id);
  return keys;
}

template <typename Persistent, typename Target>
void PersistentParamsHolder::add(const String& id, Target* target) {
  if (Persistent* param = find<Persistent>(id)) {
    param->Bind(target);
  } else if (!m_params.count(id)) {
    const auto created = std::make_shared<Persistent>(target);
    m_owned.push_back(created);
    m_params[id] = created.get();
  }
}

template <typename Persistent>
Persistent* PersistentParamsHolder::find(const String& id) const {
  const auto found = m_params.find(id);
  if (found == m_params.end()) return nullptr;
  Persistent* const* param = std::get_if<Persistent*>(&found->second);
  return param ? *param : nullptr;
}

}  // namespace Controller
