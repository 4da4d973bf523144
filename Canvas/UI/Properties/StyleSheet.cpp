#include "Canvas/UI/Properties/StyleSheet.h"

#include <boost/core/demangle.hpp>
#include <utility>

#include "Canvas/UI/Basics/DiagnosticHooks.h"

namespace Util {

void StyleSheet::SetProperty(const String& className, const String& propertyName, const String& typeName,
                             boost::any value) {
  m_entries[{className, propertyName}] = Entry{std::move(value), typeName};
}

const StyleSheet::Entry* StyleSheet::FindEntry(const String& className, const String& propertyName) const {
  const auto entry = m_entries.find({className, propertyName});
  return entry == m_entries.end() ? nullptr : &entry->second;
}

const boost::any* StyleSheet::FindValue(const String& className, const String& propertyName,
                                        const std::type_info& type) const {
  const Entry* entry = FindEntry(className, propertyName);
  if (!entry) return nullptr;
  if (entry->value.type() == type) return &entry->value;
  UI::ReportDiagnostic(
      String("Stylesheet was asked for property %1 on class %2 as type %3 but it had type %4")
          .Arg(propertyName)
          .Arg(className)
          .Arg(boost::core::demangle(type.name()).c_str())
          .Arg(boost::core::demangle(entry->value.type().name()).c_str()));
  return nullptr;
}

}  // namespace Util
