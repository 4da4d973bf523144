#pragma once

#include "DSP/Meter/MeterDataSinkAdaptorImpl.h"
#include "qBBase/Util/Signal.h"

namespace DSP::Meter {

class GaugeSpoutDSPSet;

/// Runs the meters that a tapped set keeps for one published source on its audio.
class MeterDataSink final : public MeterDataSinkAdaptorImpl {
 public:
  /// Subscribes at once. The set and the registry must outlive the sink.
  MeterDataSink(SharedDataMux::Registry* registry, GaugeSpoutDSPSet* set, std::uint32_t source);
  ~MeterDataSink() override;

  /// The position of the block that is being processed, where the source tells it. Only for the thread that
  /// processes it.
  checked_value<std::uint64_t> GetTime() const { return m_time; }

  /// The exchange's own events. They are emitted on one of its threads: hold `GetLock` to connect.
  Signal<unsigned int> SinkEvent0, SinkEvent1, SinkEvent2;

  void OnSinkEvent0(std::uint32_t value) override { emit(SinkEvent0, value); }
  void OnSinkEvent1(std::uint32_t value) override { emit(SinkEvent1, value); }
  void OnSinkEvent2(std::uint32_t value) override { emit(SinkEvent2, value); }
  void OnSubscriptionEvent0(std::uint32_t) override {}
  void OnSubscriptionEvent1(std::uint32_t) override {}
  void OnSubscriptionEvent2(std::uint32_t) override {}

 protected:
  void ProcessPiece(std::uint32_t source, checked_value<std::uint64_t> time, std::uint32_t frames,
                    float** channels) override;
  void OnReset(std::uint32_t source) override;

 private:
  void emit(Signal<unsigned int>& event, std::uint32_t value) {
    const Atomic::ScopedLock lock(GetLock());
    event(value);
  }

  checked_value<std::uint64_t> m_time;
  GaugeSpoutDSPSet* const m_set;
};

}  // namespace DSP::Meter
