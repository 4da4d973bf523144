#include "Services/Console/PerfCommand.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <string>

#include "Canvas/UI/Native/MessageBox.h"
#include "qBBase/Util/Clipboard.h"
#include "qBBase/Util/ScopedValue.h"

namespace ConsoleCommand::PerfCommand {

namespace {

using DSP::BufferProfiler;
using DSP::BufferProfilerRegistry;
using UI::Native::showMessageBox;

BufferProfilerRegistry& registry() {
  return BufferProfilerRegistry::Instance();
}
using RegistryLock = std::lock_guard<std::recursive_mutex>;

void inform(const char* title, const String& text) {
  showMessageBox(title, text, UI::Native::kInformationStyle);
}
void warn(const char* title, const String& text) {
  showMessageBox(title, text, UI::Native::kWarningStyle);
}
void complain(const char* title, const String& text) {
  showMessageBox(title, text, UI::Native::kCriticalStyle);
}

const char* onOrOff(bool on) {
  return on ? "on" : "off";
}

/// 0 is off and every other integer on; nothing for all else.
checked_value<bool> readSwitch(const String& text) {
  const checked_value<int> value = text.IsEmpty() ? checked_value<int>() : text.ToInt();
  return value ? checked_value<bool>(*value != 0) : checked_value<bool>();
}

// Numbers of a block --------------------------------------------------------------------------------------

constexpr double kMsPerSecond = 1000;

double blockMs(std::uint32_t frames, float sampleRate) {
  return frames / static_cast<double>(sampleRate) * kMsPerSecond;
}

const BufferProfiler::LogEntry* entryAt(const Column& column, size_t row) {
  return column.log && row < column.log->results.size() ? &column.log->results[row] : nullptr;
}

/// The real time of a row's block, by the column itself or by the reference column.
checked_value<double> durationMs(const Column& column, const Column* reference, size_t row) {
  const Column& source = reference ? *reference : column;
  const BufferProfiler::LogEntry* const entry = entryAt(source, row);
  if (!entry || !source.log->sampleRate) return {};
  return blockMs(entry->frames, *source.log->sampleRate);
}

String cellText(const Column& column, const Column* reference, size_t row) {
  const BufferProfiler::LogEntry* const entry = entryAt(column, row);
  if (!entry || entry->seconds < 0) return {};
  const double elapsedMs = entry->seconds * kMsPerSecond;
  switch (column.kind) {
    case ColumnKind::Elapsed:
      return String::Number(elapsedMs, 2);
    case ColumnKind::Samples:
      return String::Number(entry->frames);
    case ColumnKind::BufferTime: {
      if (!column.log->sampleRate) return String::Number(0.0, 2);
      const checked_value<double> duration = durationMs(column, reference, row);
      return duration ? String::Number(*duration, 2) : String();
    }
    case ColumnKind::CpuPercent: {
      if (!column.log->sampleRate) return String::Number(0.0, 1);
      const checked_value<double> duration = durationMs(column, reference, row);
      return duration && *duration > 0 ? String::Number(elapsedMs / *duration * 100, 1) : String();
    }
    case ColumnKind::Spacer:
      break;
  }
  return {};
}

constexpr const char* kColumnTitles[] = {"Elapsed (ms)", "Samples", "Buffer Time (ms)", "% CPU", ""};

/// One line of the table; `text` gives the cell of a column by its index.
template <typename Text>
void appendLine(std::string& table, size_t columnCount, Text text) {
  for (size_t index = 0; index < columnCount; ++index) {
    if (index > 0) table += '\t';
    table += String(text(index)).CStr();
  }
  table += '\n';
}

// Copying logs --------------------------------------------------------------------------------------------

/// Only under the registry's mutex. `complete` becomes false when the log has no room left.
std::shared_ptr<const ProfilerLog> copyLog(const BufferProfiler& profiler, bool& complete) {
  auto log = std::make_shared<ProfilerLog>(ProfilerLog{profiler.GetName(), profiler.GetSampleRate(), {}});
  complete &= profiler.CopyLog(log->results);
  return log;
}

/// Why there is nothing to report. `who` comes with its verb: "Profiler Plugin has no".
void explainEmptyLog(const String& who) {
  if (!registry().IsPerfLoggingEnabled())
    warn("Performance Logged",
         who + " results to report. You must enable logging with 'perf log 1' and reinstantiate.");
  else if (!registry().IsLoggingPaused())
    warn("No Events", who +
                          " results to report. Logging is enabled, so the DSP must not have processed any "
                          "buffers yet.");
  else
    warn("No Events", who +
                          " results to report. Logging is enabled but paused. You must unpause logging with "
                          "'perf pause 0'.");
}

void warnOfOverflow() {
  warn("Overflow warning",
       "Warning! Overflow has occurred, so these results are not the most recent. You can use perf clearlog "
       "to "
       "manually clear the log just before events of interest.");
}

String sampleRateLine(const checked_value<float>& sampleRate) {
  return sampleRate ? String("Sampling rate %1 Hz\n").Arg(*sampleRate, 0) : String("");
}

void copyProfilerLog(void* parent, const String& name) {
  std::shared_ptr<const ProfilerLog> log;
  bool complete = true;
  {
    RegistryLock lock(registry().GetMutex());
    if (const BufferProfiler* const profiler = registry().FindProfiler(name))
      log = copyLog(*profiler, complete);
  }
  if (!log) {
    complain("Profiler Not Found", String("'%1' is not a valid profiler name or group index.").Arg(name));
    return;
  }
  if (log->results.empty()) {
    explainEmptyLog(String("Profiler %1 has no").Arg(log->name));
    return;
  }
  if (!complete) warnOfOverflow();

  std::vector<Column> columns = {{ColumnKind::Samples, log}, {ColumnKind::Elapsed, log}};
  if (log->sampleRate) {
    columns.push_back({ColumnKind::BufferTime, log});
    columns.push_back({ColumnKind::CpuPercent, log});
  }
  const String header = String("Profiler %1\n").Arg(log->name) + sampleRateLine(log->sampleRate) + "\n";
  Util::Clipboard::SetData(parent, {}, {}, header + FormatTable(columns, false, {}));
  inform("Performance Logged", String("Profiler %1 results are on the clipboard.").Arg(log->name));
}

void copyLogOf(void* parent, const String& nameOrGroup) {
  if (nameOrGroup.IsEmpty()) {
    complain("No Profiler Given", "You must give a profiler name or index to copy results");
    return;
  }
  const checked_value<unsigned> group = nameOrGroup.ToUInt();
  bool isGroup = false;
  if (group) {
    RegistryLock lock(registry().GetMutex());
    isGroup = *group + 1 != 0 && GroupProfilers().count(*group + 1) > 0;
  }
  if (isGroup)
    CopyGroupLog(parent, *group);
  else
    copyProfilerLog(parent, nameOrGroup);
}

/// A group as it was at one moment.
struct GroupLogs {
  std::vector<std::shared_ptr<const ProfilerLog>> members;
  checked_value<String> parentName;
  std::shared_ptr<const ProfilerLog> parent;
  bool complete = true;
};

GroupLogs copyGroup(unsigned group) {
  GroupLogs logs;
  RegistryLock lock(registry().GetMutex());
  const auto profilers = GroupProfilers();
  const auto [first, last] = profilers.equal_range(group + 1);
  if (first == last) return logs;
  for (auto member = first; member != last; ++member)
    logs.members.push_back(copyLog(*member->second, logs.complete));
  logs.parentName = first->second->GetParent();
  const BufferProfiler* const parent = logs.parentName ? registry().FindProfiler(*logs.parentName) : nullptr;
  if (parent) logs.parent = copyLog(*parent, logs.complete);
  return logs;
}

/// The parent's columns first, then those of each member.
std::vector<Column> groupColumns(const GroupLogs& logs, checked_value<unsigned>& referenceColumn) {
  std::vector<Column> columns;
  if (logs.parent) {
    columns.push_back({ColumnKind::Samples, logs.parent});
    if (logs.parent->sampleRate) columns.push_back({ColumnKind::BufferTime, logs.parent});
    referenceColumn = static_cast<unsigned>(columns.size());
    columns.push_back({ColumnKind::Elapsed, logs.parent});
    if (logs.parent->sampleRate) columns.push_back({ColumnKind::CpuPercent, logs.parent});
    columns.push_back({ColumnKind::Spacer, nullptr});
  }
  for (const auto& member : logs.members) {
    if (member != logs.members.front()) columns.push_back({ColumnKind::Spacer, nullptr});
    columns.push_back({ColumnKind::Elapsed, member});
    if (member->sampleRate) columns.push_back({ColumnKind::CpuPercent, member});
  }
  return columns;
}

// The other words -----------------------------------------------------------------------------------------

void showUsage() {
  inform(
      "Perf Usage",
      "Quibron inline profiler supported commands\n\n"
      "perf status | Shows inline profiler status"
      "\nperf log <0 or 1>| Enables or disables full data dumps to the clipboard (requires reinstantiation)"
      "\nperf pause <0 or 1>| Pauses or unpauses profiler logging"
      "\nperf clearlog | Clears logged data from memory"
      "\nperf threshold <new threshold percent> | Sets dropout threshold"
      "\nperf showalerts <0 or 1>| Enables or disables dropout alerts"
      "\nperf list | Shows a list of all registered profilers"
      "\nperf copylog <profiler name or group index>| Copies the full data log for a profiler or profiler "
      "group to the clipboard");
}

String listProfilers() {
  String text = "These are all of the registered profilers.\n";
  RegistryLock lock(registry().GetMutex());
  checked_value<unsigned> lineKey;
  checked_value<String> lineParent;
  for (const auto& [key, profiler] : GroupProfilers()) {
    const checked_value<String>& parent = profiler->GetParent();
    if (lineKey && *lineKey == key) {
      const bool consistent = parent == lineParent;
      text += ", " + profiler->GetName() + (consistent ? "" : " warning! inconsistent parent within group!");
      continue;
    }
    lineKey = key;
    lineParent = parent;
    if (key == 0)
      text += "\nGlobal: " + profiler->GetName();
    else
      text += String("\nGroup %1").Arg(key - 1) + (parent ? " (parent " + *parent + ")" : String("")) + ": " +
              profiler->GetName();
  }
  return text;
}

void setThreshold(const String& text) {
  const checked_value<float> percent = text.IsEmpty() ? checked_value<float>() : text.ToFloat();
  if (percent && std::isfinite(*percent)) registry().SetDropoutThreshold(*percent);
}

bool hasProfilers() {
  return registry().GetProfiler(0) != nullptr;
}

}  // namespace

void Execute(void* parent, const String& line) {
  constexpr unsigned kNameLength = 4;
  const String lowered = line.ToLower();
  if (!lowered.StartsWith("perf")) return;
  if (!hasProfilers()) {
    complain(
        "No Profilers Available",
        "There are no profilers registered at this time. You must instrument at least one function with a "
        "BufferProfiler in order to use the inline profiling tools.");
    return;
  }
  const String rest = lowered.Mid(kNameLength).Trimmed();
  // What follows a word, when the rest begins with it.
  String value;
  const auto beginsWith = [&](const char* word) {
    if (!rest.StartsWith(word)) return false;
    value = rest.Mid(String(word).Length()).Trimmed();
    return true;
  };
  if (rest == "status") {
    ShowStatus(parent);
  } else if (beginsWith("log")) {
    if (const checked_value<bool> enabled = readSwitch(value)) registry().SetPerfLoggingEnabled(*enabled);
    inform("Reinstantiation Required", "You must reinstantiate for logging enable/disable to take effect.");
  } else if (beginsWith("pause")) {
    if (const checked_value<bool> paused = readSwitch(value)) registry().SetLoggingState(*paused);
    ShowStatus(parent);
  } else if (rest == "clearlog") {
    registry().ClearLogs();
    inform("Logs Cleared", "Logged data has been cleared.");
  } else if (beginsWith("threshold")) {
    setThreshold(value);
    ShowStatus(parent);
  } else if (beginsWith("showalerts")) {
    if (const checked_value<bool> enabled = readSwitch(value)) registry().SetDropoutAlerts(*enabled);
    ShowStatus(parent);
  } else if (rest == "list") {
    inform("Profiler List", listProfilers());
  } else if (beginsWith("copylog")) {
    copyLogOf(parent, value);
  } else {
    showUsage();
  }
}

void ShowStatus(void* /*parent*/) {
  const char* const logging = !registry().IsPerfLoggingEnabled() ? "off"
                              : registry().IsLoggingPaused()     ? "paused"
                                                                 : "on";
  inform("Perf Usage", String("Performance logging: %1\nDropout threshold: %2%\nDropout alerts: %3")
                           .Arg(logging)
                           .Arg(registry().GetDropoutThreshold(), 0)
                           .Arg(onOrOff(registry().GetDropoutAlerts())));
}

void CopyGroupLog(void* parent, unsigned group) {
  const GroupLogs logs = copyGroup(group);
  if (logs.members.empty()) return;
  const ProfilerLog& first = *logs.members.front();
  if (logs.parentName && !logs.parent) {
    complain("Parent Not Found", "Profiler '" + first.name + "' gave '" + *logs.parentName +
                                     "' as a parent, but '" + *logs.parentName + "' cannot be found.");
    return;
  }
  std::vector<std::shared_ptr<const ProfilerLog>> all = logs.members;
  if (logs.parent) all.push_back(logs.parent);
  if (std::any_of(all.begin(), all.end(),
                  [&](const auto& log) { return log->sampleRate != first.sampleRate; })) {
    complain(
        "Multi-rate profiling",
        "The profilers in the group (including the parent, if any) don't have a consistent sampling rate. "
        "This is currently unsupported.");
    return;
  }
  if (std::all_of(all.begin(), all.end(), [](const auto& log) { return log->results.empty(); })) {
    explainEmptyLog(String("None of the profilers in group %1 (or its parent, if any) have").Arg(group));
    return;
  }
  if (!logs.complete) warnOfOverflow();

  std::vector<String> names;
  for (const auto& member : logs.members) names.push_back(member->name);
  String text = String("Profiler group %1: ").Arg(group) + String::Join(", ", names) + "\n";
  if (logs.parent) text += "Parent profiler: " + logs.parent->name + "\n";
  text += sampleRateLine(first.sampleRate) + "\n";
  checked_value<unsigned> referenceColumn;
  const std::vector<Column> columns = groupColumns(logs, referenceColumn);
  Util::Clipboard::SetData(parent, {}, {}, text + FormatTable(columns, true, referenceColumn));
  inform("Performance Logged", String("Profiler group %1 results are on the clipboard.").Arg(group));
}

// Dropouts ------------------------------------------------------------------------------------------------

namespace {

constexpr std::uint64_t kRepeatedAlertMs = 5000;

/// A box is open. Main thread only.
bool s_checkingDropouts = false;

bool isAlertDue(const BufferProfiler& profiler) {
  return profiler.AreAlertsEnabled() && profiler.IsAlertPending() && profiler.GetSampleRate();
}

struct DropoutAlert {
  const BufferProfiler* profiler;
  String text;
  /// The last one was not long ago.
  bool isRepeated;
};

checked_value<DropoutAlert> readAlert(std::uint32_t index) {
  RegistryLock lock(registry().GetMutex());
  const BufferProfiler* const profiler = registry().GetProfiler(index);
  if (!profiler || !isAlertDue(*profiler)) return {};
  const double elapsedMs = profiler->GetDropoutSeconds() * kMsPerSecond;
  const double duration = blockMs(profiler->GetDropoutFrames(), *profiler->GetSampleRate());
  const String text = String("' detected CPU usage %1%. %2 samples took %3 ms, 100% CPU = %4 ms @ %5 Hz")
                          .Arg(elapsedMs / duration * 100, 1)
                          .Arg(profiler->GetDropoutFrames())
                          .Arg(elapsedMs, 2)
                          .Arg(duration, 2)
                          .Arg(*profiler->GetSampleRate(), 0);
  const checked_value<std::uint64_t> last = profiler->GetLastAlertTime();
  return DropoutAlert{profiler, "Profiler '" + profiler->GetName() + text,
                      last && Util::GetMonotonicMs() - *last < kRepeatedAlertMs};
}

/// The profiler alerts again from now on, but not after a repeated alert. It may have gone in the meantime.
void acknowledge(std::uint32_t index, const DropoutAlert& alert) {
  RegistryLock lock(registry().GetMutex());
  BufferProfiler* const profiler = registry().GetProfiler(index);
  if (profiler != alert.profiler) return;
  profiler->MarkAlertTime();
  profiler->SetAlertState(profiler->AreAlertsEnabled() && !alert.isRepeated);
}

}  // namespace

void CheckDropouts(void* /*parent*/) {
  if (s_checkingDropouts) return;
  const Util::ScopedValue<bool, bool> running(s_checkingDropouts, true);
  for (std::uint32_t index = 0; registry().GetProfiler(index); ++index) {
    const checked_value<DropoutAlert> alert = readAlert(index);
    if (!alert) continue;
    warn("Dropout Detected", alert->text);
    if (alert->isRepeated)
      warn("Auto-disabling Dropout Alert",
           String(
               "This dropout has occurred twice within %1 ms, so it's being disabled. You can re-enable all "
               "alerts with the 'perf showalerts 1' command.")
               .Arg(kRepeatedAlertMs));
    acknowledge(index, *alert);
  }
}

bool HasPendingDropouts() {
  if (s_checkingDropouts) return false;
  RegistryLock lock(registry().GetMutex());
  for (std::uint32_t index = 0; const BufferProfiler* const profiler = registry().GetProfiler(index); ++index)
    if (isAlertDue(*profiler)) return true;
  return false;
}

// The report ------------------------------------------------------------------------------------------------

std::multimap<unsigned, BufferProfiler*> GroupProfilers() {
  std::multimap<unsigned, BufferProfiler*> groups;
  RegistryLock lock(registry().GetMutex());
  for (std::uint32_t index = 0; BufferProfiler* const profiler = registry().GetProfiler(index); ++index)
    groups.emplace(profiler->GetGroup() ? *profiler->GetGroup() + 1 : 0, profiler);
  return groups;
}

String FormatTable(const std::vector<Column>& columns, bool withNames,
                   checked_value<unsigned> referenceColumn) {
  const Column* const reference = referenceColumn ? &columns[*referenceColumn] : nullptr;
  std::string table;
  if (withNames)
    appendLine(table, columns.size(), [&](size_t index) {
      const auto& log = columns[index].log;
      return log && (index == 0 || columns[index - 1].log != log) ? log->name : String();
    });
  appendLine(table, columns.size(),
             [&](size_t index) { return kColumnTitles[static_cast<unsigned>(columns[index].kind)]; });
  size_t rowCount = 0;
  for (const Column& column : columns)
    if (column.log) rowCount = std::max(rowCount, column.log->results.size());
  for (size_t row = 0; row < rowCount; ++row)
    appendLine(table, columns.size(), [&](size_t index) { return cellText(columns[index], reference, row); });
  return String(std::move(table));
}

}  // namespace ConsoleCommand::PerfCommand
