#pragma once

#include <map>
#include <vector>

#include "Canvas/UI/Core/Window.h"
#include "Controller/ParamConfigFile.h"

namespace UI {

class CheckBox;
class DesignAid;
class Legend;
class SimpleEdit;
class Text;
class TreeList;

/// Lists the windows of the designed Frame as a tree. What is selected here is selected there, and the other
/// way round. A colour tells what is hidden, disabled, made dynamically or has a layout file; the list can be
/// narrowed to names, to properties and their values, and to what is selected.
class WindowTree : public Window {
 public:
  /// As the main window of the Frame. Opens the native window, still hidden, where it was last seen.
  WindowTree(Frame* frame, DesignAid* aid);
  ~WindowTree() override;

  /// Opens or closes the branches of the selected windows.
  void setSelectedExpanded(bool expanded);
  /// The row below or above becomes the selection.
  void selectNext();
  void selectPrevious();

  void layout() override;

 private:
  SimpleEdit* addEdit(const String& name, void (WindowTree::*onChange)());
  void addSearch();
  void addPropertyFilter();
  void followDesignAid();
  void placeField(Window* label, int x, SimpleEdit* edit, int editX, int y);

  void rebuild();
  /// The window with all below it.
  void addBranch(Window* window);
  void syncSelection();
  void treeSelectionChanged(const std::vector<unsigned>& ids);
  void windowRemoved(Window* window);
  void propertyEdited();
  void selectionOnlyChanged(bool selectionOnly);
  void searchTextChanged();
  void propertyNameChanged();
  void valueFilterChanged();

  DesignAid* const m_aid;
  Controller::BoolParamConfigFile m_selectionOnlyParam;
  TreeList* m_tree = nullptr;
  Legend* m_legend = nullptr;
  Text* m_searchLabel = nullptr;
  SimpleEdit* m_searchEdit = nullptr;
  Text* m_propertyLabel = nullptr;
  SimpleEdit* m_propertyEdit = nullptr;
  CheckBox* m_selectionOnlyBox = nullptr;
  String m_propertyName;
  CheckBox* m_valueFilterBox = nullptr;
  SimpleEdit* m_valueFilterEdit = nullptr;
  std::map<unsigned, Window*> m_rowWindows;
  std::map<Window*, unsigned> m_rowIds;
};

}  // namespace UI
