#include "plugin/HostDetection.h"

#include <iterator>

#include "qBBase/Util/System.h"

namespace {

constexpr const char* kNames[] = {
    "Digital Performer",
    "Pro Tools",
    "Pro Tools",
    "Media Composer 7",
    "Media Composer 8",
    "Cubase",
    "Nuendo",
    "Peak",
    "Sample Editor",
    "Wave Editor",
    "SONAR",
    "Wavelab",
    "Sound Forge",
    "Vegas",
    "Audition",
    "Premiere Pro",
    "Soundtrack Pro",
    "Logic Pro",
    "Logic Express",
    "Final Cut Pro",
    "Live",
    "Tracktion",
    "Garageband",
    "DSP Quattro",
    "Reaper",
    "Samplitude",
    "Sequoia",
    "Pyramix",
    "Renoise",
    "DaVinci Resolve",
    "auval",
    "SA Hook",
    "VST Bridge 32",
    "VST Bridge 64",
    "gtest (unit tests)",
    "ZENK",
    "Unknown",
};
static_assert(std::size(kNames) == kUnknownHostApplication + 1);

/// The process name, in lower case, must hold the keyword, and the second one too where there is one.
struct Pattern {
  const char* keyword;
  const char* keyword2;
  unsigned code;
};

// The first match counts, so the order matters: "sample editor" holds "sam", and "wavelab" no "editor".
constexpr Pattern kPatterns[] = {
    {"dp", nullptr, 0},
    {"digital performer", nullptr, 0},
    {"pro", "tools", 2},
    {"dsm_server", nullptr, 4},
    {"mediacomposer", nullptr, 4},
    {"cubase", nullptr, 5},
    {"nuendo", nullptr, 6},
    {"peak", nullptr, 7},
    {"sample", "editor", 8},
    {"wave", "editor", 9},
    {"sonar", nullptr, 10},
    {"wavelab", nullptr, 11},
    {"forge", nullptr, 12},
    {"vegas", nullptr, 13},
    {"audition", nullptr, 14},
    {"premiere", "pro", 15},
    {"soundtrack", "pro", 16},
    {"logic", "pro", 17},
    {"logic", "express", 18},
    {"final", "cut", 19},
    {"live", nullptr, 20},
    {"tracktion", nullptr, 21},
    {"garageband", nullptr, 22},
    {"quattro", nullptr, 23},
    {"reaper", nullptr, 24},
    {"sam", nullptr, 25},
    {"sequoia", nullptr, 26},
    {"pyramix", nullptr, 27},
    {"renoise", nullptr, 28},
    {"resolve", nullptr, 29},
    {"auval", nullptr, 30},
    {"pluginhookssa", nullptr, 31},
    {"sahook", nullptr, 31},
    {"vstbridge32", nullptr, 32},
    {"vstbridge64", nullptr, 33},
    {"otest", nullptr, 34},
    {"unit tests", nullptr, 34},
    {"xctest", nullptr, 34},
    {"zenk", nullptr, 35},
};

}  // namespace

unsigned DetectHostApplication() {
  return DetectHostApplication(Util::GetProcessName());
}

unsigned DetectHostApplication(const String& processName) {
  const String name = processName.ToLower();
  for (const Pattern& pattern : kPatterns) {
    if (name.Find(pattern.keyword) && (pattern.keyword2 == nullptr || name.Find(pattern.keyword2)))
      return pattern.code;
  }
  return kUnknownHostApplication;
}

String GetHostApplicationName(unsigned code) {
  return kNames[code < kUnknownHostApplication ? code : kUnknownHostApplication];
}

checked_value<String> GetDetectedHostName() {
  const unsigned code = DetectHostApplication();
  if (code == kUnknownHostApplication) return {};
  return GetHostApplicationName(code);
}

checked_value<String> GetDetectedHostVersion() {
  return Util::GetHostApplicationVersion();
}
