#include "Canvas/UI/Properties/PropertyHolder.h"

#include <algorithm>
#include <boost/core/demangle.hpp>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Properties/StyleSheet.h"

namespace Util {

PropertyHolder::PropertyHolder() : m_lifetime(std::make_shared<char>()) {}

PropertyHolder::~PropertyHolder() = default;

// Declaring -----------------------------------------------------------------------------------------------

PropertyHolder::PropertyHandle PropertyHolder::AddPropertyAny(const String& name, const String& typeName,
                                                              const boost::any& value) {
  const auto [entry, added] = m_properties.try_emplace(name);
  if (!added) return {};
  m_entries.push_back(&*entry);
  PropertyRecord& record = entry->second;
  record.typeName = typeName;
  record.value = value;
  record.baseValue = value;
  record.order = static_cast<uint32_t>(m_entries.size());
  return {this, &record};
}

const boost::any* PropertyHolder::FindStyledValue(const String& name, const std::type_info& type) const {
  if (!m_styleSheet) return nullptr;
  for (auto styleClass = m_styleClasses.rbegin(); styleClass != m_styleClasses.rend(); ++styleClass) {
    if (const boost::any* value = m_styleSheet->FindValue(*styleClass, name, type)) return value;
  }
  return nullptr;
}

// Reading and setting -------------------------------------------------------------------------------------

bool PropertyHolder::SetPropertyAny(PropertyHandle property, const boost::any& value) {
  return property && AssignBaseValue(*property.record, value) == kFollowed && EmitChanged(*property.record);
}

bool PropertyHolder::SetPropertyAnyByName(const String& name, const boost::any& value) {
  return SetPropertyAny({this, FindProperty(name)}, value);
}

bool PropertyHolder::SetPersistent(const String& name, bool persistent) {
  PropertyRecord* record = FindProperty(name);
  if (!record) return false;
  record->persistent = persistent;
  return true;
}

bool PropertyHolder::EmitChanged(PropertyRecord& record) {
  record.changed();
  return true;
}

// Records -------------------------------------------------------------------------------------------------

PropertyHolder::PropertyEntry* PropertyHolder::FindPropertyEntry(const String& name) {
  const auto entry = m_properties.find(name);
  return entry == m_properties.end() ? nullptr : &*entry;
}

PropertyHolder::PropertyRecord* PropertyHolder::FindProperty(const String& name) {
  PropertyEntry* entry = FindPropertyEntry(name);
  return entry ? &entry->second : nullptr;
}

const PropertyHolder::PropertyRecord* PropertyHolder::FindProperty(const String& name) const {
  return const_cast<PropertyHolder*>(this)->FindProperty(name);
}

Signal<>& PropertyHolder::GetPropertySignal(const String& name) {
  return GetRecordSignal({this, FindProperty(name)});
}

Signal<>& PropertyHolder::GetRecordSignal(PropertyHandle property) {
  return property ? property.record->changed : m_spareSignal;
}

checked_value<String> PropertyHolder::GetPropertyAuxText(const String& name) const {
  const PropertyRecord* record = FindProperty(name);
  return record ? record->targetType : checked_value<String>(String());
}

PropertyHolder::Assignment PropertyHolder::AssignBaseValue(PropertyRecord& record, const boost::any& value) {
  if (record.baseValue.type() != value.type()) return kRefused;
  record.baseValue = value;
  if (!record.followsBase) return kBaseValueOnly;
  AssignValue(record, value);
  return kFollowed;
}

bool PropertyHolder::AssignValue(PropertyRecord& record, const boost::any& value) {
  if (record.value.type() != value.type()) return false;
  record.value = value;
  return true;
}

// Style sheet ---------------------------------------------------------------------------------------------

void PropertyHolder::SetStyleSheet(const std::shared_ptr<StyleSheet>& styleSheet) {
  if (!m_styleSheet) m_styleSheet = styleSheet;
}

void PropertyHolder::AddStyleClass(const String& className) {
  if (std::find(m_styleClasses.begin(), m_styleClasses.end(), className) != m_styleClasses.end()) return;
  const std::weak_ptr<const void> lifetime = m_lifetime;
  ApplyStyleSheet(className);
  if (!lifetime.expired()) m_styleClasses.push_back(className);
}

void PropertyHolder::ApplyStyleSheet(const String& className) {
  // Slots may add properties, or destroy the holder.
  const std::weak_ptr<const void> lifetime = m_lifetime;
  const std::shared_ptr<StyleSheet> styleSheet = m_styleSheet;
  if (!styleSheet) return;
  for (PropertyEntry* entry : std::vector<PropertyEntry*>(m_entries)) {
    if (lifetime.expired()) return;
    const StyleSheet::Entry* style = styleSheet->FindEntry(className, entry->first);
    if (!style) continue;
    PropertyRecord& record = entry->second;
    if (style->value.type() != record.value.type()) {
      UI::ReportDiagnostic(String("For property %1 style sheet has type %2 but your type is %3")
                               .Arg(entry->first)
                               .Arg(boost::core::demangle(style->value.type().name()).c_str())
                               .Arg(boost::core::demangle(record.value.type().name()).c_str()));
      return;
    }
    SetPropertyAny({this, &record}, style->value);
  }
}

// Pending signals -----------------------------------------------------------------------------------------

PropertyHolder::PendingSignal::PendingSignal(PropertyHandle property) {
  if (!property) return;
  m_signal = &property.record->changed;
  m_order = property.record->order;
  m_holderLifetime = property.holder->m_lifetime;
}

PropertyHolder::PendingSignal::~PendingSignal() {
  try {
    fire();
  } catch (...) {
    // Who wants to hear of it calls `fire`.
  }
}

void PropertyHolder::PendingSignal::fire() {
  m_order = kNoOrder;
  Signal<>* signal = std::exchange(m_signal, nullptr);
  if (signal && !m_holderLifetime.expired()) (*signal)();
}

void PropertyHolder::PendingSignal::swap(PendingSignal& other) noexcept {
  std::swap(m_signal, other.m_signal);
  std::swap(m_order, other.m_order);
  m_holderLifetime.swap(other.m_holderLifetime);
}

}  // namespace Util
