#pragma once

/// The smallest and the largest value of something, both included.
template <typename T>
struct value_range {
  T min{};
  T max{};

  friend constexpr bool operator==(const value_range&, const value_range&) = default;
};
