#include "Canvas/UI/Widgets/Containers/Splitter.h"

#include "Canvas/UI/Core/Cursor.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI {

namespace {

constexpr unsigned kBarThickness = 3;

}  // namespace

Splitter::Splitter(Frame* frame, Window* parent, const String& name, Orientation orientation, bool live)
    : Window(frame, parent, name), m_orientation(orientation), m_live(live) {
  const bool horizontal = orientation == kHorizontal;
  setCursor(Cursor(horizontal ? CursorKind::ResizeWE : CursorKind::ResizeNS));
  if (horizontal)
    setWidth(kBarThickness);
  else
    setHeight(kBarThickness);
}

void Splitter::draw(DrawContext& context) {
  context.fillRect({0, static_cast<int>(getWidth()) - 1, 0, static_cast<int>(getHeight()) - 1}, 1, 0xFFFFFFFF,
                   getEffectiveAlpha());
}

int Splitter::along(const Point& point) const {
  return m_orientation == kHorizontal ? point.x : point.y;
}

void Splitter::report(const Point& point) {
  const WindowGuard self(this);
  moved(this, along(point) - m_grab + along({getRect().left, getRect().top}));
  if (self.isAlive()) repositioned();
}

bool Splitter::leftMouseDown(const Point& point, unsigned) {
  getFrame()->setCapture(this);
  m_grab = along(point);
  m_dragging = true;
  return true;
}

bool Splitter::mouseMove(const Point& point, unsigned) {
  if (getFrame()->getCapture() != this || !m_dragging) return false;
  if (m_live) report(point);
  return true;
}

/// The release may come from another window that took the mouse: then the bar stays where it is.
bool Splitter::leftMouseUp(const Point& point, unsigned) {
  if (getFrame()->getCapture() != this) return true;
  const bool dropped = m_dragging && !getFrame()->isCaptureBeingTaken();
  m_dragging = false;
  if (!getFrame()->isCaptureBeingTaken()) getFrame()->releaseCapture();
  if (dropped && !m_live) report(point);
  return true;
}

}  // namespace UI
