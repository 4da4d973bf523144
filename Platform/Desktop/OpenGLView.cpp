#include "Platform/Desktop/OpenGLView.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "Platform/Desktop/DisplayBackend.h"
#include "Platform/Desktop/OpenGLLibrary.h"
#include "Platform/X11/X11Connection.h"

namespace Platform {
namespace {

using EGL = OpenGLLibrary;

/// OpenGL on one connection to an X server, shared by all views there. It must end before the connection
/// does.
class OpenGLDisplay {
 public:
  /// Null without OpenGL.
  static std::shared_ptr<OpenGLDisplay> ofConnection(std::shared_ptr<X11Connection> connection) {
    static auto* const last = new std::weak_ptr<OpenGLDisplay>;
    if (auto known = last->lock(); known && known->m_connection == connection) return known;
    const EGL* const egl = EGL::get();
    if (!egl || !connection || !connection->isAlive()) return nullptr;
    const EGL::Handle handle = egl->eglGetPlatformDisplayEXT(EGL::kPlatformXcb, connection->get(), nullptr);
    if (!handle || !egl->eglInitialize(handle, nullptr, nullptr)) return nullptr;
    const std::shared_ptr<OpenGLDisplay> display(new OpenGLDisplay(*egl, handle, std::move(connection)));
    *last = display;
    return display;
  }
  ~OpenGLDisplay() { egl.eglTerminate(handle); }
  OpenGLDisplay(const OpenGLDisplay&) = delete;
  OpenGLDisplay& operator=(const OpenGLDisplay&) = delete;

  /// The one with the deepest depth buffer, up to 32 bits, for our windows. Null when there is none.
  EGL::Handle findConfig(bool isMultisampled) const {
    const int32_t wanted[] = {EGL::kSurfaceType,
                              EGL::kWindowBit,
                              EGL::kRenderableType,
                              EGL::kOpenGLBit,
                              EGL::kDepthSize,
                              1,
                              EGL::kSampleBuffers,
                              isMultisampled ? 1 : 0,
                              EGL::kSamples,
                              isMultisampled ? 4 : 0,
                              EGL::kNone};
    std::array<EGL::Handle, 512> configs;
    int32_t count = 0;
    if (!egl.eglChooseConfig(handle, wanted, configs.data(), int32_t(configs.size()), &count)) return nullptr;
    EGL::Handle best = nullptr;
    int32_t bestDepth = 0;
    for (int32_t i = 0; i < count; ++i) {
      const int32_t depth = valueOf(configs[size_t(i)], EGL::kDepthSize);
      if (uint32_t(valueOf(configs[size_t(i)], EGL::kNativeVisualId)) != m_connection->visual()) continue;
      if (depth <= bestDepth || depth > 32) continue;
      best = configs[size_t(i)];
      bestDepth = depth;
    }
    return best;
  }

  /// Asks the server. Drivers hang when they send a picture over a connection that has ended.
  bool isAlive() const {
    m_connection->focus();
    return m_connection->isAlive();
  }

  const EGL& egl;
  const EGL::Handle handle;

 private:
  OpenGLDisplay(const EGL& library, EGL::Handle opened, std::shared_ptr<X11Connection> connection)
      : egl(library), handle(opened), m_connection(std::move(connection)) {}

  int32_t valueOf(EGL::Handle config, EGL::Attribute attribute) const {
    int32_t value = 0;
    egl.eglGetConfigAttrib(handle, config, attribute, &value);
    return value;
  }

  const std::shared_ptr<X11Connection> m_connection;
};

/// Which interface the next context is for is a setting of the thread, and the host may have its own.
class OpenGLChosen {
 public:
  explicit OpenGLChosen(const EGL& egl) : m_egl(egl), m_before(egl.eglQueryAPI()) {
    egl.eglBindAPI(EGL::kOpenGLApi);
  }
  ~OpenGLChosen() { m_egl.eglBindAPI(m_before); }
  OpenGLChosen(const OpenGLChosen&) = delete;
  OpenGLChosen& operator=(const OpenGLChosen&) = delete;

 private:
  const EGL& m_egl;
  const EGL::Enum m_before;
};

}  // namespace

/// What is drawn with, and the window's side of it.
struct OpenGLView::Context {
  /// Null when it can't be had.
  static std::shared_ptr<Context> create(uint32_t window, bool isMultisampled) {
    auto display = OpenGLDisplay::ofConnection(DisplayBackend::current().x11Connection());
    const EGL::Handle config = display ? display->findConfig(isMultisampled) : nullptr;
    if (!config) return nullptr;
    const auto context = std::make_shared<Context>(std::move(display));
    const EGL& egl = context->display->egl;
    const EGL::Handle on = context->display->handle;
    const OpenGLChosen chosen(egl);
    context->surface = egl.eglCreatePlatformWindowSurfaceEXT(on, config, &window, nullptr);
    if (context->surface) context->handle = egl.eglCreateContext(on, config, nullptr, nullptr);
    if (!context->handle || !context->makeCurrent()) return nullptr;
    egl.eglSwapInterval(on, 1);
    return context;
  }

