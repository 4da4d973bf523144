#include "DSP/Elements/TransformBase.h"

#include <gtest/gtest.h>

#include <numeric>
#include <stdexcept>

#include "DSP/Elements/BufferProfiler.h"
#include "tests/DSP/Elements/TestHost.h"

namespace {

class Owner : public DSP::EngineOwner {
 public:
  float GetSampleRate() const override { return 44100; }
  DSP::ChannelConfig GetChannelConfig() const override { return DSP::ChannelConfig::Stereo; }
  std::uint32_t GetProcessingSystemDelaySamples() const override { return delay; }
  std::uint32_t GetMaxBlockSize() const override { return 8192; }
  std::uint32_t GetProductUniqueId() const override { return 1; }
  std::uint32_t GetStateVersion() const override { return 1; }

  std::uint32_t delay = 0;
};

/// An engine whose audio work is to run its elements one after another.
class Engine : public DSP::TransformBase {
 public:
  Engine(Owner* owner, TestHost* host) : TransformBase(owner), m_set(host, {"B", "A"}) {}
  DSP::DSPSetBase* GetDSPSet() override { return &m_set; }
  DSP::ParamSetBase* GetParamSet() override { return &m_params; }
  DSP::Element* GetInputMeter() override { return meter; }
  TestElement& Find(const char* name) { return m_set.Get(name); }

  bool fails = false;
  DSP::Element* meter = nullptr;

 protected:
  void setAudioConfiguration(float sampleRate, DSP::ChannelConfig config) override {
    m_set.BuildElements(config, sampleRate);
    CheckSystemDelay(config, sampleRate);
  }
  void processBlock(std::uint32_t frames, float** channels) override {
    if (fails) throw std::runtime_error("audio");
    for (const auto& entry : m_set.GetElements()) entry.second->Process(frames, channels);
  }

 private:
  TestSet m_set;
  DSP::ParamSetImpl m_params;
};

class TransformBase : public testing::Test {
 protected:
  TransformBase() { engine.SetAudioFormat(DSP::ChannelConfig::Stereo, 44100); }
  void process(std::uint32_t frames) { engine.Process(frames, channels); }

  TestHost host;
  Owner owner;
  Engine engine{&owner, &host};
  std::vector<float> left = std::vector<float>(8192), right = left;
  float* channels[2] = {left.data(), right.data()};
};

TEST_F(TransformBase, SettlesElementsInOrderAndTellsTheObserver) {
  std::string log;
  const auto observer = [](void* context, DSP::Element* element, std::uint32_t before) {
    *static_cast<std::string*>(context) += element->GetName().CStr() + std::to_string(before);
  };
  engine.Settle();
  engine.SetSettleObserver(observer, &log, false);
  engine.Settle();
  EXPECT_EQ(log, "A1A0B1B0");
  EXPECT_EQ(engine.Find("A").resets, 1);
  engine.SetSettleObserver(nullptr, nullptr, true);
  engine.Settle();
  EXPECT_EQ(engine.Find("A").resets, 2);
}

TEST_F(TransformBase, CountsFramesSinceItSettled) {
  process(100);
  process(8192);
  engine.SetHostValue(7);
  EXPECT_EQ(engine.GetSamplePosition(), 8299u);
  engine.SetHostValue(0);
  engine.Settle();
  EXPECT_EQ(engine.GetSamplePosition(), 0u);
}

TEST_F(TransformBase, EndsItsMeasurementWhenABlockFails) {
  engine.fails = true;
  EXPECT_THROW(process(1), std::runtime_error);
  engine.fails = false;
  process(8192);
  std::vector<DSP::BufferProfiler::LogEntry> log;
  DSP::BufferProfilerRegistry::Instance().FindProfiler(" plugin ")->CopyLog(log);
  ASSERT_EQ(log.size(), 2u);
  EXPECT_EQ(log[0].frames, 1u);
  EXPECT_EQ(log[1].frames, 8192u);
}

TEST_F(TransformBase, TheDryPathDelaysByWhatTheHostCompensates) {
  owner.delay = 300;
  engine.CheckSystemDelay(DSP::ChannelConfig::Stereo, 44100);
  const auto run = [&](float first, bool bypassed) {
    std::iota(left.begin(), left.end(), first);
    right = left;
    engine.ProcessDryPath(1000, channels, bypassed);
  };
  run(1, true);
  EXPECT_EQ(left[299], 0);
  EXPECT_EQ(left[300], 1);
  run(1001, true);
  EXPECT_EQ(right[0], 701);
  owner.delay = 10;
  run(1, true);
  EXPECT_EQ(left[9], 0);
  EXPECT_EQ(left[10], 1);
  TestElement meter(&host);
  meter.recordPieces = true;
  engine.meter = &meter;
  run(1001, true);
  EXPECT_EQ(left[0], 991);
  EXPECT_EQ(meter.pieces, std::vector<std::uint32_t>{1000}) << "meters fall while the plug-in is bypassed";

  process(64);
  const int resets = engine.Find("A").resets;
  run(1, false);  // Back from bypass the elements start afresh.
  EXPECT_EQ(left[0], 1);
  EXPECT_EQ(engine.Find("A").resets, resets + 1);
}

}  // namespace
