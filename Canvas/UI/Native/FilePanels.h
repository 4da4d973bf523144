#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

// Asks the user for files and folders. An empty answer means that the user has called it off, or that there
// is none. Callbacks get back the pointer that came with them. Main thread only; whoever asked may be gone
// afterwards.

namespace UI::Native {

/// An additional choice below the files.
struct FilePanelCheckBox {
  String text;
  void* instance = nullptr;
  void (*callback)(void* instance, bool checked) = nullptr;
  bool checked = false;
  bool enabled = true;
};

using OutputOptionsCallback = void (*)(void* instance, void* parentView);

struct SaveFileRequest {
  String folder;
  String fileName;
  /// For other platforms.
  String description;
  /// The accepted types, such as "*.png;*.gif". Empty for all.
  String pattern;
  checked_value<String> nameFieldLabel;
  checked_value<String> message;
  String title;
  void* parent = nullptr;
  void* instance = nullptr;
  /// Puts the button "Set Output Options…" beside the formats.
  OutputOptionsCallback outputOptionsCallback = nullptr;
  void (*formatChangedCallback)(void* instance, unsigned index) = nullptr;
  /// Names with their patterns, such as "WAVE" and "*.wav". They replace `pattern`.
  std::vector<std::pair<String, String>> formats;
  /// Follows the selection, also when the panel is called off. May be null.
  uint32_t* selectedFormatOut = nullptr;
  uint32_t selectedFormat = 0;
  std::vector<FilePanelCheckBox> checkBoxes;
};

struct OpenFileRequest {
  String folder;
  String fileName;
  /// Both for other platforms.
  String description;
  String pattern;
  /// The accepted ones, each on a line of its own. Empty for all.
  String extensions;
  String title;
  void* parent = nullptr;
  std::vector<FilePanelCheckBox> checkBoxes;
  /// Allows several files and gets them all. May be null.
  std::vector<String>* pathsOut = nullptr;
  void* instance = nullptr;
  void (*selectionCallback)(void* instance, const String& path) = nullptr;
  /// For other platforms: a bundle is a folder here.
  bool treatPackagesAsDirectories = false;
};

/// Asks for a name to save under; the user has agreed to replace a file that exists.
String runSaveFileDialog(const SaveFileRequest& request);
/// The same in short. With a callback for options the formats are WAVE and AIFF.
String showFileDialog(const String& folder, const String& fileName, const String& description,
                      const String& pattern, uint32_t selectedFormat, const String& title, void* parent,
                      uint32_t* selectedFormatOut, OutputOptionsCallback outputOptionsCallback,
                      void* instance);

/// The first of the chosen files.
String runFileDialog(const OpenFileRequest& request);
String showOpenFileDialog(const String& folder, const String& fileName, const String& extensions,
                          const String& title, std::vector<String>* pathsOut);

/// With a separator at its end.
String chooseFolder(const String& startFolder, const String& title, void* parent);

}  // namespace UI::Native
