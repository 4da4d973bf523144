#include "Canvas/UI/Brackle/BrackleControlBackground.h"

#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI::Brackle {

namespace {

constexpr char kStandardBaseName[] = "png/ControlBackground/ControlBackground";
constexpr char kRulerBorderColor[] = "Ruler Border Color";
/// Of a background that only shows under the mouse.
constexpr int kHiddenBorder = 2;

}  // namespace

ControlBackground::ControlBackground(Frame* frame, Window* parent, const String& name, Look look,
                                     DrawMode mode)
    : NinePartImage(frame, parent, name, kStandardBaseName, 1),
      m_highlightEnabled(look == Look::kHighlight),
      m_alwaysDrawn(mode != DrawMode::kHoverOnly),
      m_rulerBorder(mode == DrawMode::kRulerBorder),
      m_baseName(kStandardBaseName) {
  AddStyledProperty<uint32_t>(kRulerBorderColor, Util::PropertyType::kColor, 0xFF808084,
                              [this] { invalidate(); });
  if (mode != DrawMode::kStandardImages) {
    if (look == Look::kPluginPanel) setImageBaseName("png/PluginPanel");
    if (look == Look::kIndented) setImageBaseName("png/IndentedBackground");
  }
  if (m_highlightEnabled) setWantsMouseMoves(true);
  setRect(0, 0, 100, 100);
}

void ControlBackground::setBaseImage(const String& base) {
  m_baseName = base;
  refreshImages();
}

void ControlBackground::setPressedLook(bool pressed) {
  m_pressed = pressed;
  refreshImages();
}

void ControlBackground::refreshImages() {
  if (m_highlightEnabled) setImageBaseName(isLit() ? m_baseName + "Highlight" : m_baseName);
}

void ControlBackground::mouseEnter() {
  m_hovered = true;
  refreshImages();
}

void ControlBackground::mouseLeave() {
  m_hovered = false;
  refreshImages();
}

void ControlBackground::draw(DrawContext& context) {
  if (!m_alwaysDrawn && !isLit()) return;
  const Rect clip = context.getClipRect();
  if (!m_alwaysDrawn) {
    const Rect frame = getFrameRect();
    context.setClipRect(Rect::intersect(clip, {frame.left + kHiddenBorder, frame.right - kHiddenBorder,
                                               frame.top + kHiddenBorder, frame.bottom - kHiddenBorder}));
  }
  NinePartImage::draw(context);
  if (m_rulerBorder) {
    const Rect outline{0, getRect().width() - 1, 0, getRect().height() - 1};
    context.drawRoundRect(outline, 1, DrawContext::kOutline,
                          GetProperty<uint32_t>(kRulerBorderColor).value_or(0), getEffectiveAlpha());
  }
  context.setClipRect(clip);
}

}  // namespace UI::Brackle
