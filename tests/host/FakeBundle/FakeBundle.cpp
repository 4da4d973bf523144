/// A bundle whose effect is known exactly: it delays by 100 samples, multiplies by "Gain" and turns the
/// polarity around with "Invert". The tests of the host program load it in the place of the real one.

#include <cstring>
#include <deque>
#include <mutex>
#include <vector>

#include "plugin/PluginRecords.h"

namespace {

constexpr unsigned kLatency = 100;
constexpr unsigned kParamCount = 3;
constexpr unsigned kStateVersion = 7;

struct Param {
  const char* name;
  const char* units;
  const char* valueNames;
  PluginParamKind kind;
  float maximum;
  float value;
};

constexpr Param kParams[kParamCount] = {
    {"Tarvo: Gain", "x", "", kPluginParamFloat, 2, 1},
    {"Tarvo: Invert", "", "", kPluginParamBool, 1, 0},
    {"Tarvo: Speed", "RPM", "33\t45\t78", kPluginParamEnum, 2, 1},
};

}  // namespace

class PluginCore {
 public:
  explicit PluginCore(unsigned channels) : m_delays(channels, std::deque<float>(kLatency)) {
    for (unsigned i = 0; i < kParamCount; ++i) m_values[i] = kParams[i].value;
  }

  void describe(PluginAutomatableParamInfo* infos) const {
    for (const Param& param : kParams) {
      *infos = {};
      std::strcpy(infos->name, param.name);
      std::strcpy(infos->units, param.units);
      std::strcpy(infos->valueNames, param.valueNames);
      infos->kind = param.kind;
      infos->maximum = param.maximum;
      infos->defaultValue = param.value;
      ++infos;
    }
  }

  void process(const PluginProcessRecord& block) {
    const float gain = m_values[0] * (m_values[1] >= 0.5f ? -1 : 1);
    for (size_t c = 0; c < m_delays.size(); ++c) {
      for (uint32_t frame = 0; frame < block.frames; ++frame) {
        m_delays[c].push_back(gain * block.channels[c][frame]);
        block.channels[c][frame] = m_delays[c].front();
        m_delays[c].pop_front();
      }
    }
  }

  void runState(PluginStateChunkRecord& state) {
    switch (state.operation) {
      case kPluginStateGetSize:
        state.size = sizeof m_values;
        break;
      case kPluginStateWrite:
        std::memcpy(state.buffer, m_values, sizeof m_values);
        break;
      default:
        state.failed = state.size != sizeof m_values || state.version != kStateVersion;
        if (!state.failed) std::memcpy(m_values, state.buffer, sizeof m_values);
    }
  }

  float m_values[kParamCount];

 private:
  std::vector<std::deque<float>> m_delays;
};

extern "C" __attribute__((visibility("default"))) uint32_t PluginCoreCallback(uint32_t, uint32_t operation,
                                                                              uint32_t, PluginCore* plugin,
                                                                              void* record) {
  static std::mutex calls;  // of the thread that plays and the one that turns
  const std::lock_guard lock(calls);
  switch (operation) {
    case kPluginDescribe:
      *static_cast<PluginDescribeRecord*>(record)->description = {};
      static_cast<PluginDescribeRecord*>(record)->description->stateVersion = kStateVersion;
      break;
    case kPluginCreate: {
      const auto& request = *static_cast<PluginCreateRecord*>(record);
      *request.instance = new PluginCore(request.channelConfig + 1);
      break;
    }
    case kPluginDestroy:
      delete plugin;
      break;
    case kPluginGetAutomatableParamCount:
      static_cast<PluginCountRecord*>(record)->count = kParamCount;
      break;
    case kPluginGetAutomatableParamInfo:
      plugin->describe(static_cast<PluginAutomatableParamInfoRequest*>(record)->infos);
      break;
    case kPluginGetAutomatableParamValue: {
      auto& value = *static_cast<PluginValueRecord*>(record);
      value.value = plugin->m_values[value.index];
      break;
    }
    case kPluginSetAutomatableParamValue: {
      const auto& value = *static_cast<PluginValueRecord*>(record);
      plugin->m_values[value.index] = value.value;
      break;
    }
    case kPluginGetSystemDelay:
      static_cast<PluginResultRecord*>(record)->result = kLatency;
      break;
    case kPluginProcess:
      plugin->process(*static_cast<PluginProcessRecord*>(record));
      break;
    case kPluginStateChunk:
      plugin->runState(*static_cast<PluginStateChunkRecord*>(record));
      break;
    default:
      break;
  }
  return kPluginDone;
}
