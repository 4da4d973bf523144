#pragma once

#include <boost/any.hpp>
#include <boost/function.hpp>
#include <map>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "Canvas/UI/Properties/NamedEnums.h"
#include "Canvas/UI/Properties/PropertyHolder.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/array_ref.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

namespace Util {

/// The property types of one canvas: turns loosely typed values into text and back, by the name of their
/// type. Layout files, the style sheet and the property editor all go through it.
///
/// The canvas registers the basic types (`UI::PropertyText::registerBasicTypes`), the first widget that needs
/// a named enumeration registers that. The first registration of a name stays for good. Main thread only.
class PropertySerializer : public noncopyable {
 public:
  /// A property as it stands in a layout file.
  struct SerializedProperty {
    String name;
    String typeName;
    String value;
  };

  // Types -----------------------------------------------------------------------------------------------

  /// False when the name is taken. `toText` may also answer a plain `String`.
  template <typename T>
  bool RegisterType(const String& typeName,
                    const std::type_identity_t<boost::function<checked_value<String>(const T&)>>& toText,
                    const std::type_identity_t<boost::function<checked_value<T>(const String&)>>& fromText) {
    const auto anyToText = [toText](const boost::any& value) {
      const T* held = boost::any_cast<T>(&value);
      return held ? toText(*held) : checked_value<String>();
    };
    const auto textToAny = [fromText](const String& text) {
      const checked_value<T> value = fromText(text);
      return value ? boost::any(*value) : boost::any();
    };
    return AddType(typeName, anyToText, textToAny);
  }

  /// For an enumeration with the values 0, 1, 2 ... and their names in this order.
  template <typename Enum>
  bool RegisterNamedEnumType(const String& typeName, array_ref<const char* const> names) {
    const UI::NamedEnumText text(names);
    const bool registered = RegisterType<Enum>(
        typeName, [text](const Enum& value) { return text.toText(static_cast<uint32_t>(value)); },
        [text](const String& name) {
          const checked_value<uint32_t> value = text.fromText(name);
          return value ? checked_value<Enum>(static_cast<Enum>(*value)) : checked_value<Enum>();
        });
    if (registered) m_valueNames[typeName] = text.getNames();
    return registered;
  }
  /// The same with the names that `ValueNames` gives, unless the type is known already.
  template <typename Enum>
  void EnsureNamedEnumType(const String& typeName) {
    if (!IsRegistered(typeName)) RegisterNamedEnumType<Enum>(typeName, ValueNames(Enum()));
  }

  bool IsRegistered(const String& typeName) const { return m_fromText.count(typeName) != 0; }
  /// The choices of a named enumeration; null for every other type.
  const std::vector<String>* GetValueNames(const String& typeName) const;

  /// Declares a property of a named enumeration in a widget's constructor: makes sure that the type is known,
  /// adds the property with the style sheet's value or the default, and calls `changed` now and at every
  /// change. A widget that must not react yet calls `EnsureNamedEnumType` and `AddStyledProperty` itself.
  ///
  ///     getCanvas()->getPropertyTypes().AddNamedEnumProperty<Style>(
  ///         *this, "Style", "PushButtonStyle", Style::kDark, [this] { styleChanged(); });
  template <typename Enum>
  void AddNamedEnumProperty(PropertyHolder& holder, const String& name, const String& typeName,
                            std::type_identity_t<Enum> defaultValue, const Signal<>::Slot& changed) {
    EnsureNamedEnumType<Enum>(typeName);
    holder.AddStyledProperty<Enum>(name, typeName, defaultValue, changed);
    changed();
  }

  // Values ----------------------------------------------------------------------------------------------

  /// Absent for an unknown type, and for a value that isn't of it.
  checked_value<String> Serialize(const String& typeName, const boost::any& value) const;
  /// Empty for an unknown type, and for a text that isn't of it.
  boost::any Deserialize(const String& typeName, const String& text) const;

  // Properties ------------------------------------------------------------------------------------------

  /// Gives the base value as text and answers whether the property is persistent. False, with the outputs
  /// left alone, when the value has no text.
  bool SerializeProperty(const PropertyHolder::PropertyEntry& entry, String& name, String& typeName,
                         String& value) const;
  /// Appends the persistent properties that have a text form.
  bool SerializeProperties(const PropertyHolder& holder, std::vector<SerializedProperty>& list) const;
  /// Sets the base value of a property and makes it persistent. The answer holds the change signal back; it
  /// is empty when property, type and text don't fit together, and the property is then left alone.
  PropertyHolder::PendingSignal DeserializeProperty(PropertyHolder& holder, const String& name,
                                                    const String& typeName, const String& text) const;

 private:
  using ToText = boost::function<checked_value<String>(const boost::any&)>;
  using FromText = boost::function<boost::any(const String&)>;

  bool AddType(const String& typeName, const ToText& toText, const FromText& fromText);

  std::map<String, ToText> m_toText;
  std::unordered_map<String, FromText> m_fromText;
  std::map<String, std::vector<String>> m_valueNames;
};

}  // namespace Util
