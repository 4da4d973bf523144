#pragma once

#include <cmath>
#include <complex>
#include <cstdint>
#include <numbers>
#include <vector>

/// Test signals and measurements of rendered audio.
using Samples = std::vector<float>;

inline Samples sine(double sampleRate, double frequency, double level, std::size_t frames) {
  Samples samples(frames);
  for (std::size_t i = 0; i < frames; ++i) {
    samples[i] = static_cast<float>(level * std::sin(2 * std::numbers::pi * frequency * i / sampleRate));
  }
  return samples;
}

/// Amplitude and phase of one frequency between two frames, under a Hann window.
inline std::complex<double> partial(const Samples& samples, std::size_t from, std::size_t to,
                                    double sampleRate, double frequency) {
  std::complex<double> sum = 0;
  for (std::size_t i = from; i < to; ++i) {
    const double window = 1 - std::cos(2 * std::numbers::pi * (i - from) / (to - from));
    sum += samples[i] * window * std::polar(1.0, -2 * std::numbers::pi * frequency * i / sampleRate);
  }
  return sum * 2.0 / static_cast<double>(to - from);
}

/// The frequency of a tone near `expected` around a frame, from the phases of two neighbouring windows.
inline double pitch(const Samples& samples, std::size_t frame, double sampleRate, double expected) {
  constexpr std::size_t kStep = 64;
  const auto reach = static_cast<std::size_t>(sampleRate * 512 / 44100);
  const auto first = partial(samples, frame - reach, frame + reach, sampleRate, expected);
  const auto second = partial(samples, frame - reach + kStep, frame + reach + kStep, sampleRate, expected);
  return expected + std::arg(second / first) * sampleRate / (2 * std::numbers::pi * kStep);
}

inline double decibels(double gain) {
  return 20 * std::log10(std::max(gain, 1e-12));
}

/// Passes a signal through `process(frames, channels)` in blocks; all channels carry the same.
template <typename Process>
std::vector<Samples> render(const Samples& input, std::uint32_t channelCount, std::uint32_t blockSize,
                            Process process) {
  std::vector<Samples> output(channelCount, input);
  std::vector<float*> channels(channelCount);
  for (std::size_t done = 0; done < input.size(); done += blockSize) {
    for (std::uint32_t c = 0; c < channelCount; ++c) channels[c] = output[c].data() + done;
    process(static_cast<std::uint32_t>(std::min<std::size_t>(blockSize, input.size() - done)),
            channels.data());
  }
  return output;
}
