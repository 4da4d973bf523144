#include "Canvas/UI/Brackle/BrackleXYMeterBackground.h"

#include <algorithm>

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

/// The overlay stretched over the plain field.
std::shared_ptr<DIBits> renderBackdrop(const Size& size, Image& overlay, float scale) {
  const Rect pixels = Rect::scale(Rect::fromSize(0, 0, size.width, size.height), scale);
  if (std::max(pixels.width(), pixels.height()) > DIBits::kLargestExtent) return nullptr;
  auto backdrop = std::make_shared<DIBits>(Size{pixels.width(), pixels.height()}, kFillColor);
  if (const std::shared_ptr<DIBits> bits = overlay.getBestBitmap(scale))
    stretchPixelsBlend(bits->getPixels(), static_cast<int32_t>(bits->getStride()), bits->getRect(),
                       backdrop->getPixels(), static_cast<int32_t>(backdrop->getStride()),
                       backdrop->getRect(), {}, kOverlayAlpha, kStretchBilinear);
  return backdrop;
}

}  // namespace

XYMeterBackground::XYMeterBackground(Frame* frame, Window* parent, const String& name)
    : Window(frame, parent, name) {
  AddStyleClass("XYMeterBackground");
  AddStyledProperty<String>(kOverlayImage, Util::PropertyType::kImage, "png/Background_OVERLAY.png", [this] {
    m_backdrop.reset();
    layout();
    invalidate();
  });
  setRect(0, 0, 100, 100);
}

void XYMeterBackground::layout() {
  const Size size{getRect().width(), getRect().height()};
  if (m_backdrop && m_backdrop->getSize() == size) return;
  const String name = GetProperty<String>(kOverlayImage).value_or(String());
  if (!m_overlay || m_overlay->getName() != name) m_overlay = Image::create(name);
  m_backdrop.reset();
  if (size.width > 0 && size.height > 0)
    m_backdrop = std::make_shared<Image>(
        size, [size, overlay = m_overlay](float scale) { return renderBackdrop(size, *overlay, scale); });
}

void XYMeterBackground::draw(DrawContext& context) {
  if (!m_backdrop) return;
  const uint8_t alpha = getEffectiveAlpha();
  context.drawImage(m_backdrop, Point{0, 0}, alpha);
  context.drawLine(Point{0, 0}, Point{getRect().width(), 0}, kEdgeColor, false, alpha);
  context.drawLine(Point{0, 0}, Point{0, getRect().height()}, kEdgeColor, false, alpha);
}

}  // namespace UI::Brackle
