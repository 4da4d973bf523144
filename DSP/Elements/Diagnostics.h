#pragma once

#include <cstdio>

#include "qBBase/Util/String.h"

namespace DSP {

/// Tells a developer of a mistake in an element or a resource, on standard error in debug builds. Users never
/// see these, and processing goes on.
inline void ReportDiagnostic([[maybe_unused]] const String& message) {
#ifndef NDEBUG
  std::fprintf(stderr, "%s\n", message.CStr());
#endif
}

}  // namespace DSP
