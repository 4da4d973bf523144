#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "Canvas/UI/Core/HostWindow.h"
#include "Platform/Desktop/DesktopWindow.h"

namespace UI::Native {

class QBFrameDelegate;
class QBFrameView;

/// The bits of `Platform::WindowStyle` for these trimmings.
unsigned styleMaskForWindowStyle(const HostWindowStyle& style);

/// A window of the user interface's own.
class QBWindow : public Platform::DesktopWindow {
 public:
  using DesktopWindow::DesktopWindow;

  /// Screen readers pass over it and see only what it contains.
  void setAccessibilityIgnored(bool ignored) { m_bIgnored = ignored; }
  bool accessibilityIsIgnored() const { return m_bIgnored; }

 private:
  bool m_bIgnored = false;
};

/// One that accompanies others. Without a border it floats above everything, menus included.
class QBPanel : public QBWindow {
 public:
  QBPanel(const Platform::Rect& contentRect, unsigned style);
};

/// A host window on the desktop of `Platform/`, which has the views, delegates and upward coordinates of
/// Cocoa on every system, X11 included: hence the name, here and wherever else it occurs. Where its
/// operations speak of the window, that is the one around its view: its own, or that of the host.
class HostWindowCocoa : public HostWindow {
 public:
  HostWindowCocoa(Canvas* canvas, const String& name, Frame* frame, Util::ConfigFile* configFile);
  ~HostWindowCocoa() override;

  /// The first open one whose window has this number on the display; null when there is none.
  static HostWindowCocoa* findByWindowNumber(uint32_t number);
  /// The open one with this view, whose pointer may be of any age; null when there is none.
  static HostWindowCocoa* findByView(const void* nativeView);

  QBFrameView* getFrameView() const { return m_frameView.get(); }
  const HostWindowStyle& getStyle() const { return style; }
  /// What the owner's handler answers, or its callback; 0 without either.
  int64_t handleCustomEvent(uint32_t id, void* data);

  void createNative(void* ownerView, void* parentView, const String& title) override;
  void destroyNative(bool closeWindow) override;
  void releaseNativeResources() override {}
  void close() override;
  void closeLater() override;
  void onNativeViewAttached() override {}

  void setFrameRect(int left, int top, int width, int height) override;
  Rect getFrameRect() override;
  Rect getStoredRect() override { return m_place; }
  Point getScreenPosition() override;
  Point getScreenPositionIfOpen() override { return getScreenPosition(); }
  void updateFrameRectFromNative() override;
  void setContentSize() override;
  void setResizable(bool resizable, bool force) override;

  bool isMaximized() override;
  void setMaximized(bool maximize) override;
  void minimize() override;
  void restoreFromDock() override;
  void toggleFullScreen() override;
  bool isFullScreen() override;

  void show(bool activate) override;
  void hide() override;
  void orderFront() override;
  void bringToFront(bool showFirst, bool activate) override;
  void sendToBack(bool showFirst, bool makeKey) override;
  bool isMainWindow() override;
  /// Stays above the window of that view.
  void setParentWindow(void* view) override;

  String getTitle() override;
  void setTitle(const String& title, bool edited) override;
  void setRepresentedFile(const String& path) override;

  float getBackingScaleFactor() override;
  checked_value<float> getRefreshRate() override;
  void invalidateRect(const Rect& rect) override;

  bool isMouseInside() override;
  void setCustomEventHandler(boost::function<unsigned long(unsigned long, unsigned long)> handler,
                             std::vector<unsigned> codes) override;
  void setCustomEventCallback(unsigned long (*callback)(void*, unsigned long, unsigned long), void* context,
                              std::vector<unsigned> codes) override;
  void acceptFileDrops() override;
  void acceptDataDrops(const std::set<String>& typeNames) override;
  void startFileDrag(const String& path, const Point& screenPosition, const DIBSection& image,
                     const Point& hotSpot) override;
  void startDataDrag(DragSource& source) override;

 private:
  friend class QBFrameDelegate;
  friend class QBWindowDelegate;

  void embedView(void* parentView);
  void openWindow(void* ownerView);
  void applyTitleButtons();
  void applyParentLevel();
  void registerDragTypes();
  void reportWindowEvent(const char* event);
  /// The window around the view; null without a view.
  Platform::DesktopWindow* window() const;

  /// The pasteboard's names of what the Frame's windows take.
  std::vector<std::string> dataDragTypes;
  /// Shared with its own calls, which may end this host window.
  std::shared_ptr<QBFrameDelegate> delegate;
  /// May be gone.
  void* parentView = nullptr;
  /// Where it stands, or goes back to while it fills the screen.
  Rect m_place;
  std::unique_ptr<QBWindow> m_window;
  std::unique_ptr<QBFrameView> m_frameView;
};

}  // namespace UI::Native
