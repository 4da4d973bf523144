#include "Canvas/UI/Basics/HotDraw.h"

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Basics/KeyCodes.h"
#include "Platform/Desktop/Screen.h"
#include "qBBase/Util/Random.h"

namespace UI {

namespace {

/// The upper left corner of the main screen.
bool isMouseInCorner() {
  constexpr double kExtent = 20;
  const Platform::Point mouse = Platform::Screen::mouseLocation();
  const Platform::Rect pixel = Platform::Screen::fromTop({mouse.x, mouse.y, 1, 1});
  return pixel.x >= 0 && pixel.x < kExtent && pixel.y >= 0 && pixel.y < kExtent;
}

}  // namespace

bool isHotDrawActive(uint32_t mode) {
  switch (mode) {
    case kHotDrawCapsLock:
      return IsCapsLockOn();
    case kHotDrawCursor:
      return isMouseInCorner();
    default:
      return mode == kHotDrawOn;
  }
}

uint32_t nextHotDrawColor() {
  static Util::RandomGenerator generator;
  return 0xFF000000 | (50 + generator.Next() % 205) << 16;
}

}  // namespace UI
