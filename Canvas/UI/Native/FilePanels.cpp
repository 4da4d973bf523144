#include "Canvas/UI/Native/FilePanels.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "Canvas/UI/Native/ScopedReports.h"
#include "Platform/Desktop/DesktopView.h"
#include "Platform/Desktop/Panel.h"
#include "qBBase/Util/Path.h"
#include "qBBase/Util/TextUtil.h"

namespace UI::Native {

namespace {

using Platform::DesktopView;
using Platform::FilePanel;

std::vector<FilePanel::CheckBox> makeCheckBoxes(const std::vector<FilePanelCheckBox>& checkBoxes) {
  std::vector<FilePanel::CheckBox> result;
  for (const FilePanelCheckBox& box : checkBoxes) {
    result.push_back({box.text.CStr(), box.checked, box.enabled, [box](bool checked) {
                        if (box.callback) box.callback(box.instance, checked);
                      }});
  }
  return result;
}

/// "*.png;*.gif" gives "png" and "gif".
std::vector<std::string> typesOfPattern(const String& pattern) {
  std::vector<std::string> types(1);
  for (const char c : std::string_view(pattern.CStr())) {
    if (std::string_view("*.\n;").find(c) == std::string_view::npos) {
      types.back() += c;
    } else if (!types.back().empty()) {
      types.emplace_back();
    }
  }
  if (types.back().empty()) types.pop_back();
  return types;
}

/// "*.wav" gives "wav".
std::string typeOfFormat(const std::pair<String, String>& format) {
  const std::string_view pattern = format.second.CStr();
  return std::string(pattern.substr(pattern.rfind('.') + 1));
}

std::vector<std::string> typesOfLines(const String& extensions) {
  std::vector<std::string> types;
  for (const String& line : Util::SplitString('\n', extensions)) {
    std::string type = line.CStr();
    std::erase(type, '.');
    if (!type.empty()) types.push_back(std::move(type));
  }
  return types;
}

/// Without a folder the panel chooses one; the normal form of nothing would be the root.
std::string panelFolder(const String& folder) {
  return folder.IsEmpty() ? "" : Util::Path::Normalize(folder).CStr();
}

String cleanPath(const std::string& path) {
  return String::ExpandedPath(path.c_str());
}

}  // namespace

// Saving ----------------------------------------------------------------------------------------------------

String runSaveFileDialog(const SaveFileRequest& request) {
  FilePanel panel;
  panel.kind = FilePanel::Kind::Save;
  panel.title = request.title.CStr();
  panel.message = request.message.value().CStr();
  panel.nameLabel = request.nameFieldLabel.value().CStr();
  panel.folder = panelFolder(request.folder);
  panel.fileName = request.fileName.CStr();
  panel.owner = DesktopView::find(request.parent);
  panel.checkBoxes = makeCheckBoxes(request.checkBoxes);

  if (request.formats.empty()) {
    panel.allowedTypes = typesOfPattern(request.pattern);
  } else {
    for (const auto& format : request.formats) panel.formats.push_back(format.first.CStr());
    panel.selectedFormat = request.selectedFormat;
    if (request.selectedFormat < request.formats.size())
      panel.allowedTypes = {typeOfFormat(request.formats[request.selectedFormat])};
    if (request.selectedFormatOut) *request.selectedFormatOut = request.selectedFormat;
    panel.formatChanged = [&](unsigned index) {
      if (index >= request.formats.size()) return;
      panel.allowedTypes = {typeOfFormat(request.formats[index])};
      if (request.selectedFormatOut) *request.selectedFormatOut = index;
      if (request.formatChangedCallback) request.formatChangedCallback(request.instance, index);
    };
    if (request.outputOptionsCallback) {
      panel.optionsTitle = "Set Output Options…";
      panel.optionsClicked = [&] { request.outputOptionsCallback(request.instance, request.parent); };
    }
  }

  const TestAutomation::ScopedDialogReport report(request.title, String());
  const std::vector<std::string> paths = panel.run();
  return paths.empty() ? String() : cleanPath(paths.front());
}

String showFileDialog(const String& folder, const String& fileName, const String& description,
                      const String& pattern, uint32_t selectedFormat, const String& title, void* parent,
                      uint32_t* selectedFormatOut, OutputOptionsCallback outputOptionsCallback,
                      void* instance) {
  SaveFileRequest request;
  request.folder = folder;
  request.fileName = fileName;
  request.description = description;
  request.pattern = pattern;
  request.title = title;
  request.parent = parent;
  request.instance = instance;
  request.outputOptionsCallback = outputOptionsCallback;
  if (outputOptionsCallback) request.formats = {{"WAVE", "*.wav"}, {"AIFF", "*.aif"}};
  request.selectedFormatOut = selectedFormatOut;
  request.selectedFormat = selectedFormat;
  return runSaveFileDialog(request);
}

// Opening ---------------------------------------------------------------------------------------------------

String runFileDialog(const OpenFileRequest& request) {
  FilePanel panel;
  panel.kind = FilePanel::Kind::Open;
  panel.title = request.title.CStr();
  panel.folder = panelFolder(request.folder);
  panel.fileName = request.fileName.CStr();
  panel.allowedTypes = typesOfLines(request.extensions);
  panel.allowsMultipleSelection = request.pathsOut != nullptr;
  panel.owner = DesktopView::find(request.parent);
  panel.checkBoxes = makeCheckBoxes(request.checkBoxes);
  if (request.selectionCallback) {
    panel.selectionChanged = [&](const std::string& path) {
      request.selectionCallback(request.instance, String(path));
    };
  }

  const TestAutomation::ScopedDialogReport report(request.title, String());
  const std::vector<std::string> paths = panel.run();
  if (request.pathsOut)
    for (const std::string& path : paths) request.pathsOut->push_back(cleanPath(path));
  return paths.empty() ? String() : cleanPath(paths.front());
}

String showOpenFileDialog(const String& folder, const String& fileName, const String& extensions,
                          const String& title, std::vector<String>* pathsOut) {
  OpenFileRequest request;
  request.folder = folder;
  request.fileName = fileName;
  request.extensions = extensions;
  request.title = title;
  request.pathsOut = pathsOut;
  return runFileDialog(request);
}

String chooseFolder(const String& startFolder, const String& /*title*/, void* parent) {
  FilePanel panel;
  panel.kind = FilePanel::Kind::Folder;
  panel.folder = panelFolder(startFolder);
  panel.canCreateFolders = true;
  panel.owner = DesktopView::find(parent);
  const TestAutomation::ScopedDialogReport report("Select Folder", String());
  const std::vector<std::string> paths = panel.run();
  return paths.empty() ? String() : Util::Path::WithTrailingSeparator(String(paths.front()));
}

}  // namespace UI::Native
