#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Platform/Desktop/DisplayBackend.h"
#include "Platform/X11/X11Display.h"
#include "Platform/X11/X11SharedPixels.h"

namespace Platform {

/// A window on an X server: embedded in another one, perhaps of another program, or on the desktop.
class X11Window : public Surface {
 public:
  X11Window(std::shared_ptr<X11Display> display, const SurfaceRequest& request, SurfaceClient& client);
  /// Another program's.
  X11Window(std::shared_ptr<X11Display> display, xcb_window_t foreign);
  ~X11Window() override;

  /// False when it couldn't be made.
  bool exists() const { return m_id; }
  SurfaceClient* client() const { return m_client; }
  /// May destroy the window.
  void handle(const X11Event& event);
  /// Many changes of place may have come at once; this tells the last one. May destroy the window.
  void tellPlace();
  /// It has the keyboard, and a mouse button went down outside of the editor. The host means to use the
  /// keyboard itself then, but only some window managers give it back.
  void pressedOutside(xcb_timestamp_t time);
  bool isPlaceChanged() const { return m_isPlaceChanged; }
  /// The server has removed it, or is gone itself. May destroy the window.
  void forget();
  /// The host's window whose drags come here; 0 for none.
  xcb_window_t proxiedWindow() const { return m_proxied; }

  uint32_t id() const override { return m_id; }
  void place(const PixelRect& frame) override;
  PixelRect screenFrame() const override;
  void show(bool wantsKeys) override;
  void hide() override;
  bool isViewable() override;
  void put(const PixelBuffer& picture, const std::vector<PixelRect>& parts) override;
  void fill(uint32_t colour, const std::vector<PixelRect>& parts) override;
  void setCursor(const DesktopCursor& cursor) override;
  void passMouseOn() override;
  void takeFocus(uint32_t time) override;
  void returnFocus() override;
  bool grabInput() override;
  void releaseInput() override;
  void passKeyOn(const SurfaceInput& key) override;
  void acceptDrags(bool accept) override;

  void raise() override;
  void lower() override;
  void activate() override;
  void setPopup(bool isPopup) override;
  void setLevel(int level) override;
  void setOwner(uint32_t surface) override;
  void setTitle(const std::string& title) override;
  void setSizeLimits(int minWidth, int minHeight, int maxWidth, int maxHeight) override;
  void setStyle(unsigned style) override;
  /// Says what the window manager is to put around a window.
  static void tellStyle(X11Connection& server, xcb_window_t window, unsigned style);
  void setAlpha(float alpha) override;
  bool isZoomed() const override;
  void setZoomed(bool zoomed) override;
  bool isMinimized() const override;
  void setMinimized(bool minimized) override;
  bool isFullScreen() const override;
  void setFullScreen(bool fullScreen) override;

 private:
  X11Connection& server() const { return *m_display->connection; }
  bool isEmbedded() const { return m_parent; }
  /// Whether a window manager gives the keyboard from window to window.
  bool isManaged() const;
  void create(const SurfaceRequest& request);
  void announce(unsigned style);
  void selectEvents(bool withKeys);
  /// Who is to get the keyboard back from an embedded window that has taken it from `before`; 0 for the
  /// host's outermost window.
  xcb_window_t whereFocusReturns(xcb_window_t before) const;
  void giveFocusBack(xcb_timestamp_t time);
  void raisePopups();
  void handleButton(const xcb_button_press_event_t& event, bool isPress);
  void handleMove(const xcb_motion_notify_event_t& event);
  void handleCrossing(const xcb_enter_notify_event_t& event, bool isEnter);
  void handleKey(const xcb_key_press_event_t& event, bool isPress);
  void handleFocus(const xcb_focus_in_event_t& event, bool isIn);
  void handleMessage(const xcb_client_message_event_t& event);
  void putShared(const PixelBuffer& picture, const std::vector<PixelRect>& parts);
  void putCopied(const PixelBuffer& picture, const PixelRect& part);
  void waitUntilRead();
  void becomeProxy();
  void stopBeingProxy();
  void setState(const std::vector<const char*>& names, bool on);
  bool hasState(const char* name) const;
  void tellManager(xcb_atom_t type, const std::vector<uint32_t>& data);
  void configure(uint16_t what, const std::vector<uint32_t>& values);

  std::shared_ptr<X11Display> m_display;
  SurfaceClient* m_client = nullptr;
  xcb_window_t m_id = 0;
  xcb_window_t m_parent = 0;
  xcb_gcontext_t m_context = 0;
  PixelRect m_frame;
  /// Number of the request that has placed the window last.
  uint32_t m_lastPlacing = 0;
  bool m_isPlaceChanged = false;
  bool m_isShown = false;
  bool m_passesMouseOn = false;
  bool m_isPopup = false;
  /// Since a popup has been shown.
  int m_raises = 0;
  bool m_hasFocus = false;
  xcb_window_t m_focusBefore = 0;
  bool m_acceptsDrags = false;
  xcb_window_t m_proxied = 0;
  int m_limits[4] = {};
  bool m_isViewable = true;
  std::chrono::steady_clock::time_point m_askedWhetherViewable;
  std::unique_ptr<X11SharedPixels> m_memory;
  /// Answered once the server has read the pixels.
  std::optional<xcb_get_input_focus_cookie_t> m_reading;
};

}  // namespace Platform
