#include "Services/TestAutomation/Reports.h"

#include <iterator>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Core/InputEvents.h"
#include "Canvas/UI/Core/RPCServer.h"
#include "Canvas/UI/Core/Window.h"

namespace TestAutomation {

namespace {

RPCServer* s_reportServer = nullptr;

/// By `UI::MouseEventKind`.
constexpr const char* kMouseWords[] = {"LeftDown", "LeftUp",      "LeftDblClk", "RightDown",
                                       "RightUp",  "RightDblClk", "Move",       "Wheel"};

}  // namespace

void SetReportServer(RPCServer* server) {
  s_reportServer = server;
  UI::TestAutomationHooks& hooks = UI::testAutomationHooks();
  if (!server) {
    hooks = {};
    return;
  }
  hooks.mouseEvent = ReportMouseEvent;
  hooks.keyEvent = [](uint32_t kind, uint32_t key, char, uint32_t, bool, bool handled) {
    ReportKeyboardEvent(kind, key, handled);
  };
  hooks.windowEvent = [](const String& event, const String& title, const String& name) {
    ReportWindowEvent(event.CStr(), title, name);
  };
  hooks.dialogVisibility = [](const String& dialog, const String& state) {
    ReportDialogVisibility(dialog, state.CStr());
  };
  hooks.event = [](const String& name, const String& detail, int number) {
    ReportEvent(name.CStr(), detail.CStr(), static_cast<uint32_t>(number));
  };
  hooks.dialogOpened = ReportDialogOpened;
}

void ReportKeyboardEvent(uint32_t kind, uint32_t key, bool handled) {
  if (!handled) return;
  if (kind == UI::kKeyPress) ReportEvent("KeyboardEvent", "KeyPress", key);
  if (kind == UI::kKeyRelease) ReportEvent("KeyboardEvent", "KeyRelease", key);
}

void ReportMouseEvent(uint32_t kind, int x, int y, uint32_t flags, bool handled) {
  if (!handled || kind >= std::size(kMouseWords)) return;
  ReportEvent("MouseEvent", String("%1(%2,%3)").Arg(kMouseWords[kind]).Arg(x).Arg(y).CStr(), flags);
}

void ReportDialogOpened(const String& title, const String& text) {
  if (s_reportServer) s_reportServer->reportDialog(title.CStr(), text.CStr(), "Buttons");
}

void ReportEvent(const char* category, const char* text, uint32_t value) {
  if (s_reportServer) s_reportServer->reportEvent(category, text, value);
}

void ReportDialogVisibility(const String& caption, const char* state) {
  ReportEvent(caption.CStr(), state, 0);
}

void ReportWindowEvent(const char* event, const String& title, const String& name) {
  if (s_reportServer) s_reportServer->reportWindowEvent(title.CStr(), name.CStr(), event);
}

void ReportText(const String& text, uint32_t value) {
  if (s_reportServer) s_reportServer->reportText(text.CStr(), value);
}

void ReportPopupWindow(const char* event, const UI::Window* window) {
  if (!window->getParent() || window->GetName() == "Preset Popup")
    ReportWindowEvent(event, "TITLE?", window->GetName());
}

}  // namespace TestAutomation
