#pragma once

#include <cstdint>

/// Flashing what is painted, as `UI::HotDrawMode` asks for. Main thread only.
namespace UI {

/// Whether painted areas flash now in this mode, a `UI::HotDraw`.
bool isHotDrawActive(uint32_t mode);

/// Off while a Frame paints without flashes, which holds for its texts, too. The settings themselves stay, as
/// other threads may change them at any time.
inline bool hotDrawAllowed = true;

/// An opaque red, each time another one, so that a flash shows over the last.
uint32_t nextHotDrawColor();

}  // namespace UI
