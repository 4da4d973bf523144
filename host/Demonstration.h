#pragma once

#include <vector>

/// A short ballad, made to hear an old record by: long melody notes for the wow, soft passages for the dust,
/// a full middle for the wear, cymbal and brushes for the lost treble, and a last chord that is still
/// sounding when the turntable stops. Interleaved stereo; the same samples every time.
std::vector<float> makeDemonstration(unsigned sampleRate);
