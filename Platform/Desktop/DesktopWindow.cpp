#include "Platform/Desktop/DesktopWindow.h"

#include <algorithm>
#include <utility>

#include "Platform/Desktop/DesktopState.h"
#include "Platform/Text/TextEncoding.h"

namespace Platform {

DesktopWindow::DesktopWindow(std::shared_ptr<WindowState> state) : m_state(std::move(state)) {
  m_state->window = this;
  m_state->scale = Screen::backingScale();
}

DesktopWindow::DesktopWindow(const Rect& contentRect, unsigned style, WindowDelegate* delegate)
    : DesktopWindow(std::make_shared<WindowState>()) {
  m_state->delegate = delegate;
  m_state->style = style;
  m_state->frame = PointSpace::screen().toPixels(contentRect);
  m_state->frame.width = std::max(m_state->frame.width, 1);
  m_state->frame.height = std::max(m_state->frame.height, 1);
  m_state->surface =
      DisplayBackend::currentForNewWindow().createSurface({0, m_state->frame, style, false}, *m_state);
  m_state->applySizeLimits();
  WindowState::add(m_state);
}

DesktopWindow::~DesktopWindow() {
  m_state->delegate = nullptr;
  m_state->close();
  m_state->window = nullptr;
}

Rect DesktopWindow::frameRectForContentRect(const Rect& content, unsigned style) {
  const WindowBorders borders = WindowBorders::of(style);
  return {content.x - borders.left, content.y - borders.bottom, content.width + borders.left + borders.right,
          content.height + borders.top + borders.bottom};
}

Rect DesktopWindow::contentRectForFrameRect(const Rect& frame, unsigned style) {
  const WindowBorders borders = WindowBorders::of(style);
  return {frame.x + borders.left, frame.y + borders.bottom, frame.width - borders.left - borders.right,
          frame.height - borders.top - borders.bottom};
}

DesktopWindow* DesktopWindow::keyWindow() {
  if (const auto popup = WindowState::keyPopup()) return popup->window;
  for (const auto& state : WindowState::all()) {
    if (state->isKey) return state->window;
  }
  return nullptr;
}

DesktopWindow* DesktopWindow::mainWindow() {
  const auto state = WindowState::main().lock();
  return state && state->surface && state->isVisible ? state->window : nullptr;
}

uint32_t DesktopWindow::numberAtScreenPoint(Point corner) {
  int x, y;
  PointSpace::screen().cornerToPixel(corner, x, y);
  return DisplayBackend::current().topLevelAt(x, y);
}

void DesktopWindow::setDelegate(WindowDelegate* delegate) {
  m_state->delegate = delegate;
}

uint32_t DesktopWindow::number() const {
  return m_state->surface ? m_state->surface->id() : 0;
}

unsigned DesktopWindow::style() const {
  return m_state->style | (isFullScreen() ? unsigned(kFullScreen) : 0);
}

DesktopView* DesktopWindow::contentView() const {
  const auto view = m_state->content.lock();
  return view ? view->view : nullptr;
}

Rect DesktopWindow::frame() const {
  return frameRectForContentRect(contentRect(), m_state->style);
}

void DesktopWindow::setFrame(const Rect& frame) {
  m_state->place(PointSpace::screen().toPixels(contentRectForFrameRect(frame, m_state->style)));
}

void DesktopWindow::setFrameTopLeftPoint(Point corner) {
  const Size size = frame().size();
  setFrame({corner.x, corner.y - size.height, size.width, size.height});
}

Rect DesktopWindow::contentRect() const {
  if (!m_state->surface) return {};
  return PointSpace::screen().toPoints(m_state->isForeign ? m_state->surface->screenFrame() : m_state->frame);
}

void DesktopWindow::setContentSize(Size size) {
  const Rect old = contentRect();
  m_state->place(PointSpace::screen().toPixels({old.x, old.top() - size.height, size.width, size.height}));
}

void DesktopWindow::setSizeLimits(Size smallest, Size largest) {
  m_state->smallest = smallest;
  m_state->largest = largest;
  m_state->applySizeLimits();
}

std::optional<Screen> DesktopWindow::screen() const {
  const Rect own = frame();
  std::optional<Screen> best;
  double most = -1;
  for (const Screen& screen : Screen::all()) {
    const double width = std::min(own.right(), screen.frame.right()) - std::max(own.x, screen.frame.x);
    const double height = std::min(own.top(), screen.frame.top()) - std::max(own.y, screen.frame.y);
    const double area = width > 0 && height > 0 ? width * height : 0;
    if (area > most) best = screen;
    most = std::max(most, area);
  }
  return best;
}

double DesktopWindow::backingScale() const {
  return m_state->isForeign ? Screen::backingScale() : m_state->scale;
}

Point DesktopWindow::mouseLocation() const {
  const Point pointer = Screen::mouseLocation();
  const Rect content = contentRect();
  return {pointer.x - content.x, pointer.y - content.y};
}

void DesktopWindow::orderFront() {
  m_state->show(false);
}

void DesktopWindow::orderBack() {
  if (!m_state->surface) return;
  if (!m_state->isVisible) m_state->show(false);
  if (m_state->surface) m_state->surface->lower();
}

void DesktopWindow::orderOut() {
  m_state->hide();
}

void DesktopWindow::makeKey() {
  if (!m_state->surface) return;
  if (m_state->isPopup()) {
    if (m_state->isVisible && m_state->mayBecomeKey()) m_state->setKey(true);
  } else {
    m_state->surface->takeFocus(0);
  }
}

void DesktopWindow::makeKeyAndOrderFront() {
  m_state->show(true);
}

void DesktopWindow::activate() {
  if (!m_state->surface) return;
  if (m_state->isPopup()) {
    m_state->surface->raise();
  } else {
    m_state->surface->activate();
  }
}

bool DesktopWindow::isVisible() const {
  return m_state->surface && (m_state->isVisible || m_state->isForeign);
}

bool DesktopWindow::isKey() const {
  if (!m_state->surface) return false;
  if (!m_state->isForeign) return m_state->isKey;
  DisplayBackend& display = DisplayBackend::current();
  const uint32_t focused = display.focusedSurface();
  return focused && !WindowState::keyPopup() && display.topLevelOf(focused) == m_state->surface->id();
}

bool DesktopWindow::isMain() const {
  return m_state->isForeign ? isKey() : mainWindow() == this;
}

void DesktopWindow::setCanBecomeKey(bool canBecomeKey) {
  m_state->canBecomeKey = canBecomeKey;
}

void DesktopWindow::setLevel(int level) {
  const auto state = m_state;
  if (!state->surface || state->isForeign) return;
  const bool wasPopup = state->isPopup();
  state->level = level;
  state->surface->setLevel(level);
  if (wasPopup == state->isPopup()) return;
  // The window manager gets or loses it only while it is hidden, and a popup has the keys in another way.
  const bool wasKey = std::exchange(state->isKey, false);
  if (wasKey && wasPopup) state->surface->releaseInput();
  if (state->isVisible) state->surface->hide();
  state->surface->setPopup(state->isPopup());
  if (state->isVisible) state->surface->show(wasKey);
  if (wasKey && state->isVisible) makeKey();
}

int DesktopWindow::level() const {
  return m_state->level;
}

void DesktopWindow::setOwner(DesktopView* view) {
  if (!m_state->surface || m_state->isForeign) return;
  const uint32_t owner = view ? DisplayBackend::current().topLevelOf(view->nativeId()) : 0;
  m_state->surface->setOwner(owner);
}

bool DesktopWindow::isModalPanel() const {
  return m_state->isModal;
}

void DesktopWindow::setModalPanel(bool isModal) {
  m_state->isModal = isModal;
}

void DesktopWindow::setWorksWhenModal(bool works) {
  m_state->worksWhenModal = works;
}

bool DesktopWindow::performClose() {
  return m_state->askToClose();
}

void DesktopWindow::close() {
  m_state->close();
}

void DesktopWindow::setTitle(const std::string& title) {
  m_state->title = utf8ToUtf32(title) ? title : std::string();
  if (m_state->surface) m_state->surface->setTitle((m_state->isEdited ? "*" : "") + m_state->title);
}

std::string DesktopWindow::title() const {
  return m_state->title;
}

void DesktopWindow::setEdited(bool edited) {
  if (std::exchange(m_state->isEdited, edited) != edited) setTitle(m_state->title);
}

void DesktopWindow::setRepresentedFile(const std::string& path) {
  m_state->representedFile = path;
}

std::string DesktopWindow::representedFile() const {
  return m_state->representedFile;
}

void DesktopWindow::setButton(WindowButton button, bool enabled, bool hidden) {
  // Window managers show only the buttons that work.
  constexpr unsigned kBits[] = {kClosable, kMinimizable, kZoomable, kFullScreen};
  const unsigned bit = kBits[unsigned(button)];
  m_state->disabledButtons =
      enabled && !hidden ? m_state->disabledButtons & ~bit : m_state->disabledButtons | bit;
  if (m_state->surface) m_state->surface->setStyle(m_state->surfaceStyle());
}

void DesktopWindow::setResizable(bool resizable) {
  m_state->style = resizable ? m_state->style | kResizable : m_state->style & ~kResizable;
  if (!m_state->surface) return;
  m_state->surface->setStyle(m_state->surfaceStyle());
  m_state->applySizeLimits();
}

void DesktopWindow::setAlpha(float alpha) {
  m_state->alpha = std::clamp(alpha, 0.0f, 1.0f);
  if (m_state->surface) m_state->surface->setAlpha(m_state->alpha);
}

float DesktopWindow::alpha() const {
  return m_state->alpha;
}

bool DesktopWindow::isZoomed() const {
  return m_state->surface && m_state->surface->isZoomed();
}

void DesktopWindow::zoom() {
  if (m_state->surface) m_state->surface->setZoomed(!isZoomed());
}

bool DesktopWindow::isMinimized() const {
  return m_state->surface && m_state->surface->isMinimized();
}

void DesktopWindow::minimize() {
  if (m_state->surface) m_state->surface->setMinimized(true);
}

void DesktopWindow::deminimize() {
  if (m_state->surface) m_state->surface->setMinimized(false);
}

bool DesktopWindow::isFullScreen() const {
  return m_state->surface && m_state->surface->isFullScreen();
}

void DesktopWindow::toggleFullScreen() {
  if (m_state->surface) m_state->surface->setFullScreen(!isFullScreen());
}

}  // namespace Platform
