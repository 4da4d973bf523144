#pragma once

#include "Canvas/UI/Core/DefaultWidgetCreators.h"

namespace UI::Brackle {

/// Creators of the basic widgets in the skinned look. A Canvas takes over those that it wants, with
/// `DefaultWidgetCreators::copySlot`.
const DefaultWidgetCreators& getWidgetCreators();

}  // namespace UI::Brackle
