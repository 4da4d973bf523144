/// The panel in which the user picks files, declared in Panel.h.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <utility>

#include "Platform/Desktop/DisplayBackend.h"
#include "Platform/Desktop/FileList.h"
#include "Platform/Desktop/Panel.h"
#include "Platform/Desktop/PanelWindow.h"
#include "Platform/Desktop/TextField.h"

namespace Platform {
namespace {

constexpr int kPanelMargin = 20;
constexpr int kPanelGap = 10;

// Without the dot: "archive.tar.gz" gives "gz". A name whose only dot is at the start, such as
// ".profile", has none.
std::string extensionOf(const std::string& name) {
  const size_t dot = name.rfind('.');
  return dot == name.npos || dot == 0 ? std::string() : name.substr(dot + 1);
}

// Compares both lengths too, so "jp" doesn't match "jpg"; ASCII case doesn't count.
bool isSameExtension(const std::string& a, const std::string& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) {
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; };
    return lower(x) == lower(y);
  });
}

// The root already ends in a slash: "/" and "tmp" give "/tmp".
std::string joined(const std::string& folder, const std::string& name) {
  return folder.ends_with('/') ? folder + name : std::string(folder).append("/").append(name);
}

// False too when the path is empty or can't be examined.
bool isFolder(const std::string& path) {
  std::error_code error;
  return std::filesystem::is_directory(path, error);
}

std::string homeOrRoot() {
  const char* home = std::getenv("HOME");
  return home && isFolder(home) ? home : "/";
}

/// The open file panel.
class FileDialog {
 public:
  explicit FileDialog(FilePanel& request);
  std::vector<std::string> run();

 private:
  using Kind = FilePanel::Kind;

  static constexpr int kWidth = 560;
  static constexpr int kListHeight = 262;
  static constexpr int kRow = 34;
  static constexpr int kCheckBoxRow = 26;

  // Static, because its result is needed to construct m_panel.
  static int heightFor(const FilePanel& request);
  // This and the next two place their controls at y and move it on by the rows they used.
  void addName(int& y);
  void addPlace(int& y);
  void addFormats(int& y);
  void addButtons(int y);

  bool isAllowed(const std::string& name) const;
  void showFolder(const std::string& path);
  void makeFolder();
  void chooseFormat(unsigned index);
  void selectionChanged();
  void open();
  void confirm();
  void save();
  void answer(std::vector<std::string> paths);

  // Read and written while the panel is open, so the request must outlive the dialog.
  FilePanel& m_request;
  PanelWindow m_panel;
  // The panel owns the controls and these only point to them. m_name stays null unless a file is
  // being saved.
  PanelTextBox* m_name = nullptr;
  PanelLabel* m_place = nullptr;
  FileList* m_list = nullptr;
  std::vector<std::string> m_answer;
};

// Stacks the rows from the top, with y as the running position. m_place must exist before
// showFolder writes the path into it, and the list's callbacks must be set before select, which
// reports the preselected file through them.
FileDialog::FileDialog(FilePanel& request)
    : m_request(request), m_panel(request.title, kWidth, heightFor(request), request.owner) {
  int y = kPanelMargin - 4;
  if (!request.message.empty()) {
    m_panel.add(std::make_unique<PanelLabel>(PixelRect{kPanelMargin, y, kWidth - 2 * kPanelMargin, kRow},
                                             std::vector{decoded(request.message)}));
    y += kRow - 8;
  }
  if (request.kind == Kind::Save) addName(y);
  addPlace(y);
  m_list = &m_panel.add(
      std::make_unique<FileList>(PixelRect{kPanelMargin, y, kWidth - 2 * kPanelMargin, kListHeight}));
  m_list->allowsMultipleSelection = request.allowsMultipleSelection && request.kind == Kind::Open;
  m_list->showsFiles = request.kind != Kind::Folder;
  m_list->isAllowed = [this](const std::string& name) { return isAllowed(name); };
  m_list->selectionChanged = [this] { selectionChanged(); };
  m_list->opened = [this] { open(); };
  y += kListHeight + kPanelGap;
  addFormats(y);
  for (const auto& box : request.checkBoxes) {
    auto& control = m_panel.add(std::make_unique<PanelCheckBox>(
        PixelRect{kPanelMargin, y, kWidth - 2 * kPanelMargin, kCheckBoxRow - 4}, box.title, box.isChecked,
        box.clicked));
    control.isEnabled = box.isEnabled;
    y += kCheckBoxRow;
  }
  addButtons(y + 6);

  // A folder that is empty or has vanished falls back to the home folder.
  showFolder(isFolder(request.folder) ? request.folder : homeOrRoot());
  if (request.kind == Kind::Save) {
    m_panel.setFocus(*m_name);
  } else {
    m_list->select(request.fileName);
    m_panel.setFocus(*m_list);
  }
}

