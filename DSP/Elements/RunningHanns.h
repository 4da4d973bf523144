#pragma once

#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

/// Smooths many streams of values at once, one value a stream and step: each gets the Hann-weighted average
/// of its last 2n + 1 values, at a cost that doesn't depend on the length of the window.
template <typename T>
class RunningHanns {
 public:
  class Accumulator {
   public:
    /// The window spans 2 * halfLength + 1 values; 0 passes the input on. `Reset` fills it with `startValue`.
    void Configure(std::uint32_t halfLength, T startValue) {
      const double length = 2.0 * halfLength + 1;
      const double step = 2 * std::numbers::pi / length;
      const bool smooths = halfLength != 0;
      m_halfLength = halfLength;
      m_startValue = startValue;
      m_scale = static_cast<T>(1 / length);
      m_cosStep = static_cast<T>(smooths ? std::cos(step) : 0);
      m_sinStep = static_cast<T>(smooths ? std::sin(step) : 0);
      m_realWeight = static_cast<T>(smooths ? -std::cos(step / 2) : 0);
      m_imagWeight = static_cast<T>(smooths ? std::sin(step / 2) : 0);
      m_clean = false;
    }

    void Reset() {
      if (m_clean) return;
      const std::uint32_t length = 2 * m_halfLength + 1;
      m_window.assign(length, m_startValue);
      m_position = 0;
      m_running = m_fresh = Sums();
      if (m_startValue != 0) {
        for (std::uint32_t i = 0; i < length; ++i) advance(m_running, m_startValue);
        m_running.plain = m_startValue * static_cast<T>(length);
      }
      m_clean = true;
    }

    T Process(T value) {
      m_clean = false;
      advance(m_running, value - m_window[m_position]);
      advance(m_fresh, value);
      const T result = m_scale * (m_running.plain + m_running.real);
      m_window[m_position] = value;
      if (++m_position == m_window.size()) {
        // The running sums gather rounding errors; the fresh ones hold exactly the values in the window.
        m_position = 0;
        m_running = m_fresh;
        m_fresh = Sums();
      }
      return result;
    }

    /// Smooths a block in place for values that can't be negative, such as powers.
    void ProcessPowers(std::uint32_t count, T* values) {
      if (m_halfLength == 0) return;
      for (std::uint32_t i = 0; i < count; ++i) {
        const T result = Process(values[i]);
        values[i] = result < 0 ? 0 : result;
      }
    }

   private:
    struct Sums {
      T real = 0, imag = 0, plain = 0;
    };

    void advance(Sums& sums, T difference) const {
      const T real = m_cosStep * sums.real + m_sinStep * sums.imag + m_realWeight * difference;
      sums.imag = m_cosStep * sums.imag - m_sinStep * sums.real + m_imagWeight * difference;
      sums.real = real;
      sums.plain += difference;
    }

    bool m_clean = false;
    std::uint32_t m_halfLength = 0;
    std::uint32_t m_position = 0;
    std::vector<T> m_window;
    T m_startValue = 0;
    T m_scale = 1;
    T m_cosStep = 0, m_sinStep = 0, m_realWeight = 0, m_imagWeight = 0;
    Sums m_running, m_fresh;
  };

  virtual ~RunningHanns() = default;

  std::vector<Accumulator> accumulators;
};
