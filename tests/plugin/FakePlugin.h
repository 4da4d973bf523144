#pragma once

#include <functional>
#include <thread>

#include "plugin/PluginCore.h"

/// An instance without an engine: every operation answers 0 and notes which sections were held while it ran.
class FakePlugin : public PluginCore {
 public:
  static constexpr int kNotCalled = -1, kNone = 0, kProcessing = 1, kUI = 2, kBoth = 3;

  explicit FakePlugin(PluginHostCallback host = nullptr, const PluginCreationBlock& block = {})
      : PluginCore(host, reinterpret_cast<uint64_t>(this), "", block) {}

  int heldSections = kNotCalled;
  std::function<void()> during;  ///< runs inside every operation

  /// Asks from another thread, because the sections are recursive.
  int findHeldSections() {
    int held = kNone;
    std::thread([&] {
      for (unsigned index : {kPluginThreadProcessing, kPluginThreadUI}) {
        const auto& section = GetThreadController().GetCriticalSection(index);
        if (section->TryLock()) {
          section->Unlock();
        } else {
          held |= index == kPluginThreadUI ? kUI : kProcessing;
        }
      }
    }).join();
    return held;
  }

  uint32_t writeStateChunkSize() override { return note(); }
  bool writeStateChunk(uint32_t, void*) override { return note(); }
  bool writeAlternateStateChunk(uint32_t, void*) override { return note(); }
  bool restoreStateChunk(uint32_t, const void*, uint32_t) override { return note(); }
  void notifyParamEditBegin(const DSP::Element*, const String&) override {}
  void notifyParamEditEnd(const DSP::Element*, const String&) override {}
  void notifyParamValueChanged(const DSP::Element*, const String&) override {}
  void activate() override { note(); }
  void deactivate() override { note(); }
  void getMessages(uint32_t*, uint32_t*, uint32_t*, uint8_t*, uint64_t&, uint64_t&) override { note(); }
  uint32_t getAutomatableParamCount(PluginCountRecord&) override { return note(); }
  uint32_t getAutomatableParamInfo(uint32_t, PluginAutomatableParamInfo*) override { return note(); }
  uint32_t getAutomatableParamValue(uint32_t, PluginValueRecord&) override { return note(); }
  uint32_t setAutomatableParamValue(uint32_t, const PluginValueRecord&) override { return note(); }
  uint32_t getElementParamCount(PluginCountRecord&) override { return note(); }
  uint32_t getElementParamInfo(uint32_t, PluginElementParamInfo*) override { return note(); }
  uint32_t getElementParamValue(uint32_t, PluginValueRecord&) override { return note(); }
  uint32_t setElementParamValue(uint32_t, const PluginValueRecord&) override { return note(); }
  void editorWindowQuery(PluginEditorWindowQueryRecord&) override { note(); }
  void setSampleRateAndChannels(uint32_t, uint32_t, float) override { note(); }
  void reinstantiate() override {}
  uint32_t getSystemDelaySamples(uint32_t) override { return note(); }
  uint32_t flushElementCommands(uint32_t) override { return note(); }
  void idle(uint32_t, bool, bool) override { note(); }
  void onSettle() override { note(); }
  void process(uint32_t, float**, const PluginTransportBlock*, bool, bool, uint32_t, float***,
               const uint32_t*) override {
    note();
  }
  void processAuxiliary(uint32_t, uint64_t, uint64_t) override { note(); }
  uint32_t engineHook23(uint32_t) override { return note(); }
  void engineHook24(float) override { note(); }
  void engineHook25() override { note(); }
  uint32_t engineHook26(uint32_t, uint32_t, uint32_t, uint64_t, uint32_t&, bool&, uint32_t&) override {
    return note();
  }
  bool instantiateUI(void*, int32_t, int32_t, uint32_t, uint32_t, bool,
                     std::shared_ptr<UI::MainPluginWindowNativeState>, bool) override {
    return note();
  }
  void closeEditor(bool) override { note(); }
  void editorSubCommand2() override { note(); }
  void editorSubCommand3() override { note(); }
  void syncEditorGeometry() override { note(); }
  bool getEditorState() override { return note(); }
  uint64_t getEditorValue() override { return note(); }
  void setEditorOrigin(int32_t, int32_t) override { note(); }
  void resizeEditor(uint32_t, uint32_t) override { note(); }
  uint32_t editorEvent(PluginKeyEventRecord&) override { return note(); }
  uint32_t editorEvent2(PluginMouseEventRecord&) override { return note(); }
  uint32_t reservedQuery34(PluginResultRecord&) override { return note(); }
  uint32_t unsupported35(void*) override { return kPluginNotSupported + note(); }
  uint32_t unsupported36(void*) override { return kPluginNotSupported + note(); }
  uint32_t getProperty(uint32_t, uint32_t, uint32_t, uint64_t) override { return note(); }
  bool importTaggedParameterBlock(uint32_t, const uint8_t*) override { return note(); }
  uint32_t inspectElements(PluginInspectorRecord&, uint32_t) override { return note(); }
  void setHostValue(const PluginHostValueRecord&) override { note(); }

 private:
  uint32_t note() {
    if (during) during();
    heldSections = findHeldSections();
    return 0;
  }
};
