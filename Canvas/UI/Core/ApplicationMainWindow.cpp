#include "Canvas/UI/Core/ApplicationMainWindow.h"

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Application.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/RPCServer.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/TextUtil.h"

namespace UI {

namespace {

/// Tells the desktop and the test driver which window is the main one; null for none.
void announce(ApplicationMainWindow* window) {
  Application* const application = Application::instance();
  if (application && application->getDelegate()) application->getDelegate()->setApplicationMainWindow(window);
  if (const auto report = testAutomationHooks().applicationMainWindowChanged) report(window);
}

}  // namespace

ApplicationMainWindow::ApplicationMainWindow(const Object& owner, Native::HostWindow* hostWindow)
    : Window(hostWindow->getFrame(), nullptr, String("%1 Main Window").Arg(owner.GetName())),
      m_hostWindow(hostWindow) {
  announce(this);
}

ApplicationMainWindow::~ApplicationMainWindow() {
  announce(nullptr);
}

void ApplicationMainWindow::placeHostWindow(Native::HostWindow* hostWindow, Frame*& frame,
                                            const Placement& placement) {
  const Rect outer = Native::PlatformSupport::frameRectForContentRect(placement.contentRect, false,
                                                                      placement.style, placement.title);
  hostWindow->restoreGeometry(nullptr, nullptr, placement.title, outer, placement.maximized, false,
                              placement.style, placement.positionOnly, placement.constrainToScreen);
  if (Application::instance()) Application::instance()->setMainNativeWindow(hostWindow->getNativeView());
  if (!placement.hidden) hostWindow->show(true);
  frame = hostWindow->getFrame();
}

void ApplicationMainWindow::startUpdates(unsigned intervalMs) {
  m_hostWindow->setTimerInterval(intervalMs);
  getFrame()->setDrawingEnabled(true);
}

bool ApplicationMainWindow::handleConfigFileRequest(const String& request, Window* widget,
                                                    TestAutomation::RPCResponse* reply) {
  std::vector<String> fields = Util::SplitString('|', request);
  if (fields.empty()) return false;
  const String command = fields[0];
  fields.resize(3);
  Util::ConfigFile* const preferences =
      Application::instance() ? Application::instance()->getConfigFile() : nullptr;
  if (preferences && command == "SetConfigFileProperty") {
    preferences->SetString(fields[1], fields[2]);
    return true;
  }
  if (preferences && command == "GetConfigFileProperty") {
    reply->setString(preferences->GetString(fields[1], String()).CStr(), "value");
    return true;
  }
  return handleApplicationRequest(request, widget, reply);
}

bool ApplicationMainWindow::handleApplicationRequest(const String&, Window*, TestAutomation::RPCResponse*) {
  return false;
}

}  // namespace UI
