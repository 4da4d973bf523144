#pragma once

#include <cstdint>

#include "qBBase/Util/String.h"

namespace UI {
class Window;
}

/// What a test driver is told of the running user interface, at the moment when it happens. Everything here
/// does nothing while there is no driver. Main thread only.
namespace TestAutomation {

class RPCServer;

/// Lets the core, the widgets and the native windows report to this server; null ends that.
void SetReportServer(RPCServer* server);

/// Keys that somebody handled, by their virtual-key codes.
void ReportKeyboardEvent(uint32_t kind, uint32_t key, bool handled);
/// Mouse events that somebody handled, as "LeftDown(120,46)".
void ReportMouseEvent(uint32_t kind, int x, int y, uint32_t flags, bool handled);
void ReportDialogOpened(const String& title, const String& text);
void ReportEvent(const char* category, const char* text, uint32_t value);
/// A dialog of the user interface's own: "FullyVisible" or "FullyHidden".
void ReportDialogVisibility(const String& caption, const char* state);
/// "Show", "Hide" or "Destroy" of a host window.
void ReportWindowEvent(const char* event, const String& title, const String& name);
void ReportText(const String& text, uint32_t value);
/// Only windows without a parent count, and "Preset Popup".
void ReportPopupWindow(const char* event, const UI::Window* window);

}  // namespace TestAutomation
