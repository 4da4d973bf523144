#pragma once

#include <functional>
#include <map>
#include <typeindex>
#include <vector>

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

namespace UI {
class Frame;
class Window;
}  // namespace UI

/// Makes windows by the names of their types, for layout files and the design tools, and finds the name of a
/// window's type. The first registration of a name or a class wins.
class WindowFactory {
 public:
  /// Attaches the new window to the parent as its constructor does; may answer null.
  using Creator = std::function<UI::Window*(UI::Frame* frame, UI::Window* parent, const String& name)>;

  /// False, with nothing changed, when the name or the class is known already.
  bool registerType(const String& typeName, Creator creator, std::type_index type);
  bool isRegistered(const String& typeName) const;
  /// Null for an unknown name. The window is marked as made dynamically and gets the layout save mode
  /// `kSave`.
  UI::Window* create(const String& typeName, UI::Frame* frame, UI::Window* parent, const String& name) const;
  /// By the window's exact class; none for null and for classes that aren't registered.
  checked_value<String> getClassName(const UI::Window* window) const;
  /// Sorted.
  std::vector<String> getTypeNames() const;
  /// The widgets that every layout may use. Defined beside the widgets' registration, above this folder.
  void registerBuiltInTypes();

 private:
  std::map<String, Creator> m_creators;
  std::map<std::type_index, String> m_names;
};
