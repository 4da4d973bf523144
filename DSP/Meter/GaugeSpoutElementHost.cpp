#include "DSP/Meter/GaugeSpoutElementHost.h"

#include <utility>

namespace DSP::Meter {

GaugeSpoutElementHost::GaugeSpoutElementHost(TransportFunction transport)
    : m_processingLock("ElementHostImpl"),
      m_memory("PluginMemoryPool", 0),
      m_ffts("PluginFFTPool"),
      m_taskQueue(false),
      m_transport(std::move(transport)) {}

void GaugeSpoutElementHost::ReserveMemory(std::uint32_t bytes) {
  const Atomic::ScopedLock lock(m_processingLock);
  m_memory.Reserve(bytes);
}

bool GaugeSpoutElementHost::IsNotProcessingThread() const {
  return m_processingThread.load() != std::this_thread::get_id();
}

bool GaugeSpoutElementHost::IsProcessingThread() const {
  return m_configuring || !IsNotProcessingThread();
}

void GaugeSpoutElementHost::SetTransportSamplePosition(std::uint64_t position) {
  m_transportPosition = position;
  m_transportKnown = true;
}

checked_value<std::int64_t> GaugeSpoutElementHost::GetTransportSamplePosition() const {
  if (m_transport) {
    if (const auto position = m_transport()) return static_cast<std::int64_t>(*position);
  }
  if (!m_transportKnown) return {};
  return static_cast<std::int64_t>(m_transportPosition.load());
}

}  // namespace DSP::Meter
