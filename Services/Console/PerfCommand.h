#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "DSP/Elements/BufferProfiler.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

/// The console command "perf": shows what the block profilers have measured, and changes their settings. Main
/// thread only. Answers come as message boxes and on the clipboard; `parent` is the native view of the editor
/// that asks.
namespace ConsoleCommand::PerfCommand {

/// Runs one line, which begins with "perf".
void Execute(void* parent, const String& line);
void ShowStatus(void* parent);
/// The logs of a group's profilers side by side, beside that of the profiler which they are parts of.
void CopyGroupLog(void* parent, unsigned group);

/// Tells the user of every dropout that was noted since the last call, and switches off the alerts of a
/// profiler that has another one within five seconds. Does nothing while an alert of this kind is open.
void CheckDropouts(void* parent);
/// Whether that would show anything.
bool HasPendingDropouts();

/// All profilers: those without a group under 0, those of a group under its number + 1. Hold the registry's
/// mutex while you use them.
std::multimap<unsigned, DSP::BufferProfiler*> GroupProfilers();

// The report ------------------------------------------------------------------------------------------------

/// What one profiler has measured, apart from the profiler itself, which may go at any time.
struct ProfilerLog {
  String name;
  /// In Hz.
  checked_value<float> sampleRate;
  std::vector<DSP::BufferProfiler::LogEntry> results;
};

enum class ColumnKind { Elapsed = 0, Samples = 1, BufferTime = 2, CpuPercent = 3, Spacer = 4 };

struct Column {
  ColumnKind kind;
  /// Null for a spacer.
  std::shared_ptr<const ProfilerLog> log;
};

/// A table for a spreadsheet: titles, then a row for each block, the cells separated by TABs. The names line
/// above the titles shows whose the columns are. The reference column, if any, says how long each block
/// lasts. Blocks with a negative time are gaps and stay empty.
String FormatTable(const std::vector<Column>& columns, bool withNames,
                   checked_value<unsigned> referenceColumn);

}  // namespace ConsoleCommand::PerfCommand
