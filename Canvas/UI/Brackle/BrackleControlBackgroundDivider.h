#pragma once

#include "Canvas/UI/Widgets/Containers/Line.h"

namespace UI::Brackle {

/// The upright line between the text and the arrow of a combo box.
class ControlBackgroundDivider : public Line {
 public:
  ControlBackgroundDivider(Frame* frame, Window* parent, const String& name);

  void paletteChanged() override;
};

}  // namespace UI::Brackle
