#include "Canvas/UI/Native/QBApplicationDelegate.h"

#include <signal.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <atomic>
#include <utility>

#include "Canvas/UI/Core/ApplicationMainWindow.h"
#include "Canvas/UI/Core/Menu.h"
#include "Platform/Desktop/DesktopWindow.h"
#include "Platform/Desktop/Panel.h"
#include "Platform/RunLoop.h"
#include "qBBase/Util/Path.h"

/// Turns SIGTERM into input of the main run loop.
class QBApplicationDelegate::TerminationSignal {
 public:
  explicit TerminationSignal(std::function<void()> requested)
      : m_event(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {
    s_event = m_event;
    struct sigaction action = {};
    action.sa_handler = [](int) {
      const uint64_t one = 1;
      [[maybe_unused]] const ssize_t written = write(s_event, &one, sizeof one);
    };
    sigaction(SIGTERM, &action, &m_previous);
    Platform::RunLoop::main().addInput(m_event, [event = m_event, requested = std::move(requested)] {
      uint64_t count;
      if (read(event, &count, sizeof count) != sizeof count) return false;
      requested();
      return true;
    });
  }
  ~TerminationSignal() {
    sigaction(SIGTERM, &m_previous, nullptr);
    Platform::RunLoop::main().removeInput(m_event);
    close(m_event);
  }

 private:
  static inline std::atomic<int> s_event = -1;

  const int m_event;
  struct sigaction m_previous = {};
};

QBApplicationDelegate::QBApplicationDelegate()
    : m_termination(std::make_unique<TerminationSignal>([this] { qbQuit(); })) {
  Platform::RunLoop::main().post([this, alive = std::weak_ptr(m_lifetime)] {
    if (!alive.expired()) openFilesOfCommandLine();
  });
}

void QBApplicationDelegate::openFilesOfCommandLine() {
  const Application* const application = Application::instance();
  if (!application) return;
  std::vector<String> paths;
  const std::vector<String>& arguments = application->getArguments();
  for (size_t index = 1; index < arguments.size(); ++index)
    if (!arguments[index].StartsWith("-")) paths.push_back(Util::Path::ExpandHome(arguments[index]));
  if (!paths.empty()) openFiles(paths);
}

QBApplicationDelegate::~QBApplicationDelegate() = default;

void QBApplicationDelegate::handOver(const std::vector<String>& paths) {
  m_pMainWindow->PathsOpened(paths);
}

void QBApplicationDelegate::openFiles(const std::vector<String>& paths) {
  if (m_pMainWindow) return handOver(paths);
  const bool isWaiting = !m_pPendingOpenedPaths.empty();
  m_pPendingOpenedPaths.insert(m_pPendingOpenedPaths.end(), paths.begin(), paths.end());
  if (isWaiting) return;
  Platform::RunLoop::main().post([this, alive = std::weak_ptr(m_lifetime)] {
    if (!alive.expired()) dealWithPendingOpenedFiles();
  });
}

void QBApplicationDelegate::dealWithPendingOpenedFiles() {
  if (!m_pMainWindow || m_pPendingOpenedPaths.empty()) return;
  handOver(std::exchange(m_pPendingOpenedPaths, {}));
}

void QBApplicationDelegate::invokeQBNativeMenuHandler(unsigned tag) {
  if (!m_pMainWindow) return Platform::beep();
  if (UI::Native::Menu* const menu = m_pMainWindow->getHostWindow()->getMenu()) menu->invokeItem(tag);
}

bool QBApplicationDelegate::validateMenuItem() const {
  const Platform::DesktopWindow* const window = Platform::DesktopWindow::mainWindow();
  return !window || !window->isModalPanel();
}

void QBApplicationDelegate::qbQuit() {
  if (Application* const application = Application::instance()) application->quit();
}
