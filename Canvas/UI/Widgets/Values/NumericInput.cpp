#include "Canvas/UI/Widgets/Values/NumericInput.h"

#include <algorithm>
#include <iterator>

namespace UI {

std::vector<char> getNonNumericCharacters() {
  std::vector<char> rejected;
  const auto isKept = [](int c) {
    constexpr int kLatinDigits[] = {178, 179, 185, 188, 189, 190};
    if (c == ',' || c == '-' || c == '.' || (c >= '0' && c <= '9')) return true;
    if (c <= 8 || (c >= 14 && c <= 31) || (c >= 127 && c <= 159)) return true;
    return std::find(std::begin(kLatinDigits), std::end(kLatinDigits), c) != std::end(kLatinDigits);
  };
  for (int c = 0; c < 255; ++c)
    if (!isKept(c)) rejected.push_back(static_cast<char>(c));
  return rejected;
}

}  // namespace UI
