#include "plugin/DSP/RecordFilters.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace DSP::Tarvo {
namespace {

constexpr float kCurveFadeSeconds = 0.02f;

/// A sample that is no number would stay in the filters for good. So they start anew, and the damaged block
/// is silent.
void recoverFromDamage(std::vector<IIRCascade>& sections, std::uint32_t frames, float* samples) {
  if (frames == 0 || std::isfinite(samples[frames - 1])) return;
  for (IIRCascade& section : sections) section.Reset();
  IPP::Zero_Float(frames, samples);
}

}  // namespace

const std::array<WearStep, kWearStepCount> kWearSteps = {{
    {25000, 0, {{{0, 0}, {0.2f, 0.2f}, {0.4f, 0.4f}, {0.8f, 0.8f}, {1, 1}}}},
    {15630, 20, {{{0, 0}, {0.2f, 0.2f}, {0.4f, 0.4f}, {0.836f, 0.72f}, {1, 0.75f}}}},
    {13926, 21, {{{0, 0}, {0.2f, 0.2f}, {0.4f, 0.4f}, {0.864f, 0.591f}, {1, 0.598f}}}},
    {11370, 23, {{{0, 0}, {0.2f, 0.2f}, {0.414f, 0.371f}, {0.871f, 0.47f}, {1, 0.47f}}}},
    {10921, 25, {{{0, 0}, {0.2f, 0.2f}, {0.443f, 0.348f}, {0.893f, 0.402f}, {1, 0.409f}}}},
    {9241, 25, {{{0, 0}, {0.2f, 0.2f}, {0.471f, 0.311f}, {0.907f, 0.348f}, {1, 0.348f}}}},
    {7963, 30, {{{0, 0}, {0.236f, 0.197f}, {0.529f, 0.288f}, {0.921f, 0.311f}, {1, 0.311f}}}},
    {6685, 40, {{{0, 0}, {0.236f, 0.197f}, {0.586f, 0.265f}, {0.936f, 0.265f}, {1, 0.265f}}}},
    {5831, 51, {{{0, 0}, {0.279f, 0.205f}, {0.6f, 0.22f}, {0.921f, 0.227f}, {1, 0.212f}}}},
    {4981, 71, {{{0, 0}, {0.214f, 0.182f}, {0.614f, 0.182f}, {0.929f, 0.182f}, {1, 0.182f}}}},
    {3704, 93, {{{0, 0}, {0.136f, 0.121f}, {0.657f, 0.121f}, {0.907f, 0.121f}, {1, 0.121f}}}},
}};

const std::array<RecordingYear, kYearCount> kRecordingYears = {{
    {3900, 1.7f, 800},
    {6700, 1.3f, 595},
    {8270, 1, 352},
    {12000, 1, 150},
    {16000, 0.7f, 80},
    {25000, 0.5f, 0},
}};

/// Without branches, so that several samples go through at once.
float WearStep::Shape(float sample) const {
  const float level = sample < 0 ? -sample : sample;
  Point from = curve[0];
  Point to = curve[1];
  for (std::size_t i = 1; i < curve.size() - 1; ++i) {
    const bool passed = level >= curve[i].x;
    from = passed ? curve[i] : from;
    to = passed ? curve[i + 1] : to;
  }
  const float slope = (to.y - from.y) / (to.x - from.x);
  return (sample < 0 ? -1.0f : 1.0f) * ((level - to.x) * slope + to.y);
}

RecordFilters::RecordFilters(std::uint32_t channelCount, float sampleRate)
    : m_design(sampleRate), m_curveFade(static_cast<std::uint32_t>(sampleRate * kCurveFadeSeconds) + 1) {
  m_channels.reserve(channelCount);
  for (std::uint32_t i = 0; i < channelCount; ++i) {
    Channel& channel = m_channels.emplace_back();
    // Filters must not be copied: a copy loses the room that it needs for new coefficients.
    channel.wear.reserve(4);
    channel.year.reserve(2);
    for (int section = 0; section < 4; ++section) channel.wear.emplace_back(2, nullptr, 1, sampleRate);
    for (int section = 0; section < 2; ++section) channel.year.emplace_back(2, nullptr, 1, sampleRate);
  }
}

