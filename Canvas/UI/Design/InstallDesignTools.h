#pragma once

namespace UI {

/// Gives every Frame and Canvas that is made from now on the tools for editing layouts. They stay out of
/// sight until the preferences of the maker's products enable them. Main thread only; later calls change
/// nothing.
void InstallDesignTools();

}  // namespace UI
