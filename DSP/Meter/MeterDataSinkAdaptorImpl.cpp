#include "DSP/Meter/MeterDataSinkAdaptorImpl.h"

#include <algorithm>

#include "DSP/Elements/DSPCommand.h"
#include "qBBase/Util/Clock.h"
#include "qBBase/Util/ScopedValue.h"

namespace DSP::Meter {
namespace {

constexpr std::uint32_t kMaxPieceFrames = 8192;
constexpr std::uint32_t kCommandSlots = 512;

void deleteCommands(CommandFIFO& fifo) {
  DSPCommand* command = nullptr;
  while (fifo.Pop(command)) delete command;
}

}  // namespace

MeterDataSinkAdaptorImpl::MeterDataSinkAdaptorImpl(SharedDataMux::Registry* registry, std::uint32_t source)
    : m_sampleRate(registry ? SharedDataMux::GetSamplingRate(*registry, source) : 0),
      m_channelCount(registry ? std::max(SharedDataMux::GetChannelCount(*registry, source), 0) : 0),
      m_ffts("MeterDataSink FFTPool"),
      m_processFifo("MeterDataSink Process FIFO", kCommandSlots, true),
      m_returnFifo("MeterDataSink Process FIFO", kCommandSlots, true),
      m_lock("MeterDataSinkAdaptor"),
      m_registry(registry),
      m_source(source),
      m_splitter(m_channelCount, m_channelCount),
      m_pieceChannels(m_channelCount) {
  m_splitter.Reserve(kMaxPieceFrames, 0);
}

MeterDataSinkAdaptorImpl::~MeterDataSinkAdaptorImpl() {
  deleteCommands(m_returnFifo);
  deleteCommands(m_processFifo);
}

void MeterDataSinkAdaptorImpl::Connect() {
  if (!m_registry) return;
  m_sinkID = SharedDataMux::RegisterSink(*m_registry, this);
  if (m_sinkID) SharedDataMux::Subscribe(*m_registry, m_source, *m_sinkID, this);
}

void MeterDataSinkAdaptorImpl::Disconnect() {
  if (!m_sinkID) return;
  SharedDataMux::Unsubscribe(*m_registry, m_source, *m_sinkID);
  SharedDataMux::UnregisterSink(*m_registry, *m_sinkID);
  m_sinkID.reset();
  // Waits for what was arriving meanwhile.
  const Atomic::ScopedLock lock(m_lock);
}

bool MeterDataSinkAdaptorImpl::IsThread(ElementThreadID thread) const {
  return (m_audioThread.load() == std::this_thread::get_id()) == (thread == kProcessingThread);
}

// Commands

bool MeterDataSinkAdaptorImpl::PostCommand(DSPCommand* command) {
  return m_processFifo.Push(command);
}

void MeterDataSinkAdaptorImpl::executeCommands() {
  DSPCommand* command = nullptr;
  // What the other side sends back meanwhile waits for the next block, or the two could go on for ever.
  for (std::uint32_t count = m_processFifo.GetCount(); count > 0 && m_processFifo.Pop(command); --count) {
    command->ExecuteStep();
    m_returnFifo.Push(command);
  }
}

void MeterDataSinkAdaptorImpl::RunUICommands() {
  DSPCommand* command = nullptr;
  for (std::uint32_t count = m_returnFifo.GetCount(); count > 0 && m_returnFifo.Pop(command); --count) {
    command->CompletionStep();
    if (command->IsPending()) {
      m_processFifo.Push(command);
    } else {
      delete command;
    }
  }
}

// Audio

void MeterDataSinkAdaptorImpl::OnAudioData(std::uint32_t source, checked_value<std::uint64_t> time,
                                           std::uint32_t channels, std::uint32_t frames, float** data) {
  if (channels != m_channelCount) return;
  const Atomic::ScopedLock lock(m_lock);
  m_lastAudioTime = static_cast<std::uint32_t>(Util::GetMonotonicMs());
  const Util::ScopedValue audioThread(m_audioThread, std::this_thread::get_id());
  executeCommands();

  m_splitter.BeginBlock(frames, data, data, {}, {});
  std::uint32_t pieceFrames = 0;
  checked_value<std::uint32_t> streamStart, streamEnd;
  while (m_splitter.NextPiece(pieceFrames, m_pieceChannels.data(), m_pieceChannels.data(), streamStart,
                              streamEnd)) {
    while (pieceFrames != 0) {
      const std::uint32_t count = std::min(pieceFrames, kMaxPieceFrames);
      ProcessPiece(source, time, count, m_pieceChannels.data());
      for (float*& channel : m_pieceChannels) channel += count;
      pieceFrames -= count;
    }
  }
  m_splitter.EndBlock(true);
}

void MeterDataSinkAdaptorImpl::Reset(std::uint32_t source) {
  const Atomic::ScopedLock lock(m_lock);
  m_splitter.Reset();
  OnReset(source);
}

}  // namespace DSP::Meter
