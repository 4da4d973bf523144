/*
 * Turns the current selection into the state of a few controls, and turns clicks on them into key
 * changes, loads, saves and selection changes. For display, updateLayoutSection() reads
 * getEditedWindows() and hands the windows to the show helpers, which also set m_hasLayoutKey and
 * m_saveToolTip. Those two and m_hasOverrideFolder meet in updateSaveButton(), which has to run
 * after a change to them. The click handlers ask for the edited windows afresh when they run. A
 * browsed file goes from full path to resource name to layout key, and from there takes the same
 * way as a typed key.
 */
#include <algorithm>

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/LayoutFiles.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Design/Design.h"
#include "Canvas/UI/Design/DesignAid.h"
#include "Canvas/UI/Design/PropertyEditor.h"
#include "Canvas/UI/Design/ToolWindows.h"
#include "Canvas/UI/Native/FilePanels.h"
#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "Canvas/UI/Widgets/Text/SimpleEdit.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "qBBase/Util/Path.h"
#include "qBBase/Util/ResourceManager.h"

// The upper part of the property editor: the layout file of the edited windows, and their parent.

namespace UI {

namespace {

// Top of the row that holds the key field and the three buttons behind it.
constexpr int kKeyRow = 50;
constexpr unsigned kLayoutControlHeight = 20;
// With its dot. Layout keys are kept without it, so it is cut off after browsing and added again
// in status texts.
constexpr char kLayoutExtension[] = ".layout";

// Stands on the save button while the key is empty.
constexpr char kSetKeyFirst[] = "Set Layout Key to save layout file";

struct LayoutModeText {
  const char* label;
  const char* toolTip;
};
/// In the order of `Window::LayoutSaveMode`.
constexpr LayoutModeText kLayoutModeTexts[] = {
    {"Save", "This window serializes the geometry of all its children to a layout file."},
    {"Save with root geometry",
     "This window serializes its own geometry and the geometry of all its children to a layout file."},
    {"Save children separately",
     "This window serializes its children's geometries to a different layout file than its own."},
    {"Save children only", "This window serializes its children's geometries, but not its own."},
    {"No save", "This window never serializes its geometry."},
};

// The mode is the index into the table, so the two orders must stay in step. A mode behind the
// last entry gets two empty texts instead of a read past the array.
LayoutModeText textOf(Window::LayoutSaveMode mode) {
  const auto index = static_cast<size_t>(mode);
  return index < std::size(kLayoutModeTexts) ? kLayoutModeTexts[index] : LayoutModeText{"", ""};
}

// No folder and an empty one look the same to the callers, which test with IsEmpty().
String overrideFolder() {
  return ResourceManager::Instance().GetOverrideFolder().value_or(String());
}

/// What follows the folder in the path. Both are normal forms, the folder's with its separator.
checked_value<String> pathBelow(const String& path, const String& folder, bool caseSensitive = false) {
  // The folder itself gives none, as no name would be left. Below "/work/" the path
  // "/work/Layouts/A.layout" gives "Layouts/A.layout". The separator at the end of the folder
  // matters: "/work" would also match "/workshop/A.layout".
  if (!path.StartsWith(folder, caseSensitive) || path.Length() == folder.Length()) return {};
  return path.Mid(folder.Length());
}

/// The name of a file in the resource store. A file elsewhere has none.
checked_value<String> resourceNameOf(const String& path, const String& resourceRoot) {
  const String file = Util::Path::RemoveTrailingSeparator(path);
  const String folder = overrideFolder();
  // Gets its separator here, because pathBelow() expects one. An empty root stays empty and means
  // that there is nothing to strip.
  const String root =
      resourceRoot.IsEmpty() || resourceRoot.EndsWith("/") ? resourceRoot : resourceRoot + "/";
  // In the override folder the root is optional. With the folder "/work/" and the root "Data/",
  // both "/work/Data/Layouts/A.layout" and "/work/Layouts/A.layout" become "Layouts/A.layout".
  if (!folder.IsEmpty()) {
    const checked_value<String> name = pathBelow(file, Util::Path::Normalize(folder));
    if (name) return root.IsEmpty() ? *name : pathBelow(*name, root).value_or(*name);
  }
  // Outside the override folder the root is looked for within the path: with the root "Data/",
  // "/home/Data/Layouts/A.layout" gives "Layouts/A.layout". Without a root there is nothing to
  // recognise the store by, so the file has no name.
  const checked_value<unsigned> start =
      root.IsEmpty() ? checked_value<unsigned>() : file.Find(root.CStr(), 0, false);
  return start ? pathBelow(file.Mid(*start), root) : checked_value<String>();
}

}  // namespace

void PropertyEditor::addLayoutSection() {
  const auto placeText = [](Text* text, int y) { text->setRect(14, y, text->getWidth(), text->getHeight()); };
  m_dynamicLayoutText = addToolText(this, "Dynamic Layout Text", String());
  placeText(m_dynamicLayoutText, 32);
  placeText(addToolText(this, "Layout Edit Text", "Layout Key"), 52);

  m_layoutKeyEdit = new SimpleEdit(getFrame(), this, "Layout Key Edit", String());
  m_layoutKeyEdit->SetPropertyValue<uint32_t>("Color", kBlack);
  m_layoutKeyEdit->setRect(72, kKeyRow, 150, kLayoutControlHeight);
  m_layoutKeyEdit->setToolTip("Layout File name");
  // layoutKeyEdited() compares with the windows remembered here, to notice a selection that
  // changed during typing.
  m_layoutKeyEdit->editingStarted.connectMember(this, &PropertyEditor::rememberEditedWindows);
  m_layoutKeyEdit->edited.connectMember(this, &PropertyEditor::layoutKeyEdited);

  // Each button is placed by the right edge of the control before it, so they have to be made from
  // left to right. The key field starts at 72 and is 150 wide, which puts the browse button at 72
  // + 150 + 10 = 232.
  const auto after = [](const Window* window) { return window->getRect().right + 10; };
  const SimplePushButton* const browse =
      addLayoutButton("Layout Browse Button", "...", after(m_layoutKeyEdit), "Browse for Layout File",
                      &PropertyEditor::browseLayoutFile);
  m_loadButton = addLayoutButton("Load Layout Button", "Load Layout", after(browse),
                                 "Reload this and child layouts", &PropertyEditor::loadLayoutClicked);
  m_saveButton = addLayoutButton("Save Layout Button", "Save Layout", after(m_loadButton), m_saveToolTip,
                                 &PropertyEditor::saveLayoutClicked);

  m_parentButton = new SimplePushButton(getFrame(), this, "Parent Text", String());
  m_parentButton->SetPropertyValue<uint32_t>("Color", kBlack);
  m_parentButton->setRect(14, 72, m_parentButton->getWidth(), kLayoutControlHeight);
  m_parentButton->setToolTip("Click to select this parent window");
  m_parentButton->clickedSignal.connectMember(this, &PropertyEditor::parentClicked);
  m_reparentButton = new SimplePushButton(getFrame(), this, "Reparent Button", String("Reparent"));
  m_reparentButton->setRect(10, 92, 80, kLayoutControlHeight);
  m_reparentButton->clickedSignal.connectMember(this, &PropertyEditor::reparentClicked);
}

SimplePushButton* PropertyEditor::addLayoutButton(const String& name, const String& caption, int x,
                                                  const String& toolTip, void (PropertyEditor::*onClick)()) {
  auto* const button = new SimplePushButton(getFrame(), this, name, caption);
  // The width follows from the caption, with 8 to spare, so the button has to exist before it can
  // be placed.
  button->setRect(x, kKeyRow, static_cast<unsigned>(button->getCaptionWidth() + 8), kLayoutControlHeight);
  button->setToolTip(toolTip);
  button->clickedSignal.connectMember(this, onClick);
  return button;
}

// What it shows -------------------------------------------------------------------------------------------

void PropertyEditor::updateLayoutSection() {
  const Windows windows = getEditedWindows();
  // Has to return here: the helpers below take windows.front() without a check.
  if (windows.empty()) {
    m_parentButton->setCaptionText(String());
    m_parentButton->setEnabled(false);
    m_dynamicLayoutText->setText(String());
    m_reparentButton->hide();
    showNoLayout("No Window selected");
    return;
  }
  showParentAndKey(windows);
  showDynamicLayout(windows);
}

void PropertyEditor::showNoLayout(const String& saveToolTip) {
  m_layoutKeyEdit->setText(String());
  m_layoutKeyEdit->setEnabled(false);
  m_loadButton->setEnabled(false);
  // Both members are set before updateSaveButton(), which works out the button from them. The tool
  // tip is kept rather than set directly, since it only shows while there is an override folder.
  m_hasLayoutKey = false;
  m_saveToolTip = saveToolTip;
  updateSaveButton();
}

void PropertyEditor::showParentAndKey(const Windows& windows) {
  const Window* const parent = windows.front()->getParent();
  // Parents are compared by address. Several windows without a parent therefore count as having
  // the same one, and the caption says "none".
  if (!std::all_of(windows.begin(), windows.end(),
                   [&](const Window* window) { return window->getParent() == parent; })) {
    showParentCaption("Multiple parents", false);
    showNoLayout("Cannot Save layout with multiple windows selected");
    return;
  }
  showParentCaption(String("Select Parent: ") + (parent ? parent->GetName() : String("none")), true);
  const String& key = windows.front()->getLayoutKey();
  m_layoutKeyEdit->setText(key);
  m_layoutKeyEdit->setEnabled(true);
  m_hasLayoutKey = !key.IsEmpty();
  m_loadButton->setEnabled(m_hasLayoutKey);
  m_saveToolTip = m_hasLayoutKey ? "Save Layout File" : kSetKeyFirst;
  updateSaveButton();
}

void PropertyEditor::showParentCaption(const String& caption, bool enabled) {
  m_parentButton->setCaptionText(caption);
  // The button grows with its caption but doesn't shrink again. At a width of 120, a caption of 60
  // leaves it at 120, and one of 140 makes it 150.
  const int width = std::max(m_parentButton->getRect().width(), m_parentButton->getCaptionWidth() + 10);
  m_parentButton->setRect(14, 72, static_cast<unsigned>(width), m_parentButton->getHeight());
  m_parentButton->setEnabled(enabled);
}

void PropertyEditor::showDynamicLayout(const Windows& windows) {
  const Window& first = *windows.front();
  const bool sameMode = std::all_of(windows.begin(), windows.end(), [&](const Window* window) {
    return window->getLayoutSaveMode() == first.getLayoutSaveMode();
  });
  // Windows with different save modes are not reparented together, even if they were created
  // dynamically.
  const bool canReparent = sameMode && first.isCreatedDynamically();
  if (sameMode) {
    const LayoutModeText text = textOf(first.getLayoutSaveMode());
    m_dynamicLayoutText->setText(String("Dynamic layout: ") + text.label +
                                 (canReparent ? " : Created From Layout" : ""));
    m_dynamicLayoutText->setToolTip(text.toolTip);
  } else {
    m_dynamicLayoutText->setText("Multiple dynamic layouts");
  }
  // updateLayoutSection() hides the button when nothing is selected, so it has to be brought back
  // here.
  m_reparentButton->show();
  m_reparentButton->setEnabled(canReparent);
  m_reparentButton->setToolTip(canReparent
                                   ? "Reparent the chosen windows"
                                   : "Select one or more dynamically created windows to reparent them");
}

void PropertyEditor::updateSaveButton() {
  // Saving needs a folder to write to and a key to name the file. When the folder is missing, its
  // explanation goes before whatever m_saveToolTip says.
  m_saveButton->setEnabled(m_hasOverrideFolder && m_hasLayoutKey);
  m_saveButton->setToolTip(m_hasOverrideFolder
                               ? m_saveToolTip
                               : "Set Resource Override Folder to specify where to save layout files");
}

void PropertyEditor::overrideFolderChanged() {
  // updateSaveButton() reads this flag and not the folder itself, so the flag has to be renewed
  // first.
  m_hasOverrideFolder = !overrideFolder().IsEmpty();
  updateSaveButton();
}

// What it does --------------------------------------------------------------------------------------------

void PropertyEditor::layoutKeyEdited() {
  const Windows windows = getEditedWindows();
  // The selection changed since the text was begun, so the text was meant for other windows. It is
  // not applied to the new ones.
  if (windows != m_windowsAtEditStart) return rebuildRows();
  if (windows.size() != 1) return;
  const String key = m_layoutKeyEdit->getText();
  windows.front()->setLayoutKey(key);
  // A window with a key of its own saves its children to that file, apart from its own geometry.
  // Clearing the key goes back to the plain mode: "Main" gives kSaveChildrenSeparately, an empty
  // text kSave.
  windows.front()->setLayoutSaveMode(key.IsEmpty() ? kSave : kSaveChildrenSeparately);
  // The load and save buttons depend on the key that has just been set.
  updateLayoutSection();
  m_aid->treeChanged();
}

checked_value<String> PropertyEditor::askForResource(const String& title, const String& description,
                                                     const String& extension) {
  const String folder = overrideFolder();
  // The editor can be destroyed while the dialog is open. Once the dialog returns, the guard has
  // to be asked before any member is used.
  const WindowGuard self(this);
  Native::OpenFileRequest request;
  if (!folder.IsEmpty()) request.folder = Util::Path::Normalize(folder);
  request.description = description;
  request.pattern = String("*") + extension;
  request.extensions = extension + "\n";
  request.title = title;
  request.parent = getFrame()->getNativeView();
  const String path = Native::runFileDialog(request);
  // Ends without a message. The guard comes first, as getCanvas() and m_aid below need a living
  // editor.
  if (!self.isAlive() || path.IsEmpty()) return {};
  const checked_value<String> name = resourceNameOf(path, getCanvas()->getResourceRoot());
  if (!name) m_aid->setStatusText("The file is not in the Resource Override Folder");
  return name;
}

void PropertyEditor::browseLayoutFile() {
  // layoutKeyEdited() will compare with these windows. Without this it would compare with those of
  // the last typing. If the selection changes while the dialog is open, the chosen file is not
  // applied.
  rememberEditedWindows();
  const checked_value<String> name = askForResource("Select Layout file", "Layout Files", kLayoutExtension);
  // None can also mean that the editor is gone, so nothing of it may be touched on this way out.
  if (!name) return;
  // Case counts here, unlike in the search for the resource name. Subfolders stay in the key: with
  // the layout folder "Layouts", "Layouts/Menu/Main.layout" gives the key "Menu/Main".
  const checked_value<String> key = pathBelow(*name, getCanvas()->getLayoutFolder() + "/", true);
  if (!key) return m_aid->setStatusText("The file is not in the layout folder");
  const bool hasExtension = key->EndsWith(kLayoutExtension);
  m_layoutKeyEdit->setText(hasExtension ? key->Left(key->Length() - String(kLayoutExtension).Length())
                                        : *key);
  // Reads the key back from the field, which therefore has to be filled before.
  layoutKeyEdited();
}

/// What the file makes would otherwise stand there twice. It only goes when there is a file to replace it.
void PropertyEditor::loadLayoutClicked() {
  const Windows windows = getEditedWindows();
  if (windows.size() != 1) return;
  Window* const window = windows.front();
  // A copy, because the status text still needs it after the children have been replaced.
  const String key = window->getLayoutKey();
  if (!LayoutFiles::canLoad(key, window->getFrame())) return m_aid->setStatusText("LoadLayout failed");
  // Has to come before the load, or it would take the newly made children as well.
  window->deleteLayoutCreatedChildren();
  const bool loaded = window->loadLayout();
  // Told even when the load failed, since the old children are gone by then.
  m_aid->notifyChanged();
  m_aid->setStatusText(loaded ? String("Loaded layout from ") + key + kLayoutExtension
                              : String("LoadLayout failed"));
}

/// The nearest file around the window has its geometry.
void PropertyEditor::saveLayoutClicked() {
  const Windows windows = getEditedWindows();
  if (windows.size() != 1) return;
  // The search starts at the parent, so a key of the window itself doesn't count at first. A knob
  // in a panel without a key, within a window with the key "Main", is saved to "Main.layout". Only
  // when no window around it has a key does its own file get written, and without any key nothing
  // happens.
  Window* owner = windows.front()->getParent();
  while (owner && owner->getLayoutKey().IsEmpty()) owner = owner->getParent();
  if (!owner) owner = windows.front();
  const String key = owner->getLayoutKey();
  if (key.IsEmpty()) return;
  const bool saved = owner->saveLayout(false);
  m_aid->notifyChanged();
  m_aid->setStatusText(saved ? String("Saved layout to ") + key + kLayoutExtension
                             : String("SaveLayout failed"));
}

void PropertyEditor::parentClicked() {
  const Windows windows = getEditedWindows();
  // The first window can speak for the others: the button is disabled while their parents differ.
  // It is enabled for windows without a parent, though, so null has to be expected here.
  Window* const parent = windows.empty() ? nullptr : windows.front()->getParent();
  Design* const design = m_aid->getDesign();
  if (parent && design) design->selectWindow(parent);
}

void PropertyEditor::reparentClicked() {
  const Windows windows = getEditedWindows();
  // The Design Aid may have no Design at the moment. Then the click has no effect.
  Design* const design = m_aid->getDesign();
  if (!windows.empty() && design) design->beginReparent(windows);
}

}  // namespace UI
