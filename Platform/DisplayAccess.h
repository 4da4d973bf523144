#pragma once

namespace Platform {

/// True when this process may open windows: there is a display, and it lets the user in. May be used on any
/// thread.
bool canOpenDisplay();

}  // namespace Platform