std::uint32_t RecordFilters::WearStepFromPercent(float wearPercent) {
  const float step = std::round(wearPercent / 100.0f * 10.0f);
  return static_cast<std::uint32_t>(std::clamp(step, 0.0f, static_cast<float>(kWearStepCount - 1)));
}

void RecordFilters::UpdateWearFilters(float wearPercent, bool onlyIfChanged) {
  constexpr double kQ = 0.5;
  const std::uint32_t step = WearStepFromPercent(wearPercent);
  if (onlyIfChanged && step == m_wearStep) return;
  m_wearStep = step;

  IIRTaps lowpass, highpass;
  m_design.DesignLowpass(lowpass, kWearSteps[step].lowpassHz, kQ);
  m_design.DesignHighpass(highpass, kWearSteps[step].highpassHz, kQ);
  for (Channel& channel : m_channels) {
    channel.wear[0].SetCoefficients(lowpass.data());
    channel.wear[1].SetCoefficients(highpass.data());
    channel.wear[2].SetCoefficients(lowpass.data());
    channel.wear[3].SetCoefficients(highpass.data());
  }
}

void RecordFilters::UpdateYearFilters(std::uint32_t year) {
  const RecordingYear& tone = kRecordingYears[std::min(year, kYearCount - 1)];
  IIRTaps lowpass, highpass;
  m_design.DesignLowpass(lowpass, tone.lowpassHz, tone.q);
  m_design.DesignHighpass(highpass, tone.highpassHz, tone.q);
  for (Channel& channel : m_channels) {
    channel.year[0].SetCoefficients(lowpass.data());
    channel.year[1].SetCoefficients(highpass.data());
  }
}

void RecordFilters::shape(Channel& channel, std::uint32_t frames, float* samples) const {
  if (channel.fadeLeft == 0 && channel.step != m_wearStep) {
    channel.formerStep = std::exchange(channel.step, m_wearStep);
    channel.fadeLeft = m_curveFade;
  }
  const WearStep step = kWearSteps[channel.step];
  const WearStep& former = kWearSteps[channel.formerStep];
  const std::uint32_t fading = std::min(frames, channel.fadeLeft);
  for (std::uint32_t i = 0; i < fading; ++i) {
    const float share = static_cast<float>(channel.fadeLeft--) / static_cast<float>(m_curveFade);
    const float shaped = step.Shape(samples[i]);
    samples[i] = shaped + (former.Shape(samples[i]) - shaped) * share;
  }
  for (std::uint32_t i = fading; i < frames; ++i) samples[i] = step.Shape(samples[i]);
}

void RecordFilters::ProcessWear(std::uint32_t channel, std::uint32_t frames, float* samples,
                                double* scratch) {
  std::vector<IIRCascade>& sections = m_channels[channel].wear;
  IPP::Convert_Float_Double(frames, samples, scratch);
  IIRCascade::ProcessInSeries(sections[0], sections[1], frames, scratch);
  IPP::Convert_Double_Float(frames, scratch, samples);

  shape(m_channels[channel], frames, samples);

  IPP::Convert_Float_Double(frames, samples, scratch);
  IIRCascade::ProcessInSeries(sections[2], sections[3], frames, scratch);
  IPP::Convert_Double_Float(frames, scratch, samples);
  recoverFromDamage(sections, frames, samples);
}

void RecordFilters::ProcessYear(std::uint32_t channel, std::uint32_t frames, float* samples,
                                double* scratch) {
  std::vector<IIRCascade>& sections = m_channels[channel].year;
  IPP::Convert_Float_Double(frames, samples, scratch);
  IIRCascade::ProcessInSeries(sections[0], sections[1], frames, scratch);
  IPP::Convert_Double_Float(frames, scratch, samples);
  recoverFromDamage(sections, frames, samples);
}

void RecordFilters::Reset() {
  for (Channel& channel : m_channels) {
    for (IIRCascade& section : channel.wear) section.Reset();
    for (IIRCascade& section : channel.year) section.Reset();
    channel.step = m_wearStep;
    channel.fadeLeft = 0;
  }
}

}  // namespace DSP::Tarvo
