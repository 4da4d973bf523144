/*
 * Makes test signals and drives a level meter with them. makeAudio samples a function of channel
 * and time, Process hands the result to the meter in blocks, and Read and ReadAll fetch the
 * readings. The decibel helpers convert between levels and the linear amplitudes found in records.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <vector>

#include "DSP/Meter/Level.h"
#include "tests/Support/TestElementHost.h"

/// One vector of samples for each channel.
using Audio = std::vector<std::vector<float>>;

// Fills one channel after the other, each in order of time. Generators that remember their last
// value for each channel rely on that. A fraction of a sample at the end is cut off.
inline Audio makeAudio(std::size_t channels, double seconds, double rate,
                       const std::function<double(std::size_t channel, double time)>& at) {
  Audio audio(channels, std::vector<float>(static_cast<std::size_t>(seconds * rate)));
  for (std::size_t c = 0; c < channels; ++c) {
    for (std::size_t i = 0; i < audio[c].size(); ++i) audio[c][i] = static_cast<float>(at(c, i / rate));
  }
  return audio;
}

inline double sine(double frequency, double time, double phase = 0) {
  return std::sin(2 * std::numbers::pi * frequency * time + phase);
}

// Amplitudes, not powers: -20 dB is 0.1. The way back turns an amplitude of 0 into minus infinity.
inline double fromDecibels(double decibels) {
  return std::pow(10, decibels / 20);
}
inline double toDecibels(double amplitude) {
  return 20 * std::log10(amplitude);
}

/// A level meter with an owner, driven as a host would.
class MeterUnderTest {
 public:
  using Level = DSP::Meter::Level::Level;
  using Record = DSP::Meter::Level::LevelResult::ChannelRecord;

  explicit MeterUnderTest(DSP::ChannelConfig config = DSP::ChannelConfig::Stereo, float sampleRate = 48000,
                          const Level::Options& options = {})
      : level(Level::Create(&host, sampleRate, config, "Meter", options)) {}

  void Set(Level::Param param, bool value) { level->SetBoolParamValue(DSP::kProcessingThread, param, value); }
  void Choose(Level::Param param, unsigned int value) {
    level->SetEnumParamValue(DSP::kProcessingThread, param, value);
  }
  void SetNumber(Level::Param param, float value) {
    level->SetFloatParamValue(DSP::kProcessingThread, param, value);
  }

  // Takes a copy because the meter is given pointers it could write through. The last block may be
  // shorter: 1300 samples make 512, 512 and 276. There must be at least one channel, and none
  // shorter than the first.
  void Process(Audio audio, std::size_t blockSize = 512) {
    std::vector<float*> channels(audio.size());
    for (std::size_t start = 0; start < audio[0].size(); start += blockSize) {
      for (std::size_t c = 0; c < audio.size(); ++c) channels[c] = &audio[c][start];
      const std::size_t frames = std::min(blockSize, audio[0].size() - start);
      level->Process(static_cast<std::uint32_t>(frames), channels.data());
    }
  }

  std::vector<Record> ReadAll() const {
    std::vector<Record> records(level->GetChannelCount());
    level->FillChannelRecords(0, records, 0, true);
    return records;
  }
  Record Read(std::size_t channel = 0) const { return ReadAll().at(channel); }

  // Declared before the meter, which is created with its address, so the host is also destroyed
  // after this reference to the meter.
  TestElementHost host;
  std::shared_ptr<Level> level;
};
