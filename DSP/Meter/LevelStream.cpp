#include "DSP/Meter/LevelStream.h"

#include <algorithm>

namespace DSP::Meter::Level {

Level::StreamState::StreamState(const Level& level, const Options& options)
    : updatePending(options.updateFlagCount, true),
      channels(level.GetChannelCount()),
      peaks(level.GetChannelCount(), level.GetSampleRate(), level.GetPreferredBlockSize(),
            options.lowOversampling ? 4 : 9, options.lowOversampling ? 16 : 32) {
  if (!options.noLoudness) {
    loudness = std::make_unique<LevelLoudness>(level.GetChannelConfig(), level.GetSampleRate(),
                                               level.GetPreferredBlockSize());
  }
  if (options.hannRms) {
    analysis = std::make_unique<LevelAnalysis>(level.GetChannelCount(), level.GetSampleRate());
  }
}

void Level::StreamState::Reset(bool full) {
  fullResetPending = false;
  sampleCount = 0;
  for (LevelChannel& channel : channels) channel.Reset(full);
  rmsIntegrators.Reset();
  peaks.Reset();
  if (loudness) loudness->Reset(full);
  if (analysis) analysis->Reset(full);
  MarkUpdated();
}

void Level::StreamState::MarkUpdated() {
  std::fill(updatePending.begin(), updatePending.end(), true);
}

}  // namespace DSP::Meter::Level
