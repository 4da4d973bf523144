#pragma once

#include <vector>

namespace UI {

/// For the in-line editor of a number: everything that can't be typed there, which is all but digits, ',',
/// '-', '.' and control keys.
std::vector<char> getNonNumericCharacters();

}  // namespace UI
