#pragma once

#include "Canvas/UI/Core/Window.h"

namespace UI {

class DesignAid;

/// Lists the properties that the windows selected in the designed Frame share, and changes them.
///
/// The Design Aid makes one when it is first asked for, shows and hides its window, and destroys it.
class PropertyEditor : public Window {
 public:
  /// As the main window of the Frame. Opens the native window, still hidden, where it was last seen.
  PropertyEditor(Frame* frame, DesignAid* aid);

  /// The window is being destroyed.
  void forgetWindow(Window* window);
};

}  // namespace UI
