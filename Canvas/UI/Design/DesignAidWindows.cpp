/*
 * Shows and hides the design panel and its three tool windows. The tools go through showTool,
 * which makes a host and its tool as a pair on first use and keeps them afterwards, since closing
 * merely hides them. The property editor also has a parameter that records whether it should be
 * visible: showing and hiding write it, and syncPropertyEditor brings the window in line with it.
 */
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Design/DesignAid.h"
#include "Canvas/UI/Design/PixelZoom.h"
#include "Canvas/UI/Design/PropertyEditor.h"
#include "Canvas/UI/Design/ToolWindows.h"
#include "Canvas/UI/Design/WindowMaker.h"
#include "Canvas/UI/Design/WindowTree.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"
#include "Controller/ParamConfigFile.h"

// Opening and closing the panel and its tools. None of them takes the keyboard when it opens: the keys go on
// to the editor, whose design mode they control, until the user clicks into the tool.

namespace UI {

namespace {

// The panel and the tools all come up through this call, so they are raised in the same way.
void showOnTop(Native::HostWindow& host) {
  host.bringToFront(true, false);
}

}  // namespace

// The panel -----------------------------------------------------------------------------------------------

void DesignAid::showHostWindow() {
  Native::HostWindow* const host = getFrame()->getHostWindow();
  // A missing native view means that the window is not open; one that is merely hidden skips this.
  if (!host->getNativeView()) {
    openToolWindow(this, {.title = "Design Aid",
                          .contentRect = Rect::fromSize(200, 200, 250, 550),
                          .minimumSize = {220, 0},
                          .backgroundColor = 0xFFBBBBBB,
                          .minimizeButton = false});
  }
  showOnTop(*host);
  // Points the pixel zoom at the Frame under the mouse. With several matches the last one wins;
  // with none the source stays as it was.
  for (Frame* frame : getCanvas()->getFrames()) {
    const Native::HostWindow* const other = frame->getHostWindow();
    if (other && !frame->isRuntimeDesignPrevented() &&
        const_cast<Native::HostWindow*>(other)->isMouseInside())
      m_pixelZoom->setSourceFrame(frame);
  }
  refresh();
}

void DesignAid::hideHostWindow() {
  Native::HostWindow* const host = getFrame()->getHostWindow();
  if (!host->getNativeView()) return;
  host->hide();
  m_forceBox->setChecked(false);
}

bool DesignAid::isHostWindowShown() const {
  return getFrame()->getHostWindow()->isVisible();
}

void DesignAid::hideToolWindows() {
  hideHostWindow();
  // The editor's host is hidden directly and not through hidePropertyEditor, so its parameter
  // keeps its value and a later syncPropertyEditor can bring it back. A host is null until its
  // tool is first shown.
  for (const auto* host : {&m_propertyEditorHost, &m_windowMakerHost, &m_windowTreeHost}) {
    if (*host) (*host)->hide();
  }
}

// The tools -----------------------------------------------------------------------------------------------

/// Its close box only hides it.
std::unique_ptr<Native::HostWindow> DesignAid::createToolHost(const String& name) {
  std::unique_ptr<Native::HostWindow> created(
      Native::PlatformSupport::createHostWindow(getCanvas(), name, nullptr, getCanvas()->getConfigFile()));
  Native::HostWindow* const host = created.get();
  // The raw pointer will do, as the signal is a member of the very host it points to.
  host->closeRequested.connect([host] { host->vetoClose(); }, host);
  host->closeRequested.connect([host] { host->hide(); }, host);
  return created;
}

/// The native side may have gone, with the connection to the desktop: then the tool is made anew.
template <typename Tool>
void DesignAid::showTool(std::unique_ptr<Native::HostWindow>& host, std::unique_ptr<Tool>& tool,
                         const String& hostName) {
  // Host and tool are made together, so a tool implies a host and the second test never meets a
  // null one.
  if (!tool || !host->getNativeView()) {
    // The tool is built on the host's Frame, so it has to go before the assignment destroys the
    // old host.
    tool.reset();
    host = createToolHost(hostName);
    tool = std::make_unique<Tool>(host->getFrame(), this);
  }
  showOnTop(*host);
}

void DesignAid::showWindowMaker() {
  showTool(m_windowMakerHost, m_windowMaker, "Window Maker Host Window");
}

void DesignAid::showWindowTree() {
  showTool(m_windowTreeHost, m_windowTree, "Window Tree Host Window");
}

void DesignAid::showPropertyEditor() {
  if (!isDesignActive()) return;
  const PropertyEditor* const before = m_propertyEditor.get();
  showTool(m_propertyEditorHost, m_propertyEditor, "Property Editor Host Window");
  if (m_propertyEditor.get() != before) {
    // The handlers from createToolHost only hide the window; this one also clears the parameter
    // when the user closes the editor.
    m_propertyEditorHost->closeRequested.connectMember(this, &DesignAid::hidePropertyEditor);
    resourceFolderChanged();
  }
  m_editorVisibleParam->SetValueAsEdit(true);
}

void DesignAid::hidePropertyEditor() {
  if (m_propertyEditorHost) m_propertyEditorHost->hide();
  m_editorVisibleParam->SetValueAsEdit(false);
}

void DesignAid::syncPropertyEditor() {
  if (m_editorVisibleParam->GetValue())
    showPropertyEditor();
  else
    hidePropertyEditor();
}

void DesignAid::togglePropertyEditor() {
  // The parameter changes first and the window follows. With no active design it still turns true,
  // but no editor opens.
  m_editorVisibleParam->SetValueAsEdit(!m_editorVisibleParam->GetValue());
  syncPropertyEditor();
}

}  // namespace UI
