#include "Canvas/UI/Brackle/BrackleXYMeterBackground.h"

#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"
#include "Canvas/UI/Drawing/ScaledBlit.h"

namespace UI::Brackle {

namespace {

constexpr char kOverlayImage[] = "Background Overlay Image";
constexpr uint32_t kFillColor = 0xFF22252B;
constexpr uint32_t kEdgeColor = 0xFF1C1C1C;
constexpr uint32_t kOverlayAlpha = 192;

}  // namespace

XYMeterBackground::XYMeterBackground(Frame* frame, Window* parent, const String& name)
    : Window(frame, parent, name) {
  AddStyleClass("XYMeterBackground");
  AddStyledProperty<String>(kOverlayImage, Util::PropertyType::kImage, "png/Background_OVERLAY.png");
  setRect(0, 0, 100, 100);
}

void XYMeterBackground::layout() {
  const float scale = getFrame()->getScaleFactor();
  const Rect pixels = Rect::scale(Rect::fromSize(0, 0, getRect().width(), getRect().height()), scale);
  const Size size{pixels.width(), pixels.height()};
  if (m_backdrop && Size{m_backdrop->getWidth(), m_backdrop->getHeight()} == size) return;
  m_backdrop.reset();
  if (!pixels.isEmpty() && size.width <= DIBits::kLargestExtent && size.height <= DIBits::kLargestExtent)
    render(size, scale);
}

void XYMeterBackground::render(const Size& size, float scale) {
  m_backdrop = std::make_shared<DIBits>(size, kFillColor);
  m_backdrop->setScale(scale);
  const std::shared_ptr<DIBits> overlay =
      Image::create(GetProperty<String>(kOverlayImage).value_or(String()))->getBestBitmap(scale);
  if (!overlay) return;
  stretchPixelsBlend(overlay->getPixels(), static_cast<int32_t>(overlay->getStride()), overlay->getRect(),
                     m_backdrop->getPixels(), static_cast<int32_t>(m_backdrop->getStride()),
                     m_backdrop->getRect(), {}, kOverlayAlpha, kStretchBilinear);
}

void XYMeterBackground::draw(DrawContext& context) {
  if (!m_backdrop) return;
  const uint8_t alpha = getEffectiveAlpha();
  context.drawDIBits(m_backdrop, m_backdrop->getLogicalRect(), Point{0, 0}, alpha);
  context.drawLine(Point{0, 0}, Point{getRect().width(), 0}, kEdgeColor, false, alpha);
  context.drawLine(Point{0, 0}, Point{0, getRect().height()}, kEdgeColor, false, alpha);
}

}  // namespace UI::Brackle
