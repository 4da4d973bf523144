#include "Canvas/UI/Design/PaletteEditor.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <utility>

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Basics/SimpleTimer.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Cursor.h"
#include "Canvas/UI/Core/DesignTools.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Core/Palette.h"
#include "Canvas/UI/Core/Screenshot.h"
#include "Canvas/UI/Design/ToolWindows.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Native/MessageBox.h"
#include "Canvas/UI/Properties/PropertyText.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"
#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "Canvas/UI/Widgets/Containers/Box.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "Canvas/UI/Widgets/Text/SimpleEdit.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "Canvas/UI/Widgets/Values/ColorPicker.h"
#include "Platform/Preferences.h"
#include "qBBase/Util/ConfigFile.h"

namespace UI {

namespace {

constexpr uint32_t kEditorBackground = 0xFFBBBBBB;
constexpr unsigned kPaletteRefreshMs = 250;

constexpr value_range<float> kAlphaRange{0.0f, 255.0f};
/// What a float holds exactly.
constexpr value_range<float> kIntRange{-8388607.0f, 8388607.0f};

constexpr int kPaletteMargin = 10;
constexpr int kButtonWidth = 70;
constexpr int kButtonHeight = 20;
constexpr int kButtonGap = 6;
constexpr int kSmallestSwatch = 25;

/// The pixel under the mouse, then those around it.
constexpr std::array<Point, 9> kPickedPixels{
    {{0, 0}, {-1, -1}, {-1, 0}, {-1, 1}, {0, -1}, {0, 1}, {1, -1}, {1, 0}, {1, 1}}};

void placeWithOwnSize(Window* window, int x, int y) {
  window->setRect(x, y, window->getWidth(), window->getHeight());
}

}  // namespace

PaletteEditor::PaletteEditor(Frame* frame, Window* parent, Util::ConfigFile* store,
                             const checked_value<String>& enableKey, const checked_value<String>& paletteKey)
    : Window(frame, parent, "PaletteEditor"),
      m_store(store),
      m_enableKey(enableKey.value_or("Palette/CustomPaletteEnable")),
      m_paletteKey(paletteKey.value_or("Palette")) {
  const Palette* const palette = getCanvas()->getPalette();
  m_reference = palette ? palette->clone() : std::make_unique<Palette>();
  m_reference->setDefaults();
  addList();
  addColorButtons();
  addEyedropper();
  addStoreButtons();
  buildEntries();
  addColorPicker();
  m_refreshTimer = std::make_unique<SimpleTimer>([this] { refresh(); }, kPaletteRefreshMs,
                                                 SimpleTimer::kSkipWhenBusy, getCanvas()->getUICodeToken());
  updateSelection();
}

PaletteEditor::~PaletteEditor() = default;

void PaletteEditor::addList() {
  m_list =
      new ListBox(getFrame(), this, "Color ListBox", kBlack, kBlack, kEditorBackground, kEditorBackground);
  m_list->multipleSelection = true;
  m_list->SetPropertyValue<uint32_t>("Color", kWhite);
  m_list->selectionChanged.connect([this](const checked_value<unsigned>&) { updateSelection(); });
  m_list->itemDoubleClicked.connect([this](unsigned) { editSelectedColor(); });

  m_searchEdit = new SimpleEdit(getFrame(), this, "Search Edit", String());
  m_searchEdit->textChanged.connectMember(this, &PaletteEditor::fillList);
  m_searchEdit->edited.connectMember(this, &PaletteEditor::fillList);
  m_searchLabel = addToolText(this, "Search Label", "Show palette entries containing:");
}

SimplePushButton* PaletteEditor::addButton(const String& name, const String& caption, const String& toolTip) {
  auto* const button = new SimplePushButton(getFrame(), this, name, caption);
  button->setToolTip(toolTip);
  return button;
}

void PaletteEditor::addColorButtons() {
  m_setButton =
      addButton("Color Set PushButton", "Set color", "Shows a dialog for setting selected palette entries");
  m_setButton->clickedSignal.connectMember(this, &PaletteEditor::editSelectedColor);
  m_resetButton = addButton("Color Reset PushButton", "Reset item",
                            "Resets selected palette entries to their default colors");
  m_resetButton->clickedSignal.connect([this] { resetEntries(true); });
  m_findButton = addButton("Color Find PushButton", "Find color",
                           "Click on this button and drag over the screen, to select palette entries "
                           "matching the color under the cursor");
  m_findButton->clickedSignal.connect([this] { startPicking(PickMode::kFind); });
  m_grabButton = addButton("Color Grab PushButton", "Grab color",
                           "Click on this button and drag over the screen, to set selected palette entries "
                           "to the color under the cursor");
  m_grabButton->clickedSignal.connect([this] { startPicking(PickMode::kGrab); });
  for (Button* const button : {m_findButton, m_grabButton})
    button->setMode(Button::Mode::MODE_EMITONMOUSEPRESS);
}

void PaletteEditor::addEyedropper() {
  const Rect rect = Rect::fromSize(0, 0, kSmallestSwatch, kSmallestSwatch);
  m_swatch = new Box(getFrame(), this, "Eyedropper Swatch", false, kNoSave, {}, rect);
  m_swatch->hide();
  m_swatchBorder = new Box(getFrame(), m_swatch, "Swatch Border", true, kNoSave, kBlack, rect);
  m_swatchText = addToolText(this, "Eyedropper Color Text", String());
  m_countLabel = addToolText(this, "Num Colors Label", String());
}

void PaletteEditor::addStoreButtons() {
  m_resetAllButton = addButton("Reset PushButton", "Reset all",
                               "Resets all colors to their default values and clears any saved palette "
                               "entries");
  m_resetAllButton->clickedSignal.connectMember(this, &PaletteEditor::resetAll);
  m_saveButton = addButton("Save PushButton", "Save",
                           "Saves all palette entries, they will be automatically loaded at startup time in "
                           "the future");
  m_saveButton->acceptsRightClick = true;
  m_saveButton->clickedSignal.connectMember(this, &PaletteEditor::savePalette);
  m_saveButton->rightClickedSignal.connectMember(this, &PaletteEditor::copyCodeToClipboard);
  m_loadButton = addButton("Load PushButton", "Load", "Reverts to currently saved palette entries");
  m_loadButton->clickedSignal.connectMember(this, &PaletteEditor::loadPalette);

  m_autoSelectBox =
      addToolCheckBox(this, "Auto-Select Similar CheckBox", "Automatically select identical colors", nullptr,
                      "When checked, automatically selects palette entries with the colors "
                      "matching the current selection");
  m_autoSelectBox->setChecked(true);
  m_autoSelectBox->valueChangedSignal.connectMember(this, &PaletteEditor::updateSelection);
}

/// The colours that most entries have come first.
std::vector<uint32_t> PaletteEditor::getSwatches() const {
  std::map<uint32_t, unsigned> counts;
  for (const PaletteEntry& entry : m_entries)
    if (entry.color) ++counts[*entry.color];
  std::vector<uint32_t> colors;
  for (const auto& [color, count] : counts) colors.push_back(color);
  std::stable_sort(colors.begin(), colors.end(),
                   [&](uint32_t a, uint32_t b) { return counts[a] > counts[b]; });
  return colors;
}

void PaletteEditor::addColorPicker() {
  Native::HostWindow* window = nullptr;
  ColorPicker::showColorPicker(getCanvas(), getSwatches(), window, m_picker);
  m_pickerWindow.reset(window);
  m_picker->colorEdited.connectMember(this, &PaletteEditor::onPickerEdited);
  m_picker->accepted.connectMember(this, &PaletteEditor::acceptColorEdit);
  m_picker->rejected.connectMember(this, &PaletteEditor::revertColorEdit);
  window->closeRequested.connectMember(this, &PaletteEditor::acceptColorEdit);
  // Without the editor the picker has nothing to change.
  if (Native::HostWindow* const own = getFrame()->getHostWindow())
    own->aboutToDestroyNative.connect([this](Native::HostWindow*) { m_pickerWindow->hide(); },
                                      static_cast<Window*>(this));
}

void PaletteEditor::layout() {
  const int width = getRect().width();
  const int height = getRect().height();
  m_list->setRect(kPaletteMargin, kPaletteMargin, std::max(width - 2 * kPaletteMargin, 1),
                  std::max(height - 120, 1));
  placeWithOwnSize(m_searchLabel, kPaletteMargin, m_list->getRect().bottom + 8);
  m_searchEdit->setRect(m_searchLabel->getRect().right + 5, m_searchLabel->getRect().top - 3, 108, 20);

  const int top = m_searchEdit->getRect().bottom + 6;
  int left = kPaletteMargin;
  for (Window* const button : {m_setButton, m_resetButton, m_findButton, m_grabButton}) {
    button->setRect(left, top, kButtonWidth, kButtonHeight);
    left = button->getRect().right + kButtonGap;
  }
  // In a narrow window the swatch makes room for the text.
  const int swatchWidth = std::clamp(width - left - kButtonGap - kButtonWidth, kSmallestSwatch, kButtonWidth);
  const int middle = top + kButtonHeight / 2;
  m_swatch->setRect(left, middle - m_swatch->getRect().height() / 2, swatchWidth, m_swatch->getHeight());
  m_swatchBorder->setRect(0, 0, swatchWidth, m_swatch->getHeight());
  placeWithOwnSize(m_swatchText, m_swatch->getRect().right + kButtonGap,
                   middle - m_swatchText->getRect().height() / 2);

  placeWithOwnSize(m_autoSelectBox, kPaletteMargin, m_setButton->getRect().bottom + 11);
  placeWithOwnSize(m_countLabel, kPaletteMargin, m_autoSelectBox->getRect().bottom + 16);
  left = width - 80;
  for (Window* const button : {m_loadButton, m_saveButton, m_resetAllButton}) {
    button->setRect(left, height - 25, kButtonWidth, kButtonHeight);
    left -= 75;
  }
}

void PaletteEditor::draw(DrawContext& context) {
  context.fillRect(Rect::fromSize(0, 0, getRect().width(), getRect().height()), DrawContext::kFill,
                   kEditorBackground, getEffectiveAlpha());
  Window::draw(context);
}

// Entries and their rows ----------------------------------------------------------------------------------

void PaletteEditor::buildEntries() {
  m_entries.clear();
  m_colorsBeforeEdit.clear();
  const Canvas& canvas = *getCanvas();
  const auto append = [this](EntryKind kind, void (Canvas::*list)(std::vector<String>&) const,
                             const auto& readValue) {
    std::vector<String> keys;
    (getCanvas()->*list)(keys);
    for (const String& key : keys) {
      PaletteEntry& entry = m_entries.emplace_back();
      entry.kind = kind;
      entry.key = key;
      readValue(entry);
    }
  };
  append(EntryKind::kColor, &Canvas::getPaletteColorKeys,
         [&](PaletteEntry& entry) { entry.color = canvas.getPaletteColor(entry.key); });
  append(EntryKind::kAlpha, &Canvas::getPaletteAlphaKeys,
         [&](PaletteEntry& entry) { entry.alpha = canvas.getPaletteAlpha(entry.key); });
  append(EntryKind::kBool, &Canvas::getPaletteBoolKeys,
         [&](PaletteEntry& entry) { entry.boolValue = canvas.getPaletteBool(entry.key); });
  append(EntryKind::kInt, &Canvas::getPaletteIntKeys,
         [&](PaletteEntry& entry) { entry.intValue = canvas.getPaletteInt(entry.key); });
  removeDuplicateEntries();
  std::sort(m_entries.begin(), m_entries.end(),
            [](const PaletteEntry& a, const PaletteEntry& b) { return a.key < b.key; });
  for (unsigned index = 0; index < m_entries.size(); ++index) {
    PaletteEntry& entry = m_entries[index];
    addEntryParam(entry);
    if (entry.number)
      entry.number->ValueChangedSignal.connect([this, index](const float&) { entryValueChanged(index); });
    if (entry.flag)
      entry.flag->ValueChangedSignal.connect([this, index](const bool&) { entryValueChanged(index); });
  }
  fillList();
}

/// A key of several kinds is listed as the first of them only.
void PaletteEditor::removeDuplicateEntries() {
  std::set<String> seen;
  std::erase_if(m_entries, [&](const PaletteEntry& entry) { return !seen.insert(entry.key).second; });
}

/// The parameter's default is what a reset restores.
void PaletteEditor::addEntryParam(PaletteEntry& entry) {
  const auto makeNumber = [&](int value, int defaultValue, const value_range<float>& range) {
    entry.number =
        std::make_shared<Controller::FloatParamMemory>(String(), static_cast<float>(defaultValue), range);
    entry.number->SetValue(static_cast<float>(value));
  };
  if (entry.alpha)
    makeNumber(*entry.alpha, m_reference->GetAlpha(entry.key).value_or(*entry.alpha), kAlphaRange);
  if (entry.intValue)
    makeNumber(*entry.intValue, m_reference->GetInt(entry.key).value_or(*entry.intValue), kIntRange);
  if (entry.boolValue) {
    entry.flag = std::make_shared<Controller::BoolParamMemory>(
        m_reference->GetBool(entry.key).value_or(*entry.boolValue));
    entry.flag->SetValue(*entry.boolValue);
  }
}

void PaletteEditor::fillList() {
  m_list->clear();
  const String wanted = m_searchEdit->getText().ToLower();
  for (PaletteEntry& entry : m_entries) {
    entry.row.reset();
    if (wanted.IsEmpty() || entry.key.ToLower().Find(wanted.CStr())) addRow(entry);
  }
  // Nothing is selected any more. "Cancel" in the picker still knows what to restore.
  updateControls();
}

void PaletteEditor::addRow(PaletteEntry& entry) {
  const unsigned row = m_list->getItemCount();
  entry.row = row;
  m_list->addItem(entry.key);
  if (entry.color) m_list->setItemColor(row, entry.color);
  if (entry.number) m_list->getItem(row)->addScrubText(entry.number);
  if (entry.flag) m_list->getItem(row)->addCheckBox(entry.flag);
}

bool PaletteEditor::isSelected(const PaletteEntry& entry) const {
  return entry.row && m_list->isItemSelected(*entry.row);
}

bool PaletteEditor::isSelectedColor(const PaletteEntry& entry) const {
  return entry.color && isSelected(entry);
}

// The selection -------------------------------------------------------------------------------------------

void PaletteEditor::updateSelection() {
  if (m_autoSelectBox->isChecked()) selectIdenticalColors();
  rememberSelectedColors();
  if (!m_colorsBeforeEdit.empty()) showInPicker(m_colorsBeforeEdit.rbegin()->second);
  updateControls();
}

void PaletteEditor::rememberSelectedColors() {
  m_colorsBeforeEdit.clear();
  for (unsigned index = 0; index < m_entries.size(); ++index)
    if (isSelectedColor(m_entries[index])) m_colorsBeforeEdit[index] = *m_entries[index].color;
}

void PaletteEditor::selectIdenticalColors() {
  std::set<uint32_t> colors;
  for (const PaletteEntry& entry : m_entries)
    if (isSelectedColor(entry)) colors.insert(*entry.color);
  for (const PaletteEntry& entry : m_entries)
    if (entry.row && entry.color && colors.count(*entry.color)) m_list->setItemSelected(*entry.row, true);
}

void PaletteEditor::updateControls() {
  const auto selected = std::count_if(m_entries.begin(), m_entries.end(),
                                      [this](const PaletteEntry& entry) { return isSelected(entry); });
  const auto colors = std::count_if(m_entries.begin(), m_entries.end(),
                                    [this](const PaletteEntry& entry) { return isSelectedColor(entry); });
  m_setButton->setEnabled(colors > 0);
  m_grabButton->setEnabled(colors > 0);
  m_resetButton->setEnabled(selected > 0);
  m_countLabel->setText(colors < 2 ? String() : String("%1 colors selected").Arg(colors));
}

// Changing values -----------------------------------------------------------------------------------------

void PaletteEditor::setEntryColor(PaletteEntry& entry, uint32_t color) {
  entry.color = color;
  if (entry.row) m_list->setItemColor(*entry.row, color);
  getCanvas()->setPaletteColor(entry.key, color);
  m_paletteChanged = true;
}

/// The picker reports every channel that it is given. With several colours selected that would mix them.
void PaletteEditor::showInPicker(uint32_t color) {
  m_settingPicker = true;
  m_picker->setColor(color);
  m_settingPicker = false;
}

bool PaletteEditor::isPickerShown() const {
  return m_pickerWindow->isVisible();
}

void PaletteEditor::editSelectedColor() {
  const auto entry = std::find_if(m_entries.begin(), m_entries.end(), [this](const PaletteEntry& candidate) {
    return isSelectedColor(candidate);
  });
  if (entry == m_entries.end()) return;
  // "Cancel" takes back what is done from now on, also when the same colours are edited again.
  if (!isPickerShown()) rememberSelectedColors();
  showInPicker(*entry->color);
  m_pickerWindow->show(true);
}

void PaletteEditor::onPickerEdited(uint32_t color) {
  if (!m_settingPicker) applyColorToSelection(color);
}

void PaletteEditor::applyColorToSelection(uint32_t color) {
  for (PaletteEntry& entry : m_entries)
    if (isSelectedColor(entry)) setEntryColor(entry, color);
}

void PaletteEditor::acceptColorEdit() {
  m_colorsBeforeEdit.clear();
}

void PaletteEditor::revertColorEdit() {
  for (const auto& [index, color] : m_colorsBeforeEdit) setEntryColor(m_entries[index], color);
}

void PaletteEditor::entryValueChanged(unsigned index) {
  if (index >= m_entries.size()) return;
  PaletteEntry& entry = m_entries[index];
  // `std::round` takes halves away from zero.
  if (entry.intValue) {
    entry.intValue = static_cast<int>(std::round(entry.number->GetValue()));
    getCanvas()->setPaletteInt(entry.key, entry.intValue);
  } else if (entry.alpha) {
    entry.alpha = static_cast<uint8_t>(std::clamp(std::round(entry.number->GetValue()), 0.0f, 255.0f));
    getCanvas()->setPaletteAlpha(entry.key, *entry.alpha);
  } else if (entry.boolValue) {
    entry.boolValue = entry.flag->GetValue();
    getCanvas()->setPaletteBool(entry.key, entry.boolValue);
  } else {
    return;
  }
  m_paletteChanged = true;
}

void PaletteEditor::resetEntries(bool selectedOnly) {
  for (PaletteEntry& entry : m_entries) {
    if (selectedOnly && !isSelected(entry)) continue;
    if (entry.number) entry.number->SetValueAsEdit(entry.number->GetDefault());
    if (entry.flag) entry.flag->SetValueAsEdit(entry.flag->GetDefault());
    if (entry.color) setEntryColor(entry, m_reference->GetColor(entry.key).value_or(*entry.color));
  }
  if (isPickerShown()) editSelectedColor();
}

void PaletteEditor::resetAll() {
  SetArrowCursor();
  resetEntries(false);
  clearCustomPalette(m_store, m_enableKey, m_paletteKey);
  writeStore();
}

// Colours from the screen ---------------------------------------------------------------------------------

void PaletteEditor::startPicking(PickMode mode) {
  if (m_pickMode != PickMode::kNone || getFrame()->getCapture()) return;
  m_pickMode = mode;
  (mode == PickMode::kFind ? m_findButton : m_grabButton)->setPressed(true);
  getFrame()->setCapture(this);
  setCursor(Cursor(CursorKind::Crosshair));
}

bool PaletteEditor::mouseMove(const Point&, unsigned) {
  if (m_pickMode == PickMode::kNone) {
    hideEyedropper();
    return false;
  }
  const Point mouse = GetMouseScreenLocation();
  const uint32_t color =
      m_pickMode == PickMode::kGrab ? grabColor(grabScreenPixels(mouse)) : findColor(mouse);
  m_swatch->SetPropertyValue<uint32_t>("Color", color);
  m_swatchText->setText(String("0x") + ColorToString(color | kBlack, false));
  m_swatch->show();
  return true;
}

bool PaletteEditor::leftMouseUp(const Point&, unsigned) {
  if (m_pickMode == PickMode::kNone) return false;
  endPicking();
  return true;
}

void PaletteEditor::endPicking() {
  const PickMode mode = std::exchange(m_pickMode, PickMode::kNone);
  m_findButton->setPressed(false);
  m_grabButton->setPressed(false);
  hideEyedropper();
  getFrame()->releaseCapture();
  resetCursor();
  // What was found can be changed next.
  if (mode == PickMode::kFind) updateSelection();
}

void PaletteEditor::hideEyedropper() {
  m_swatch->hide();
  m_swatchText->setText(String());
}

uint32_t PaletteEditor::grabColor(uint32_t color) {
  applyColorToSelection(color);
  if (isPickerShown()) showInPicker(color);
  return color;
}

/// Answers the colour that was found, or else that of the pixel itself.
uint32_t PaletteEditor::findColor(const Point& screenPoint) {
  std::vector<Point> points;
  for (const Point& offset : kPickedPixels)
    points.push_back({screenPoint.x + offset.x, screenPoint.y + offset.y});
  const std::vector<uint32_t> colors = grabScreenPixels(points);
  uint32_t shownColor = colors.front();
  checked_value<unsigned> found;
  for (size_t index = 0; index < colors.size() && !found; ++index)
    found = selectEntriesLike(colors[index], shownColor);
  m_list->scrollToItem(found.value_or(0u));
  return shownColor;
}

/// Selects the rows of this colour, whatever their opacity, and no others. Answers the first of them.
checked_value<unsigned> PaletteEditor::selectEntriesLike(uint32_t color, uint32_t& shownColor) {
  checked_value<unsigned> first;
  for (const PaletteEntry& entry : m_entries) {
    const bool matches = entry.color && (*entry.color | kBlack) == (color | kBlack);
    if (matches) shownColor = color | kBlack;
    if (!entry.row) continue;
    m_list->setItemSelected(*entry.row, matches);
    if (matches && !first) first = entry.row;
  }
  return first;
}

// The kept palette ----------------------------------------------------------------------------------------

void PaletteEditor::savePalette() {
  saveCustomPalette(getCanvas(), m_store, m_enableKey, m_paletteKey);
  writeStore();
}

void PaletteEditor::writeStore() {
  if (Platform::Preferences::synchronize(m_store->GetDomain().CStr())) return;
  Native::showMessageBox("Palette Editor",
                         "The preferences could not be written, so the saved palette is still the old one.",
                         Native::kWarningStyle);
}

void PaletteEditor::loadPalette() {
  loadCustomPalette(getCanvas(), m_store, m_enableKey, m_paletteKey);
  buildEntries();
  notifyWindows();
}

// Telling the windows -------------------------------------------------------------------------------------

/// Many edits in a row cost one walk over all windows.
void PaletteEditor::refresh() {
  if (std::exchange(m_paletteChanged, false)) notifyWindows();
}

void PaletteEditor::notifyWindows() {
  for (const Frame* const frame : getCanvas()->getFrames())
    for (Window* const window : frame->getWindows()) window->notifyPaletteChanged(true);
}

void installPaletteEditor(DesignTools& tools) {
  tools.createPaletteEditor = [](Frame* frame) -> Window* {
    return new PaletteEditor(frame, nullptr, frame->getCanvas()->getConfigFile(), {}, {});
  };
}

}  // namespace UI
