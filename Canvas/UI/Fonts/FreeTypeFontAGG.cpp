#include "Canvas/UI/Fonts/FreeTypeFontAGG.h"

#include <cmath>

#include "Canvas/UI/Drawing/AGGGradients.h"

namespace UI {

FreeTypeFontAGG::FreeTypeFontAGG(FontEnvironment& environment, FontDescription& description)
    : FreeTypeFont(environment, description) {
  if (!m_isValid) return;
  m_renderer = std::make_unique<AGGFontRenderer>(environment, m_face, m_description);
  m_isValid = selectSize();
}

bool FreeTypeFontAGG::selectSize() {
  if (!m_renderer->setPixelHeight(static_cast<double>(m_size) * m_scale)) return false;
  const FT_Size_Metrics& metrics = *m_renderer->getMetrics();
  m_ascent = (metrics.ascender + 63) / 64.0f / m_scale;
  m_descent = (63 - metrics.descender) / 64.0f / m_scale;
  m_lineHeight = m_ascent + m_descent;
  return true;
}

/// The renderer finds its glyphs itself.
const FreeTypeFont::GlyphRun& FreeTypeFontAGG::layoutText(const uint16_t*) {
  static const GlyphRun none;
  return none;
}

int FreeTypeFontAGG::measureGlyphs(const uint16_t* text, const GlyphRun&) {
  return m_renderer->measureText(text);
}

bool FreeTypeFontAGG::renderText(const uint16_t* text, const GlyphRun&, Rendering& rendering) {
  const uint32_t color = (rendering.color & 0xFFFFFF) | rendering.alpha << 24;
  m_renderer->drawText(text, color, rendering.target, rendering.clip, rendering.visible.left + rendering.penX,
                       rendering.visible.top + rendering.baseline, rendering.gamma);
  return true;
}

float FreeTypeFontAGG::gammaForLevel(int level) const {
  return glyphGammaForLevel(level, m_scale * m_size * 0.1f * (std::abs(m_description.weight) + 1));
}

}  // namespace UI
