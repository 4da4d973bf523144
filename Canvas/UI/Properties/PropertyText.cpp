#include "Canvas/UI/Properties/PropertyText.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Canvas/UI/Properties/PropertySerializer.h"

namespace UI {
namespace {

/// The pieces between the commas, each read by `read`; empty when one can't be read or their number differs.
template <typename T>
std::vector<T> readList(const String& text, size_t count, checked_value<T> (*read)(const String&)) {
  std::vector<String> pieces;
  text.Split(',', pieces);
  if (pieces.size() != count) return {};
  std::vector<T> values;
  for (const String& piece : pieces) {
    const checked_value<T> value = read(piece);
    if (!value) return {};
    values.push_back(*value);
  }
  return values;
}

bool isInt(long long value) {
  return value == static_cast<int>(value);
}

/// How many pixels lie between the edges, both included.
long long extent(int first, int last) {
  return static_cast<long long>(last) + 1 - first;
}

}  // namespace

String ColorToString(uint32_t color, bool withHash) {
  const String text = String("%1%2%3%4")
                          .Arg(withHash ? "#" : "")
                          .Arg(color >> 16 & 0xFF, 16, 2)
                          .Arg(color >> 8 & 0xFF, 16, 2)
                          .Arg(color & 0xFF, 16, 2);
  const uint32_t alpha = color >> 24;
  return alpha == 255 ? text : text + "." + String::Number(alpha, 16, 2);
}

checked_value<uint32_t> StringToColor(const String& text) {
  String digits = text.Trimmed();
  if (digits.StartsWith("#")) digits.Remove(0, 1);
  const unsigned length = digits.Length();
  if (length != 6 && length != 9) return {};
  const checked_value<unsigned> red = digits.Mid(0, 2).ToUInt(16);
  const checked_value<unsigned> green = digits.Mid(2, 2).ToUInt(16);
  const checked_value<unsigned> blue = digits.Mid(4, 2).ToUInt(16);
  // Any separator will do before the alpha.
  const checked_value<unsigned> alpha = length == 9 ? digits.Mid(7, 2).ToUInt(16) : 255u;
  if (!red || !green || !blue || !alpha) return {};
  return *alpha << 24 | *red << 16 | *green << 8 | *blue;
}

namespace PropertyText {

void registerBasicTypes(Util::PropertySerializer& types) {
  namespace Type = Util::PropertyType;
  using Color = uint32_t;
  const auto readString = [](const String& text) { return checked_value<String>(text); };
  types.RegisterType<int>(Type::kInt, intToString, stringToInt);
  types.RegisterType<unsigned>(Type::kUInt, uintToString, stringToUInt);
  types.RegisterType<Point>(Type::kPoint, pointToString, stringToPoint);
  types.RegisterType<Size>(Type::kSize, sizeToString, stringToSize);
  types.RegisterType<Rect>(Type::kRect, rectToString, stringToRect);
  types.RegisterType<String>(Type::kString, stringToString, readString);
  types.RegisterType<String>(Type::kKeyPath, stringToString, readString);
  types.RegisterType<String>(Type::kImage, stringToString, readString);
  types.RegisterType<float>(Type::kFloat, floatToString, stringToFloat);
  types.RegisterType<checked_value<unsigned>>(Type::kCheckedUInt,
                                              serializeChecked<unsigned>(uintToString, false),
                                              deserializeChecked<unsigned>(stringToUInt, false));
  types.RegisterType<checked_value<float>>(Type::kCheckedFloat, serializeChecked<float>(floatToString, false),
                                           deserializeChecked<float>(stringToFloat, false));
  types.RegisterType<bool>(Type::kBool, boolToString, stringToBool);
  types.RegisterType<value_range<float>>(Type::kFloatRange, floatRangeToString, stringToFloatRange);
  types.RegisterType<Color>(Type::kColor, colorToString, stringToColor);
  types.RegisterType<checked_value<Color>>(Type::kCheckedColor, checkedColorToString, stringToCheckedColor);
  types.RegisterType<String>(Type::kCommandID, stringToString, readString);
}

String intToString(int value) {
  return String::Number(value);
}

checked_value<int> stringToInt(const String& text) {
  return text.ToInt();
}

String uintToString(unsigned int value) {
  return String::Number(value);
}

checked_value<unsigned int> stringToUInt(const String& text) {
  return text.ToUInt();
}

String pointToString(const Point& value) {
  return String("%1, %2").Arg(value.x).Arg(value.y);
}

checked_value<Point> stringToPoint(const String& text) {
  const std::vector<int> numbers = readList(text, 2, stringToInt);
  return numbers.empty() ? checked_value<Point>() : Point{numbers[0], numbers[1]};
}

String sizeToString(const Size& value) {
  return String("%1, %2").Arg(value.width).Arg(value.height);
}

checked_value<Size> stringToSize(const String& text) {
  const std::vector<int> numbers = readList(text, 2, stringToInt);
  return numbers.empty() ? checked_value<Size>() : Size{numbers[0], numbers[1]};
}

String rectToString(const Rect& value) {
  return String("%1, %2, %3, %4")
      .Arg(value.left)
      .Arg(value.top)
      .Arg(extent(value.left, value.right))
      .Arg(extent(value.top, value.bottom));
}

checked_value<Rect> stringToRect(const String& text) {
  const std::vector<int> numbers = readList(text, 4, stringToInt);
  if (numbers.empty()) return {};
  const long long right = static_cast<long long>(numbers[0]) + numbers[2] - 1;
  const long long bottom = static_cast<long long>(numbers[1]) + numbers[3] - 1;
  if (!isInt(right) || !isInt(bottom)) return {};
  return Rect{numbers[0], static_cast<int>(right), numbers[1], static_cast<int>(bottom)};
}

String floatToString(float value) {
  return String::Number(value);
}

checked_value<float> stringToFloat(const String& text) {
  const checked_value<float> value = text.ToFloat();
  return std::isfinite(*value) ? value : checked_value<float>();
}

String floatRangeToString(const value_range<float>& value) {
  const char separator = String::DecimalSeparator();
  return String("%1, %2")
      .Arg(floatToString(value.min).Replace(separator, '.'))
      .Arg(floatToString(value.max).Replace(separator, '.'));
}

checked_value<value_range<float>> stringToFloatRange(const String& text) {
  const std::vector<float> numbers = readList(text, 2, stringToFloat);
  if (numbers.empty()) return {};
  return value_range<float>{std::min(numbers[0], numbers[1]), std::max(numbers[0], numbers[1])};
}

String boolToString(bool value) {
  return value ? "true" : "false";
}

checked_value<bool> stringToBool(const String& text) {
  const String lowerCase = text.ToLower();
  if (lowerCase == "true") return true;
  if (lowerCase == "false") return false;
  return {};
}

String stringToString(const String& value) {
  return value;
}

String colorToString(uint32_t value) {
  return ColorToString(value, false);
}

checked_value<uint32_t> stringToColor(const String& text) {
  return StringToColor(text);
}

String checkedColorToString(const checked_value<uint32_t>& value) {
  return serializeChecked<uint32_t>(colorToString, false)(value);
}

checked_value<checked_value<uint32_t>> stringToCheckedColor(const String& text) {
  return deserializeChecked<uint32_t>(stringToColor, false)(text);
}

}  // namespace PropertyText
}  // namespace UI
