#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "Platform/Desktop/DesktopEvent.h"
#include "Platform/Desktop/DisplayBackend.h"

namespace Platform {

struct HeadlessDesktop;

/// A desktop in memory: windows are composed into pictures that can be read, and input comes from whoever
/// calls the operations below. It is there when there is no display, and tests install one of their own.
///
/// What the user and the host do here waits until the main run loop is pumped, and then happens one after the
/// other. So a whole conversation with a menu or a dialog can be written down before the call that opens it:
///
///     desktop.click(120, 60);
///     desktop.press(kKeyEscape);
///     menu.popUp(view, {100, 100});
///
/// Positions are pixels from the upper left corner of the screen, as in the pictures. Main thread only.
class HeadlessBackend : public DisplayBackend {
 public:
  struct Options {
    /// The primary one first. None: one of 1440 by 900.
    std::vector<PixelRect> screens;
    double backingScale = 1;
    double refreshRate = 60;
    /// Somebody answers dialogs and menus. Not so when there just is no display.
    bool hasUser = true;
  };

  /// Makes a fresh desktop the one of the process. Windows of the earlier one are gone for their owners as if
  /// the display had died.
  static HeadlessBackend& install(Options options);
  static HeadlessBackend& install() { return install(Options()); }

  explicit HeadlessBackend(Options options);
  ~HeadlessBackend() override;

  /// Does something of the caller's own between two steps, such as taking a picture of an open menu.
  void then(std::function<void()> step);
  /// Lets that much time go by between two steps, for what counts as a double click.
  void pause(unsigned milliseconds);

  // Mouse -------------------------------------------------------------------------------------------------

  void moveMouse(int x, int y);
  void pressMouse(MouseButton button = MouseButton::Left);
  void releaseMouse(MouseButton button = MouseButton::Left);
  /// Moves there, presses and releases.
  void click(int x, int y, MouseButton button = MouseButton::Left);
  /// The same in the topmost window, whichever it is by then: from its upper left corner, or from its lower
  /// right one where a number is negative.
  void clickInFront(int x, int y, int times = 1);
  /// Moves to the first place, presses, moves to the second and releases.
  void drag(int fromX, int fromY, int toX, int toY);
  /// In notches, upwards and to the left.
  void wheel(double deltaY, double deltaX = 0);
  /// As a touch pad does, in points.
  void scroll(double deltaY, double deltaX = 0, bool isMomentum = false);

  // Keyboard ----------------------------------------------------------------------------------------------

  /// Modifier bits held from the next event on.
  void setModifiers(unsigned modifiers);
  void keyDown(char32_t character, bool isRepeat = false);
  void keyUp(char32_t character);
  /// Both.
  void press(char32_t character);
  /// Every character of a text, with Shift where a keyboard would need it.
  void type(const std::string& text);

  // Drags from other programs -------------------------------------------------------------------------------

  /// Drags things from outside to a place. Drop them, or take them away again.
  void dragIn(int x, int y, std::vector<Pasteboard::Item> items, unsigned operations = 1);
  void dropHere();
  void dragAway();
  /// The answers to the last drag: what a drop would do, and whether it was taken.
  unsigned dragOperation() const;
  bool wasDropTaken() const;

  // The host ----------------------------------------------------------------------------------------------

  /// A window of another program, into which editors can be embedded: cast its number to a pointer.
  uint32_t createHostWindow(const PixelRect& frame);
  void moveHostWindow(uint32_t window, const PixelRect& frame);
  /// With everything in it, as when the host dies.
  void destroyHostWindow(uint32_t window);
  /// The keys that reached this host window.
  std::vector<DesktopEvent> keysOfHost(uint32_t window) const;
  /// As if the user pressed a window's close button.
  void closeByUser(uint32_t window);
  /// As if the user had dragged its border: the content's new size.
  void resizeByUser(uint32_t window, int width, int height);
  /// The display goes away under everybody.
  void die();

  // Pictures ----------------------------------------------------------------------------------------------

  struct Picture {
    int width = 0;
    int height = 0;
    /// 0xFFRRGGBB, row after row from the top.
    std::vector<uint32_t> pixels;
    uint32_t at(int x, int y) const { return pixels[size_t(y) * width + x]; }
  };
  /// Pumps the run loop until all input has been handled and everything is drawn.
  void settle();
  /// One window with what is embedded in it, even where others cover it. Empty when there is no such window.
  Picture pictureOf(uint32_t window) const;
  Picture pictureOfScreen() const;
  /// How many pixels were drawn since the last call.
  uint64_t takeDrawnPixels();
  /// Of the content on the screen; empty when there is no such window.
  PixelRect frameOf(uint32_t window) const;
  /// Which windows are shown, the topmost first.
  std::vector<uint32_t> windowsOnScreen() const;

  // What the desktop stands on ------------------------------------------------------------------------------

  bool isAlive() const override;
  void shutDown() override;
  bool hasUser() const override;
  int descriptor() const override;
  bool collect() override;
  void flush() override {}
  std::unique_ptr<Surface> createSurface(const SurfaceRequest& request, SurfaceClient& client) override;
  std::unique_ptr<Surface> wrapSurface(uint32_t id) override;
  uint32_t topLevelOf(uint32_t surface) const override;
  uint32_t topLevelAt(int x, int y) const override;
  uint32_t surfaceAt(int x, int y) const override;
  uint32_t focusedSurface() const override;
  std::vector<ScreenInfo> screens() const override;
  double backingScale() const override;
  Pointer pointer() const override;
  std::vector<uint32_t> readScreen(const PixelRect& area) const override;
  bool hasCursor(DesktopCursor::Shape shape) const override;
  Pasteboard& pasteboard() override;
  unsigned runDrag(Surface& from, const DragSource& source) override;
  void beep() override;

 private:
  /// Outlives this for the sake of surfaces whose owners still hold them.
  std::shared_ptr<HeadlessDesktop> m_desktop;
};

}  // namespace Platform
