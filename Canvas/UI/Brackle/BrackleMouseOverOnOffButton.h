#pragma once

#include "Canvas/UI/Widgets/Buttons/OnOffButton.h"

namespace UI {
class MultiText;
class Text;
}  // namespace UI

namespace UI::Brackle {

/// A switch made of pictures that lights up under the mouse, with a title and a subtitle in the colour of its
/// state. Layouts place the two texts, which are called "Title Text" and "Subtitle Text".
///
/// Its properties are "Image Base Name", from which the names of all its pictures follow; "Title" and
/// "Subtitle"; and their colours: "Text Shadow Color", "Normal Off Color", "Highlighted Off Color", "Normal
/// On Color" and "Highlighted On Color".
class MouseOverOnOffButton : public OnOffButton {
 public:
  /// Without a picture for the pressed button it shows the one for the mouse over it. `centered` puts the
  /// pictures into the middle, and not to the left edge.
  MouseOverOnOffButton(Frame* frame, Window* parent, const String& name, const String& off,
                       const String& offHover, const String& on, const String& onHover,
                       const String& offPressed, const String& onPressed, Controller::BoolParam* param,
                       bool centered);

  void setTitle(const String& title);
  void setSubtitle(const String& subtitle);

  void draw(DrawContext& context) override;
  void paletteChanged() override;
  void mouseEnter() override { setHovered(true); }
  void mouseLeave() override { setHovered(false); }
  unsigned getDisabledAlpha() override { return 119; }
  void paramValueChanged(bool value) override;

 private:
  /// Of one value of the parameter.
  struct Look {
    std::shared_ptr<Image> normal;
    std::shared_ptr<Image> hovered;
    std::shared_ptr<Image> pressed;
    uint32_t normalColor = 0;
    uint32_t highlightedColor = 0;
  };

  void addProperties();
  void imageBaseNameChanged();
  void setHovered(bool hovered);
  void updateTextColor();
  const Look& currentLook() const { return isOn() ? m_on : m_off; }

  Text* m_title = nullptr;
  UI::MultiText* m_subtitle = nullptr;
  Look m_off;
  Look m_on;
  bool m_hovered = false;
  const bool m_centered;
};

}  // namespace UI::Brackle
