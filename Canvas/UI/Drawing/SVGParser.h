#pragma once

#include <string>
#include <string_view>

#include "Canvas/UI/Drawing/SVGPathRenderer.h"
#include "Canvas/UI/Drawing/SVGPathTokenizer.h"
#include "qBBase/Util/XMLSAXParser.h"

namespace agg::svg {

/// Turns the elements of an SVG document into paths: groups, paths, rectangles, lines, polylines and polygons
/// with their colours, strokes and transforms. Other elements are left out.
///
/// It reads the document itself; its handler passes the events on to it. Faults are thrown as
/// `agg::svg::exception`, and what was read before them stays.
class parser : public Util::XMLSAXParser {
 public:
  /// Both must outlive the parser.
  explicit parser(path_renderer& paths, Util::XMLSAXParserHandler* handler = nullptr)
      : XMLSAXParser(handler), m_paths(paths) {}

  void start_element(const char* name, Util::XMLSAXParser& reader);
  void end_element(const char* name);
  void content(const char* text, unsigned length);

  /// Of all title elements together, at most 255 bytes.
  const char* title() const { return m_title.c_str(); }

 private:
  void parse_group(Util::XMLSAXParser& reader);
  void parse_path(Util::XMLSAXParser& reader);
  void parse_rect(Util::XMLSAXParser& reader);
  void parse_line(Util::XMLSAXParser& reader);
  void parse_poly(Util::XMLSAXParser& reader, bool closed);
  void parse_points(const char* points);

  /// False for the name of something else.
  bool parse_attr(std::string_view name, const char* value);
  void parse_style(const char* text);
  void parse_name_value(std::string_view declaration);
  void parse_transform(const char* text);

  path_renderer& m_paths;
  path_tokenizer m_tokenizer;
  std::string m_title;
  bool m_inTitle = false;
  bool m_inPath = false;
  int m_styleDepth = 0;
};

}  // namespace agg::svg
