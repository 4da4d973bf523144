#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <numeric>

#include "tests/DSP/Elements/TestHost.h"
#include "tests/Support/AllocationCounter.h"
#include "tests/Support/Noise.h"

namespace {

using Samples = std::vector<float>;

/// Runs one signal through both channels in blocks of one length; returns the left channel.
Samples process(DSP::Element& element, Samples left, std::uint32_t blockLength) {
  Samples right = left;
  for (std::size_t start = 0; start < left.size(); start += blockLength) {
    const auto frames = static_cast<std::uint32_t>(std::min<std::size_t>(blockLength, left.size() - start));
    float* channels[] = {left.data() + start, right.data() + start};
    element.Process(frames, channels);
  }
  EXPECT_EQ(left, right);
  return left;
}

/// Inverts the signal and delivers it late, as an element with look-ahead does.
class InverterWithLatency : public TestElement {
 public:
  static constexpr std::uint32_t kLatency = 336;

  explicit InverterWithLatency(DSP::ElementHost* host) : TestElement(host, "Inverter") {
    SetBypassCrossfadeEnabled(true);
  }
  std::uint32_t ComputeSystemDelay(DSP::ElementThreadID) const override { return kLatency; }
  std::uint32_t ComputeMaxSystemDelay() const override { return kLatency; }
  void ProcessStage(std::uint32_t frames, float** channels) override {
    for (int c = 0; c < 2; ++c) {
      auto& past = m_past[c];
      past.insert(past.end(), channels[c], channels[c] + frames);
      for (std::uint32_t i = 0; i < frames; ++i) channels[c][i] = -past[i];
      past.erase(past.begin(), past.begin() + frames);
    }
  }

