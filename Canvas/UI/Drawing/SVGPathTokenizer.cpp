#include "Canvas/UI/Drawing/SVGPathTokenizer.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstdio>

namespace agg::svg {
namespace {

constexpr std::string_view kSeparators = " \t\n\r,";
constexpr std::string_view kCommands = "MmZzLlHhVvCcSsQqTtAaFfPp";
constexpr std::string_view kSigns = "+-";
constexpr std::string_view kNumeric = "0123456789.Ee";
constexpr size_t kMaxNumberLength = 255;
/// Keeps sums and products of coordinates finite.
constexpr double kMaxNumber = 1e9;

/// False for the end of a text.
bool isOneOf(std::string_view set, char c) {
  return set.find(c) != std::string_view::npos;
}

}  // namespace

exception::exception(const char* format, ...) {
  char message[4096];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(message, sizeof message, format, arguments);
  va_end(arguments);
  m_message = message;
}

double read_number(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  double number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return std::isfinite(number) ? std::clamp(number, -kMaxNumber, kMaxNumber) : 0;
}

void path_tokenizer::set_path_str(const char* text) {
  m_rest = text ? text : "";
  m_lastNumber = 0;
  m_lastCommand = 0;
}

bool path_tokenizer::next() {
  while (isOneOf(kSeparators, *m_rest)) ++m_rest;
  if (!*m_rest) return false;
  if (isOneOf(kCommands, *m_rest)) {
    m_lastCommand = *m_rest++;
    while (isOneOf(kSeparators, *m_rest)) ++m_rest;
    if (!*m_rest) return true;
  } else if (!isOneOf(kSigns, *m_rest) && !isOneOf(kNumeric, *m_rest)) {
    throw exception("path_tokenizer::next : Invalid Character %c", *m_rest);
  }
  readNumber();
  return true;
}

double path_tokenizer::next(char command) {
  if (!next()) throw exception("parse_path: Unexpected end of path");
  if (m_lastCommand != command) {
    throw exception("parse_path: Command %c: bad or missing parameters", command);
  }
  return m_lastNumber;
}

void path_tokenizer::readNumber() {
  const char* const start = m_rest;
  while (isOneOf(kSigns, *m_rest)) ++m_rest;
  while (isOneOf(kNumeric, *m_rest)) ++m_rest;
  const size_t length = static_cast<size_t>(m_rest - start);
  m_lastNumber = read_number({start, std::min(length, kMaxNumberLength)});
}

}  // namespace agg::svg
