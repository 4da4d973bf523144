#include "DSP/Meter/MeterDataSink.h"

#include "DSP/Meter/GaugeSpoutDSPSet.h"

namespace DSP::Meter {

MeterDataSink::MeterDataSink(SharedDataMux::Registry* registry, GaugeSpoutDSPSet* set, std::uint32_t source)
    : MeterDataSinkAdaptorImpl(registry, source), m_set(set) {
  Connect();
}

MeterDataSink::~MeterDataSink() {
  Disconnect();
}

void MeterDataSink::ProcessPiece(std::uint32_t source, checked_value<std::uint64_t> time,
                                 std::uint32_t frames, float** channels) {
  m_time = time;
  if (time) m_set->SetSourceTime(source, *time);
  m_set->ProcessSource(source, frames, channels);
  m_time.reset();
}

void MeterDataSink::OnReset(std::uint32_t source) {
  m_set->ResetSource(source);
}

}  // namespace DSP::Meter
