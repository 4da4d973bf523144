#pragma once

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

/// Recognises the application that has loaded the plug-in by the name of its process. Nothing is kept between
/// calls; any thread may ask.

/// The code of an application that isn't known. Codes below it are those of `GetHostApplicationName`.
constexpr unsigned kUnknownHostApplication = 36;

unsigned DetectHostApplication();
unsigned DetectHostApplication(const String& processName);

/// The name to show for a host code; "Unknown" for every code from `kUnknownHostApplication` on.
String GetHostApplicationName(unsigned code);

/// Absent when the application isn't known.
checked_value<String> GetDetectedHostName();
/// Always present, but may be empty.
checked_value<String> GetDetectedHostVersion();
