#pragma once

#include <string>

namespace Platform {

/// The address of the bus that screen readers listen on, from the session's bus; empty when there is none, or
/// none that answers. May take for ever, so it needs a thread of its own.
std::string findAccessibilityBus();

}  // namespace Platform
