#pragma once

#include <map>
#include <vector>

#include "Canvas/UI/Core/Window.h"
#include "DSP/Elements/ElementParam.h"

namespace DSP {
class DSPSetBase;
class ParamSetBase;
}  // namespace DSP
namespace Preset {
class PresetMetadataBase;
}
namespace Util {
class ConfigFile;
}

namespace UI {

class ListBox;
class MultiText;
class ScrollView;
class SimpleComboBox;
class SimplePushButton;
class Text;

/// A table for developers: every parameter of every element, where it is saved, whether and in which place a
/// host can automate it, and its preset category. The columns after the first three can be changed; what
/// differs from the running build is coloured, and the table can be written to a file from which the next
/// build takes it. Nothing outside the panel changes.
class ParamPanel : public Window {
 public:
  /// The first frame of the panel's own host window, and its smallest size.
  static constexpr Rect kDefaultPlacement{100, 949, 100, 699};
  static constexpr Size kMinimumSize{680, 400};

  /// The two sets are read by the constructor alone. The preferences, which may be null, know the folder that
  /// the export begins with.
  ParamPanel(Frame* frame, Window* parent, DSP::DSPSetBase* dspSet, DSP::ParamSetBase* automatable,
             Util::ConfigFile* preferences);

  void draw(DrawContext& context) override;
  void layout() override;

  /// Puts every row back to what the running build defines.
  void resetAll();
  /// Asks for a file and writes the table to it, one line with seven columns for each row.
  void exportToFile();

 private:
  /// One parameter, or the private bytes of an element. The texts hold the present state; those that are null
  /// don't exist for private bytes.
  struct ParamRow {
    SimplePushButton* serialization = nullptr;
    MultiText* elementID = nullptr;
    MultiText* paramID = nullptr;
    MultiText* type = nullptr;
    /// Empty without automation.
    MultiText* order = nullptr;
    MultiText* name = nullptr;
    MultiText* noAutomation = nullptr;
    SimpleComboBox* category = nullptr;

    // As the running build defines it.
    unsigned definedSerialization = 0;
    checked_value<unsigned> definedOrder;
    String definedName;
    unsigned definedCategory = 0;

    unsigned differenceCount = 0;

    bool isExtraBytes() const { return serialization == nullptr; }
  };

  // Building --------------------------------------------------------------------------------------------

  void readCategories(const Preset::PresetMetadataBase* metadata);
  void addParamRow(const String& element, const String& id, const DSP::ElementParamVariant& param,
                   const DSP::ParamSetBase& automatable, const Preset::PresetMetadataBase* metadata);
  void addExtraBytesRow(const String& element, const Preset::PresetMetadataBase* metadata);
  Window* addRowWindow(const char* name);
  /// On one line, unless it has a width to wrap at.
  MultiText* addText(Window* row, const char* name, const String& text, int x, unsigned wrapWidth = 0);
  SimpleComboBox* addCategoryBox(Window* row);
  unsigned categoryOf(const checked_value<String>& name) const;
  unsigned emptyCategoryIndex() const { return static_cast<unsigned>(m_categories.size()) - 1; }

  // Changes by the user. Rows are counted from 0. ---------------------------------------------------------

  void cycleSerialization(unsigned row, bool forward);
  void editAutomationOrder(unsigned row);
  void editAutomationName(unsigned row);
  bool editText(const Window& over, String& text, int width);

  /// Runs a change, and lets the row join or leave the host's list when that follows from it.
  template <typename Change>
  void changeAutomation(unsigned row, Change change);
  bool isAutomatable(unsigned row) const;
  /// Those between the old and the new place make room.
  void moveAutomationOrder(unsigned row, unsigned order);
  void removeFromAutomation(unsigned row);
  void appendToAutomation(unsigned row);
  /// Adds to the orders of all rows that have one from `first` to `last`.
  void shiftOrders(unsigned first, unsigned last, int difference);

  void updateRow(unsigned row);
  void updateDifferenceCount();
  void refreshAutomatableList();

  /// By the values of `DSP::ParamSerialization`. Private bytes are always saved with the project.
  static constexpr unsigned kSaved = 0;
  static unsigned serializationOf(const ParamRow& row);
  /// Element, parameter, type, where it is saved; of what is saved with the project also its place and name
  /// in the host's list, and its preset category.
  String exportText() const;

  Util::ConfigFile* m_preferences;
  ScrollView* m_scrollView;
  ListBox* m_automatableList;
  SimplePushButton* m_resetButton;
  SimplePushButton* m_exportButton;
  Text* m_differenceText;

  /// Those of the presets, and "< empty >" after them.
  std::vector<String> m_categories;
  /// How many rows a host can automate; they have the orders from 1 to this.
  unsigned m_automatableCount = 0;
  std::map<String, unsigned> m_categoryIndex;
  std::vector<ParamRow> m_rows;
};

}  // namespace UI
