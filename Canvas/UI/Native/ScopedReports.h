#pragma once

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "qBBase/Util/noncopyable.h"

namespace TestAutomation {

/// Tells a test driver of a native dialog that opens now, and with the end of the scope that it is closed.
class ScopedDialogReport : public noncopyable {
 public:
  ScopedDialogReport(const String& title, const String& text) : m_title(title), m_text(text) {
    if (const auto report = UI::testAutomationHooks().dialogOpened) report(title, text);
  }
  ~ScopedDialogReport() {
    const auto report = UI::testAutomationHooks().event;
    if (report) report("DLOG Dismissed", m_text.IsEmpty() ? m_title : m_text, 0);
  }

 private:
  const String m_title;
  const String m_text;
};

/// Tells it that an item of a native menu is invoked, and with the end of the scope what became of it.
class ScopedMenuReport : public noncopyable {
 public:
  ScopedMenuReport(const String& category, const String& openingText, const String& closingText,
                   unsigned value)
      : m_category(category), m_closingText(closingText), m_value(value) {
    report(openingText);
  }
  ~ScopedMenuReport() { report(m_closingText); }

  void setClosingText(const String& text) { m_closingText = text; }
  void setValue(unsigned value) { m_value = value; }

 private:
  void report(const String& text) const {
    if (const auto report = UI::testAutomationHooks().event)
      report(m_category, text, static_cast<int>(m_value));
  }

  const String m_category;
  String m_closingText;
  unsigned m_value;
};

}  // namespace TestAutomation
