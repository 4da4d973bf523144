#pragma once

#include <vector>

#include "Canvas/UI/Core/Window.h"

namespace UI {

class ComboBox;
class DesignAid;
class ScrollView;
class SimpleEdit;
class SimplePushButton;
class Text;

/// A row of the window maker: the name of a type and a live example of it.
class ExampleWindowItem : public Window {
 public:
  ExampleWindowItem(Frame* frame, Window* parent, const String& name, const String& typeName);

  const String& getTypeName() const { return m_typeName; }
  /// The marked row is that of the type to make.
  void setMarked(bool marked);
  bool isMarked() const { return m_marked; }

  Signal<ExampleWindowItem*> clickedSignal;

  void draw(DrawContext& context) override;
  void layout() override;
  bool leftMouseDown(const Point& point, unsigned flags) override;

 private:
  void sizeExample();

  const String m_typeName;
  bool m_marked = false;
  Text* m_typeText = nullptr;
  Window* m_example = nullptr;
  int m_exampleWidth = 1;
  /// How far its texts reach beyond it, to the right and to the top.
  Size m_overhang{0, 0};
};

/// Adds windows to the designed Frame: one chooses a type and types a name, and the next click there places
/// the new window, inside the selected one if there is exactly one.
class WindowMaker : public Window {
 public:
  /// As the main window of the Frame. Opens the native window, still hidden, where it was last seen.
  WindowMaker(Frame* frame, DesignAid* aid);
  ~WindowMaker() override;

  /// The window is being destroyed: nothing is placed into it any more.
  void forgetWindow(const Window* window);

  void layout() override;

 private:
  void addTypes();
  void addControls();
  void explainMissingTypes();

  void typeChosen();
  void exampleClicked(ExampleWindowItem* item);
  void updateExampleHighlight();
  void nameChanged();
  void createClicked();
  void updateParent();
  void placementEnded();
  void setControlsEnabled(bool enabled);

  DesignAid* const m_aid;
  Text* m_parentText = nullptr;
  ComboBox* m_typeBox = nullptr;
  SimpleEdit* m_nameEdit = nullptr;
  SimplePushButton* m_createButton = nullptr;
  /// What the new window will be in. Null makes a top-level window.
  Window* m_parent = nullptr;
  ScrollView* m_exampleList = nullptr;
  std::vector<ExampleWindowItem*> m_examples;
  String m_selectedType;
};

}  // namespace UI
