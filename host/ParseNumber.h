#pragma once

#include <charconv>
#include <cmath>
#include <optional>
#include <string_view>

/// The finite number that the whole text is, with a decimal point whatever the locale.
inline std::optional<double> parseNumber(std::string_view text) {
  if (text.starts_with('+')) text.remove_prefix(1);
  double number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(number)) return {};
  return number;
}
