/// How the Frame gets onto the screen: it paints its dirty regions into its bitmap, and the desktop copies
/// them from there.

#include <algorithm>

#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/MemoryDrawContext.h"
#include "Canvas/UI/Native/HostWindowCocoa.h"
#include "Canvas/UI/Native/QBFrameView.h"
#include "Platform/Desktop/DesktopWindow.h"

namespace UI::Native {

using Platform::DesktopView;

namespace {

/// Black without a Frame.
uint32_t backgroundColor(const Frame* frame) {
  return frame ? frame->getBackgroundColor().value_or(0) & 0xFFFFFF : 0;
}

Rect wholeOf(const Frame& frame) {
  return Rect::fromSize(0, 0, static_cast<int>(frame.getWidth()), static_cast<int>(frame.getHeight()));
}

/// `size` within the limits. Without an upper one it is cut to whole pixels.
double keepWithin(double size, const checked_value<int>& minimum, const checked_value<int>& maximum) {
  const double atLeast = std::max<double>(minimum.value_or(static_cast<int>(size)), size);
  return std::min<double>(maximum.value_or(static_cast<int>(atLeast)), atLeast);
}

/// `image` moved by (x, y) pixels, in a picture of its own size; `background` where it has left.
std::vector<uint32_t> moved(const BorrowedImage& image, int x, int y, uint32_t background) {
  std::vector<uint32_t> pixels(static_cast<size_t>(image.width) * image.height, background);
  const int left = std::max(0, x);
  const int right = std::min(image.width, image.width + x);
  if (left >= right) return pixels;
  for (int row = std::max(0, y); row < std::min(image.height, image.height + y); ++row) {
    const uint32_t* const source = image.pixels + static_cast<ptrdiff_t>(row - y) * image.stride - x;
    std::copy(source + left, source + right,
              pixels.begin() + static_cast<ptrdiff_t>(row) * image.width + left);
  }
  return pixels;
}

}  // namespace

void QBFrameView::draw(DesktopView& view, const std::vector<Platform::Rect>&) {
  const HeldFrame frame = getFrame();
  if (!frame.viewExists()) return;
  if (!frame || !frame->isDrawingEnabled()) return view.fill(backgroundColor(frame.get()));
  frame->paint();
  if (!frame.viewExists()) return;
  showBitmap(*frame.get());
  updateDisplayID();
}

void QBFrameView::showBitmap(Frame& frame) {
  const auto* const context = static_cast<const MemoryDrawContext*>(frame.getDrawContext());
  const BorrowedImage image =
      context && context->getBitmap() ? context->getBitmap()->createImage() : BorrowedImage();
  const Platform::Rect bounds = m_view->bounds();
  const double scale = m_view->backingScale();
  if (image.width < bounds.width * scale || image.height < bounds.height * scale)
    m_view->fill(backgroundColor(&frame));
  if (!image.pixels) return;
  const Point origin = frame.getOrigin();
  if (origin == Point{0, 0})
    return m_view->showPixels({image.pixels, image.width, image.height, image.stride});
  const std::vector<uint32_t> pixels = moved(image, static_cast<int>(origin.x * scale),
                                             static_cast<int>(origin.y * scale), backgroundColor(&frame));
  m_view->showPixels({pixels.data(), image.width, image.height, image.width});
}

void QBFrameView::updateDisplayID() {
  const Platform::DesktopWindow* const window = m_view->window();
  const std::optional<Platform::Screen> screen = window ? window->screen() : std::nullopt;
  if (screen) m_lastDisplayID = screen->number;
}

void QBFrameView::setNeedsDisplay() {
  m_view->setNeedsDisplay();
  if (const HeldFrame frame = getFrame()) frame->invalidateRect(wholeOf(*frame.get()), true);
}

Platform::Size QBFrameView::limitSize(DesktopView&, Platform::Size wanted) {
  const HeldFrame frame = getFrame();
  const HostWindowCocoa* const hostWindow = frame ? m_pDelegate->getHostWindow() : nullptr;
  if (!hostWindow || !hostWindow->getStyle().resizable) return wanted;
  return {keepWithin(wanted.width, hostWindow->minWidth, hostWindow->maxWidth),
          keepWithin(wanted.height, hostWindow->minHeight, hostWindow->maxHeight)};
}

void QBFrameView::resized(DesktopView&) {
  const HeldFrame frame = getFrame();
  if (frame.viewExists() && m_pDelegate) m_pDelegate->qbFrameViewDidResize(*this);
}

void QBFrameView::backingScaleChanged(DesktopView&) {
  if (const HeldFrame frame = getFrame()) frame->invalidateRect(wholeOf(*frame.get()), true);
}

void QBFrameView::removed(DesktopView&) {
  const HeldFrame frame = getFrame();
  if (frame.viewExists() && m_pDelegate) m_pDelegate->qbFrameViewWillDeallocate(*this);
}

}  // namespace UI::Native
