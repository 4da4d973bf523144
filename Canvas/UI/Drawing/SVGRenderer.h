#pragma once

#include <agg_trans_affine.h>

#include <cstring>

#include "Canvas/UI/Drawing/SVGParser.h"
#include "Canvas/UI/Drawing/SVGPathRenderer.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/XMLSAXParser.h"
#include "qBBase/Util/noncopyable.h"

namespace agg::svg {

/// Hands the events of an XML document on to the SVG parser.
class svg_xml_handler : public Util::XMLSAXParserHandler {
 public:
  explicit svg_xml_handler(parser& parser) : m_parser(parser) {}
  void StartElement(const char* name, Util::XMLSAXParser& attributes) override {
    m_parser.start_element(name, attributes);
  }
  void EndElement(const char* name) override { m_parser.end_element(name); }
  void Text(const char* value) override {
    m_parser.content(value, static_cast<unsigned>(std::strlen(value)));
  }

 private:
  parser& m_parser;
};

}  // namespace agg::svg

namespace UI {

class AGGInlineRenderer;
class DrawContext;

/// An SVG file as a picture. It is drawn in its own coordinates, 30 device pixels down, on opaque white that
/// covers the whole target. Main thread only.
class SVGRenderer : public noncopyable {
 public:
  /// No picture: the target becomes white.
  SVGRenderer();
  /// A missing file gives no picture either, a damaged one what comes before the damage. Throws
  /// `agg::svg::exception` when the file is sound XML, but no SVG that can be read.
  explicit SVGRenderer(const String& path);

  void draw(AGGInlineRenderer& renderer);
  /// Draws on a `UI::MemoryDrawContext`; nothing on others.
  void draw(DrawContext* context);

  /// Adds where the picture lies to what `transform` does already.
  void applyViewTransform(agg::trans_affine& transform) const;

 private:
  agg::svg::path_renderer m_picture;
  agg::svg::parser m_parser;
  agg::svg::svg_xml_handler m_handler;
  agg::rect_d m_bounds{1, 1, 0, 0};
  agg::point_d m_offset{0, 0};
  double m_degrees = 0;
  double m_scale = 1;
};

}  // namespace UI
