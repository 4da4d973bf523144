#pragma once

#include <map>

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

namespace DSP {
class DSPSetBase;
class ParamSetBase;
}  // namespace DSP
namespace UI {
class Frame;
}
namespace Util {
class ConfigFile;
}

namespace ConsoleCommand {

/// What a product does with its presets when the console asks.
enum PresetAction : unsigned { kPresetStatus = 0, kPresetSaveAll = 1, kPresetVerbose = 2 };

/// The editor that a console works on. Main thread only.
class Delegate {
 public:
  /// Its Canvas has the design tools, and the console's own windows stay above its native one.
  virtual UI::Frame* getConsoleFrame() = 0;
  /// The product's preferences.
  virtual Util::ConfigFile* getConfigFile() = 0;
  /// Every line that begins with no command.
  virtual void handleUnknownConsoleCommand(const String& line) = 0;
  virtual void showPaletteEditor() = 0;
  /// No path ends the override.
  virtual void setResourceOverridePath(const checked_value<String>& path) = 0;
  /// Product, host and system, a line each.
  virtual String getVersionInfo() = 0;
  virtual DSP::DSPSetBase* getDSPSet() = 0;
  virtual DSP::ParamSetBase* getAutomatableParamSet() = 0;
  /// The console has set many parameters.
  virtual void consoleParamsChanged() = 0;
  /// `value` only matters for `kPresetVerbose`.
  virtual void consolePresetCommand(unsigned action, bool value) = 0;
  virtual void showScriptConsole() {}
  /// Adds fields to a bug report, by name.
  virtual void addBugReportInfo(std::map<String, String>& /*fields*/) {}

 protected:
  ~Delegate() = default;
};

}  // namespace ConsoleCommand
