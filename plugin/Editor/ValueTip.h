#pragma once

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/Signal.h"
#include "qBBase/Util/String.h"

namespace UI {

/// A control asks for its value to be shown or hidden: whether to show it, a corner of the tip in the
/// coordinates of the control's parent, the text, and whether the tip starts at that corner (else it ends
/// there).
using ValueTipSignal = Signal<bool, Point, const String&, bool>;

}  // namespace UI
