#include "DSP/Meter/LevelTruePeak.h"

#include <algorithm>
#include <cmath>

#include "DSP/Toolkit/IPPArithmetic.h"

namespace DSP::Meter::Level {
namespace {

constexpr float kFilterBeta = 9;
constexpr std::uint32_t kHistory = 4;
/// The search for the highest point lags behind by this much, so that its neighbours are always there.
constexpr std::int64_t kSearchLag = 2;

/// The top of the Catmull-Rom curve between p1 and p2.
float topOfCurve(float p0, float p1, float p2, float p3) {
  const float d = 3 * (p1 - p2) + p3 - p0;
  if (std::abs(d) < 1e-30f) return std::max(p1, p2);
  const float e = 4 * p2 - 5 * p1 + 2 * p0 - p3;
  const float root = std::sqrt(std::max(e * e - 3 * d * (p2 - p0), 0.0f));
  const float first = (root - e) / (3 * d);
  const float second = (-root - e) / (3 * d);
  const float t = std::abs(first - 0.5f) < std::abs(second - 0.5f) ? first : second;
  return p1 + ((d * t + e) * t + (p2 - p0)) * 0.5f * t;
}

/// How high the curve through the values rises beside the largest one, which `top` points to.
float refine(const float* top) {
  const float before = top[-1];
  const float after = top[1];
  if (!(before < *top && after <= *top)) return *top;
  const float* start = before <= after ? top : top - 1;
  return std::max(*top, topOfCurve(start[-1], start[0], start[1], start[2]));
}

}  // namespace

LevelTruePeak::LevelTruePeak(std::uint32_t channels, float sampleRate, std::uint32_t maxFrames,
                             std::uint32_t factor, std::uint32_t tapsPerPhase)
    : m_factor(factor),
      m_oversampled(static_cast<int>(channels), maxFrames * factor),
      m_magnitudes(static_cast<int>(channels), maxFrames * factor, kHistory) {
  m_oversampler.Setup(static_cast<std::int32_t>(channels),
                      static_cast<std::uint32_t>(std::lround(sampleRate)), maxFrames);
  m_oversampler.Design(static_cast<std::int32_t>(factor), 1, static_cast<std::int32_t>(factor * tapsPerPhase),
                       kFilterBeta);
}

void LevelTruePeak::Reset() {
  m_oversampler.Reset();
  m_magnitudes.ResetTail();
}

void LevelTruePeak::TakeSamples(std::uint32_t frames, const float* const* input) {
  m_perSample = 1;
  m_count = frames;
  for (int c = 0; c < m_magnitudes.GetChannelCount(); ++c) {
    IPP::Abs_Float(m_count, input[c], m_magnitudes.GetChannel(c) + kHistory);
  }
}

void LevelTruePeak::Oversample(std::uint32_t frames, float* const* input) {
  m_perSample = m_factor;
  m_count = frames * m_factor;
  m_oversampler.Process(input, static_cast<std::int32_t>(frames), m_oversampled.GetChannelPointers());
  for (int c = 0; c < m_magnitudes.GetChannelCount(); ++c) {
    IPP::Abs_Float(m_count, m_oversampled.GetChannel(c), m_magnitudes.GetChannel(c) + kHistory);
  }
}

void LevelTruePeak::FinishPiece() {
  m_magnitudes.SetFill(static_cast<std::int32_t>(kHistory + m_count));
  m_magnitudes.Shift(m_count);
}

const float* LevelTruePeak::magnitudesAt(std::uint32_t channel, std::uint32_t offset) const {
  return m_magnitudes.GetChannel(static_cast<int>(channel)) + kHistory + offset * m_perSample;
}

float LevelTruePeak::GetPeak(std::uint32_t channel, std::uint32_t offset, std::uint32_t count) const {
  return IPP::Max_Float(count * m_perSample, magnitudesAt(channel, offset));
}

std::uint32_t LevelTruePeak::CountOvers(std::uint32_t channel, std::uint32_t offset, std::uint32_t count,
                                        float level) const {
  std::uint32_t overs = 0;
  for (std::uint32_t i = 0; i < count; ++i) {
    if (GetPeak(channel, offset + i, 1) >= level) ++overs;
  }
  return overs;
}

LevelTruePeak::Peak LevelTruePeak::FindTruePeak(std::uint32_t channel, bool cubic) const {
  if (m_count == 0) return {};
  const float* magnitudes = magnitudesAt(channel, 0);
  Peak peak;
  const std::int64_t top =
      std::int64_t{IPP::MaxIndex_Float(m_count, magnitudes - kSearchLag, &peak.level)} - kSearchLag;
  if (cubic) peak.level = refine(magnitudes + top);
  const std::int64_t factor = m_factor;
  peak.position = (factor / 2 + top - m_oversampler.GetDelay()) / factor;
  return peak;
}

bool LevelTruePeak::Flush() {
  const std::uint32_t frames = m_oversampler.GetDelay() / m_factor + 1;
  // Two zeros behind the end let the search reach it: they stand for the silence after the recording.
  if (frames * m_factor + kSearchLag > m_magnitudes.GetMaxBlockSize()) return false;
  std::vector<float> silence(frames);
  const std::vector<float*> input(m_magnitudes.GetChannelCount(), silence.data());
  Oversample(frames, input.data());
  for (int c = 0; c < m_magnitudes.GetChannelCount(); ++c) {
    IPP::Zero_Float(kSearchLag, m_magnitudes.GetChannel(c) + kHistory + m_count);
  }
  m_count += kSearchLag;
  return true;
}

}  // namespace DSP::Meter::Level
