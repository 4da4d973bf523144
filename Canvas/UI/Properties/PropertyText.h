#pragma once

#include <boost/function.hpp>
#include <cstdint>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/value_range.h"

namespace Util {
class PropertySerializer;
}

namespace UI {

/// A colour 0xAARRGGBB as "RRGGBB", followed by ".AA" when it isn't opaque; "#" in front on request.
String ColorToString(uint32_t color, bool withHash);
/// Reads what `ColorToString` writes, in either case, with or without "#" and blanks around.
checked_value<uint32_t> StringToColor(const String& text);

/// The text forms of the basic property types, as they stand in layout files and style sheets. A text that
/// can't be read gives an absent value.
namespace PropertyText {

/// The sixteen types that every canvas knows.
void registerBasicTypes(Util::PropertySerializer& types);

String intToString(int value);
/// The empty text is 0.
checked_value<int> stringToInt(const String& text);
String uintToString(unsigned int value);
/// Refuses the empty text.
checked_value<unsigned int> stringToUInt(const String& text);

/// "x, y", "width, height" and "left, top, width, height".
String pointToString(const Point& value);
checked_value<Point> stringToPoint(const String& text);
String sizeToString(const Size& value);
checked_value<Size> stringToSize(const String& text);
String rectToString(const Rect& value);
checked_value<Rect> stringToRect(const String& text);

/// Six decimals behind the user's decimal separator. Finite numbers only are read, with '.', ',' or the
/// user's separator.
String floatToString(float value);
checked_value<float> stringToFloat(const String& text);
/// "min, max", with '.' for every user, since the comma separates. Read in either order.
String floatRangeToString(const value_range<float>& value);
checked_value<value_range<float>> stringToFloatRange(const String& text);

/// "true" and "false", read in either case.
String boolToString(bool value);
checked_value<bool> stringToBool(const String& text);
String stringToString(const String& value);

/// Colours without "#".
String colorToString(uint32_t value);
checked_value<uint32_t> stringToColor(const String& text);
String checkedColorToString(const checked_value<uint32_t>& value);
checked_value<checked_value<uint32_t>> stringToCheckedColor(const String& text);

/// Make the text forms of `checked_value<T>` from those of `T`. An absent value reads "invalid", and so does
/// every text that can't be read; a present one is written behind "valid:" on request.
template <typename T>
boost::function<String(const checked_value<T>&)> serializeChecked(
    const boost::function<String(const T&)>& toText, bool withPrefix) {
  return [toText, withPrefix](const checked_value<T>& value) {
    if (!value) return String("invalid");
    return withPrefix ? "valid:" + toText(*value) : toText(*value);
  };
}
template <typename T>
boost::function<checked_value<checked_value<T>>(const String&)> deserializeChecked(
    const boost::function<checked_value<T>(const String&)>& fromText, bool withPrefix) {
  return [fromText, withPrefix](const String& text) {
    const bool invalid = text == "invalid";
    return checked_value<checked_value<T>>(invalid ? checked_value<T>()
                                                   : fromText(withPrefix ? text.Mid(6) : text));
  };
}

}  // namespace PropertyText
}  // namespace UI
