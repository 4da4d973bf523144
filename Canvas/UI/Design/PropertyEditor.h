#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "Canvas/UI/Core/Window.h"

namespace Controller {
class KeyValueCoding;
}

namespace UI {

class ColorPicker;
class ComboBox;
class DesignAid;
class PushButton;
class ScrollView;
class SimpleEdit;
class SimplePushButton;
class Text;
namespace Native {
class HostWindow;
class PopupMenu;
}  // namespace Native

/// Lists the properties that the windows selected in the designed Frame share, and changes them. Its upper
/// part tells which layout file the windows belong to, and loads and saves that file.
///
/// The rows show base values: those that style sheets and layout files set. A change makes the property
/// persistent, so that the next layout file has it.
///
/// The Design Aid makes one when it is first asked for, shows and hides its window, and destroys it.
class PropertyEditor : public Window {
 public:
  using Windows = std::vector<Window*>;

  /// As the main window of the Frame. Opens the native window, still hidden, where it was last seen.
  PropertyEditor(Frame* frame, DesignAid* aid);
  ~PropertyEditor() override;

  /// The window is being destroyed.
  void forgetWindow(Window* window);

  void layout() override;

 private:
  static constexpr unsigned kRowCount = 64;

  /// What the edited windows have under one name.
  struct PropertyInfo {
    /// Empty when the value has no text form.
    String type;
    String declaredType;
    String value;
    /// How many of the windows have it with the same type.
    size_t count = 1;
  };
  /// They are made once. A property uses those that suit its type.
  struct Row {
    SimpleEdit* label = nullptr;
    SimpleEdit* edit = nullptr;
    ComboBox* choices = nullptr;
    PushButton* swatch = nullptr;
    SimplePushButton* keyPathButton = nullptr;
    SimplePushButton* imageButton = nullptr;

    std::array<Window*, 6> widgets() const;
  };
  /// What a row shows.
  struct ShownProperty {
    String name;
    String type;
    bool hasChoices = false;
  };
  /// What a value is chosen for in another window: the row may show something else when that answers.
  struct Target {
    unsigned row;
    String property;
    Windows windows;
  };

  void addSelectionBox();
  void addRows();
  void addRow(unsigned index);
  void addColorPicker();
  void followDesignAid();
  void updateTabOrder();

  // What is edited.
  void followSelection();
  Windows getEditedWindows() const;
  void rememberEditedWindows();
  bool isSelected(const Window* window) const;

  // Rows.
  std::map<String, PropertyInfo> collectProperties() const;
  void rebuildRows();
  void fillRow(const String& name, const PropertyInfo& info);
  void fillValue(const Row& row, const PropertyInfo& info, const std::vector<String>* choices);
  void fillSwatch(unsigned index, const PropertyInfo& info);
  void clearRow(const Row& row);
  void showInRow(Window* widget, bool shown);
  void layoutRows(unsigned rowCount);
  /// Without a text the value is what stands in the row.
  void applyPropertyValue(unsigned row, const checked_value<String>& text);
  Target targetOf(unsigned row) const;
  bool isShown(const Target& target) const;
  void applyToWindow(Window* window, const ShownProperty& property, const String& value);

  // Colours.
  void colorSwatchClicked(unsigned row);
  void pickerColorChanged();
  void pickerAccepted();
  void pickerCancelled();
  void applyColor(uint32_t color);
  void setPickerColor(uint32_t color);
  void endOutdatedColorEdit();

  // Key paths and images.
  void keyPathButtonClicked(unsigned row);
  std::shared_ptr<Native::PopupMenu> buildKeyPathMenu(Controller::KeyValueCoding* object, unsigned row,
                                                      const String& prefix);
  bool fitsKeyPath(const String& property, const char* valueType) const;
  void imageBrowseClicked(unsigned row);

  // The layout section.
  void addLayoutSection();
  SimplePushButton* addLayoutButton(const String& name, const String& caption, int x, const String& toolTip,
                                    void (PropertyEditor::*onClick)());
  void updateLayoutSection();
  void showNoLayout(const String& saveToolTip);
  void showParentAndKey(const Windows& windows);
  void showParentCaption(const String& caption, bool enabled);
  void showDynamicLayout(const Windows& windows);
  void updateSaveButton();
  void overrideFolderChanged();
  void layoutKeyEdited();
  void browseLayoutFile();
  void loadLayoutClicked();
  void saveLayoutClicked();
  void parentClicked();
  void reparentClicked();
  /// The name in the resource store of a file that the user has chosen. None, with a message, for a file
  /// that isn't in there.
  checked_value<String> askForResource(const String& title, const String& description,
                                       const String& extension);

  DesignAid* const m_aid;
  Text* m_selectedText = nullptr;
  Text* m_dynamicLayoutText = nullptr;
  SimpleEdit* m_layoutKeyEdit = nullptr;
  SimplePushButton* m_loadButton = nullptr;
  SimplePushButton* m_saveButton = nullptr;
  SimplePushButton* m_parentButton = nullptr;
  SimplePushButton* m_reparentButton = nullptr;
  Text* m_noPropertiesText = nullptr;
  ComboBox* m_selectionBox = nullptr;
  ScrollView* m_rowsView = nullptr;
  std::array<Row, kRowCount> m_rows;
  std::vector<ShownProperty> m_shown;
  /// Some row has a button behind its value.
  bool m_hasSideColumn = false;
  /// What a text that is being typed is meant for.
  Windows m_windowsAtEditStart;

  std::unique_ptr<Native::HostWindow> m_pickerHost;
  /// Belongs to the Frame of its host window.
  ColorPicker* m_picker = nullptr;
  /// What the picker works on.
  std::optional<Target> m_colorTarget;
  uint32_t m_startColor = 0;
  bool m_settingPicker = false;

  bool m_hasOverrideFolder = false;
  bool m_hasLayoutKey = false;
  String m_saveToolTip = "Save all layouts";
};

}  // namespace UI
