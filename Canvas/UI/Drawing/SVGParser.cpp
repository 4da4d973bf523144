#include "Canvas/UI/Drawing/SVGParser.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <initializer_list>
#include <optional>
#include <utility>
#include <vector>

#include "Canvas/UI/Drawing/SVGColors.h"
#include "qBBase/Util/ScopedValue.h"

namespace agg::svg {
namespace {

constexpr size_t kMaxTitleLength = 255;
/// A style may contain a style, which may contain one.
constexpr int kMaxStyleDepth = 8;
constexpr std::string_view kSpace = " \t\n\v\f\r";

constexpr const char* kGroupAttributes[] = {
    "style",          "fill",           "fill-opacity",    "stroke",
    "stroke-width",   "stroke-linecap", "stroke-linejoin", "stroke-miterlimit",
    "stroke-opacity", "transform",
};

std::string_view trimFront(std::string_view text, std::string_view characters) {
  return text.substr(std::min(text.find_first_not_of(characters), text.size()));
}

std::string_view trimBack(std::string_view text) {
  return text.substr(0, text.find_last_not_of(kSpace) + 1);
}

/// Only "#rrggbb" gives the colour that it spells.
rgba8 parseColor(const char* text) {
  while (*text == ' ') ++text;
  if (*text == '#') {
    const auto rgb = static_cast<uint32_t>(std::strtoul(text + 1, nullptr, 16));
    return rgba8(rgb >> 16 & 0xFF, rgb >> 8 & 0xFF, rgb & 0xFF);
  }
  const std::optional<rgba8> color = find_color(text);
  if (!color) throw exception("parse_color: Invalid color name '%s'", text);
  return *color;
}

using Keywords = std::initializer_list<std::pair<std::string_view, unsigned>>;

/// The number that a keyword stands for.
std::optional<unsigned> findKeyword(std::string_view value, Keywords keywords) {
  const auto* found = std::ranges::find(keywords, value, &Keywords::value_type::first);
  return found == keywords.end() ? std::nullopt : std::optional(found->second);
}

// Transforms

/// Reads the numbers between the next parentheses and moves `text` behind them.
std::vector<double> parseTransformArgs(std::string_view& text, size_t maxCount) {
  const size_t open = text.find('(');
  const size_t close = open == text.npos ? open : text.find(')', open);
  if (close == text.npos) throw exception("parse_transform_args: Invalid syntax");
  constexpr std::string_view kNumeric = "0123456789+-.eE";
  std::vector<double> arguments;
  std::string_view rest = text.substr(open + 1, close - open - 1);
  while (!(rest = rest.substr(std::min(rest.find_first_of(kNumeric), rest.size()))).empty()) {
    if (arguments.size() == maxCount) throw exception("parse_transform_args: Too many arguments");
    arguments.push_back(read_number(rest));
    rest = trimFront(rest, kNumeric);
  }
  text.remove_prefix(close + 1);
  return arguments;
}

trans_affine parseMatrix(std::string_view& text) {
  const std::vector<double> args = parseTransformArgs(text, 6);
  if (args.size() != 6) throw exception("parse_matrix: Invalid number of arguments");
  return trans_affine(args[0], args[1], args[2], args[3], args[4], args[5]);
}

trans_affine parseTranslate(std::string_view& text) {
  std::vector<double> args = parseTransformArgs(text, 2);
  args.resize(2);
  return trans_affine_translation(args[0], args[1]);
}

trans_affine parseRotate(std::string_view& text) {
  const std::vector<double> args = parseTransformArgs(text, 3);
  if (args.size() != 1 && args.size() != 3) throw exception("parse_rotate: Invalid number of arguments");
  const trans_affine rotation = trans_affine_rotation(deg2rad(args[0]));
  if (args.size() == 1) return rotation;
  return trans_affine_translation(-args[1], -args[2]) * rotation * trans_affine_translation(args[1], args[2]);
}

trans_affine parseScale(std::string_view& text) {
  const std::vector<double> args = parseTransformArgs(text, 2);
  return args.empty() ? trans_affine() : trans_affine_scaling(args.front(), args.back());
}

double parseSkew(std::string_view& text) {
  const std::vector<double> args = parseTransformArgs(text, 1);
  return args.empty() ? 0 : std::tan(deg2rad(args[0]));
}

trans_affine parseSkewX(std::string_view& text) {
  return trans_affine(1, 0, parseSkew(text), 1, 0, 0);
}

trans_affine parseSkewY(std::string_view& text) {
  return trans_affine(1, parseSkew(text), 0, 1, 0, 0);
}

constexpr struct {
  std::string_view name;
  trans_affine (*parse)(std::string_view& text);
} kTransforms[] = {
    {"matrix", parseMatrix}, {"translate", parseTranslate}, {"rotate", parseRotate},
    {"scale", parseScale},   {"skewX", parseSkewX},         {"skewY", parseSkewY},
};

}  // namespace

// Elements

void parser::start_element(const char* name, Util::XMLSAXParser& reader) {
  const std::string_view element = name;
  if (element == "title") {
    m_inTitle = true;
  } else if (element == "g") {
    parse_group(reader);
  } else if (element == "path") {
    parse_path(reader);
  } else if (element == "rect") {
    parse_rect(reader);
  } else if (element == "line") {
    parse_line(reader);
  } else if (element == "polyline") {
    parse_poly(reader, false);
  } else if (element == "polygon") {
    parse_poly(reader, true);
  }
}

void parser::end_element(const char* name) {
  const std::string_view element = name;
  if (element == "title") {
    m_inTitle = false;
  } else if (element == "g") {
    m_paths.pop_attr();
  } else if (element == "path") {
    m_inPath = false;
  }
}

void parser::content(const char* text, unsigned length) {
  if (m_inTitle) m_title.append(text, std::min<size_t>(length, kMaxTitleLength - m_title.size()));
}

void parser::parse_group(Util::XMLSAXParser& reader) {
  m_paths.push_attr();
  for (const char* name : kGroupAttributes) {
    if (reader.HasAttribute(name)) parse_attr(name, reader.GetAttribute(name).CStr());
  }
}

void parser::parse_path(Util::XMLSAXParser& reader) {
  if (m_inPath) throw exception("start_element: Nested path");
  m_paths.begin_path();
  for (const String& name : reader.GetAttributeNames()) {
    const String value = reader.GetAttribute(name.CStr());
    if (name == "d") {
      m_tokenizer.set_path_str(value.CStr());
      m_paths.parse_path(m_tokenizer);
    } else {
      parse_attr(name.CStr(), value.CStr());
    }
  }
  m_paths.end_path();
  m_inPath = true;
}

void parser::parse_rect(Util::XMLSAXParser& reader) {
  double x = 0, y = 0, width = 0, height = 0;
  m_paths.begin_path();
  for (const String& name : reader.GetAttributeNames()) {
    const String value = reader.GetAttribute(name.CStr());
    if (parse_attr(name.CStr(), value.CStr())) continue;
    if (name == "x") x = read_number(value.CStr());
    if (name == "y") y = read_number(value.CStr());
    if (name == "width") width = read_number(value.CStr());
    if (name == "height") height = read_number(value.CStr());
  }
  if (width != 0 && height != 0) {
    if (width < 0) throw exception("parse_rect: Invalid width: %f", width);
    if (height < 0) throw exception("parse_rect: Invalid height: %f", height);
    m_paths.move_to(x, y);
    m_paths.line_to(x + width, y);
    m_paths.line_to(x + width, y + height);
    m_paths.line_to(x, y + height);
    m_paths.close_subpath();
  }
  m_paths.end_path();
}

void parser::parse_line(Util::XMLSAXParser& reader) {
  double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
  m_paths.begin_path();
  for (const String& name : reader.GetAttributeNames()) {
    const String value = reader.GetAttribute(name.CStr());
    if (parse_attr(name.CStr(), value.CStr())) continue;
    if (name == "x1") x1 = read_number(value.CStr());
    if (name == "y1") y1 = read_number(value.CStr());
    if (name == "x2") x2 = read_number(value.CStr());
    if (name == "y2") y2 = read_number(value.CStr());
  }
  m_paths.move_to(x1, y1);
  m_paths.line_to(x2, y2);
  m_paths.end_path();
}

void parser::parse_poly(Util::XMLSAXParser& reader, bool closed) {
  m_paths.begin_path();
  for (const String& name : reader.GetAttributeNames()) {
    const String value = reader.GetAttribute(name.CStr());
    if (!parse_attr(name.CStr(), value.CStr()) && name == "points") parse_points(value.CStr());
  }
  if (closed) m_paths.close_subpath();
  m_paths.end_path();
}

void parser::parse_points(const char* points) {
  m_tokenizer.set_path_str(points);
  const auto readPair = [this](const char* complaint) {
    const double x = m_tokenizer.last_number();
    if (!m_tokenizer.next()) throw exception("%s", complaint);
    return std::pair(x, m_tokenizer.last_number());
  };
  constexpr const char* kTooFew = "parse_poly: Too few coordinates";
  if (!m_tokenizer.next()) throw exception("%s", kTooFew);
  const auto [startX, startY] = readPair(kTooFew);
  m_paths.move_to(startX, startY);
  while (m_tokenizer.next()) {
    const auto [x, y] = readPair("parse_poly: Odd number of coordinates");
    m_paths.line_to(x, y);
  }
}

// Attributes

bool parser::parse_attr(std::string_view name, const char* value) {
  const std::string_view text = value;
  if (name == "style") {
    parse_style(value);
  } else if (name == "fill") {
    if (text == "none") {
      m_paths.fill_none();
    } else {
      m_paths.fill(parseColor(value));
    }
  } else if (name == "fill-opacity") {
    m_paths.fill_opacity(read_number(text));
  } else if (name == "stroke") {
    if (text == "none") {
      m_paths.stroke_none();
    } else {
      m_paths.stroke(parseColor(value));
    }
  } else if (name == "stroke-width") {
    m_paths.stroke_width(read_number(text));
  } else if (name == "stroke-linecap") {
    if (const auto cap = findKeyword(text, {{"butt", 0}, {"square", 1}, {"round", 2}}))
      m_paths.line_cap(*cap);
  } else if (name == "stroke-linejoin") {
    if (const auto join = findKeyword(text, {{"miter", 0}, {"round", 3}, {"bevel", 4}}))
      m_paths.line_join(*join);
  } else if (name == "stroke-miterlimit") {
    m_paths.miter_limit(read_number(text));
  } else if (name == "stroke-opacity") {
    m_paths.stroke_opacity(read_number(text));
  } else if (name == "transform") {
    parse_transform(value);
  } else {
    return false;
  }
  return true;
}

void parser::parse_style(const char* text) {
  if (m_styleDepth == kMaxStyleDepth) return;
  const Util::ScopedValue depth(m_styleDepth, m_styleDepth + 1);
  for (std::string_view rest = trimFront(text, kSpace); !rest.empty();) {
    const size_t end = std::min(rest.find(';'), rest.size());
    parse_name_value(trimBack(rest.substr(0, end)));
    rest = trimFront(rest.substr(std::min(end + 1, rest.size())), kSpace);
  }
}

void parser::parse_name_value(std::string_view declaration) {
  const size_t colon = declaration.find(':');
  if (colon == declaration.npos) return;
  const std::string value(trimFront(declaration.substr(colon), " \t\n\v\f\r:"));
  parse_attr(trimBack(declaration.substr(0, colon)), value.c_str());
}

void parser::parse_transform(const char* text) {
  for (std::string_view rest = text; !rest.empty();) {
    const auto* found = std::ranges::find_if(
        kTransforms, [&](const auto& transform) { return rest.starts_with(transform.name); });
    if (found == std::end(kTransforms)) {
      rest.remove_prefix(1);
    } else {
      m_paths.transform().premultiply(found->parse(rest));
    }
  }
}

}  // namespace agg::svg
