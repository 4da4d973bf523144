#pragma once

#include <map>
#include <memory>

#include "DSP/Toolkit/IIRDesign.h"

namespace DSP {

/// Hands out one shared filter designer for each sample rate, made on first request. No lock: one thread
/// only.
class IIRDesignCache {
 public:
  using Designer = std::shared_ptr<IIRDesign>;

  Designer& Get(float sampleRate);
  /// A second designer for the rate, for a user who must not share the first.
  Designer& GetSecondary(float sampleRate);

 private:
  using Table = std::map<float, Designer>;

  Table m_primary;
  Table m_secondary;
};

}  // namespace DSP
