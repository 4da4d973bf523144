#include "qBBase/Util/JSONText.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <limits>

#include "Platform/Text/PercentEncoding.h"
#include "Platform/Text/TextEncoding.h"

namespace Util {
namespace {

constexpr unsigned kMaxDepth = 1000;

bool isDigit(char c) {
  return c >= '0' && c <= '9';
}

/// A cursor over the text. Every operation moves past what it has read and answers false at the first fault.
class Parser {
 public:
  explicit Parser(std::string_view text) : m_at(text.data()), m_end(m_at + text.size()) {}

  bool parseDocument(Json::Value& result) { return parseValue(result, 0) && skipBlanks() && m_at == m_end; }

 private:
  bool parseValue(Json::Value& result, unsigned depth) {
    if (depth >= kMaxDepth || !skipBlanks() || m_at == m_end) return false;
    switch (*m_at) {
      case '{':
        return parseObject(result, depth);
      case '[':
        return parseArray(result, depth);
      case '"':
        return parseStringValue(result);
      case 't':
        result = true;
        return take("true");
      case 'f':
        result = false;
        return take("false");
      case 'n':
        result = Json::Value();
        return take("null");
      default:
        return parseNumber(result);
    }
  }

  bool parseObject(Json::Value& result, unsigned depth) {
    result = Json::Value(Json::objectValue);
    take("{");
    if (!skipBlanks()) return false;
    if (take("}")) return true;
    std::string name;
    do {
      if (!skipBlanks() || !parseString(name) || !skipBlanks() || !take(":")) return false;
      if (!parseValue(result[name], depth + 1) || !skipBlanks()) return false;
    } while (take(","));
    return take("}");
  }

  bool parseArray(Json::Value& result, unsigned depth) {
    result = Json::Value(Json::arrayValue);
    take("[");
    if (!skipBlanks()) return false;
    if (take("]")) return true;
    do {
      if (!parseValue(result[result.size()], depth + 1) || !skipBlanks()) return false;
    } while (take(","));
    return take("]");
  }

  bool parseStringValue(Json::Value& result) {
    std::string text;
    if (!parseString(text)) return false;
    result = text;
    return true;
  }

  bool parseString(std::string& out) {
    out.clear();
    if (!take("\"")) return false;
    while (m_at != m_end && *m_at != '"') {
      if (*m_at != '\\') {
        out += *m_at++;
      } else if (!parseEscape(out)) {
        return false;
      }
    }
    return take("\"");
  }

  bool parseEscape(std::string& out) {
    if (m_end - m_at < 2) return false;
    const char kind = m_at[1];
    m_at += 2;
    switch (kind) {
      case '"':
      case '\\':
      case '/':
        out += kind;
        return true;
      case 'b':
        out += '\b';
        return true;
      case 'f':
        out += '\f';
        return true;
      case 'n':
        out += '\n';
        return true;
      case 'r':
        out += '\r';
        return true;
      case 't':
        out += '\t';
        return true;
      case 'u':
        return parseCodePoint(out);
      default:
        return false;
    }
  }

  /// The digits behind "\u"; a code point above 0xFFFF comes as a pair of surrogates.
  bool parseCodePoint(std::string& out) {
    uint32_t code = 0;
    if (!parseHex(code) || (code >= 0xDC00 && code < 0xE000)) return false;
    if (code >= 0xD800 && code < 0xDC00) {
      uint32_t low = 0;
      if (!take("\\u") || !parseHex(low) || low < 0xDC00 || low >= 0xE000) return false;
      code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
    }
    const auto character = static_cast<char32_t>(code);
    out += *Platform::utf32ToUtf8({&character, 1});
    return true;
  }

  bool parseHex(uint32_t& code) {
    if (m_end - m_at < 4) return false;
    const char* const digits = m_at;
    m_at += 4;
    return std::from_chars(digits, m_at, code, 16).ptr == m_at;
  }

  bool parseNumber(Json::Value& result) {
    const char* const start = m_at;
    const bool negative = take("-");
    if (!take("0") && !takeDigits()) return false;
    const bool fraction = take(".");
    if (fraction && !takeDigits()) return false;
    const bool exponent = take("e") || take("E");
    if (exponent && (take("+") || take("-"), !takeDigits())) return false;

    if (!fraction && !exponent && parseInteger(start, negative, result)) return true;
    double number = 0;
    if (std::from_chars(start, m_at, number).ec != std::errc()) return false;
    result = number;
    return true;
  }

