#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "DSP/Elements/DSPCommand.h"
#include "DSP/Elements/DSPSetImpl.h"
#include "DSP/Elements/ElementDispatcher.h"
#include "DSP/Elements/ParamHandles.h"
#include "tests/Support/TestElementHost.h"

/// Also tells the threads apart, tracks commands and notes what it is told. The switches below decide what
/// the host claims about itself.
class TestHost : public TestElementHost {
 public:
  explicit TestHost(std::uint32_t maxBlockSize = 8192) : m_maxBlockSize(maxBlockSize) {}

  // Switches.
  std::atomic<bool> processingActive = false;  ///< Whether posted commands wait for the next block.
  std::atomic<bool> configuring = false;
  std::atomic<bool> processFlagB = false;
  std::atomic<std::thread::id> processingThread{};  ///< None until a test names one.

  // Records.
  std::vector<std::string> notices;  ///< "begin Element/ID", "end …" and "changed …", in order.
  std::vector<std::uint32_t> hostValues;
  std::atomic<int> delayReports[2] = {0, 0};  ///< By thread.
  std::atomic<int> trackingErrors = 0;        ///< Commands tracked twice or forgotten without being known.

  std::size_t GetTrackedCount() const {
    const std::lock_guard lock(m_trackedMutex);
    return m_tracked.size();
  }

  /// What a host does before it rebuilds its elements.
  void CancelTrackedCommands() {
    const std::lock_guard lock(m_trackedMutex);
    for (const auto& [command, element] : m_tracked) {
      command->Cancel();
      element->CancelCommand(command);
    }
  }

  bool IsProcessingActive() const override { return processingActive; }
  bool GetProcessFlagB() const override { return processFlagB; }
  void SystemDelayChanged(DSP::ElementThreadID thread) override {
    ++delayReports[thread == DSP::kProcessingThread ? 0 : 1];
  }
  bool IsConfiguring() const override { return configuring; }
  bool IsNotProcessingThread() const override { return !IsProcessingThread(); }
  bool IsProcessingThread() const override { return processingThread.load() == std::this_thread::get_id(); }

  void TrackCommand(DSP::Element* element, DSP::DSPCommand* command) override {
    const std::lock_guard lock(m_trackedMutex);
    if (!m_tracked.emplace(command, element).second) ++trackingErrors;
  }
  void UntrackCommand(DSP::Element* element, DSP::DSPCommand* command) override {
    const std::lock_guard lock(m_trackedMutex);
    const auto found = m_tracked.find(command);
    if (found == m_tracked.end() || found->second != element) {
      ++trackingErrors;
    } else {
      m_tracked.erase(found);
    }
  }

  std::uint32_t GetMaxBlockSize() const override { return m_maxBlockSize; }
  void SetHostValue(std::uint32_t offset) override {
    m_hostValue = offset;
    if (recordHostValues) hostValues.push_back(offset);
  }
  std::uint32_t GetHostValue() const override { return m_hostValue; }

  void BeginParamEdit(const DSP::Element* element, const String& id) override { note("begin ", element, id); }
  void EndParamEdit(const DSP::Element* element, const String& id) override { note("end ", element, id); }
  void ParamValueChanged(const DSP::Element* element, const String& id) override {
    note("changed ", element, id);
  }

  bool recordHostValues = false;

 private:
  void note(const char* what, const DSP::Element* element, const String& id) {
    notices.push_back(std::string(what) + element->GetName().CStr() + "/" + id.CStr());
  }

  const std::uint32_t m_maxBlockSize;
  std::uint32_t m_hostValue = 0;
  mutable std::mutex m_trackedMutex;
  std::map<DSP::DSPCommand*, DSP::Element*> m_tracked;
};

/// An element with one parameter of each kind, saved in the state, and one of each other place of storage. It
/// multiplies its audio by "Level", is bypassed by "Bypass" and notes what it was asked to do.
class TestElement : public DSP::ElementDispatcher {
 public:
  enum Index { kLevel, kBypass, kMode, kShown, kScratch, kParamCount };
  static constexpr const char* kModeNames[] = {"Low", "Middle", "High"};

  explicit TestElement(DSP::ElementHost* host, const String& name = "Test",
                       DSP::ChannelConfig config = DSP::ChannelConfig::Stereo, float sampleRate = 44100)
      : ElementDispatcher(host, name, config, 0, 0, 1, sampleRate) {
    RegisterFloatParam(kLevel, "Level", {0, 2}, 1, &level, [this](float) { ++levelCalls; }).SetUnits("dB");
    RegisterBoolParam(kBypass, "Bypass", false, &bypass, nullptr, nullptr);
    RegisterEnumParam(kMode, "Mode", {0, 2}, 1, kModeNames, &mode, nullptr, nullptr);
    RegisterFloatParam(kShown, "Shown", {-60, 0}, -20, &shown, nullptr, nullptr).SetRemembered();
    RegisterBoolParam(kScratch, "Scratch", false, &scratch, nullptr, nullptr).SetNotSaved();
    FinishParamRegistration();
  }

  bool IsActive(DSP::ElementThreadID thread) const override { return !GetBoolParamValue(thread, kBypass); }
  void Reset() override { ++resets; }
  void ProcessStage(std::uint32_t frames, float** channels) override {
    if (recordPieces) pieces.push_back(frames);
    for (std::uint32_t c = 0; c < GetChannelCount(); ++c) {
      for (std::uint32_t i = 0; i < frames; ++i) channels[c][i] *= level;
    }
  }

  float level, shown;
  bool bypass, scratch;
  unsigned int mode;

  int levelCalls = 0;  ///< How often the processing callback of "Level" ran.
  std::vector<std::uint32_t> pieces;
  bool recordPieces = false;
  int resets = 0;
};

/// A set of test elements. A rebuild replaces them, as an engine does when the sample rate changes.
class TestSet : public DSP::DSPSetImpl {
 public:
  explicit TestSet(DSP::ElementHost* host, std::vector<String> names = {"Alpha", "Beta"})
      : DSPSetImpl(host), m_names(std::move(names)) {
    TestSet::BuildElements(DSP::ChannelConfig::Stereo, 44100);
  }

  void BuildElements(DSP::ChannelConfig config, float sampleRate) override {
    for (const String& name : m_names) {
      if (const auto old = FindElement(name)) {
        ElementWillBeRemoved(name, old);
        DetachPersistentParams(name, old);
      }
      AddElement(name, std::make_shared<TestElement>(GetHost(), name, config, sampleRate));
    }
  }
  TestElement& Get(const String& name) { return static_cast<TestElement&>(*FindElement(name)); }

 private:
  std::vector<String> m_names;
};
