#pragma once

#include "Canvas/UI/Widgets/Lists/ListBox.h"

namespace UI::Brackle {

/// The skinned list: rows in the palette's colours on a background made of pictures.
class ListBox : public UI::ListBox {
 public:
  /// With the light look it lies on a control background, else on a sunken panel.
  ListBox(Frame* frame, Window* parent, const String& name, bool lightLook);

  void draw(DrawContext& context) override;
  void layout() override;
  void paletteChanged() override;
  Rect getContentRect() override;

 private:
  const bool m_lightLook;
  Window* m_background;
};

}  // namespace UI::Brackle