  /// False for integers that need a double: the large ones, and -0, which would lose its sign.
  bool parseInteger(const char* start, bool negative, Json::Value& result) {
    if (negative) {
      Json::Int64 number = 0;
      if (std::from_chars(start, m_at, number).ec != std::errc() || number == 0) return false;
      result = number;
    } else {
      Json::UInt64 number = 0;
      if (std::from_chars(start, m_at, number).ec != std::errc()) return false;
      result = number;
    }
    return true;
  }

  bool takeDigits() {
    const char* const start = m_at;
    while (m_at != m_end && isDigit(*m_at)) ++m_at;
    return m_at != start;
  }

  bool take(std::string_view token) {
    if (!std::string_view(m_at, m_end - m_at).starts_with(token)) return false;
    m_at += token.size();
    return true;
  }

  /// White space and comments. False for a comment without an end.
  bool skipBlanks() {
    for (;;) {
      while (m_at != m_end && (*m_at == ' ' || *m_at == '\t' || *m_at == '\n' || *m_at == '\r')) ++m_at;
      const std::string_view rest(m_at, m_end - m_at);
      if (rest.starts_with("//")) {
        m_at += std::min(rest.find('\n'), rest.size());
      } else if (rest.starts_with("/*")) {
        const size_t close = rest.find("*/", 2);
        if (close == rest.npos) return false;
        m_at += close + 2;
      } else {
        return true;
      }
    }
  }

  const char* m_at;
  const char* m_end;
};

void writeString(std::string& out, std::string_view text) {
  out += '"';
  for (const char c : text) {
    switch (c) {
      case '"':
        out += "\\\"";
        break;
      case '\\':
        out += "\\\\";
        break;
      case '\b':
        out += "\\b";
        break;
      case '\f':
        out += "\\f";
        break;
      case '\n':
        out += "\\n";
        break;
      case '\r':
        out += "\\r";
        break;
      case '\t':
        out += "\\t";
        break;
      default:
        if (static_cast<unsigned char>(c) < 0x20) {
          out += "\\u00";
          Platform::appendHex(out, static_cast<uint8_t>(c));
        } else {
          out += c;
        }
    }
  }
  out += '"';
}

void writeNumber(std::string& out, double number) {
  if (!std::isfinite(number)) {
    out += "null";
    return;
  }
  char buffer[32];
  const auto end = std::to_chars(buffer, buffer + sizeof buffer, number, std::chars_format::general, 17).ptr;
  out.append(buffer, end);
}

void writeValue(std::string& out, const Json::Value& value, unsigned indent);

void writeObject(std::string& out, const Json::Value& object, unsigned indent) {
  out += '{';
  const char* separator = "\n";
  for (auto member = object.begin(); member != object.end(); ++member) {
    out += separator;
    out.append(indent + 3, ' ');
    writeString(out, member.name());
    out += " : ";
    writeValue(out, *member, indent + 3);
    separator = ",\n";
  }
  if (!object.empty()) {
    out += '\n';
    out.append(indent, ' ');
  }
  out += '}';
}

void writeArray(std::string& out, const Json::Value& array, unsigned indent) {
  out += '[';
  const char* separator = " ";
  for (const Json::Value& element : array) {
    out += separator;
    writeValue(out, element, indent);
    separator = ", ";
  }
  out += array.empty() ? "]" : " ]";
}

void writeValue(std::string& out, const Json::Value& value, unsigned indent) {
  switch (value.type()) {
    case Json::nullValue:
      out += "null";
      break;
    case Json::intValue:
      out += std::to_string(value.asInt64());
      break;
    case Json::uintValue:
      out += std::to_string(value.asUInt64());
      break;
    case Json::realValue:
      writeNumber(out, value.asDouble());
      break;
    case Json::stringValue:
      writeString(out, value.asString());
      break;
    case Json::booleanValue:
      out += value.asBool() ? "true" : "false";
      break;
    case Json::arrayValue:
      writeArray(out, value, indent);
      break;
    case Json::objectValue:
      writeObject(out, value, indent);
      break;
  }
}

}  // namespace

bool ParseJSON(std::string_view text, Json::Value& result) {
  if (Parser(text).parseDocument(result)) return true;
  result = Json::Value();
  return false;
}

std::string StyledJSON(const Json::Value& value) {
  std::string text;
  writeValue(text, value, 0);
  text += '\n';
  return text;
}

float JSONToFloat(const Json::Value& value) {
  const double number = value.asDouble();
  if (!(std::abs(number) <= std::numeric_limits<float>::max())) {
    Json::throwLogicError("The number is out of the range of floats.");
  }
  return static_cast<float>(number);
}

}  // namespace Util
