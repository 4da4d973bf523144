#pragma once

#include <memory>
#include <vector>

#include "Canvas/UI/Core/Application.h"
#include "qBBase/Util/noncopyable.h"

/// What the desktop asks of a program of its own: to open documents and to end. The Application makes it; a
/// plug-in never has one. Main thread only.
class QBApplicationDelegate : public ApplicationDelegate, public noncopyable {
 public:
  /// Listens for the system's wish to end the program, until it is destroyed.
  QBApplicationDelegate();
  ~QBApplicationDelegate() override;

  void setApplicationMainWindow(UI::ApplicationMainWindow* window) override { m_pMainWindow = window; }
  UI::ApplicationMainWindow* applicationMainWindow() const { return m_pMainWindow; }

  /// Hands the paths to the main window. Without one they wait for it until the next turn of the run loop,
  /// and then for `dealWithPendingOpenedFiles`.
  void openFiles(const std::vector<String>& paths);
  void dealWithPendingOpenedFiles();
  const std::vector<String>& pendingOpenedPaths() const { return m_pPendingOpenedPaths; }

  /// An item of the application's menu was chosen; `tag` is the number in the main window's menu bar.
  void invokeQBNativeMenuHandler(unsigned tag);
  /// Whether items can be chosen now.
  bool validateMenuItem() const;
  /// Ends the application when nobody objects.
  void qbQuit();

 private:
  /// All arguments that are no options.
  void openFilesOfCommandLine();
  void handOver(const std::vector<String>& paths);

  UI::ApplicationMainWindow* m_pMainWindow = nullptr;
  std::vector<String> m_pPendingOpenedPaths;
  class TerminationSignal;
  std::unique_ptr<TerminationSignal> m_termination;
  const std::shared_ptr<const void> m_lifetime = std::make_shared<char>();
};
