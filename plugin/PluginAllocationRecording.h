#pragma once

#include "plugin/Plugin.h"
#include "qBBase/Util/System.h"

/// Marks the time in which a host wants to know of the instance's allocations, and makes room for the list
/// that `getMessages` answers. Nothing in this product notes any, so the list stays empty.
class Plugin::AllocationRecording {
 public:
  AllocationRecording(Plugin& plugin, bool wanted) {
    if (!wanted) return;
    Atomic::ScopedLock lock(plugin.m_allocationsLock);
    plugin.m_allocations.reserve(100000);
    Util::SetGuardWord(~uint64_t{0});
    unsigned frameCount = 3;
    const int frame = Util::GetStackTrace(1, frameCount, 0);
    plugin.m_allocationReferences[0] = frameCount < 2 ? 0 : static_cast<uint64_t>(frame);
  }
  ~AllocationRecording() { Util::SetGuardWord(0); }
};
