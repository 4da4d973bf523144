#include "host/Player.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "tests/Support/TemporaryFolder.h"

namespace {

constexpr unsigned kLoopFrames = 999;
constexpr unsigned kHeardFrames = 20'000;  // of the first second, which is there before anybody plays

/// The sound card of this process: all that it plays goes to a file, as floats of two channels.
class RecordingSoundCard {
 public:
  RecordingSoundCard() {
    const std::string settings = m_folder / "sound.conf";
    std::ofstream(settings) << "pcm.!default { type file slave.pcm { type null } format raw file \"" << m_path
                            << "\" }\n";
    setenv("ALSA_CONFIG_PATH", settings.c_str(), 1);
  }
  ~RecordingSoundCard() { unsetenv("ALSA_CONFIG_PATH"); }

  uint64_t playedFrames() const {
    std::error_code missing;
    const uintmax_t size = std::filesystem::file_size(m_path, missing);
    return missing ? 0 : size / (2 * sizeof(float));
  }
  /// From the first sound on.
  std::vector<float> heard() const {
    std::ifstream file(m_path, std::ios::binary);
    std::vector<float> samples(size_t(4) * kHeardFrames);
    file.read(reinterpret_cast<char*>(samples.data()), std::streamsize(samples.size() * sizeof(float)));
    const auto first = std::ranges::find_if(samples, [](float sample) { return sample != 0; });
    return {first, samples.end()};
  }

 private:
  const TemporaryFolder m_folder;
  const std::string m_path = m_folder / "played.raw";
};

}  // namespace

/// From the sound through the plug-in to the listener: both channels, no gap where the sound begins anew, and
/// the changes when they are due.
TEST(Player, IsHeardThroughThePlugin) {
  const RecordingSoundCard card;
  std::vector<float> samples;
  for (unsigned frame = 1; frame <= kLoopFrames; ++frame) {
    samples.push_back(static_cast<float>(frame) / 4096);
    samples.push_back(static_cast<float>(frame) / -8192);
  }
  BundleClient plugin(TARVO_BUILD_DIR "/tests/Fake.bundle", 48000, 2, false);
  SoundLoop sound(samples, 48000, 2);
  constexpr unsigned kBlock = 512, kGain = 0;
  constexpr unsigned kChange = 10 * kBlock;
  {
    const Player player(plugin, sound, {{0, kGain, 2.0f}, {kChange, kGain, 0.5f}}, kBlock);
    ASSERT_TRUE(player.isHeard());
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (card.playedFrames() < 2 * kHeardFrames && std::chrono::steady_clock::now() < deadline)
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_TRUE(player.isPlaying());
  }
  const std::vector<float> heard = card.heard();
  ASSERT_GE(heard.size(), 2 * kHeardFrames);
  for (unsigned frame = 0; frame < kHeardFrames; ++frame) {
    const float value = static_cast<float>(frame % kLoopFrames + 1) * (frame < kChange ? 2.0f : 0.5f);
    ASSERT_EQ(heard[2 * frame], value / 4096) << frame;
    ASSERT_EQ(heard[2 * frame + 1], value / -8192) << frame;
  }
}

TEST(Player, MixesTheChannelsForTheCard) {
  struct {
    const char* sound;
    unsigned output, outputs;
    std::vector<float> gains;
  } const cases[] = {
      {"mono", 0, 2, {1}},
      {"mono", 1, 2, {1}},
      {"mono", 0, 1, {1}},
      {"stereo", 0, 2, {1, 0}},
      {"stereo", 1, 2, {0, 1}},
      {"stereo", 0, 1, {0.5f, 0.5f}},
      {"5.1", 0, 2, {0.4142f, 0, 0.2929f, 0, 0.2929f, 0}},
      {"5.1", 1, 2, {0, 0.4142f, 0.2929f, 0, 0, 0.2929f}},
      {"5.1", 0, 1, {0.2071f, 0.2071f, 0.2929f, 0, 0.1464f, 0.1464f}},
      {"7.1", 0, 2, {0.3204f, 0, 0.2265f, 0, 0.2265f, 0, 0.2265f, 0}},
      {"ten tracks", 1, 2, {0, 0.2f, 0, 0.2f, 0, 0.2f, 0, 0.2f, 0, 0.2f}},
  };
  for (const auto& [sound, output, outputs, gains] : cases) {
    const auto channels = static_cast<unsigned>(gains.size());
    EXPECT_THAT(mixingGains(channels, output, outputs), testing::Pointwise(testing::FloatNear(1e-4f), gains))
        << sound << " " << output << " of " << outputs;
  }
}
