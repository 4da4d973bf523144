#pragma once

#include "Canvas/UI/Core/ToolTip.h"

namespace UI {

/// The small box that shows a control's value while the user turns it. It hides itself a second later.
class TarvoToolTip : public ToolTip {
 public:
  TarvoToolTip(Frame* frame, Window* parent);

  /// The tip sits above the anchor, a point in its parent, and starts there or ends there, as far as the
  /// parent has room.
  void showValue(bool show, Point anchor, const String& text, bool anchorLeft);

  void draw(DrawContext& context) override;
  void timerFired(unsigned timerId) override;

 private:
  checked_value<unsigned> m_hideTimer;
};

}  // namespace UI
