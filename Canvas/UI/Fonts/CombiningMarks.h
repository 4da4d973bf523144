#pragma once

#include <cstdint>

namespace UI {

/// The Latin letter that a letter and the combining mark behind it make together, such as "é" for "e" and
/// U+0301. Fonts have these letters more often than the marks, and with the mark in its right place. 0 when
/// there is none.
uint16_t combineWithMark(uint16_t letter, uint16_t mark);

}  // namespace UI
