#include "Canvas/UI/Drawing/SVGRenderer.h"

#include "Canvas/UI/Drawing/AGGInlineRenderer.h"
#include "Canvas/UI/Drawing/AGGRenderHelper.h"

namespace UI {
namespace {

constexpr double kTopMargin = 30;

}  // namespace

SVGRenderer::SVGRenderer() : m_parser(m_picture, &m_handler), m_handler(m_parser) {}

SVGRenderer::SVGRenderer(const String& path) : SVGRenderer() {
  m_parser.ParseFile(String::ExpandedPath(path.CStr()));
  m_picture.arrange_orientations();
  m_bounds = m_picture.bounds();
}

void SVGRenderer::draw(AGGInlineRenderer& renderer) {
  agg::trans_affine transform;
  applyViewTransform(transform);
  if (AGGRenderHelperRGBA* helper = renderer.getHelper()) helper->RenderSVG(m_picture, transform);
}

void SVGRenderer::draw(DrawContext* context) {
  AGGInlineRenderer renderer("SVG Renderer", context);
  draw(renderer);
}

void SVGRenderer::applyViewTransform(agg::trans_affine& transform) const {
  const agg::point_d center((m_bounds.x1 + m_bounds.x2) / 2, (m_bounds.y1 + m_bounds.y2) / 2);
  transform *= agg::trans_affine_translation(-center.x, -center.y);
  transform *= agg::trans_affine_scaling(m_scale);
  transform *= agg::trans_affine_rotation(agg::deg2rad(m_degrees));
  transform *= agg::trans_affine_translation(center.x + m_offset.x, center.y + m_offset.y + kTopMargin);
}

}  // namespace UI
