#pragma once

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "qBBase/Util/noncopyable.h"

namespace UI::Native {

/// Tells test automation of a dialog for as long as it is open.
class DialogReport : public noncopyable {
 public:
  DialogReport(const String& caption, const String& message) {
    if (const auto opened = testAutomationHooks().dialogOpened) opened(caption, message);
  }
  ~DialogReport() {
    if (const auto closed = testAutomationHooks().dialogClosed) closed();
  }
};

}  // namespace UI::Native
