#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/String.h"

namespace UI {

class DIBits;
class Frame;

// Pictures of what a Frame shows, for the design tools. Main thread only.

/// How `saveScreenshot` talks to the user. All three must be set.
struct ScreenshotDialogs {
  struct SavePanel {
    String title;
    String folder;
    String fileName;
    /// "Screenshots (*.png)"
    String description;
    String pattern;
  };

  /// The path to save under; empty when the user cancelled.
  std::function<String(const SavePanel& panel)> choosePath;
  /// Yes or no; "No" is the default button.
  std::function<bool(const String& title, const String& question)> ask;
  std::function<void(const String& title, const String& message)> showError;
};

/// A copy of a part of the Frame, in device pixels and opaque. `rect` is in the Frame's coordinates; what
/// lies outside is left out. Null when the Frame was never painted or the rectangle is empty.
std::shared_ptr<DIBits> grabFrameBits(const Frame& frame, const Rect& rect);

/// Asks where to save that part as a PNG file, and does so. The folder and the name are offered again the
/// next time. The Frame may end while the user is asked.
void saveScreenshot(const Frame& frame, const Rect& rect, const ScreenshotDialogs& dialogs);

/// Copies that part to the clipboard, without the marks of the design tools.
void renderFrameToBits(Frame& frame, const Rect& rect);

/// 0xFFRRGGBB of a pixel on the screen, from the upper left corner of the primary screen; opaque black where
/// there is none.
uint32_t grabScreenPixels(const Point& point);
/// The same for several pixels near each other, all of one moment.
std::vector<uint32_t> grabScreenPixels(const std::vector<Point>& points);

}  // namespace UI
