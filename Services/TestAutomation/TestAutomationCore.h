#pragma once

#include <cstdint>
#include <memory>

#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {
class ApplicationMainWindow;
class Canvas;
class Window;
}  // namespace UI
namespace Util {
class DynamicLibrary;
}

/// The bridge to an outside test driver, which asks about windows, operates lists and runs console commands.
/// The driver comes with a library of its own. It is loaded only when the preference "EnableTestAutomation"
/// of the maker's products asks for it, and only from a bundle that nobody but root and the user can change.
///
/// One for the process, whichever instance started it. Main thread only. Without a driver every function but
/// `Start` does nothing.
namespace TestAutomation {

class RPCResponse;

/// The main window of a plug-in's editor, as the driver sees it.
class MainWindow {
 public:
  /// `widget` is null for requests about the plug-in as a whole. True when handled.
  virtual bool handleAutomationRequest(const String& request, UI::Window* widget, RPCResponse* response) = 0;
  virtual void executeConsoleCommand(const String& line) = 0;

 protected:
  ~MainWindow() = default;
};

/// Called before the first editor is built. The driver finds its server by the name.
void Start(const String& name);
/// Answers the requests that wait.
void Poll();

/// The newest of each kind counts; null when one goes.
void RegisterCanvas(UI::Canvas* canvas);
void RegisterApplicationMainWindow(UI::ApplicationMainWindow* window);
void RegisterMainPluginWindow(MainWindow* window);

/// The words go to the server.
void Shutdown(uint64_t word0, uint64_t word1, uint64_t word2, uint64_t word3, uint64_t word4);

class RPCServer;

/// Holds the library and its server. It exists only while there are both.
class TestAutomationCore : public noncopyable {
 public:
  TestAutomationCore();
  ~TestAutomationCore();

  /// False when there is no driver to talk to. A server that can't listen is kept, but answers nothing.
  bool LoadServer(const String& name);
  RPCServer* getServer() const { return m_server.get(); }

 private:
  struct Destroy {
    void operator()(RPCServer* server) const;
  };

  std::unique_ptr<Util::DynamicLibrary> m_library;
  std::unique_ptr<RPCServer, Destroy> m_server;
};

}  // namespace TestAutomation
