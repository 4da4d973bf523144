/*
 * Prepares the Frame and the native window of a design tool, and makes the labels and check boxes
 * in it. openToolWindow() works on the Frame that the tool was made in, so the tool must already
 * have one. The two add functions make their widgets as children of the tool and return them for
 * further placing.
 */
#include "Canvas/UI/Design/ToolWindows.h"

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

namespace {

constexpr unsigned kCheckBoxSize = 14;

}  // namespace

void openToolWindow(Window* tool, const ToolWindowOptions& options) {
  Frame* const frame = tool->getFrame();
  frame->setRuntimeDesignPrevented(true);
  frame->setBackgroundColor(options.backgroundColor);
  frame->setDrawingEnabled(true);
  frame->setMainWindow(tool);

  Native::HostWindow* const host = frame->getHostWindow();
  const HostWindowStyle style{.utility = true, .minimizeButton = options.minimizeButton, .zoomButton = false};
  // The options describe the inner area, while restoreGeometry() gets the frame around it. Both
  // calls must use the same style.
  const Rect rect =
      Native::PlatformSupport::frameRectForContentRect(options.contentRect, false, style, options.title);
  host->minWidth = options.minimumSize.width;
  host->minHeight = options.minimumSize.height;
  host->restoreGeometry(frame->getCanvas()->getMainNativeView(), nullptr, options.title, rect, false, false,
                        style, false, true);
  host->setTitle(options.title, false);
}

Text* addToolText(Window* tool, const String& name, const String& text) {
  auto* const label = new Text(tool->getFrame(), tool, name, text);
  label->SetPropertyValue<uint32_t>("Color", kBlack);
  return label;
}

CheckBox* addToolCheckBox(Window* tool, const String& name, const String& label, Controller::BoolParam* param,
                          const String& toolTip) {
  auto* const box = new CheckBox(tool->getFrame(), tool, name, label, param);
  box->SetPropertyValue<uint32_t>("Color", kBlack);
  box->setSize(kCheckBoxSize, kCheckBoxSize);
  if (toolTip.IsEmpty()) return box;
  box->setToolTip(toolTip);
  // The label is found by its name: the box "Snap" has "CheckBox Snap Label Text". If there is no
  // such window, only the box gets the tool tip.
  if (Window* const text = tool->findChild(String("CheckBox %1 Label Text").Arg(name)))
    text->setToolTip(toolTip);
  return box;
}

}  // namespace UI
