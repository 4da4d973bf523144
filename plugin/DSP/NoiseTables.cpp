#include "plugin/DSP/NoiseTables.h"

#include <mutex>

#include "DSP/Processors/Resampler.h"
#include "qBBase/Util/ResourceManager.h"

namespace DSP::Tarvo {
namespace {

constexpr float kRecordingRate = 44100;

NoiseTables::Recording findRecording(const String& name) {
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

NoiseTables::Recordings NoiseTables::FindRecordings() {
  Recordings recordings;
  for (std::uint32_t i = 0; i < kDustCount; ++i) recordings.dust[i] = findRecording(String("Dust%1").Arg(i));
  for (std::uint32_t i = 0; i < kScratchCount; ++i) {
    recordings.scratch[i] = findRecording(String("Scratch%1").Arg(i));
  }
  recordings.mechanical = findRecording("Mechanical");
  recordings.electrical = findRecording("Electrical");
  return recordings;
}

std::shared_ptr<const NoiseTables> NoiseTables::Get(const Recordings& recordings, float sampleRate) {
  struct Entry {
    Recordings recordings;
    float sampleRate;
    std::shared_ptr<const NoiseTables> tables;
  };
  static std::mutex mutex;
  static std::vector<Entry> entries;

  const std::lock_guard lock(mutex);
  for (const Entry& entry : entries) {
    if (entry.sampleRate == sampleRate && entry.recordings == recordings) return entry.tables;
  }
  const std::shared_ptr<const NoiseTables> tables(new NoiseTables(recordings, sampleRate));
  entries.push_back({recordings, sampleRate, tables});
  return tables;
}

NoiseTables::NoiseTables(const Recordings& recordings, float sampleRate) {
  const float ratio = kRecordingRate / sampleRate;
  const auto fillMono = [&](const Recording& recording, std::vector<float>& table) {
    table.resize(ResampledLength(recording.count, ratio) + 5);
    table.resize(ResampleLinear(recording.count, recording.samples, table.data(), ratio));
  };

  for (std::uint32_t i = 0; i < kDustCount; ++i) fillMono(recordings.dust[i], m_tables[i]);
  for (std::uint32_t i = 0; i < kScratchCount; ++i) {
    const Recording& recording = recordings.scratch[i];
    std::vector<float>& left = m_tables[kFirstScratch + 2 * i];
    std::vector<float>& right = m_tables[kFirstScratch + 2 * i + 1];
    left.resize(ResampledLength(recording.count / 2, ratio) + 5);
    right.resize(left.size());
    left.resize(ResampleLinearStereo(recording.count, recording.samples, left.data(), right.data(), ratio));
    right.resize(left.size());
  }
  convertMechanical(recordings.mechanical, sampleRate);
  fillMono(recordings.electrical, m_tables[kElectrical]);

  // What is played must have a length.
  for (std::vector<float>& table : m_tables) {
    if (table.empty()) table.resize(4);
  }
}

void NoiseTables::convertMechanical(const Recording& recording, float sampleRate) {
  const std::uint32_t frames = recording.count / 2;
  if (frames == 0) return;
  std::vector<std::int16_t> halves[2] = {std::vector<std::int16_t>(frames),
                                         std::vector<std::int16_t>(frames)};
  IPP::SplitPairs_Short(frames, recording.samples, halves[0].data(), halves[1].data());

  std::vector<float> sides[2] = {std::vector<float>(frames), std::vector<float>(frames)};
  for (int side = 0; side < 2; ++side) {
    IPP::Convert_Short_Float_Scaled(frames, halves[side].data(), sides[side].data(), 15);
  }
  if (sampleRate != kRecordingRate) {
    // Takes the recording as a loop, so it stays one.
    const float* sources[2] = {sides[0].data(), sides[1].data()};
    std::vector<std::vector<float>> resampled;
    Resampler::ResampleChannels(static_cast<std::uint32_t>(kRecordingRate),
                                static_cast<std::uint32_t>(sampleRate), frames, 2, sources, resampled, {});
    for (int side = 0; side < 2; ++side) sides[side].swap(resampled[side]);
  }
  for (int side = 0; side < 2; ++side) m_tables[kMechanical + side].swap(sides[side]);
}

}  // namespace DSP::Tarvo
