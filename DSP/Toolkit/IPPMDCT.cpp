/*
 * Computes the MDCT and its inverse through a complex FFT of a quarter of the frame length. Each
 * direction packs the caller's array into complex values, runs the shared core of turn, FFT, turn
 * and scale, and unpacks the result over the same array. A state owns the angles and the work
 * arrays, which every call overwrites. It is created once by an Init function, used for many
 * frames, and released by the Free function of its own direction.
 */
#include "DSP/Toolkit/IPPMDCT.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <functional>
#include <numbers>
#include <vector>

#include "DSP/Toolkit/IPPFFT.h"

namespace IPP {
namespace {

/// Both directions fold the frame into N/4 complex numbers, turn each by its own angle, transform them and
/// turn them once more. They differ in how the frame is folded and unfolded.
class FoldedTransform {
 public:
  // The FFT takes the base-2 logarithm of its size: a frame of 2048 needs 512 points, and 511 is 9
  // bits wide.
  explicit FoldedTransform(std::int32_t frameLength)
      : m_length(static_cast<std::size_t>(frameLength)),
        m_fft(static_cast<std::uint32_t>(std::bit_width(m_length / 4 - 1))),
        m_frame(m_length),
        m_input(m_length / 4),
        m_output(m_length / 4) {
    for (std::size_t k = 0; k < m_length / 4; ++k) {
      const double angle =
          2.0 * std::numbers::pi * (static_cast<double>(k) + 0.125) / static_cast<double>(m_length);
      m_turns.push_back({std::cos(static_cast<float>(angle)), std::sin(static_cast<float>(angle))});
    }
  }

  void forward(float* srcDst) {
    const std::size_t half = m_length / 2, quarter = m_length / 4;
    // Rotates the frame by a quarter, the last quarter going in front with its sign flipped: for N
    // = 8, samples 0 to 7 become -6, -7, 0, 1, 2, 3, 4, 5.
    std::transform(srcDst + 3 * quarter, srcDst + m_length, m_frame.begin(), std::negate<float>());
    std::copy_n(srcDst, 3 * quarter, m_frame.begin() + static_cast<std::ptrdiff_t>(quarter));
    const float* u = m_frame.data();
    for (std::size_t k = 0; k < quarter; ++k) {
      // For N = 8 and k = 1 this pairs u[2] with u[5], and u[6] with u[1].
      m_input[k] = {(u[2 * k] - u[m_length - 1 - 2 * k]) * 0.5f,
                    (u[half + 2 * k] - u[half - 1 - 2 * k]) * -0.5f};
    }
    transformTurned(2.0f);
    for (std::size_t k = 0; k < quarter; ++k) {
      // Real parts fill the even places upwards, imaginary parts the odd places downwards. The
      // second half keeps its input samples.
      srcDst[2 * k] = m_output[k].re;
      srcDst[half - 1 - 2 * k] = -m_output[k].im;
    }
  }

  void inverse(float* srcDst) {
    const std::size_t half = m_length / 2, quarter = m_length / 4;
    for (std::size_t k = 0; k < quarter; ++k) {
      m_input[k] = {srcDst[2 * k] * 0.5f, srcDst[half - 1 - 2 * k] * 0.5f};
    }
    transformTurned(8.0f);
    for (std::size_t k = 0; k < quarter; ++k) {
      m_frame[2 * k] = m_output[k].re;
      m_frame[half + 2 * k] = m_output[k].im;
    }
    // Only the even places are set so far. For odd j, N - 1 - j is even, so this never reads a
    // place that it writes.
    for (std::size_t j = 1; j < m_length; j += 2) m_frame[j] = -m_frame[m_length - 1 - j];
    // Undoes the rotation of `forward`, sign included.
    std::copy_n(m_frame.begin() + static_cast<std::ptrdiff_t>(quarter), 3 * quarter, srcDst);
    std::transform(m_frame.begin(), m_frame.begin() + static_cast<std::ptrdiff_t>(quarter),
                   srcDst + 3 * quarter, std::negate<float>());
  }

 private:
  // Multiplies z by e^(-i * angle) for the k-th angle.
  Complex_Float turn(Complex_Float z, std::size_t k) const {
    const auto [c, s] = m_turns[k];
    return {z.im * s + z.re * c, z.im * c - z.re * s};
  }

  void transformTurned(float gain) {
    for (std::size_t k = 0; k < m_input.size(); ++k) m_input[k] = turn(m_input[k], k);
    FFTFwd_CToC_Complex_Float_Interleaved(m_input.data(), m_output.data(), m_fft.state, m_fft.buffer);
    const float scale = gain / std::sqrt(static_cast<float>(m_length));
    for (std::size_t k = 0; k < m_output.size(); ++k) {
      const Complex_Float turned = turn(m_output[k], k);
      m_output[k] = {turned.re * scale, turned.im * scale};
    }
  }

  // Must stay the first member, since the ones after it are sized from it during construction.
  std::size_t m_length;
  FFTImpl<FFTState_Complex_Float_Interleaved, Complex_Float> m_fft;
  std::vector<float> m_frame;
  std::vector<Complex_Float> m_input;
  std::vector<Complex_Float> m_output;
  /// For k steps of the frame and an eighth of one.
  std::vector<Complex_Float> m_turns;
};

}  // namespace

struct MDCTFwdState_Float : FoldedTransform {
  using FoldedTransform::FoldedTransform;
};
struct MDCTInvState_Float : FoldedTransform {
  using FoldedTransform::FoldedTransform;
};

void MDCTFwdInit_Float(MDCTFwdState_Float** state, std::int32_t frameLength) {
  *state = new MDCTFwdState_Float(frameLength);
}
// The work arrays live in the state, so nothing here depends on the frame length.
void MDCTFwdGetBufSize_Float(const MDCTFwdState_Float*, std::uint32_t* size) {
  *size = 1;
}
void MDCTFwd_Float(float* srcDst, MDCTFwdState_Float* state) {
  state->forward(srcDst);
}
void MDCTFwdFree_Float(MDCTFwdState_Float* state) {
  delete state;
}

void MDCTInvInit_Float(MDCTInvState_Float** state, std::int32_t frameLength) {
  *state = new MDCTInvState_Float(frameLength);
}
void MDCTInvGetBufSize_Float(const MDCTInvState_Float*, std::uint32_t* size) {
  *size = 1;
}
void MDCTInv_Float(float* srcDst, MDCTInvState_Float* state) {
  state->inverse(srcDst);
}
void MDCTInvFree_Float(MDCTInvState_Float* state) {
  delete state;
}

}  // namespace IPP
