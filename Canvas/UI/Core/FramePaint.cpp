#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Basics/HotDraw.h"
#include "Canvas/UI/Core/DesignTools.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "qBBase/Util/ScopedValue.h"

namespace UI {

namespace {

void visitForNewScale(Window* window) {
  const std::vector<Window*>& children = window->getChildren();
  for (size_t index = children.size(); index-- > 0;)
    if (index < children.size()) visitForNewScale(children[index]);
  window->scaleFactorChanged();
  window->layout();
}

}  // namespace

void Frame::invalidateRect(const Rect& rect, bool notifyHost) {
  const Rect area = Rect::intersect(rect, m_viewRect);
  if (area.isEmpty()) return;
  m_dirty.add(area);
  if (!m_nativeView || !m_hostWindow) return;
  m_hostWindow->invalidateRect(area);
  if (notifyHost) requestUpdate();
}

void Frame::paintRectNow(const Rect& rect) {
  const Rect area = Rect::intersect(rect, m_viewRect);
  if (area.isEmpty()) return;
  m_dirty.append(area);
  paintDirtyRegions(false);
}

void Frame::requestUpdate() {
  if (m_nativeView && m_hostWindow) m_hostWindow->onNativeViewAttached();
}

void Frame::scaleFactorDidChange() {
  invalidateRect({0, static_cast<int>(m_width) - 1, 0, static_cast<int>(m_height) - 1}, true);
  for (size_t index = 0; index < m_windows.size(); ++index) visitForNewScale(m_windows[index]);
}

/// Whether this paint flashes. After a change of the settings everything is painted once without, so that no
/// old flash stays behind.
bool Frame::beginFlash(bool final) {
  const unsigned mode = HotDrawMode;
  const bool flashing = isHotDrawActive(mode);
  if (!final) return false;
  const PaintState state{flashing, HotDrawTextOnly, mode};
  if (state == m_paintState) return flashing;
  m_paintState = state;
  m_dirty.reset(m_viewRect);
  return false;
}

void Frame::paintDirtyRegions(bool final) {
  if (m_dirty.isEmpty() || !m_context || !m_drawingEnabled) return;
  const float scale = m_hostWindow ? m_hostWindow->getBackingScaleFactor() : m_context->getBackingScale();
  if (scale != m_context->getBackingScale()) scaleFactorDidChange();

  const Util::ScopedValue painting(m_painting, true);
  const bool flash = beginFlash(final);
  const bool textOnly = HotDrawTextOnly;
  const Util::ScopedValue flashing(hotDrawAllowed, flash);

  // What becomes dirty while the windows draw waits for the next paint.
  const std::vector<Rect> rects = final ? m_dirty.take() : m_dirty.rects();
  m_context->resize(Size{static_cast<int>(m_width), static_cast<int>(m_height)}, scale);
  for (const Rect& rect : rects) paintRect(rect, flash && !textOnly);

  // The last argument is a drawing context for window systems that have one.
  m_context->flushRects(rects, m_nativeView, nullptr);
  if (!m_dirty.isEmpty()) requestUpdate();
}

void Frame::paintRect(const Rect& rect, bool flash) {
  const Rect clip =
      Rect::intersect(rect, {0, static_cast<int>(m_width) - 1, 0, static_cast<int>(m_height) - 1});
  const auto restart = [&] {
    m_context->setClipRect(clip);
    m_context->setOrigin(Point{0, 0});
  };
  restart();

  const bool imageCovers = m_backgroundImage &&
                           m_backgroundImage->getLogicalWidth() == static_cast<int>(m_width) &&
                           m_backgroundImage->getLogicalHeight() == static_cast<int>(m_height);
  if (m_backgroundColor && !imageCovers) m_context->fillRect(clip, 1, *m_backgroundColor, 255);
  if (m_backgroundImage) m_context->drawDIBits(*m_backgroundImage, clip, Point{clip.left, clip.top}, 255);

  for (size_t index = 0; index < m_windows.size(); ++index) {
    Window* const window = m_windows[index];
    if (window->isVisible() && window->getEffectiveAlpha() != 0 &&
        !Rect::intersect(window->getFrameRect(), clip).isEmpty())
      Window::drawChild(*m_context, window);
  }
  if (isDesignActive()) {
    restart();
    designTools().drawOverlay(m_design, *m_context);
  }
  if (!flash) return;
  restart();
  m_context->fillRect(clip, 1, nextHotDrawColor(), 255);
}

}  // namespace UI
