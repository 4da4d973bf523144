#include "plugin/DSP/RecordNoise.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "DSP/Processors/Resampler.h"
#include "qBBase/Util/ResourceManager.h"

namespace DSP::Tarvo {
namespace {

constexpr float kRecordingRate = 44100;

/// Uniform from 0 to 1; the few largest draws round up to exactly 1.
float randomFraction() {
  return static_cast<float>(std::rand()) * 0x1p-31f;
}

std::uint32_t roundedCount(float value) {
  return static_cast<std::uint32_t>(std::round(value));
}

RecordNoise::Recording findRecording(const String& name) {
  const auto [data, size] = ResourceManager::Instance().GetResourceData(String("DSP/Noise/") + name + ".pcm");
  return {reinterpret_cast<const std::int16_t*>(data), size / 2};
}

/// Calls `write` with the index of each output, its neighbour in the source and the way between that one and
/// the next.
template <typename Write>
std::uint32_t walkLinearly(std::uint32_t frames, float ratio, Write write) {
  if (frames < 2) return 0;
  double position = 0;
  std::uint32_t written = 0;
  for (std::uint32_t index = 0; index < frames - 1; index = static_cast<std::uint32_t>(position)) {
    write(written++, index, static_cast<float>(position - index));
    position += ratio;
  }
  return written;
}

float interpolate(std::int16_t from, std::int16_t to, float way) {
  const float a = from * 0x1p-15f;
  const float b = to * 0x1p-15f;
  return a + (b - a) * way;
}

}  // namespace

void GainSmoother::SetSampleRate(float sampleRate) {
  constexpr float kSeconds = 0.005f;
  coefficient = static_cast<float>(1 - std::exp(-1 / static_cast<double>(sampleRate * kSeconds)));
}

void GainSmoother::SetTarget(float gain) {
  target = gain;
  if (snap) current = gain;
}

void GainSmoother::Settle() {
  current = target;
  snap = true;
}

float GainSmoother::Next() {
  snap = false;
  if (current != target) {
    const float next = current + (target - current) * coefficient;
    current = next == current ? target : next;
  }
  return current;
}

std::uint32_t ResampledLength(std::uint32_t count, float ratio) {
  return count < 2 ? 0 : static_cast<std::uint32_t>(static_cast<float>(count - 1) / ratio);
}

std::uint32_t ResampleLinear(std::uint32_t count, const std::int16_t* source, float* destination,
                             float ratio) {
  return walkLinearly(count, ratio, [&](std::uint32_t to, std::uint32_t from, float way) {
    destination[to] = interpolate(source[from], source[from + 1], way);
  });
}

std::uint32_t ResampleLinearStereo(std::uint32_t count, const std::int16_t* source, float* left, float* right,
                                   float ratio) {
  return walkLinearly(count / 2, ratio, [&](std::uint32_t to, std::uint32_t from, float way) {
    left[to] = interpolate(source[2 * from], source[2 * from + 2], way);
    right[to] = interpolate(source[2 * from + 1], source[2 * from + 3], way);
  });
}

RecordNoise::Recordings RecordNoise::FindRecordings() {
  Recordings recordings;
  for (std::uint32_t i = 0; i < kDustCount; ++i) recordings.dust[i] = findRecording(String("Dust%1").Arg(i));
  for (std::uint32_t i = 0; i < kScratchCount; ++i) {
    recordings.scratch[i] = findRecording(String("Scratch%1").Arg(i));
  }
  recordings.mechanical = findRecording("Mechanical");
  recordings.electrical = findRecording("Electrical");
  return recordings;
}

RecordNoise::RecordNoise(float sampleRate) : m_sampleRate(sampleRate) {
  for (GainSmoother* gain : {&mechanicalGain, &electricalGain, &dustGain, &scratchGain}) {
    gain->SetSampleRate(sampleRate);
  }
  m_scratches.reserve(kMaxScratchEvents);
}

void RecordNoise::PrepareNoiseTables(const Recordings& recordings) {
  const float ratio = kRecordingRate / m_sampleRate;
  const auto fillMono = [&](const Recording& recording, std::vector<float>& table) {
    table.resize(ResampledLength(recording.count, ratio) + 5);
    table.resize(ResampleLinear(recording.count, recording.samples, table.data(), ratio));
  };

  for (std::uint32_t i = 0; i < kDustCount; ++i) fillMono(recordings.dust[i], m_tables[i]);
  for (std::uint32_t i = 0; i < kScratchCount; ++i) {
    const Recording& recording = recordings.scratch[i];
    std::vector<float>& left = m_tables[kFirstScratchTable + 2 * i];
    std::vector<float>& right = m_tables[kFirstScratchTable + 2 * i + 1];
    left.resize(ResampledLength(recording.count / 2, ratio) + 5);
    right.resize(left.size());
    left.resize(ResampleLinearStereo(recording.count, recording.samples, left.data(), right.data(), ratio));
    right.resize(left.size());
  }
  prepareMechanicalTables(recordings.mechanical);
  fillMono(recordings.electrical, m_tables[kElectricalTable]);

  // What is played must have a length.
  for (std::vector<float>& table : m_tables) {
    if (table.empty()) table.resize(4);
  }
}

void RecordNoise::prepareMechanicalTables(const Recording& recording) {
  const std::uint32_t frames = recording.count / 2;
  if (frames == 0) return;
  std::vector<std::int16_t> halves[2] = {std::vector<std::int16_t>(frames),
                                         std::vector<std::int16_t>(frames)};
  IPP::SplitPairs_Short(frames, recording.samples, halves[0].data(), halves[1].data());

  std::vector<float> sides[2] = {std::vector<float>(frames), std::vector<float>(frames)};
  for (int side = 0; side < 2; ++side) {
    IPP::Convert_Short_Float_Scaled(frames, halves[side].data(), sides[side].data(), 15);
  }
  if (m_sampleRate != kRecordingRate) {
    // Takes the recording as a loop, so it stays one.
    const float* sources[2] = {sides[0].data(), sides[1].data()};
    std::vector<std::vector<float>> resampled;
    Resampler::ResampleChannels(static_cast<std::uint32_t>(kRecordingRate),
                                static_cast<std::uint32_t>(m_sampleRate), frames, 2, sources, resampled, {});
    for (int side = 0; side < 2; ++side) sides[side].swap(resampled[side]);
  }
  for (int side = 0; side < 2; ++side) m_tables[kMechanicalTable + side].swap(sides[side]);
}

void RecordNoise::ScheduleDust(float dustPercent, bool keepPlaying) {
  if (!(dustPercent > 0)) {
    m_dustWait = 0;
    m_dustScheduled = false;
    return;
  }
  if (keepPlaying && m_dustScheduled && m_dustWait == 0) return;

  constexpr float kLongestWait = 5;  // seconds
  const float span = kLongestWait * m_sampleRate * (1 - dustPercent / 100);
  m_dustWait = roundedCount(randomFraction() * span);
  m_dustScheduled = true;
  m_dustRecording = static_cast<std::uint32_t>(std::rand()) % kDustCount;
  m_dustPosition = 0;
}

void RecordNoise::ScheduleScratches(float scratchPercent, bool keepPlaying) {
  const std::uint32_t count =
      std::min(roundedCount(std::max(scratchPercent, 0.0f) / 100 * 10), kMaxScratchEvents);
  if (keepPlaying) {
    if (m_scratches.size() == count) return;
    std::erase_if(m_scratches, [](const ScratchEvent& event) { return !event.playing; });
  }
  m_scratches.resize(count);
  for (ScratchEvent& event : m_scratches) {
    if (keepPlaying && event.playing) continue;
    event.recording = static_cast<std::uint32_t>(std::rand()) % kScratchCount;
    event.trigger = static_cast<std::uint32_t>(randomFraction() * static_cast<float>(m_samplesPerRevolution));
    event.position = 0;
    event.playing = false;
  }
}

void RecordNoise::MixEvents(std::uint32_t frames, std::uint32_t channelCount, float* const* channels,
                            float dustPercent) {
  for (std::uint32_t frame = 0; frame < frames; ++frame) {
    if (++m_revolutionCounter >= m_samplesPerRevolution) m_revolutionCounter %= m_samplesPerRevolution;
    playScratches(frame, channelCount, channels);
    playDust(frame, channelCount, channels, dustPercent);
  }
}

void RecordNoise::playScratches(std::uint32_t frame, std::uint32_t channelCount, float* const* channels) {
  const float gain = scratchGain.Next();
  bool replaced = false;
  for (ScratchEvent& event : m_scratches) {
    if (event.trigger == m_revolutionCounter) {
      event.position = 0;
      event.playing = true;
      m_scratchLight = true;
    } else if (!event.playing) {
      continue;
    }
    if (!replaced) {
      for (std::uint32_t c = 0; c < channelCount; ++c) channels[c][frame] = 0;
      replaced = true;
    }
    const std::vector<float>* sides = &m_tables[kFirstScratchTable + 2 * event.recording];
    for (std::uint32_t c = 0; c < channelCount; ++c) {
      channels[c][frame] += sides[channelCount > 2 ? 0 : c][event.position] * gain;
    }
    if (++event.position >= sides[0].size()) {
      event.position = 0;
      event.playing = false;
    }
  }
}

void RecordNoise::playDust(std::uint32_t frame, std::uint32_t channelCount, float* const* channels,
                           float dustPercent) {
  const float gain = dustGain.Next();
  if (!m_dustScheduled) return;
  if (m_dustWait > 0) {
    --m_dustWait;
    return;
  }
  if (m_dustPosition == 0) m_dustLight = true;
  const std::vector<float>& table = m_tables[m_dustRecording];
  const float sample = table[m_dustPosition] * gain;
  for (std::uint32_t c = 0; c < channelCount; ++c) channels[c][frame] += sample;
  if (++m_dustPosition >= table.size()) ScheduleDust(dustPercent, false);
}

void RecordNoise::MixBeds(std::uint32_t frames, std::uint32_t channelCount, float* const* channels,
                          bool mono) {
  const float* mechanical[2] = {m_tables[kMechanicalTable].data(), m_tables[kMechanicalTable + 1].data()};
  const float* electrical[1] = {m_tables[kElectricalTable].data()};
  MixNoiseLoop(mono ? 1 : 2, channelCount, frames, mechanical,
               static_cast<std::uint32_t>(m_tables[kMechanicalTable].size()), m_mechanicalPosition, channels,
               mechanicalGain);
  MixNoiseLoop(1, channelCount, frames, electrical,
               static_cast<std::uint32_t>(m_tables[kElectricalTable].size()), m_electricalPosition, channels,
               electricalGain);
}

void RecordNoise::MixNoiseLoop(std::uint32_t sourceCount, std::uint32_t channelCount, std::uint32_t frames,
                               const float* const* sources, std::uint32_t loopLength, std::uint32_t& position,
                               float* const* channels, GainSmoother& gain) {
  for (std::uint32_t done = 0; done < frames;) {
    const std::uint32_t chunk = std::min(loopLength - position, frames - done);
    for (std::uint32_t i = 0; i < chunk; ++i) {
      const float g = gain.Next();
      for (std::uint32_t c = 0; c < channelCount; ++c) {
        channels[c][done + i] += sources[std::min(c, sourceCount - 1)][position + i] * g;
      }
    }
    done += chunk;
    position = (position + chunk) % loopLength;
  }
}

void RecordNoise::Reset(float dustPercent) {
  for (GainSmoother* gain : {&mechanicalGain, &electricalGain, &dustGain, &scratchGain}) gain->Settle();
  m_revolutionCounter = 0;
  m_mechanicalPosition = 0;
  m_electricalPosition = 0;
  m_scratchLight = false;
  for (ScratchEvent& event : m_scratches) {
    event.position = 0;
    event.playing = false;
  }
  m_dustLight = false;
  ScheduleDust(dustPercent, false);
}

bool RecordNoise::TakeDustLight() {
  return std::exchange(m_dustLight, false);
}

bool RecordNoise::TakeScratchLight() {
  return std::exchange(m_scratchLight, false);
}

}  // namespace DSP::Tarvo