  explicit Context(std::shared_ptr<OpenGLDisplay> on) : display(std::move(on)) {}
  ~Context() {
    const EGL& egl = display->egl;
    if (isCurrent()) clearCurrentContext();
    if (handle) egl.eglDestroyContext(display->handle, handle);
    if (surface) egl.eglDestroySurface(display->handle, surface);
  }
  Context(const Context&) = delete;
  Context& operator=(const Context&) = delete;

  bool isCurrent() const {
    const OpenGLChosen chosen(display->egl);
    return handle && display->egl.eglGetCurrentContext() == handle;
  }
  bool makeCurrent() const { return display->egl.eglMakeCurrent(display->handle, surface, surface, handle); }

  const std::shared_ptr<OpenGLDisplay> display;
  EGL::Handle surface = nullptr;
  EGL::Handle handle = nullptr;
};

OpenGLView::~OpenGLView() {
  m_context.reset();
}

bool OpenGLView::addTo(DesktopView& superview) {
  removeFromSuperview();
  // Without OpenGL no window flashes up.
  if (!DisplayBackend::current().x11Connection() || !EGL::get()) return false;
  auto view = DesktopView::embed(&superview, m_frame, this);
  if (!view) return false;
  view->passMouseOn();
  view->setHidden(m_isHidden);
  auto context = Context::create(view->nativeId(), m_isMultisampled);
  if (!context) return false;
  m_superview = &superview;
  m_view = std::move(view);
  m_context = context;
  // The subclass may give the context up, or destroy this with it.
  const auto isInUse = [&] { return context.use_count() > 1; };
  prepareOpenGL();
  if (isInUse()) reshape();
  return isInUse();
}

void OpenGLView::removeFromSuperview() {
  m_superview = nullptr;
  const auto view = std::move(m_view);
  if (m_context) clearGLContext();
}

DesktopView* OpenGLView::superview() const {
  return m_view && m_view->exists() ? DesktopView::find(m_superview) : nullptr;
}

Rect OpenGLView::frame() const {
  return m_view ? m_view->frame() : m_frame;
}

void OpenGLView::setFrame(const Rect& frame) {
  m_frame = frame;
  if (m_view) m_view->setFrame(frame);
}

void OpenGLView::setHidden(bool hidden) {
  m_isHidden = hidden;
  if (m_view) m_view->setHidden(hidden);
}

void OpenGLView::setNeedsDisplay() {
  if (m_view) m_view->setNeedsDisplay();
}

// The context ---------------------------------------------------------------------------------------------

bool OpenGLView::isContextCurrent() const {
  return m_context && m_context->isCurrent();
}

bool OpenGLView::makeContextCurrent() {
  return m_context && m_context->makeCurrent();
}

void OpenGLView::clearCurrentContext() {
  const EGL* const egl = EGL::get();
  if (!egl) return;
  const OpenGLChosen chosen(*egl);
  if (const EGL::Handle display = egl->eglGetCurrentDisplay())
    egl->eglMakeCurrent(display, nullptr, nullptr, nullptr);
}

void OpenGLView::flushBuffer() {
  if (!m_context || !m_context->display->isAlive()) return;
  m_context->display->egl.eglSwapBuffers(m_context->display->handle, m_context->surface);
}

void* OpenGLView::findFunction(const char* name) {
  const EGL* const egl = EGL::get();
  return egl ? egl->eglGetProcAddress(name) : nullptr;
}

void OpenGLView::reshape() {
  using Viewport = void (*)(int x, int y, int width, int height);
  static const auto setViewport = reinterpret_cast<Viewport>(findFunction("glViewport"));
  if (!m_view || !setViewport || !makeContextCurrent()) return;
  const Size size = m_view->bounds().size();
  const double scale = m_view->backingScale();
  setViewport(0, 0, int(size.width * scale), int(size.height * scale));
}

void OpenGLView::clearGLContext() {
  m_context.reset();
}

// What the desktop tells ----------------------------------------------------------------------------------

void OpenGLView::draw(DesktopView&, const std::vector<Rect>& dirty) {
  if (dirty.empty() || !makeContextCurrent()) return;
  Rect whole = dirty.front();
  for (const Rect& part : dirty) {
    const double right = std::max(whole.right(), part.right());
    const double top = std::max(whole.top(), part.top());
    whole.x = std::min(whole.x, part.x);
    whole.y = std::min(whole.y, part.y);
    whole.width = right - whole.x;
    whole.height = top - whole.y;
  }
  drawRect(whole);
}

void OpenGLView::resized(DesktopView&) {
  if (m_context) reshape();
}

void OpenGLView::removed(DesktopView&) {
  if (m_context) clearGLContext();
}

}  // namespace Platform
