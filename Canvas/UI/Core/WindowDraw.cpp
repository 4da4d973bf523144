#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI {

namespace {

/// The context draws for one window as long as this lives.
class DrawingScope {
 public:
  DrawingScope(DrawContext& context, Window* window)
      : m_context(context), m_window(window), m_clip(context.getClipRect()), m_origin(context.getOrigin()) {
    m_window->getCanvas()->pushDrawingWindow(window);
  }
  ~DrawingScope() {
    m_context.setClipRect(m_clip);
    m_context.setOrigin(m_origin);
    m_window->getCanvas()->popDrawingWindow(m_window);
  }
  DrawingScope(const DrawingScope&) = delete;
  DrawingScope& operator=(const DrawingScope&) = delete;

  const Rect& outerClip() const { return m_clip; }

 private:
  DrawContext& m_context;
  Window* const m_window;
  const Rect m_clip;
  const Point m_origin;
};

}  // namespace

void Window::drawChild(DrawContext& context, Window* window) {
  const DrawingScope scope(context, window);
  Rect clip = scope.outerClip();
  if (window->m_parent) clip = Rect::intersect(clip, window->m_parent->getFrameRect());
  context.setOrigin(window->m_framePosition);
  context.setClipRect(Rect::intersect(clip, window->getFrameRect()));
  window->draw(context);
}

void Window::draw(DrawContext& context) {
  const Rect area = getDrawClipRect(context);
  // Drawing may add or remove windows.
  for (size_t index = 0; index < m_children.size(); ++index)
    if (isChildDrawn(m_children[index], area)) drawChild(context, m_children[index]);
}

bool Window::isChildDrawn(const Window* child, const Rect& area) const {
  if (!child->m_visible || child->m_effectiveAlpha == 0) return false;
  const Rect visible = Rect::intersect(child->getFrameRect(), area);
  return visible.right >= visible.left && visible.bottom >= visible.top;
}

Rect Window::getDrawClipRect(DrawContext& context) const {
  return Rect::intersect(context.getClipRect(), getFrameRect());
}

void Window::invalidate(const checked_value<Rect>& rect, bool inFrameCoordinates, bool force) {
  if (!m_frame || (!force && !isVisibleUpTo(nullptr))) return;
  Rect dirty = getFrameRect();
  if (rect && inFrameCoordinates) {
    dirty = *rect;
  } else if (rect) {
    dirty = Rect::intersect({rect->left + m_framePosition.x, rect->right + m_framePosition.x,
                             rect->top + m_framePosition.y, rect->bottom + m_framePosition.y},
                            dirty);
  }
  m_frame->invalidateRect(dirty, true);
}

void Window::repaintNow(const checked_value<Rect>& rect) {
  Rect dirty = getFrameRect();
  if (rect)
    dirty = {rect->left + m_framePosition.x, rect->right + m_framePosition.x, rect->top + m_framePosition.y,
             rect->bottom + m_framePosition.y};
  m_frame->invalidateRect(dirty, false);
  m_frame->paintDirtyRegions(true);
}

void Window::notifyPaletteChanged(bool recursive) {
  if (recursive)
    for (size_t index = 0; index < m_children.size(); ++index) m_children[index]->notifyPaletteChanged(true);
  paletteChanged();
  if (m_visible) invalidate();
}

}  // namespace UI
