#pragma once

class WindowFactory;

namespace UI::Brackle {

/// Lets layout files name the skinned widgets. Names that the factory knows already stay as they are.
void registerWindowTypes(WindowFactory& factory);

}  // namespace UI::Brackle