// Must add up the same rows as the constructor, or the buttons miss the lower margin. With no
// message, name, formats or check boxes the buttons begin at 16 + 34 + 262 + 10 + 6 = 328; their
// height and 16 follow.
int FileDialog::heightFor(const FilePanel& request) {
  return kPanelMargin - 4 + (request.message.empty() ? 0 : kRow - 8) +
         (request.kind == Kind::Save ? kRow : 0) + kRow + kListHeight + kPanelGap +
         (request.formats.empty() ? 0 : kRow) + kCheckBoxRow * int(request.checkBoxes.size()) + 6 +
         PanelButton::kHeight + kPanelMargin - 4;
}

void FileDialog::addName(int& y) {
  const std::string label = m_request.nameLabel.empty() ? "Save As:" : m_request.nameLabel;
  const int width =
      std::min(200, int(std::ceil(TextFace::system(Screen::backingScale()).widthOf(decoded(label)))) + 2);
  m_panel.add(
      std::make_unique<PanelLabel>(PixelRect{kPanelMargin, y + 4, width, kRow}, std::vector{decoded(label)}));
  const int left = kPanelMargin + width + 8;
  m_name = &m_panel.add(std::make_unique<PanelTextBox>(PixelRect{left, y, kWidth - kPanelMargin - left, 24}));
  m_name->editor.setText(m_request.fileName);
  // The extension stays when the user types.
  const std::string extension = extensionOf(m_request.fileName);
  // Counted in characters, not bytes. "photo.jpg" has 9, and 9 - 3 - 1 = 5 selects "photo", so the
  // dot is left out as well.
  const size_t whole = decoded(m_request.fileName).size();
  if (!extension.empty()) m_name->editor.select(0, whole - decoded(extension).size() - 1);
  y += kRow;
}

void FileDialog::addPlace(int& y) {
  constexpr int kUpWidth = 76;
  // The parent of "/home" is "/", and the root is its own parent, so going up ends there.
  const auto goUp = [this] { showFolder(std::filesystem::path(m_list->folder()).parent_path().string()); };
  m_panel.add(std::make_unique<PanelButton>(PixelRect{kPanelMargin, y, kUpWidth, 24}, "Up", goUp));
  int right = kWidth - kPanelMargin;
  if (m_request.canCreateFolders) {
    const int width = PanelButton::widthFor("New Folder");
    right -= width;
    m_panel.add(std::make_unique<PanelButton>(PixelRect{right, y, width, 24}, "New Folder",
                                              [this] { makeFolder(); }));
    right -= kPanelGap;
  }
  const int left = kPanelMargin + kUpWidth + kPanelGap;
  m_place = &m_panel.add(std::make_unique<PanelLabel>(PixelRect{left, y + 4, right - left, kRow},
                                                      std::vector<std::u32string>()));
  y += kRow;
}

