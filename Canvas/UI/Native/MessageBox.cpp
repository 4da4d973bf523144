#include "Canvas/UI/Native/MessageBox.h"

#include <string>
#include <utility>
#include <vector>

#include "Canvas/UI/Native/ScopedReports.h"
#include "Platform/Desktop/Panel.h"
#include "qBBase/Util/System.h"

namespace UI::Native {

namespace {

using Platform::Alert;

constexpr Alert::Style kStyles[] = {Alert::Style::Informational, Alert::Style::Critical,
                                    Alert::Style::Warning, Alert::Style::Informational,
                                    Alert::Style::Informational};

/// Answers the title of the chosen button; empty when it was called off.
std::string runAlert(const String& message, unsigned style, std::vector<std::string> buttons) {
  Alert alert;
  alert.message = message.CStr();
  if (style < std::size(kStyles)) alert.style = kStyles[style];
  alert.buttons = buttons;
  const int answer = alert.run();
  const size_t index = static_cast<size_t>(answer - Alert::kFirstButton);
  return answer >= Alert::kFirstButton && index < buttons.size() ? std::move(buttons[index]) : std::string();
}

/// The first button is the default.
bool askForTwo(const String& caption, const String& message, unsigned style, std::string yes, std::string no,
               bool noIsDefault) {
  if (!Util::HasWindowServerSession()) return false;
  const TestAutomation::ScopedDialogReport report(caption, message);
  std::vector<std::string> buttons{yes, std::move(no)};
  if (noIsDefault) std::swap(buttons[0], buttons[1]);
  return runAlert(message, style, std::move(buttons)) == yes;
}

}  // namespace

void showMessageBox(const String& caption, const String& message, unsigned style) {
  if (!Util::HasWindowServerSession()) return;
  const TestAutomation::ScopedDialogReport report(caption, message);
  runAlert(message, style, {});
}

bool askOkCancel(const String& caption, const String& message, bool secondButtonDefault, unsigned style) {
  return askForTwo(caption, message, style, "OK", "Cancel", secondButtonDefault);
}

bool askQuestion(const String& caption, const String& message, bool secondButtonDefault, unsigned style) {
  return askForTwo(caption, message, style, "Yes", "No", secondButtonDefault);
}

/// "Yes" stays the default: there is only one order of the three.
bool askYesNoCancel(bool& cancelled, const String& caption, const String& message,
                    bool /*secondButtonDefault*/, unsigned style) {
  if (!Util::HasWindowServerSession()) return false;
  const TestAutomation::ScopedDialogReport report(caption, message);
  const std::string answer = runAlert(message, style, {"Yes", "Cancel", "No"});
  cancelled = answer != "Yes" && answer != "No";
  return answer == "Yes";
}

/// "Retry" stays the default.
bool askRetryCancel(const String& caption, const String& message, bool /*secondButtonDefault*/,
                    unsigned style) {
  return askForTwo(caption, message, style, "Retry", "Cancel", false);
}

void showMessageBoxUnicode(const uint16_t* text, const uint16_t* caption) {
  if (!Util::HasWindowServerSession() || !text || !*text || !caption || !*caption) return;
  runAlert(String(text, String::kUTF8), ~0u, {});
}

}  // namespace UI::Native