 private:
  Samples m_past[2] = {Samples(kLatency), Samples(kLatency)};
};

TEST(ElementProcessing, CutsLongBlocksAndTellsTheHostWhereEachPieceLies) {
  TestHost host(512);
  TestElement element(&host);
  element.recordPieces = host.recordHostValues = true;
  process(element, Samples(1000), 1000);
  EXPECT_EQ(element.pieces, (std::vector<std::uint32_t>{512, 488}));
  EXPECT_EQ(host.hostValues, (std::vector<std::uint32_t>{0, 512, 1000}));

  host.hostValues.clear();
  process(element, Samples(512), 512);
  EXPECT_EQ(host.hostValues, std::vector<std::uint32_t>{0});
}

TEST(ElementProcessing, BlocksWithoutAudioOnlyRunCommands) {
  TestHost host;
  TestElement element(&host);
  element.recordPieces = true;
  host.processingActive = true;
  element.SetFloatParamValue(DSP::kUIThread, TestElement::kLevel, 0.5f);
  element.ProcessStaged(1, 0, nullptr, nullptr);  // There is no second stage.
  EXPECT_EQ(element.level, 1);
  element.Process(0, nullptr);
  EXPECT_EQ(element.level, 0.5f);
  EXPECT_TRUE(element.pieces.empty());
}

TEST(ElementProcessing, ResetsOnlyWhatHasProcessedUnlessForced) {
  TestHost host;
  TestElement element(&host);
  element.ResetDSP();
  element.ResetDSP();
  EXPECT_EQ(element.resets, 1);
  element.ResetBlockSplitters();
  EXPECT_EQ(element.resets, 2);
  process(element, Samples(64), 64);
  element.ResetDSP();
  EXPECT_EQ(element.resets, 3);
}

TEST(ElementProcessing, SteadyProcessingAllocatesNothing) {
  if (!AllocationCounter::IsAvailable()) GTEST_SKIP() << "sanitizers have their own allocator";
  for (const auto config : {DSP::ChannelConfig::Mono, DSP::ChannelConfig::Stereo}) {
    TestHost host;
    TestElement element(&host, "Test", config);
    element.SetBypassCrossfadeEnabled(true);
    host.processingActive = true;
    Samples left(8192), right(8192);
    float* channels[] = {left.data(), right.data()};
    for (const std::uint32_t frames : {8192, 1, 441, 7}) {
      // Commands come from elsewhere; running them is the block's work.
      element.SetFloatParamValue(DSP::kUIThread, TestElement::kLevel, 1.0f / frames);
      element.SetBoolParamValue(DSP::kUIThread, TestElement::kBypass, frames % 2 == 1);
      const AllocationCounter counter;
      element.Process(frames, channels);
      EXPECT_EQ(counter.Count(), 0u) << frames;
    }
    element.RunUICommands();
    EXPECT_EQ(host.GetMemoryInUse(), 0u);
  }
}

TEST(ElementProcessing, ABacklogOfCommandsAllocatesNothing) {
  if (!AllocationCounter::IsAvailable()) GTEST_SKIP() << "sanitizers have their own allocator";
  TestHost host;
  TestElement element(&host);
  host.processingActive = true;
  for (int i = 0; i < 2000; ++i) {
    element.SetFloatParamValue(DSP::kUIThread, TestElement::kLevel, static_cast<float>(i) / 2000);
  }
  const AllocationCounter counter;
  element.Process(0, nullptr);
  EXPECT_EQ(counter.Count(), 0u);
}

class Bypass : public testing::TestWithParam<std::uint32_t> {};

TEST_P(Bypass, OutputIsTheInputOfTheLatencyEarlier) {
  TestHost host;
  InverterWithLatency element(&host);
  element.ResetDSP();
  element.SetBoolParamValue(DSP::kUIThread, TestElement::kBypass, true);
  const Samples input = noise(20000);
  const Samples output = process(element, input, GetParam());
  EXPECT_TRUE(element.IsFullyBypassed());
  // The first block after a reset switches at once, so not even the start is faded.
  EXPECT_EQ(Samples(output.begin() + 336, output.end()), Samples(input.begin(), input.end() - 336));
}

TEST_P(Bypass, FadesAlongARaisedCosineWhateverTheBlocks) {
  TestHost host;
  InverterWithLatency element(&host);
  process(element, Samples(1000, 1.0f), GetParam());
  element.SetBoolParamValue(DSP::kUIThread, TestElement::kBypass, true);
  EXPECT_TRUE(element.IsInBypassTransition());
  const Samples output = process(element, Samples(1000, 1.0f), GetParam());
  // From -1 to 1 within 10 ms.
  for (std::size_t i = 0; i < output.size(); ++i) {
    const double expected = i < 441 ? -std::cos(std::numbers::pi * i / 441) : 1;
    ASSERT_NEAR(output[i], expected, 2e-6) << i;
  }
  EXPECT_FALSE(element.IsInBypassTransition());
}

TEST_P(Bypass, TurnsBackWithoutAJump) {
  TestHost host;
  InverterWithLatency element(&host);
  process(element, Samples(1000, 1.0f), GetParam());
  element.SetBoolParamValue(DSP::kUIThread, TestElement::kBypass, true);
  Samples output = process(element, Samples(200, 1.0f), GetParam());
  element.SetBoolParamValue(DSP::kUIThread, TestElement::kBypass, false);
  const Samples back = process(element, Samples(1000, 1.0f), GetParam());
  output.insert(output.end(), back.begin(), back.end());
  const double steepest = std::numbers::pi / 441 * 1.01;
  for (std::size_t i = 1; i < output.size(); ++i) {
    // Turning round passes over one place of the ramp.
    ASSERT_LE(std::fabs(output[i] - output[i - 1]), i == 200 ? 2 * steepest : steepest) << i;
  }
  EXPECT_EQ(output.back(), -1);
}

TEST_P(Bypass, AResetSkipsTheFade) {
  TestHost host;
  InverterWithLatency element(&host);
  process(element, Samples(1000, 1.0f), GetParam());
  element.SetBoolParamValue(DSP::kUIThread, TestElement::kBypass, true);
  element.ResetDSP();
  Samples expected(1000, 1.0f);
  std::fill_n(expected.begin(), InverterWithLatency::kLatency, 0.0f);
  EXPECT_EQ(process(element, Samples(1000, 1.0f), GetParam()), expected);
}

INSTANTIATE_TEST_SUITE_P(BlockLengths, Bypass, testing::Values(1, 100, 441, 8192),
                         testing::PrintToStringParamName());

TEST(ElementProcessing, SideInputsStandBehindTheMainChannels) {
  class Difference : public DSP::ElementDispatcher {
   public:
    explicit Difference(DSP::ElementHost* host)
        : ElementDispatcher(host, "Difference", DSP::ChannelConfig::Stereo, 1, 0, 1, 44100) {
      FinishParamRegistration();
    }
    float** GetExtraInputs() override { return side[0] ? side : nullptr; }
    void ProcessStage(std::uint32_t frames, float** channels) override {
      for (int c : {0, 1}) {
        if (!channels[2 + c]) continue;
        for (std::uint32_t i = 0; i < frames; ++i) channels[c][i] -= channels[2 + c][i];
      }
    }
    float* side[2] = {};
  };
  TestHost host(64);  // The block is cut, and the side inputs with it.
  Difference element(&host);
  Samples left = noise(100, 1), right = noise(100, 2), sideLeft = left, sideRight = right;
  float* channels[] = {left.data(), right.data(), left.data(), right.data()};  // Two too many.
  element.Process(100, channels);
  EXPECT_EQ(left, sideLeft);  // Nothing is connected yet.
  element.side[0] = sideLeft.data();
  element.side[1] = sideRight.data();
  element.Process(100, channels);
  EXPECT_EQ(left, Samples(100));
  EXPECT_EQ(right, Samples(100));
}

TEST(ElementProcessing, ALivingElementTakesAnotherLayout) {
  class Reconfigurable : public TestElement {
   public:
    using TestElement::TestElement;
    bool CanReconfigure() const override { return true; }
    std::uint32_t ComputeMaxSystemDelay() const override {
      return static_cast<std::uint32_t>(GetSampleRate());
    }
  };
  TestHost host;
  Reconfigurable element(&host, "Test", DSP::ChannelConfig::Mono);
  element.SetBypassCrossfadeEnabled(true);
  element.SetBoolParamValue(DSP::kUIThread, TestElement::kBypass, true);
  element.SetAudioConfiguration(DSP::ChannelConfig::Quad, 96000);
  Samples buffer(4 * 100);
  std::iota(buffer.begin(), buffer.end(), 0.0f);
  const Samples input = buffer;
  float* channels[] = {&buffer[0], &buffer[100], &buffer[200], &buffer[300]};
  element.Process(100, channels);
  EXPECT_EQ(buffer, input);
  EXPECT_EQ(element.GetChannelCount(), 4u);
}

TEST(ElementProcessing, OneBatchEndsOnceWhateverTheNesting) {
  class Batched : public TestElement {
   public:
    using TestElement::TestElement;
    void OnBeginParamBatch() override { log += '('; }
    void OnEndParamBatch() override { log += ')'; }
    std::string log;
  };
  TestHost host;
  Batched element(&host);
  Batched part(&host, "Part");
  element.AddSubElement(&part);
  element.EndParamBatch();  // Without a beginning.
  element.BeginParamBatch();
  element.BeginParamBatch();
  element.EndParamBatch();
  EXPECT_TRUE(element.IsInParamBatch());
  element.EndParamBatch();
  EXPECT_EQ(element.log, ")()");
  EXPECT_EQ(part.log, ")()");
}

}  // namespace
