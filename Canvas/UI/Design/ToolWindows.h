#pragma once

#include "Canvas/UI/Basics/Geometry.h"
#include "Controller/Param.h"
#include "qBBase/Util/String.h"

namespace UI {

class CheckBox;
class Text;
class Window;

// What the design tools have in common, so that they look and behave as one family.

/// The native window of a tool.
struct ToolWindowOptions {
  String title;
  /// On the screen, for as long as no other place is remembered.
  Rect contentRect;
  Size minimumSize;
  uint32_t backgroundColor;
  bool minimizeButton = true;
};

/// Makes the tool the main window of its Frame, and gives the host window of that Frame its native window,
/// where it was last seen. It is still hidden, and stays above the editor.
void openToolWindow(Window* tool, const ToolWindowOptions& options);

/// A black text as large as its letters.
Text* addToolText(Window* tool, const String& name, const String& text);
/// A check box with a black label, which carries the tool tip, too. Without a parameter it has one of its
/// own.
CheckBox* addToolCheckBox(Window* tool, const String& name, const String& label, Controller::BoolParam* param,
                          const String& toolTip = String());

}  // namespace UI
