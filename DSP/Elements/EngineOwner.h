#pragma once

#include <cstdint>

#include "DSP/Elements/ChannelConfig.h"

namespace DSP {

/// What an engine asks of the plug-in instance that owns it, beside the services of `ElementHost`.
class EngineOwner {
 public:
  virtual ~EngineOwner() = default;
  virtual float GetSampleRate() const = 0;
  virtual ChannelConfig GetChannelConfig() const = 0;
  /// Delay in samples that the host compensates, as the processing thread sees it.
  virtual std::uint32_t GetProcessingSystemDelaySamples() const = 0;
  /// Longest block in frames that reaches the engine.
  virtual std::uint32_t GetMaxBlockSize() const = 0;
  virtual std::uint32_t GetProductUniqueId() const = 0;
  /// Saved states of lower versions are in an older format.
  virtual std::uint32_t GetStateVersion() const = 0;
};

}  // namespace DSP
