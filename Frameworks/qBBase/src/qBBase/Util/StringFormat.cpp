#include <climits>
#include <clocale>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <type_traits>

#include "Platform/Locale.h"
#include "Platform/Text/TextEncoding.h"
#include "qBBase/Util/String.h"

namespace {

constexpr char kDigits[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";

char& userSeparator() {
  static char separator = Platform::decimalSeparator();
  return separator;
}

/// Asks the locale while the program is loaded, so that no later caller pays for it.
[[maybe_unused]] const char kSeparatorAtLoad = userSeparator();

char libraryDecimalPoint() {
  const lconv* conventions = std::localeconv();
  return conventions && conventions->decimal_point && *conventions->decimal_point
             ? *conventions->decimal_point
             : '.';
}

String rendered(bool negative, unsigned long long magnitude, unsigned radix, checked_value<unsigned> width) {
  if (radix < 2 || radix > 36) radix = 10;
  char digits[64];
  char* first = std::end(digits);
  do {
    *--first = kDigits[magnitude % radix];
    magnitude /= radix;
  } while (magnitude);
  size_t count = std::end(digits) - first;
  std::string text(negative ? 1 : 0, '-');
  if (width && *width > count) text.append(*width - count, '0');
  text.append(first, count);
  return String(std::move(text));
}

/// The magnitude as an unsigned number, right for the most negative value too.
unsigned long long magnitudeOf(long long value) {
  return value < 0 ? 0ULL - static_cast<unsigned long long>(value) : static_cast<unsigned long long>(value);
}

unsigned digitValue(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'z') return c - 'a' + 10;
  if (c >= 'A' && c <= 'Z') return c - 'A' + 10;
  return UINT_MAX;
}

const char* skipSpace(const char* at) {
  while (*at == ' ' || (*at >= '\t' && *at <= '\r')) ++at;
  return at;
}

/// Reads a whole prepared text as a T.
template <typename T>
checked_value<T> parsed(const String& prepared, unsigned radix) {
  using Unsigned = std::make_unsigned_t<T>;
  constexpr Unsigned kMax = std::numeric_limits<Unsigned>::max();
  if (radix < 2 || radix > 36) radix = 10;
  if (prepared.IsEmpty()) return std::is_signed_v<T> ? checked_value<T>(T(0)) : checked_value<T>();

  const char* at = skipSpace(prepared.CStr());
  bool negative = std::is_signed_v<T> && *at == '-';
  if (negative || *at == '+') ++at;
  if (digitValue(*at) >= radix) return {};
  Unsigned magnitude = 0;
  for (unsigned digit; (digit = digitValue(*at)) < radix; ++at) {
    if (magnitude > kMax / radix || (magnitude == kMax / radix && digit > kMax % radix)) return {};
    magnitude = static_cast<Unsigned>(magnitude * radix + digit);
  }
  if (skipSpace(at) != prepared.CStr() + prepared.Length()) return {};
  if constexpr (std::is_signed_v<T>) {
    if (magnitude > static_cast<Unsigned>(std::numeric_limits<T>::max()) + (negative ? 1u : 0u)) return {};
  }
  return static_cast<T>(negative ? Unsigned(0) - magnitude : magnitude);
}

/// East Asian keyboards type full-width digits and signs.
char16_t halfWidth(char16_t c, char decimalPoint) {
  if (c >= 0xFF10 && c <= 0xFF19) return static_cast<char16_t>('0' + (c - 0xFF10));
  if (c == 0xFF0D || c == 0x2212) return u'-';
  if (c == 0xFF0E || c == 0x3002) return static_cast<unsigned char>(decimalPoint);
  return c;
}

}  // namespace

char String::DecimalSeparator() {
  return userSeparator();
}

void String::SetDecimalSeparator(char separator) {
  userSeparator() = separator;
}

String String::Arg(const String& arg) const {
  if (IsEmpty()) return arg;
  std::string_view text = view();
  size_t place = std::string_view::npos;
  for (size_t i = 0; i + 1 < text.size(); ++i) {
    bool isPlaceholder = text[i] == '%' && text[i + 1] >= '0' && text[i + 1] <= '9';
    if (isPlaceholder && (place == std::string_view::npos || text[i + 1] < text[place + 1])) place = i;
  }
  if (place == std::string_view::npos) return *this + arg;
  std::string result;
  result.reserve(text.size() - 2 + arg.Length());
  result += text.substr(0, place);
  result += arg.view();
  result += text.substr(place + 2);
  return String(std::move(result));
}

String String::Arg(char arg) const {
  return Arg(String(std::string(1, arg)));
}

String String::Arg(int arg, unsigned radix, checked_value<unsigned> width) const {
  return Arg(radix == 16 ? Number(static_cast<unsigned>(arg), radix, width) : Number(arg, radix, width));
}

String String::Arg(unsigned arg, unsigned radix, checked_value<unsigned> width) const {
  return Arg(Number(arg, radix, width));
}

String String::Arg(short arg, unsigned radix, checked_value<unsigned> width) const {
  return Arg(Number(static_cast<int>(arg), radix, width));
}

String String::Arg(unsigned short arg, unsigned radix, checked_value<unsigned> width) const {
  return Arg(Number(static_cast<int>(arg), radix, width));
}

