#include "Canvas/UI/Core/DefaultWidgetCreators.h"
#include "Canvas/UI/Core/FocusIndicator.h"
#include "Canvas/UI/DefaultWidgets.h"

namespace UI {

void installDefaultWidgets() {
  static const bool installed = [] {
    DefaultWidgetCreators::getDefault().setFocusIndicatorCreator(
        [](Frame* frame, Window* parent) { return new FocusIndicator(frame, parent); });
    return true;
  }();
  static_cast<void>(installed);
}

}  // namespace UI