void FileDialog::addFormats(int& y) {
  // y stays where it is, in step with heightFor.
  if (m_request.formats.empty()) return;
  constexpr int kLabelWidth = 82, kPopupWidth = 130;
  m_panel.add(std::make_unique<PanelLabel>(PixelRect{kPanelMargin, y + 4, kLabelWidth, kRow},
                                           std::vector{decoded("File Format:")}));
  m_panel.add(std::make_unique<PanelChoice>(PixelRect{kPanelMargin + kLabelWidth + 4, y, kPopupWidth, 24},
                                            m_request.formats, m_request.selectedFormat,
                                            [this](size_t index) { chooseFormat(unsigned(index)); }));
  if (!m_request.optionsTitle.empty()) {
    const int left = kPanelMargin + kLabelWidth + 4 + kPopupWidth + kPanelGap;
    m_panel.add(
        std::make_unique<PanelButton>(PixelRect{left, y, PanelButton::widthFor(m_request.optionsTitle), 24},
                                      m_request.optionsTitle, [this] {
                                        if (m_request.optionsClicked) m_request.optionsClicked();
                                      }));
  }
  y += kRow;
}

void FileDialog::addButtons(int y) {
  // Indexed by Kind, so the order must match that of its values.
  constexpr const char* kTitles[] = {"Open", "Choose", "Save"};
  constexpr int kButtonWidth = 90;
  const int right = kWidth - kPanelMargin - kButtonWidth;
  m_panel.add(std::make_unique<PanelButton>(
      PixelRect{right - kPanelGap - kButtonWidth, y, kButtonWidth, PanelButton::kHeight}, "Cancel",
      [this] { m_panel.end(false); }));
  auto& confirmation =
      m_panel.add(std::make_unique<PanelButton>(PixelRect{right, y, kButtonWidth, PanelButton::kHeight},
                                                kTitles[size_t(m_request.kind)], [this] { confirm(); }));
  confirmation.isDefault = true;
}

// With no types every name is allowed. Types are compared without a dot, as extensionOf gives
// them: "png" allows "a.PNG".
bool FileDialog::isAllowed(const std::string& name) const {
  const auto& types = m_request.allowedTypes;
  const std::string extension = extensionOf(name);
  return types.empty() || std::any_of(types.begin(), types.end(), [&](const std::string& type) {
           return isSameExtension(type, extension);
         });
}

// Each change of folder goes through here, which keeps label and list in step. When the folder
// can't be read, both stay with the former one.
void FileDialog::showFolder(const std::string& path) {
  if (m_list->showFolder(path.empty() ? "/" : path)) {
    m_place->lines = {decoded(m_list->folder())};
  } else {
    beep();
  }
}

void FileDialog::makeFolder() {
  TextField field;
  const PixelRect& place = m_place->frame;
  const double height = TextField::heightFor(systemNativeFont(13));
  // Controls count y downwards from the top, this field upwards from the bottom, hence the
  // subtraction from the view's height. It lies over the path label.
  field.frame = {double(place.x), m_panel.view().bounds().height - place.y - height + 3, double(place.width),
                 height};
  field.text = "untitled folder";
  const auto name = field.run(m_panel.view());
  if (!name || name->empty()) return;
  const std::string path = joined(m_list->folder(), *name);
  std::error_code error;
  // A slash would put the folder somewhere else, and FileList leaves out names with a backslash.
  const bool isName = name->find_first_of("/\\") == name->npos;
  // Also false, without an error, when the folder already exists, which gets a beep as well.
  if (isName && std::filesystem::create_directory(path, error)) {
    showFolder(path);
  } else {
    beep();
  }
}

void FileDialog::chooseFormat(unsigned index) {
  // A copy, since formatChanged may replace the types and the old ones are compared below.
  const auto typesBefore = m_request.allowedTypes;
  m_request.selectedFormat = index;
  if (m_request.formatChanged) m_request.formatChanged(index);
  // The list asks isAllowed while drawing, so other entries may now be the faint ones.
  m_panel.redraw();
  if (!m_name || m_request.allowedTypes.empty()) return;
  // The name follows the format.
  const std::string name = m_name->editor.text();
  const std::string extension = extensionOf(name);
  const bool wasOfFormat = std::any_of(typesBefore.begin(), typesBefore.end(),
                                       [&](auto& type) { return isSameExtension(type, extension); });
  // Only an extension of the former format is exchanged, and only if the new one doesn't allow it.
  // From jpg to png, "photo.jpg" keeps its first 9 - 3 = 6 characters, "photo.", and becomes
  // "photo.png"; "notes.v2" stays.
  if (wasOfFormat && !isAllowed(name)) {
    m_name->editor.setText(name.substr(0, name.size() - extension.size()) + m_request.allowedTypes.front());
  }
}

