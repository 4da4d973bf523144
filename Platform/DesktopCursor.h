#pragma once

#include <cstdint>
#include <memory>

namespace Platform {

/// A shape of the mouse pointer. Main thread only.
class DesktopCursor {
 public:
  enum class Shape {
    Arrow,
    PointingHand,
    OpenHand,
    ClosedHand,
    ResizeUpDown,
    ResizeLeftRight,
    ResizeNESW,
    ResizeNWSE,
    IBeam,
    IBeamVertical,
    Crosshair,
  };

  virtual ~DesktopCursor() = default;

  /// The desktop's own; the same object every time. Null when its theme has none, which never happens for the
  /// arrow.
  static std::shared_ptr<const DesktopCursor> standard(Shape shape);
  /// From words 0xAARRGGBB, not premultiplied, row after row from the top; the hot spot counts from the upper
  /// left corner. Null for an impossible size.
  static std::shared_ptr<const DesktopCursor> fromPixels(const uint32_t* pixels, int width, int height,
                                                         int hotX, int hotY);

  /// The one that the process shows over its windows. It is the arrow until one is set, and again when the
  /// pointer comes from outside.
  static const DesktopCursor& current();
  static void setCurrent(std::shared_ptr<const DesktopCursor> cursor);
};

}  // namespace Platform
