#pragma once

#include "Canvas/UI/Drawing/StretchableBits.h"
#include "Canvas/UI/Widgets/Buttons/PushButton.h"

namespace UI::Brackle {

/// A small push button with a caption.
class SmallPushButton : public UI::PushButton {
 public:
  SmallPushButton(Frame* frame, Window* parent, const String& name, const String& caption);

  void draw(DrawContext& context) override;
  void enabledChanged() override;
  void paletteChanged() override;
  /// The window's own alpha dims it.
  unsigned getDisabledAlpha() override { return 255; }

 private:
  StretchableBits m_unpressed;
  StretchableBits m_pressed;
};

}  // namespace UI::Brackle
