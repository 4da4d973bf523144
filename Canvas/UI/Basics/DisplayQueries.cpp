#include "Canvas/UI/Basics/DisplayQueries.h"

#include <cmath>
#include <vector>

#include "Platform/Desktop/DesktopEvent.h"
#include "Platform/Desktop/Screen.h"

namespace UI {

namespace {

constexpr int kMenuBarHeight = 22;

int32_t round(double value) {
  return static_cast<int32_t>(std::round(value));
}

/// What windows may cover of a screen, from the top left corner of the main one.
Rect usableRect(const Platform::Screen& screen, bool isMain) {
  const Platform::Rect frame = Platform::Screen::fromTop(screen.frame);
  Rect rect = Rect::fromSize(round(frame.x), round(frame.y), round(frame.width), round(frame.height));
  if (isMain) rect.top += kMenuBarHeight;
  return rect;
}

int64_t areaOf(const Rect& rect) {
  return int64_t{rect.width()} * rect.height();
}

}  // namespace

Rect GetScreenRectForRect(const Rect& rect) {
  const std::vector<Platform::Screen> screens = Platform::Screen::all();
  if (screens.empty()) return rect;
  // The main screen comes first, so it is the one for a rectangle that no screen shows.
  Rect best = usableRect(screens.front(), true);
  for (size_t index = 1; index < screens.size(); ++index) {
    const Rect other = usableRect(screens[index], false);
    if (areaOf(Rect::intersect(other, rect)) > areaOf(Rect::intersect(best, rect))) best = other;
  }
  return best;
}

Rect ConstrainRectToScreen(const Rect& rect) {
  const Rect screen = GetScreenRectForRect(rect);
  if (screen.isEmpty()) return rect;
  Rect result = rect;
  if (result.width() > screen.width()) result.right = result.left + screen.width() - 1;
  if (result.height() > screen.height()) result.bottom = result.top + screen.height() - 1;
  if (Rect::unite(screen, result) == screen) return result;

  const auto shiftInto = [](int32_t from, int32_t to, int32_t first, int32_t last) {
    if (from < first) return first - from;
    return to > last ? last - to : 0;
  };
  return result.movedBy(shiftInto(result.left, result.right, screen.left, screen.right),
                        shiftInto(result.top, result.bottom, screen.top, screen.bottom));
}

checked_value<bool> Native::capsLockState() {
  return (Platform::currentModifiers() & Platform::kCapsLock) != 0;
}

}  // namespace UI