String String::Arg(long arg, unsigned radix, checked_value<unsigned> width) const {
  if (arg == static_cast<int>(arg)) return Arg(static_cast<int>(arg), radix, width);
  return Arg(static_cast<long long>(arg), radix, width);
}

String String::Arg(unsigned long arg, unsigned radix, checked_value<unsigned> width) const {
  return Arg(Number(arg, radix, width));
}

String String::Arg(long long arg, unsigned radix, checked_value<unsigned> width) const {
  return Arg(Number(arg, radix, width));
}

String String::Arg(unsigned long long arg, unsigned radix, checked_value<unsigned> width) const {
  return Arg(Number(arg, radix, width));
}

String String::Arg(float arg, unsigned precision, checked_value<char> format) const {
  return Arg(Number(static_cast<double>(arg), precision, format));
}

String String::Arg(double arg, unsigned precision, checked_value<char> format) const {
  return Arg(Number(arg, precision, format));
}

String String::Arg(long double arg, unsigned precision, checked_value<char> format) const {
  return Arg(Number(static_cast<double>(arg), precision, format));
}

String String::Number(int value, unsigned radix, checked_value<unsigned> width) {
  return rendered(value < 0, magnitudeOf(value), radix, width);
}

String String::Number(unsigned value, unsigned radix, checked_value<unsigned> width) {
  return rendered(false, value, radix, width);
}

String String::Number(long value, unsigned radix, checked_value<unsigned> width) {
  if (value == static_cast<int>(value)) return Number(static_cast<int>(value), radix, width);
  return Number(static_cast<long long>(value), radix, width);
}

String String::Number(unsigned long value, unsigned radix, checked_value<unsigned> width) {
  if (value == static_cast<unsigned>(value)) return Number(static_cast<unsigned>(value), radix, width);
  return Number(static_cast<unsigned long long>(value), radix, width);
}

String String::Number(long long value, unsigned radix, checked_value<unsigned> width) {
  if (radix == 16) return rendered(false, static_cast<unsigned long long>(value), 16, width);
  return rendered(value < 0, magnitudeOf(value), 10, width);
}

String String::Number(unsigned long long value, unsigned radix, checked_value<unsigned> width) {
  return rendered(false, value, radix == 16 ? 16 : 10, width);
}

String String::Number(float value, unsigned precision, checked_value<char> format) {
  return Number(static_cast<double>(value), precision, format);
}

String String::Number(double value, unsigned precision, checked_value<char> format) {
  char letter = format && *format && std::strchr("eEfFgG", *format) ? *format : 'f';
  // A negative precision is none to the C library.
  int digits = precision == kNoPrecision ? -1 : static_cast<int>(std::min(precision, 99u));
  const char pattern[] = {'%', '.', '*', letter, '\0'};
  char text[1023];
  std::snprintf(text, sizeof(text), pattern, digits, value);
  for (char* c = text; *c; ++c) {
    if (*c == '.' || *c == ',') *c = userSeparator();
  }
  return String(text);
}

String String::NormalizeNumberText() const {
  if (IsEmpty()) return *this;
  char point = libraryDecimalPoint();
  char separator = userSeparator();
  std::string text(Trimmed().view());
  bool isAscii = true;
  for (char& c : text) {
    if (c == '.' || c == ',' || c == separator) c = point;
    isAscii = isAscii && static_cast<unsigned char>(c) < 0x80;
  }
  if (isAscii) return String(std::move(text));
  // Text that is no UTF-8 stays as it is, so that no reader takes it for a number.
  auto units = Platform::utf8ToUtf16(text);
  if (!units) return String(std::move(text));
  for (char16_t& unit : *units) unit = halfWidth(unit, point);
  return String(Platform::utf16ToUtf8(*units).value_or(std::move(text)));
}

checked_value<int> String::ToInt(unsigned radix) const {
  return parsed<int>(NormalizeNumberText(), radix);
}

checked_value<unsigned> String::ToUInt(unsigned radix) const {
  return parsed<unsigned>(NormalizeNumberText(), radix);
}

checked_value<long long> String::ToInt64(unsigned radix) const {
  return parsed<long long>(NormalizeNumberText(), radix);
}

checked_value<unsigned long long> String::ToUInt64(unsigned radix) const {
  return parsed<unsigned long long>(NormalizeNumberText(), radix);
}

checked_value<short> String::ToShort(unsigned radix) const {
  return parsed<short>(NormalizeNumberText(), radix);
}

checked_value<unsigned short> String::ToUShort(unsigned radix) const {
  return parsed<unsigned short>(NormalizeNumberText(), radix);
}

checked_value<double> String::ToDouble() const {
  if (IsEmpty()) return {};
  String text = NormalizeNumberText();
  char* end = nullptr;
  double value = std::strtod(text.CStr(), &end);
  if (end != text.CStr() + text.Length()) return {};
  return value;
}

checked_value<float> String::ToFloat() const {
  checked_value<double> value = ToDouble();
  if (!value) return {};
  return static_cast<float>(*value);
}

checked_value<float> String::ToFloatNoNaN() const {
  checked_value<float> value = ToFloat();
  return value && std::isnan(*value) ? checked_value<float>() : value;
}
