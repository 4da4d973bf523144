#pragma once

#include <string>

namespace Platform {

/// The address of the bus that screen readers listen on, as the session's bus tells it; empty when there is
/// none, or none that answers. May take for ever, so it needs a thread of its own.
std::string findAccessibilityBus(const std::string& sessionBus);

}  // namespace Platform
