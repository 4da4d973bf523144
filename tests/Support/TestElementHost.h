#pragma once

#include <atomic>

#include "DSP/Elements/ElementHost.h"
#include "DSP/Elements/MemoryPool.h"
#include "DSP/Processors/FFTPool.h"

/// An owner for single elements under test. While `processing` is set, calls count as those of the processing
/// thread, else as those of the user interface.
class TestElementHost : public DSP::ElementHost {
 public:
  void ReserveMemory(std::uint32_t bytes) override { m_memory.Reserve(bytes); }
  void* AllocateMemory(std::uint32_t bytes) override { return m_memory.Allocate(bytes); }
  void FreeMemory(void* memory, std::uint32_t bytes) override { m_memory.Free(memory, bytes); }
  std::uint32_t GetMemoryInUse() const override { return m_memory.GetPosition(); }
  void PrepareFFT(std::uint32_t order) override { m_ffts.PrepareFFT(order); }
  IPP::FFTState_Float* GetFFT(std::uint32_t order) override { return m_ffts.GetFFT(order); }
  void* GetFFTWorkBuffer() override { return m_ffts.GetFFTWorkBuffer(); }

  bool IsProcessingActive() const override { return processing; }
  Atomic::CriticalSection& GetProcessingMutex() override { return m_processingMutex; }
  void HostHookA() override {}
  void SystemDelayChanged(DSP::ElementThreadID) override { ++delayNotices; }
  bool IsConfiguring() const override { return false; }
  bool IsNotProcessingThread() const override { return !processing; }
  bool IsProcessingThread() const override { return processing; }
  bool IsSettlingOrRebuilding() const override { return false; }
  void TrackCommand(DSP::Element*, DSP::DSPCommand*) override {}
  void UntrackCommand(DSP::Element*, DSP::DSPCommand*) override {}
  Util::TaskQueue* GetTaskQueue() override { return nullptr; }
  bool IsEditorOpen() const override { return editorOpen; }
  void BeginParamEdit(const DSP::Element*, const String&) override {}
  void EndParamEdit(const DSP::Element*, const String&) override {}
  void ParamValueChanged(const DSP::Element*, const String&) override {}

  bool processing = false;
  std::atomic<bool> editorOpen = true;
  int delayNotices = 0;

 private:
  Util::MemoryPool m_memory{"Test scratch memory", 0};
  Util::FFTPool m_ffts{"Test FFTs"};
  Atomic::CriticalSection m_processingMutex{"Test processing"};
};
