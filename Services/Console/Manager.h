#pragma once

#include <boost/function.hpp>
#include <map>
#include <memory>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/Object.h"
#include "qBBase/Util/String.h"

namespace DSP {
class DSPSetBase;
class ParamSetBase;
}  // namespace DSP
namespace UI {
class Frame;
class SimpleTimer;
class Window;
namespace Native {
class HostWindow;
}
}  // namespace UI
namespace Util {
class ConfigFile;
}

namespace ConsoleCommand {

class Delegate;

/// The console of one open editor: runs the lines that developers and testers type. It has no output of its
/// own; commands answer with message boxes and with texts on the clipboard.
///
/// Main thread only. While a command shows a box, the host may close the editor and with it the console.
class Manager : public Object {
 public:
  /// Gets the whole line, with the command's name.
  using Handler = boost::function<void(const String& line)>;

  /// The delegate must outlive the console.
  explicit Manager(Delegate* delegate);
  ~Manager() override;

  /// False for a name with a blank, and for one that is taken.
  bool addCommand(const String& name, const String& help, Handler handler);

  /// Runs the command that the line begins with, up to the first blank. Other lines go to the delegate.
  virtual void executeCommand(const String& line);

  /// The table of all parameters that "parampanel" opens. Without a maker the command does nothing.
  struct ParamPanelMaker {
    UI::Window* (*create)(UI::Frame* frame, DSP::DSPSetBase* dspSet, DSP::ParamSetBase* automatable,
                          Util::ConfigFile* preferences) = nullptr;
    UI::Rect placement;
    UI::Size minimumSize;
  };
  void setParamPanelMaker(const ParamPanelMaker& maker) { m_paramPanelMaker = maker; }

 private:
  struct Command {
    String help;
    Handler handler;
  };

  void add(const char* name, void (Manager::*handler)(const String&), const char* help);
  void add(const char* name, void (Manager::*handler)(), const char* help);
  void add(const char* name, void (Delegate::*handler)(), const char* help);

  void consoleCommandHelp(const String& line);

  // Parameters (ParamCommands.cpp) ------------------------------------------------------------------------

  void consoleCommandDumpParams();
  /// "scramble", "default", "comptodefault", "comptoseed" and "snapshot".
  void consoleCommandParam(const String& line);

  // Everything else (Commands.cpp) ------------------------------------------------------------------------

  void consoleCommandCrash();
  void consoleCommandAbort();
  void consoleCommandCopyVersion();
  void consoleCommandParamPanel();
  void consoleCommandHotDraw(const String& line);
  void consoleCommandPreset(const String& line);
  void consoleCommandEnableDesign();
  void consoleCommandDisableDesign();
  void consoleCommandPreventDesign();
  void consoleCommandPreventDesignOff();
  void consoleCommandDesignAid();
  void consoleCommandResourceDir(const String& line);
  void consoleCommandBug(const String& line);

  void openParamPanel();
  void setDesignPreference(const char* key, bool value);
  void overrideResources(const checked_value<String>& folder);

  void copyToClipboard(const String& text);
  /// Shows a box once the command has returned. One waits at most; others are dropped meanwhile.
  void showMessageLater(const String& title, const String& text);
  void showPendingMessage();

  std::map<String, Command> m_commands;
  Delegate* const m_delegate;
  ParamPanelMaker m_paramPanelMaker;
  std::unique_ptr<UI::Native::HostWindow> m_paramPanelHostWindow;
  std::unique_ptr<UI::SimpleTimer> m_messageTimer;
  String m_pendingTitle;
  String m_pendingText;
  /// Tells a command after a question whether the console still exists.
  std::shared_ptr<const void> m_lifetime = std::make_shared<char>();
};

}  // namespace ConsoleCommand
