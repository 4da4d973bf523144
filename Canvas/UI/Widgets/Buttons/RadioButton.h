#pragma once

#include "Canvas/UI/Core/ParamView.h"
#include "Canvas/UI/Widgets/Buttons/Button.h"
#include "Canvas/UI/Widgets/Containers/OwnedWindow.h"

namespace UI {

class Text;

/// One of several choices. Those that are bound to the same parameter form a group: the button whose number
/// equals the parameter's value is the selected one, and a click writes the number.
///
/// Its caption stands to the right of the box, in a window of its own beside the button. Its properties are
/// "ButtonNumber", "ButtonText" and "Ignore Shift Click".
class RadioButton : public Button, public ParamView<unsigned int> {
 public:
  RadioButton(Frame* frame, Window* parent, const String& name, const String& keyPath, unsigned buttonNumber);
  RadioButton(Frame* frame, Window* parent, const String& name, Controller::EnumParam* param,
              unsigned buttonNumber);
  /// With a parameter of its own, for a `ButtonGroup`.
  RadioButton(Frame* frame, Window* parent, const String& name, const String& caption);
  ~RadioButton() override;

  bool isSelected() const { return m_selected; }
  /// With an outside parameter only true has an effect.
  void setSelected(bool selected);

  String getLabelText() const;
  void setLabelText(const String& text);
  void setLabelYOffset(int offset);
  void setLabelGap(int gap);

  /// A click selected this button.
  Signal<> selectedByClick;
  /// The state was read anew from the parameter.
  Signal<> selectionRefreshed;

  /// Another parameter is bound.
  virtual void attachParam();
  virtual void announceValue();
  /// Makes room for the caption.
  virtual void autoSize();

  void draw(DrawContext& context) override;
  String getClassName() override { return "RadioButton"; }
  void shown() override;
  void hidden() override;
  void enabledChanged() override;
  void layout() override;
  void alphaChanged() override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  void willUpdateFromParam() override { attachParam(); }
  void paramValueChanged(unsigned value) override;

 protected:
  Text* getLabel() const { return m_label.get(); }

 private:
  void init(const String& name);
  void onClick();

  OwnedWindow<Text> m_label{this};
  unsigned m_buttonNumber;
  int m_labelYOffset = 0;
  int m_labelGap = 4;
  bool m_hasParam;
  bool m_selected = false;
};

}  // namespace UI
