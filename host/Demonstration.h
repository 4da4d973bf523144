#pragma once

#include <vector>

/// A short piece for three instruments, made to hear an old record by: long melody notes for the wow, soft
/// passages and a quiet end for the dust, a full middle for the wear. Interleaved stereo; the same samples
/// every time.
std::vector<float> makeDemonstration(unsigned sampleRate);
