#pragma once

#include <vector>

#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Core/Window.h"

namespace UI {

/// The main window of a stand-alone `Application`. The desktop's requests to open documents end here, and so
/// do those of a test driver that are meant for the program as a whole.
class ApplicationMainWindow : public Window {
 public:
  /// Becomes a top-level window of the host window's Frame, called "<name of the owner> Main Window".
  ApplicationMainWindow(const Object& owner, Native::HostWindow* hostWindow);
  ~ApplicationMainWindow() override;

  struct Placement {
    Rect contentRect;
    HostWindowStyle style;
    String title;
    bool maximized = false;
    /// Only the place is restored, not the size.
    bool positionOnly = false;
    bool constrainToScreen = true;
    bool hidden = false;
  };
  /// Opens the host window where it was last seen, or else around the content rectangle. The application ends
  /// with it. Gives its Frame.
  static void placeHostWindow(Native::HostWindow* hostWindow, Frame*& frame, const Placement& placement);

  /// Windows are built: from now on the Canvas ticks and the Frame is painted.
  void startUpdates(unsigned intervalMs);

  /// "SetConfigFileProperty|key|value" and "GetConfigFileProperty|key" work on the application's preferences.
  /// Everything else goes to `handleApplicationRequest`. Answers whether the request was handled.
  bool handleConfigFileRequest(const String& request, Window* widget, TestAutomation::RPCResponse* reply);
  virtual bool handleApplicationRequest(const String& request, Window* widget,
                                        TestAutomation::RPCResponse* reply);
  /// For programs with a console of their own.
  virtual void executeConsoleCommand(const String& /*line*/) {}

  Native::HostWindow* getHostWindow() const { return m_hostWindow; }

  /// The paths of documents that the user wants to open.
  Signal<const std::vector<String>&> PathsOpened;

 private:
  Native::HostWindow* m_hostWindow;
};

}  // namespace UI
