#pragma once

#include "Canvas/UI/Widgets/Buttons/OnOffButton.h"

namespace UI::Brackle {

/// A switch with a picture in its middle, which the mouse alone doesn't change. Its property "Image Base
/// Name" names the pictures of all states. An Option-click does nothing.
class ExportFormatOnOffButton : public OnOffButton {
 public:
  /// The pictures for the mouse over the button stand in for those of the pressed one where these are
  /// missing.
  ExportFormatOnOffButton(Frame* frame, Window* parent, const String& name, const String& off,
                          const String& offHover, const String& on, const String& onHover,
                          const String& offPressed, const String& onPressed, Controller::BoolParam* param);

  void draw(DrawContext& context) override;
  bool leftMouseDown(const Point& point, unsigned flags) override;

 private:
  void imageBaseNameChanged();

  std::shared_ptr<Image> m_off;
  std::shared_ptr<Image> m_offPressed;
  std::shared_ptr<Image> m_on;
  std::shared_ptr<Image> m_onPressed;
};

}  // namespace UI::Brackle
