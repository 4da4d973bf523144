#pragma once

namespace Platform {

/// Lets the main run loop serve GLib's default context too, whose sources nobody would hear of otherwise.
/// While the host runs that context itself, this does nothing. Main thread only; more calls change nothing.
void serveGLibEvents();

}  // namespace Platform
