#include "plugin/DSP/RecordNoise.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace DSP::Tarvo {
namespace {

/// Uniform from 0 to 1; the few largest draws round up to exactly 1.
float randomFraction() {
  return static_cast<float>(std::rand()) * 0x1p-31f;
}

std::uint32_t roundedCount(float value) {
  return static_cast<std::uint32_t>(std::round(value));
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

RecordNoise::RecordNoise(float sampleRate) : m_sampleRate(sampleRate) {
  for (GainSmoother* gain : {&mechanicalGain, &electricalGain, &dustGain, &scratchGain}) {
    gain->SetSampleRate(sampleRate);
  }
  m_scratches.reserve(kMaxScratchEvents);
}

void RecordNoise::PrepareNoiseTables(const NoiseTables::Recordings& recordings) {
  m_tables = NoiseTables::Get(recordings, m_sampleRate);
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
  m_dustRecording = static_cast<std::uint32_t>(std::rand()) % NoiseTables::kDustCount;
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
    event.recording = static_cast<std::uint32_t>(std::rand()) % NoiseTables::kScratchCount;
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
    const std::vector<float>* sides = &GetTable(NoiseTables::kFirstScratch + 2 * event.recording);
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
  const std::vector<float>& table = GetTable(m_dustRecording);
  const float sample = table[m_dustPosition] * gain;
  for (std::uint32_t c = 0; c < channelCount; ++c) channels[c][frame] += sample;
  if (++m_dustPosition >= table.size()) ScheduleDust(dustPercent, false);
}

void RecordNoise::MixBeds(std::uint32_t frames, std::uint32_t channelCount, float* const* channels,
                          bool mono) {
  const std::vector<float>& left = GetTable(NoiseTables::kMechanical);
  const std::vector<float>& right = GetTable(NoiseTables::kMechanical + 1);
  const std::vector<float>& hum = GetTable(NoiseTables::kElectrical);
  const float* mechanical[] = {left.data(), right.data()};
  const float* electrical[] = {hum.data()};
  MixNoiseLoop(mono ? 1 : 2, channelCount, frames, mechanical, static_cast<std::uint32_t>(left.size()),
               m_mechanicalPosition, channels, mechanicalGain);
  MixNoiseLoop(1, channelCount, frames, electrical, static_cast<std::uint32_t>(hum.size()),
               m_electricalPosition, channels, electricalGain);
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
