#pragma once

#include <functional>
#include <string>
#include <vector>

namespace Platform {

class DesktopView;

// Windows that ask the user something and keep everything else from the mouse and the keyboard until they are
// answered. They pump the main run loop meanwhile. When nobody can answer, since there is no display, they
// aren't shown. The end of the view from which one was opened calls it off. Main thread only.

/// A message with up to three buttons.
struct Alert {
  enum class Style { Informational, Warning, Critical };
  /// What `run` answers for the buttons; others follow. `kCancelled` when it was called off or nobody could
  /// answer.
  enum Answer { kCancelled = 0, kFirstButton = 1000, kSecondButton = 1001, kThirdButton = 1002 };

  std::string message;
  Style style = Style::Informational;
  /// The first is the default, which Return presses; Escape presses the one titled "Cancel". Without any
  /// there is "OK".
  std::vector<std::string> buttons;
  /// The view that it belongs to; null: the one that last had the user's attention.
  DesktopView* owner = nullptr;

  int run();
};

/// Asks for files that exist, for a folder, or for a name to save under.
struct FilePanel {
  enum class Kind { Open, Folder, Save };

  struct CheckBox {
    std::string title;
    bool isChecked = false;
    bool isEnabled = true;
    std::function<void(bool isChecked)> clicked;
  };

  Kind kind = Kind::Open;
  std::string title;
  /// Shown above the files; empty for none.
  std::string message;
  /// Left of the name, when saving; empty for "Save As:".
  std::string nameLabel;
  /// Where it starts, and the name that is chosen or offered there.
  std::string folder;
  std::string fileName;
  /// Extensions without a full stop, whatever the case; empty for all. A callback may change them while the
  /// panel is open. A name to save under gets the first one when it has none of them.
  std::vector<std::string> allowedTypes;
  bool allowsMultipleSelection = false;
  bool canCreateFolders = false;

  std::vector<CheckBox> checkBoxes;
  /// The entries of the "File Format:" popup; none, no popup.
  std::vector<std::string> formats;
  unsigned selectedFormat = 0;
  std::function<void(unsigned index)> formatChanged;
  /// Puts a button beside the popup.
  std::string optionsTitle;
  std::function<void()> optionsClicked;
  /// The path that is now chosen in the list.
  std::function<void(const std::string& path)> selectionChanged;
  DesktopView* owner = nullptr;

  /// The chosen paths; none when it was called off. Before an existing file is answered for saving, the user
  /// has agreed to replace it.
  std::vector<std::string> run();
};

/// For panels without one of their own, such as alerts: the name of the product that asks, in UTF-8.
void setUsualPanelTitle(const std::string& title);

void beep();

}  // namespace Platform
