#pragma once

#include <atomic>

#include "qBBase/Util/String.h"

namespace DSP {

/// Receives what a developer should know of: mistakes in an element or a resource that processing survives.
/// Users never see these, so there is none until a tool or a test sets one.
using DiagnosticSink = void (*)(const String& message);
inline std::atomic<DiagnosticSink> diagnosticSink = nullptr;

inline void ReportDiagnostic(const String& message) {
  if (const DiagnosticSink sink = diagnosticSink) sink(message);
}

}  // namespace DSP
