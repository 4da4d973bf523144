#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "Canvas/UI/Basics/CanvasUICodeToken.h"
#include "Canvas/UI/Basics/Geometry.h"
#include "Platform/Desktop/DesktopView.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

class Frame;

namespace Native {

class DragInfo;
class HostWindowCocoa;
class QBFrameView;

/// How a view finds what it shows. Each answer may be null.
class QBFrameViewDelegate {
 public:
  virtual ~QBFrameViewDelegate() = default;

  /// Somebody else has removed the view.
  virtual void qbFrameViewWillDeallocate(QBFrameView& view) = 0;
  virtual void qbFrameViewDidResize(QBFrameView& view) = 0;
  virtual Frame* getFrame() = 0;
  virtual HostWindowCocoa* getHostWindow() = 0;
  virtual std::shared_ptr<CanvasUICodeToken> getCodeToken() = 0;
};

/// The calling code runs inside the user interface for as long as this lives.
class HeldCodeToken : public noncopyable {
 public:
  explicit HeldCodeToken(std::shared_ptr<CanvasUICodeToken> token) : m_token(std::move(token)) {
    if (m_token) m_token->retain();
  }
  ~HeldCodeToken() {
    if (m_token) m_token->release();
  }

 private:
  const std::shared_ptr<CanvasUICodeToken> m_token;
};

/// The Frame of a view, fetched inside its user interface, which is left again when this dies. The Frame may
/// die earlier, at any event that it gets.
class HeldFrame {
 public:
  explicit HeldFrame(const QBFrameView& view);

  explicit operator bool() const { return m_frame != nullptr; }
  Frame* operator->() const { return m_frame; }
  Frame* get() const { return m_frame; }
  /// A host may close the editor already when it hears that its user interface is entered.
  bool viewExists() const { return !m_viewLifetime.expired(); }

 private:
  const std::weak_ptr<const void> m_viewLifetime;
  const HeldCodeToken m_token;
  Frame* const m_frame;
};

/// The view that shows one Frame and feeds it the user's input. The host window makes it, and destroys it at
/// any event.
class QBFrameView : public noncopyable, private Platform::ViewDelegate {
 public:
  /// In a view of the host. Null when that doesn't exist.
  static std::unique_ptr<QBFrameView> embed(void* parentView, const Platform::Rect& rect);
  /// As the content of a window.
  static std::unique_ptr<QBFrameView> fill(Platform::DesktopWindow& window);
  ~QBFrameView() override;

  void setDelegate(QBFrameViewDelegate* delegate);
  QBFrameViewDelegate* getDelegate() const { return m_pDelegate; }

  /// What the rest of the user interface calls the native view.
  Platform::DesktopView& getDesktopView() const { return *m_view; }

  /// True until it is known better.
  bool isMouseInside() const { return m_bMouseInside.value_or(true); }
  /// The view belongs to a panel that floats above all others.
  void setPopup(bool isPopup) { m_bIsPopup = isPopup; }
  bool isPopup() const { return m_bIsPopup; }

  /// Asks the host window's handler. 0 when there is none.
  int64_t customEvent(uint32_t id, void* data);

  /// Draws everything anew.
  void setNeedsDisplay();
  /// The number of the screen on which it was last drawn.
  const checked_value<uint32_t>& getLastDisplayID() const { return m_lastDisplayID; }

 private:
  QBFrameView() = default;

  friend class HeldFrame;
  HeldFrame getFrame() const { return HeldFrame(*this); }
  Point canvasPointForMouseEvent(const Platform::DesktopEvent& event) const;

  // Input
  void mouseEvent(Platform::DesktopView& view, const Platform::DesktopEvent& event) override;
  void mouseDown(const Platform::DesktopEvent& event);
  void mouseUp(const Platform::DesktopEvent& event);
  void mouseMoved(const Platform::DesktopEvent& event);
  void scrollWheel(const Platform::DesktopEvent& event);
  void mouseEntered();
  void mouseExited();
  void sendMouseEvent(unsigned kind, const Platform::DesktopEvent& event, unsigned flags, int delta = 0);
  bool keyEvent(Platform::DesktopView& view, const Platform::DesktopEvent& event) override;
  void focusChanged(Platform::DesktopView& view, bool hasFocus) override;

  // Painting
  void draw(Platform::DesktopView& view, const std::vector<Platform::Rect>& dirty) override;
  void showBitmap(Frame& frame);
  void updateDisplayID();
  Platform::Size limitSize(Platform::DesktopView& view, Platform::Size wanted) override;
  void resized(Platform::DesktopView& view) override;
  void backingScaleChanged(Platform::DesktopView& view) override;
  void removed(Platform::DesktopView& view) override;

  // Drags
  /// Answers an operation of the desktop.
  unsigned offerDrag(Platform::DesktopView& view, Platform::DragSession& drag,
                     bool (Frame::*offer)(const Point&, DragInfo&, unsigned&));
  unsigned dragEntered(Platform::DesktopView& view, Platform::DragSession& drag) override;
  unsigned dragMoved(Platform::DesktopView& view, Platform::DragSession& drag) override;
  void dragExited(Platform::DesktopView& view, Platform::DragSession& drag) override;
  bool dropped(Platform::DesktopView& view, Platform::DragSession& drag) override;

  bool m_bIsPopup = false;
  QBFrameViewDelegate* m_pDelegate = nullptr;
  checked_value<bool> m_bMouseInside;
  /// The last press of the left button came with Control, which makes it one of the right button.
  bool m_bConvertCtrlClick = false;
  checked_value<uint32_t> m_lastDisplayID;
  std::unique_ptr<Platform::DesktopView> m_view;
  /// Tells a handler whether the view still exists.
  std::shared_ptr<const void> m_lifetime = std::make_shared<char>();
};

}  // namespace Native
}  // namespace UI