void FileDialog::selectionChanged() {
  const auto selected = m_list->selection();
  if (selected.empty()) return;
  // Selecting a folder leaves the typed name alone, so the user can look for a place without
  // losing it.
  if (m_name && !selected[0].isFolder) m_name->editor.setText(selected[0].name);
  // Of several entries the topmost is reported. An emptied selection isn't reported.
  if (m_request.selectionChanged) m_request.selectionChanged(joined(m_list->folder(), selected[0].name));
}

/// What a double click does: into a folder, or done with a file.
void FileDialog::open() {
  const auto selected = m_list->selection();
  // This holds when a folder is to be chosen too: a double click goes into it, and confirm chooses
  // it.
  if (selected.size() == 1 && selected[0].isFolder) {
    showFolder(joined(m_list->folder(), selected[0].name));
  } else {
    confirm();
  }
}

void FileDialog::confirm() {
  if (m_request.kind == Kind::Save) return save();
  std::vector<std::string> paths;
  const auto selected = m_list->selection();
  const bool wantsFolder = m_request.kind == Kind::Folder;
  // open and confirm call each other but can't go round: only a single folder is passed on here,
  // and open shows that itself.
  if (!wantsFolder && selected.size() == 1 && selected[0].isFolder) return open();
  for (const auto& entry : selected) {
    // A folder and two files selected for opening give two paths; two folders alone give none, and
    // a beep.
    if (entry.isFolder == wantsFolder) paths.push_back(joined(m_list->folder(), entry.name));
  }
  // With nothing selected, the folder on show is the answer.
  if (paths.empty() && wantsFolder) paths.push_back(m_list->folder());
  if (paths.empty()) {
    beep();
  } else {
    answer(std::move(paths));
  }
}

void FileDialog::save() {
  std::string name = m_name->editor.text();
  // As in FileList: the rest of the program would take a backslash for a separator, and write elsewhere.
  if (name.empty() || name.find('\\') != name.npos) return beep();
  // The name of an existing folder leads into it instead of ending the panel. A name that starts
  // with a slash counts from the root, not from the folder shown.
  if (isFolder(name[0] == '/' ? name : joined(m_list->folder(), name))) {
    showFolder(name[0] == '/' ? name : joined(m_list->folder(), name));
    return;
  }
  // There is a first type here, as isAllowed is true when the list is empty. With png, "photo.v2"
  // becomes "photo.v2.png".
  if (!isAllowed(name)) name.append(".").append(m_request.allowedTypes.front());
  const std::string path = name[0] == '/' ? name : joined(m_list->folder(), name);
  std::error_code error;
  // Comes after the extension is added, so that the question is about the path returned.
  // symlink_status doesn't follow links, so one that leads nowhere still counts as existing.
  if (std::filesystem::exists(std::filesystem::symlink_status(path, error))) {
    Alert question;
    question.message = std::string("“")
                           .append(std::filesystem::path(path).filename().string())
                           .append("” already exists. Do you want to replace it?");
    question.style = Alert::Style::Warning;
    question.buttons = {"Cancel", "Replace"};
    question.owner = &m_panel.view();
    // Unless the answer is Replace, the second button, the panel stays open and nothing is stored.
    if (question.run() != Alert::kSecondButton) return;
  }
  answer({path});
}

// The paths must be stored before the panel ends, since run returns them afterwards.
void FileDialog::answer(std::vector<std::string> paths) {
  m_answer = std::move(paths);
  m_panel.end(true);
}

std::vector<std::string> FileDialog::run() {
  // Confirmed paths are never an empty list, so an empty one means that the user cancelled.
  return m_panel.run() ? m_answer : std::vector<std::string>();
}

}  // namespace

std::vector<std::string> FilePanel::run() {
  // Checked before a dialog is built; the caller gets the same empty result as after Cancel.
  if (!DisplayBackend::current().hasUser()) return {};
  return FileDialog(*this).run();
}

}  // namespace Platform
