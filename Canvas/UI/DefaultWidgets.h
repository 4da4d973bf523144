#pragma once

namespace UI {

/// Lets scroll views, combo boxes, Frames and the like make the widgets that they need in their default look.
/// To be called once, before the first Canvas is made; more calls do nothing.
void installDefaultWidgets();

}  // namespace UI
