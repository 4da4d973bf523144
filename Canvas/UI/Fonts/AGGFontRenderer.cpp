#include "Canvas/UI/Fonts/AGGFontRenderer.h"

#include <agg_conv_contour.h>
#include <agg_conv_curve.h>
#include <agg_conv_transform.h>
#include <agg_gamma_functions.h>
#include <agg_renderer_base.h>
#include <agg_renderer_scanline.h>
#include <agg_trans_affine.h>

#include <algorithm>
#include <cmath>

#include "Canvas/UI/Drawing/AGGPixelFormats.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Fonts/FontEnvironment.h"
#include "Canvas/UI/Fonts/FreeTypeFont.h"

namespace UI {

namespace {

/// How much wider than drawn glyphs are prepared.
constexpr double kOversampling = 64;
/// FreeType counts the pixels of that width in 16 bits.
constexpr double kMaxPixelHeight = 1000;
constexpr float kLeastWeight = 0.01f;
constexpr double kLineDistance = 1.25;

/// Whether the outer contours run clockwise, as those of TrueType fonts do and those of PostScript fonts
/// don't.
template <typename Path>
bool isClockwise(Path& path) {
  double doubleArea = 0, previousX = 0, previousY = 0, x, y;
  path.rewind(0);
  for (unsigned command = path.vertex(&x, &y); !agg::is_stop(command); command = path.vertex(&x, &y)) {
    if (!agg::is_vertex(command)) continue;
    if (!agg::is_move_to(command)) doubleArea += previousX * y - x * previousY;
    previousX = x;
    previousY = y;
  }
  return doubleArea > 0;
}

}  // namespace

AGGFontRenderer::AGGFontRenderer(FontEnvironment& environment, SharedFace face,
                                 const FontDescription& description)
    : m_environment(environment),
      m_face(std::move(face)),
      m_description(description),
      m_engine(description.autoHinting) {
  m_engine.attach(m_face, m_description.filePath);
}

bool AGGFontRenderer::setPixelHeight(double height) {
  if (!(height > 0 && height <= kMaxPixelHeight)) return false;
  m_pixelHeight = height;
  std::unique_ptr<GlyphCache>& cache = m_caches[height];
  if (!cache) cache = std::make_unique<GlyphCache>(m_engine);
  m_cache = cache.get();
  return m_engine.setSize(height * kOversampling, height);
}

const agg::glyph_cache* AGGFontRenderer::getGlyph(uint16_t character) {
  if (const agg::glyph_cache* glyph = m_cache->glyph(character)) return glyph;
  const agg::glyph_cache* glyph = nullptr;
  for (unsigned i = 0; i < FreeTypeFont::kFallbackFontCount && !glyph; ++i) {
    const Font* fallback = m_environment.getFallbackFont(i);
    const FreeTypeFont* renderer = fallback ? fallback->getFreeTypeFont() : nullptr;
    if (!renderer || !renderer->isValid()) continue;
    m_engine.attach(renderer->getFace(), renderer->getDescription().filePath);
    glyph = m_cache->glyph(character);
  }
  m_engine.attach(m_face, m_description.filePath);
  return glyph;
}

template <typename Visit>
void AGGFontRenderer::forEachGlyph(const uint16_t* text, Visit visit) {
  const double spacing =
      kOversampling * (m_description.letterSpacing + 0.4 * m_description.widthScale * m_pixelHeight);
  m_cache->reset_last_glyph();
  double x = 0, y = 0;
  for (; *text; ++text) {
    if (*text == '\n') {
      x = 0;
      y += kLineDistance * m_pixelHeight;
      m_cache->reset_last_glyph();
      continue;
    }
    const agg::glyph_cache* glyph = getGlyph(*text);
    if (!glyph) continue;
    m_cache->add_kerning(&x, &y);
    visit(*glyph, x, y);
    x += spacing + glyph->advance_x;
    y += glyph->advance_y;
  }
}

void AGGFontRenderer::addOutline(const agg::glyph_cache& glyph, double x, double y) {
  m_cache->init_embedded_adaptors(&glyph, 0, 0);
  agg::trans_affine transform = agg::trans_affine_scaling((1 + m_description.widthScale) / kOversampling, 1);
  transform *= agg::trans_affine_skewing(m_description.slant / 3, 0);
  transform *= agg::trans_affine_translation(x, y);
  agg::conv_transform placed(m_cache->path_adaptor(), transform);
  agg::conv_curve<decltype(placed)> curves(placed);
  m_rasterizer.reset();
  if (std::abs(m_description.weight) < kLeastWeight) {
    m_rasterizer.add_path(curves);
    return;
  }
  // Only in its final shape, so that stems and bars change alike.
  agg::conv_contour<decltype(curves)> contour(curves);
  contour.auto_detect_orientation(false);
  const double width = m_description.weight * m_pixelHeight / 15;
  contour.width(isClockwise(placed) ? width : -width);
  m_rasterizer.add_path(contour);
}

void AGGFontRenderer::drawText(const uint16_t* text, uint32_t color, const TextTarget& target,
                               const Rect& clip, int x, int y, double gamma) {
  const Rect visible = Rect::intersect(clip, target.bounds);
  if (!m_cache || visible.isEmpty()) return;
  agg::rendering_buffer buffer(reinterpret_cast<agg::int8u*>(target.pixels), target.bounds.width(),
                               target.bounds.height(), static_cast<int>(target.stride * sizeof(uint32_t)));
  AGGPlainFormat format(buffer);
  agg::renderer_base<AGGPlainFormat> renderer(format);
  renderer.clip_box(visible.left, visible.top, visible.right, visible.bottom);
  m_rasterizer.clip_box(visible.left, visible.top, visible.right + 1, visible.bottom + 1);
  m_rasterizer.gamma(agg::gamma_power(gamma));
  const agg::rgba8 rgba(color >> 16 & 0xFF, color >> 8 & 0xFF, color & 0xFF, color >> 24);

  forEachGlyph(text, [&](const agg::glyph_cache& glyph, double penX, double penY) {
    if (glyph.data_type != agg::glyph_data_outline) return;
    addOutline(glyph, x + penX / kOversampling, std::floor(y + penY + 0.5));
    agg::render_scanlines_aa_solid(m_rasterizer, m_scanline, renderer, rgba);
  });
}

int AGGFontRenderer::measureText(const uint16_t* text) {
  if (!m_cache) return 0;
  double left = 0, right = 0;
  bool isFirst = true;
  forEachGlyph(text, [&](const agg::glyph_cache& glyph, double x, double) {
    if (isFirst) left = std::min(0, glyph.bounds.x1);
    isFirst = false;
    left = std::min(left, x);
    right = std::max({right, x, x + glyph.bounds.x2});
  });
  return static_cast<int>(std::ceil((right - left) / kOversampling));
}

}  // namespace UI
