#include "Canvas/UI/Native/NativeOpenGLWindow.h"

#include <utility>

#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Native/QBFrameView.h"

namespace UI {
namespace {

bool hasNativeViews() {
  return Native::getWindowSystem() == 2;
}

std::shared_ptr<CanvasUICodeToken> codeTokenOf(const Window& window) {
  const Frame* const frame = window.getFrame();
  const Native::HostWindow* const hostWindow = frame ? frame->getHostWindow() : nullptr;
  return hostWindow ? hostWindow->getCodeToken() : nullptr;
}

}  // namespace

// The view --------------------------------------------------------------------------------------------------

QBOpenGLView::QBOpenGLView(const Platform::Rect& frame, bool isMultisampled, NativeOpenGLWindow& window)
    : OpenGLView(isMultisampled), m_pWindow(&window) {
  setFrame(frame);
}

void QBOpenGLView::prepareOpenGL() {
  if (m_pWindow) m_pWindow->prepareGL();
}

void QBOpenGLView::reshape() {
  OpenGLView::reshape();
  if (m_pWindow) m_pWindow->reshapeGL();
}

void QBOpenGLView::drawRect(const Platform::Rect& rect) {
  if (!m_pWindow) return;
  const Native::HeldCodeToken token(codeTokenOf(*m_pWindow));
  m_pWindow->drawGL(rect);
}

void QBOpenGLView::clearGLContext() {
  OpenGLView::clearGLContext();
  if (!m_pWindow) return;
  const Native::HeldCodeToken token(codeTokenOf(*m_pWindow));
  m_pWindow->clearGL();
}

// The window ------------------------------------------------------------------------------------------------

NativeOpenGLWindow::NativeOpenGLWindow(Frame* frame, Window* parent, const String& name)
    : Window(frame, parent, name) {}

NativeOpenGLWindow::~NativeOpenGLWindow() {
  if (m_view) m_view->clearWindowBackpointer();
}

void NativeOpenGLWindow::setMultisample(bool multisample) {
  if (std::exchange(m_multisample, multisample) == multisample) return;
  if (m_view) createView();
  invalidate();
}

void NativeOpenGLWindow::createView() {
  destroyView();
  if (!hasNativeViews()) return;
  m_view = std::make_unique<QBOpenGLView>(getViewFrame(), m_multisample, *this);
  if (Native::HostWindow* const hostWindow = getFrame()->getHostWindow()) {
    m_connections.push_back(
        hostWindow->aboutToDestroyNative.connect([this](Native::HostWindow*) { destroyView(); }, this));
  }
  for (Window* window = this; window; window = window->getParent())
    m_connections.push_back(window->VisibilitySignal.connect([this](bool) { followVisibility(); }, this));
}

void NativeOpenGLWindow::destroyView() {
  for (const Connection& connection : std::exchange(m_connections, {})) connection.disconnect();
  if (const auto view = std::move(m_view)) view->removeFromSuperview();
}

/// The native view's y axis grows upwards.
Platform::Rect NativeOpenGLWindow::getViewFrame() const {
  const Point& position = getFramePosition();
  const double width = getWidth();
  const double height = getHeight();
  return {double(position.x), getFrame()->getHeight() - (position.y + height), width, height};
}

void NativeOpenGLWindow::placeView() {
  m_view->setFrame(getViewFrame());
  if (!m_view || !m_view->hasContext()) return;
  m_view->setNeedsDisplay();
  reshapeGL();
}

void NativeOpenGLWindow::updateViewFrame() {
  if (m_view) placeView();
}

void NativeOpenGLWindow::layout() {
  updateViewFrame();
}

void NativeOpenGLWindow::followVisibility() {
  if (m_view) m_view->setHidden(!isVisibleUpTo(nullptr));
}

void NativeOpenGLWindow::draw(DrawContext&) {
  Platform::DesktopView* const nativeView = Platform::DesktopView::find(getFrame()->getNativeView());
  if (!nativeView) return destroyView();
  if (m_view && m_view->superview() == nativeView) {
    // The windows around this one may have moved.
    if (m_view->frame() != getViewFrame()) placeView();
    return;
  }
  createView();
  if (m_view && !m_view->addTo(*nativeView)) destroyView();
}

bool NativeOpenGLWindow::makeContextCurrent() {
  if (!m_view || !m_view->hasContext() || m_view->isContextCurrent()) return false;
  willMakeContextCurrent();
  return m_view && m_view->makeContextCurrent();
}

void NativeOpenGLWindow::releaseContext() {
  if (hasNativeViews()) Platform::OpenGLView::clearCurrentContext();
  didReleaseContext();
}

void NativeOpenGLWindow::swapBuffers() {
  if (m_view) m_view->flushBuffer();
}

}  // namespace UI
