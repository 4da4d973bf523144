#pragma once

#include <memory>

#include "Canvas/UI/Native/HostWindowCocoa.h"
#include "Canvas/UI/Native/QBFrameView.h"
#include "Platform/Desktop/DesktopWindow.h"

namespace UI::Native {

/// Links a view to its host window. The window may go at any event, and lets go of the delegate then; the
/// delegate stays until the call has returned.
class QBFrameDelegate : public QBFrameViewDelegate, public std::enable_shared_from_this<QBFrameDelegate> {
 public:
  explicit QBFrameDelegate(HostWindowCocoa* hostWindow)
      : m_pHostWindow(hostWindow), m_pToken(hostWindow->getCodeToken()) {}

  /// From here on there is neither window nor Frame.
  void forgetHostWindow() { m_pHostWindow = nullptr; }

  void qbFrameViewWillDeallocate(QBFrameView& view) override;
  void qbFrameViewDidResize(QBFrameView& view) override;
  Frame* getFrame() override { return m_pHostWindow ? m_pHostWindow->getFrame() : nullptr; }
  HostWindowCocoa* getHostWindow() override { return m_pHostWindow; }
  std::shared_ptr<CanvasUICodeToken> getCodeToken() override { return m_pToken; }

 private:
  HostWindowCocoa* m_pHostWindow;
  const std::shared_ptr<CanvasUICodeToken> m_pToken;
};

/// The same for a window of the user interface's own, of which it also hears what happens to it.
class QBWindowDelegate : public QBFrameDelegate, public Platform::WindowDelegate {
 public:
  using QBFrameDelegate::QBFrameDelegate;

  /// The window tells what the view would.
  void qbFrameViewWillDeallocate(QBFrameView&) override {}

  bool shouldClose(Platform::DesktopWindow& window) override;
  void willClose(Platform::DesktopWindow& window) override;
  Platform::Size willResize(Platform::DesktopWindow& window, Platform::Size wanted) override;
  void resized(Platform::DesktopWindow& window) override;
  void moved(Platform::DesktopWindow& window) override;
  void becameKey(Platform::DesktopWindow& window) override;
  void resignedKey(Platform::DesktopWindow& window) override;
  void enteredFullScreen(Platform::DesktopWindow& window) override;
  void leftFullScreen(Platform::DesktopWindow& window) override;
  bool keyEvent(Platform::DesktopWindow& window, const Platform::DesktopEvent& event) override;
};

}  // namespace UI::Native
