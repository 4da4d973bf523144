#pragma once

#include "Canvas/UI/Widgets/Containers/Line.h"

namespace UI::Brackle {

/// The upright line between the text and the arrow of a combo box. It keeps the palette's colour of the time
/// when it was made.
class ControlBackgroundDivider : public Line {
 public:
  ControlBackgroundDivider(Frame* frame, Window* parent, const String& name);
};

}  // namespace UI::Brackle
