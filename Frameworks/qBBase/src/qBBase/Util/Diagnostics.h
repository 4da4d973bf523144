#pragma once

#include <atomic>
#include <cstdio>

#include "qBBase/Util/String.h"

namespace Util {

/// Receives what a developer should know of: mistakes in an element, a widget, a layout file or a resource
/// that the program survives. Users never see these: debug builds write them to the standard error stream,
/// others nowhere. Tests set a sink of their own.
using DiagnosticSink = void (*)(const String& message);

inline void WriteDiagnosticToStandardError(const String& message) {
  std::fprintf(stderr, "%s\n", message.CStr());
}

#ifdef NDEBUG
inline std::atomic<DiagnosticSink> diagnosticSink = nullptr;
#else
inline std::atomic<DiagnosticSink> diagnosticSink = WriteDiagnosticToStandardError;
#endif

inline void ReportDiagnostic(const String& message) {
  if (const DiagnosticSink sink = diagnosticSink) sink(message);
}

}  // namespace Util
