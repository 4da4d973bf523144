#pragma once

#include <concepts>
#include <type_traits>
#include <utility>

/// A value that may be absent: the value followed by a validity flag. An absent value reads as `T()`.
/// `if (result)` asks for validity, `*result` reads the value; assign a new `checked_value` to change it.
template <typename T>
class checked_value {
 public:
  constexpr checked_value() = default;

  template <typename U = T>
  requires(!std::same_as<std::remove_cvref_t<U>, checked_value> &&
           std::is_convertible_v<U&&, T>) constexpr checked_value(U&& value)
      : m_value(std::forward<U>(value)), m_valid(true) {}

  constexpr bool has_value() const { return m_valid; }
  constexpr explicit operator bool() const { return m_valid; }

  constexpr const T& operator*() const { return m_value; }
  constexpr const T* operator->() const { return &m_value; }
  constexpr const T& value() const { return m_value; }
  constexpr T value_or(T fallback) const { return m_valid ? m_value : std::move(fallback); }

  constexpr void reset() { *this = checked_value(); }

  /// Two absent values are equal; an absent one differs from every present one.
  friend bool operator==(const checked_value&, const checked_value&) = default;

 private:
  T m_value{};
  bool m_valid = false;
};
