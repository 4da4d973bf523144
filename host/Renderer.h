#pragma once

#include <cstdint>
#include <vector>

#include "host/AudioFile.h"
#include "host/BundleClient.h"

/// A parameter's new value from a frame of the input on.
struct TimedChange {
  uint64_t frame;
  unsigned parameter;
  float value;
};

/// Plays a sound file through the plug-in into another one, which gets the same length: what comes late by
/// the plug-in's latency is moved back. `changes` are in the order of their frames; they take effect on the
/// frame. Long files show their progress on the error output.
void render(BundleClient& plugin, AudioReader& input, AudioWriter& output,
            const std::vector<TimedChange>& changes, unsigned blockSize);
