/*
 * Puts a tiny engine of one element into plugin instances, so that tests can watch blocks and
 * rebuilds through static hooks. TestEngineScope installs the factory that makes a TestEngine for
 * an instance; the engine's constructor fills the element set and derives the host's parameter
 * list from it, and a new audio configuration takes the same path again. The hooks belong to the
 * class, so all engines share them until the scope ends.
 */
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "DSP/Elements/ElementDispatcher.h"
#include "DSP/Elements/ParamHandles.h"
#include "DSP/Elements/TransformBase.h"
#include "plugin/Plugin.h"
#include "plugin/PluginFactory.h"

/// One parameter of each kind, and a latency that one of them switches on.
class TestElement : public DSP::ElementDispatcher {
 public:
  static constexpr uint32_t kLatency = 64;

  TestElement(DSP::ElementHost* host, DSP::ChannelConfig config, float sampleRate)
      : ElementDispatcher(host, "Test", config, {}, sampleRate) {
    static constexpr const char* kSpeeds[] = {"33", "45", "78"};
    RegisterFloatParam(0, "Level", {0, 1}, 0.5f, &m_level, boost::function<void(float)>()).SetUnits("dB");
    // ComputeSystemDelay depends on this parameter, so a change has to be announced here.
    RegisterBoolParamWithCallback(1, "Late", false, &m_late, [this](bool) {
      GetElementHost()->SystemDelayChanged(DSP::kProcessingThread);
    });
    RegisterEnumParamWithCallback(2, "Speed", {0, 2}, 0, kSpeeds, &m_speed, {});
    RegisterFloatParam(3, "Memory", {-10, 10}, 1, &m_memory, boost::function<void(float)>()).SetRemembered();
    FinishParamRegistration();
  }

  // Reads the value as the given thread has it, not m_late: 64 samples with "Late" on, 0 with it
  // off.
  std::uint32_t ComputeSystemDelay(DSP::ElementThreadID thread) const override {
    return GetBoolParamValue(thread, 1) ? kLatency : 0;
  }
  std::uint32_t ComputeMaxSystemDelay() const override { return kLatency; }

 private:
  float m_level;
  bool m_late;
  unsigned int m_speed;
  float m_memory;
};

/// An engine of a single element, whose blocks a test looks into. The host may automate "Speed", "Level" and
/// "Late", in this order.
class TestEngine : public DSP::TransformBase {
 public:
  /// Run for each piece of a block.
  static inline std::function<void(uint32_t frames, float** channels)> onPiece;
  /// Run while the elements are replaced.
  static inline std::function<void()> onRebuild;

  explicit TestEngine(Plugin& instance) : TransformBase(&instance), m_set(&instance) {
    // During construction this virtual call reaches the override below, so onRebuild runs for the
    // first build too.
    setAudioConfiguration(instance.GetSampleRate(), instance.GetChannelConfig());
  }
  ~TestEngine() override { m_params.Clear(); }

  DSP::DSPSetBase* GetDSPSet() override { return &m_set; }
  DSP::ParamSetBase* GetParamSet() override { return &m_params; }

 protected:
  void setAudioConfiguration(float sampleRate, DSP::ChannelConfig config) override {
    // The elements come first, because the list is built from m_set. The host's indices 0, 1, 2
    // then stand for the element's parameters 2, 0, 1.
    m_set.BuildElements(config, sampleRate);
    m_params.BuildFromList(
        m_set,
        {{"Test: Speed", "Test", "Speed"}, {"Test: Level", "Test", "Level"}, {"Test: Late", "Test", "Late"}});
    if (onRebuild) onRebuild();
  }
  void processBlock(uint32_t frames, float** channels) override {
    if (onPiece) onPiece(frames, channels);
  }

 private:
  class Set : public DSP::DSPSetImpl {
   public:
    using DSPSetImpl::DSPSetImpl;
    void BuildElements(DSP::ChannelConfig config, float sampleRate) override {
      // Must precede AddElement, while the name "Test" still leads to the old element.
      DetachPersistentParams("Test", FindElement("Test"));
      AddElement("Test", std::make_shared<TestElement>(GetHost(), config, sampleRate));
    }
  };

  Set m_set;
  DSP::ParamSetImpl m_params;
};

/// Gives instances the test's engine while it lives.
class TestEngineScope {
 public:
  TestEngineScope() { SetPluginFactory(std::make_shared<Factory>()); }
  ~TestEngineScope() {
    // The hooks are static and may refer to locals of the test that is ending.
    TestEngine::onPiece = nullptr;
    TestEngine::onRebuild = nullptr;
    SetPluginFactory(nullptr);
  }

 private:
  class Factory : public PluginFactoryImpl {
    std::unique_ptr<DSP::TransformBase> CreateTransform(Plugin& instance) override {
      return std::make_unique<TestEngine>(instance);
    }
  };
};
