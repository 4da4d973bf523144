#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "Canvas/UI/Core/Window.h"
#include "Controller/Param.h"

namespace Util {
class ConfigFile;
}

namespace UI {

class Box;
class CheckBox;
class ColorPicker;
struct DesignTools;
class ListBox;
class Palette;
class SimpleEdit;
class SimplePushButton;
class SimpleTimer;
class Text;
namespace Native {
class HostWindow;
}

/// The tool for the colours, opacities, switches and sizes that widgets take from the palette of the Canvas.
/// It lists them all; a change shows at once in every window.
///
/// "Find color" and "Grab color" take the colour of any pixel on the screen, as long as the mouse button
/// stays down. The palette can be kept in the preferences, and copied as source code.
class PaletteEditor : public Window {
 public:
  /// The store must outlive the editor. Without keys the palette is kept below "Palette".
  PaletteEditor(Frame* frame, Window* parent, Util::ConfigFile* store, const checked_value<String>& enableKey,
                const checked_value<String>& paletteKey);
  ~PaletteEditor() override;

  // The kept palette --------------------------------------------------------------------------------------

  /// Puts the kept values into the Canvas's palette; true when there were any. Whoever has windows already
  /// tells them.
  static bool loadCustomPalette(Canvas* canvas, Util::ConfigFile* store, const String& enableKey,
                                const String& paletteKey);
  static bool loadCustomPalette(Canvas* canvas, Util::ConfigFile* store);
  /// Keeps the whole palette. It reaches the disk with the next `Synchronize` of the store.
  static void saveCustomPalette(Canvas* canvas, Util::ConfigFile* store, const String& enableKey,
                                const String& paletteKey);
  static void clearCustomPalette(Util::ConfigFile* store, const String& enableKey, const String& paletteKey);

  void draw(DrawContext& context) override;
  void layout() override;
  bool leftMouseUp(const Point& point, unsigned flags) override;
  bool mouseMove(const Point& point, unsigned flags) override;

 private:
  enum class EntryKind : uint32_t { kColor, kAlpha, kBool, kInt };

  /// One name of the palette. Only the value of its kind is there.
  struct PaletteEntry {
    EntryKind kind;
    String key;
    checked_value<uint32_t> color;
    checked_value<uint8_t> alpha;
    checked_value<bool> boolValue;
    checked_value<int> intValue;
    /// What the control in its row changes. Colours have none.
    std::shared_ptr<Controller::FloatParamMemory> number;
    std::shared_ptr<Controller::BoolParamMemory> flag;
    /// None while the search hides it.
    checked_value<unsigned> row;
  };

  enum class PickMode : uint32_t { kNone, kFind, kGrab };

  // Making it
  void addList();
  void addColorButtons();
  void addEyedropper();
  void addStoreButtons();
  SimplePushButton* addButton(const String& name, const String& caption, const String& toolTip);
  void addColorPicker();
  std::vector<uint32_t> getSwatches() const;

  // Entries and their rows
  void buildEntries();
  void removeDuplicateEntries();
  void addEntryParam(PaletteEntry& entry);
  void fillList();
  void addRow(PaletteEntry& entry);
  bool isSelected(const PaletteEntry& entry) const;
  bool isSelectedColor(const PaletteEntry& entry) const;

  // The selection
  void updateSelection();
  void selectIdenticalColors();
  void rememberSelectedColors();
  void updateControls();

  // Changing values
  void setEntryColor(PaletteEntry& entry, uint32_t color);
  void showInPicker(uint32_t color);
  bool isPickerShown() const;
  void editSelectedColor();
  void onPickerEdited(uint32_t color);
  void applyColorToSelection(uint32_t color);
  void acceptColorEdit();
  void revertColorEdit();
  void entryValueChanged(unsigned index);
  void resetEntries(bool selectedOnly);
  void resetAll();

  // Colours from the screen
  void startPicking(PickMode mode);
  void endPicking();
  uint32_t grabColor(uint32_t color);
  uint32_t findColor(const Point& screenPoint);
  checked_value<unsigned> selectEntriesLike(uint32_t color, uint32_t& shownColor);
  void hideEyedropper();

  // The kept palette
  void savePalette();
  void loadPalette();
  void copyCodeToClipboard();
  /// Writes the preferences to the disk. Tells the user when that fails; the editor may be gone then.
  void writeStore();

  void refresh();
  void notifyWindows();

  Util::ConfigFile* const m_store;
  const String m_enableKey;
  const String m_paletteKey;
  /// What resets restore.
  std::unique_ptr<Palette> m_reference;
  ListBox* m_list = nullptr;
  SimpleEdit* m_searchEdit = nullptr;
  Text* m_searchLabel = nullptr;
  SimplePushButton* m_setButton = nullptr;
  SimplePushButton* m_resetButton = nullptr;
  SimplePushButton* m_findButton = nullptr;
  SimplePushButton* m_grabButton = nullptr;
  SimplePushButton* m_resetAllButton = nullptr;
  SimplePushButton* m_saveButton = nullptr;
  SimplePushButton* m_loadButton = nullptr;
  CheckBox* m_autoSelectBox = nullptr;
  Text* m_countLabel = nullptr;
  Box* m_swatch = nullptr;
  Box* m_swatchBorder = nullptr;
  Text* m_swatchText = nullptr;
  /// Sorted by key.
  std::vector<PaletteEntry> m_entries;
  /// By index: what "Cancel" in the colour picker restores.
  std::map<uint32_t, uint32_t> m_colorsBeforeEdit;
  /// The windows don't know yet.
  bool m_paletteChanged = false;
  PickMode m_pickMode = PickMode::kNone;
  /// The picker is being given a colour, and reports that as if the user had chosen it.
  bool m_settingPicker = false;
  ColorPicker* m_picker = nullptr;
  std::unique_ptr<Native::HostWindow> m_pickerWindow;
  std::unique_ptr<SimpleTimer> m_refreshTimer;
};

void installPaletteEditor(DesignTools& tools);

}  // namespace UI
