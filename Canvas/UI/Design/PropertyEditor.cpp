#include "Canvas/UI/Design/PropertyEditor.h"

#include <algorithm>
#include <boost/core/demangle.hpp>
#include <typeinfo>

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Cursor.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Design/Design.h"
#include "Canvas/UI/Design/DesignAid.h"
#include "Canvas/UI/Design/ToolWindows.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Native/PopupMenu.h"
#include "Canvas/UI/Properties/PropertySerializer.h"
#include "Canvas/UI/Properties/PropertyText.h"
#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "Canvas/UI/Widgets/Containers/ScrollBar.h"
#include "Canvas/UI/Widgets/Containers/ScrollView.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"
#include "Canvas/UI/Widgets/Text/SimpleEdit.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "Canvas/UI/Widgets/Values/ColorPicker.h"
#include "Controller/KeyValueCoding.h"
#include "qBBase/Util/ScopedValue.h"

namespace UI {

namespace {

/// Stands for values that differ between the windows.
constexpr char kDifferentValues[] = "[…]";
constexpr char kNoTextForm[] = "--";

constexpr int kEditorMargin = 10;
constexpr int kRowsTop = 116;
/// Neighbouring fields share their borders.
constexpr int kRowHeight = 19;
constexpr int kNarrowestColumn = 50;
/// What a field needs beside its text.
constexpr int kFieldPadding = 5;
constexpr unsigned kSideButtonSize = 16;
/// With the gap before the buttons.
constexpr int kSideColumnWidth = 21;
constexpr int kNoSideColumnWidth = 4;

}  // namespace

std::array<Window*, 6> PropertyEditor::Row::widgets() const {
  return {label, edit, choices, swatch, keyPathButton, imageButton};
}

PropertyEditor::PropertyEditor(Frame* frame, DesignAid* aid)
    : Window(frame, nullptr, "PropertyEditor"), m_aid(aid) {
  setOwnedByParent(false);
  m_selectedText = addToolText(this, "Selected Window Text", String());
  m_selectedText->setRect(14, 12, m_selectedText->getWidth(), m_selectedText->getHeight());
  addLayoutSection();
  m_noPropertiesText = addToolText(this, "No Editable Properties Text", "(No editable properties)");
  m_noPropertiesText->setRect(14, kRowsTop, m_noPropertiesText->getWidth(), m_noPropertiesText->getHeight());
  m_noPropertiesText->hide();
  addSelectionBox();
  addRows();
  // Wide enough for the buttons of the layout section.
  const int width = m_saveButton->getRect().right + 1 + kEditorMargin;
  openToolWindow(this, {.title = "Property Editor",
                        .contentRect = Rect::fromSize(300, 300, width, 400),
                        .minimumSize = {width, 200},
                        .backgroundColor = 0xFFDDDDDD});
  followDesignAid();
  updateTabOrder();
  addColorPicker();
}

PropertyEditor::~PropertyEditor() = default;

void PropertyEditor::addSelectionBox() {
  m_selectionBox = new ComboBox(getFrame(), this, "Selected Windows ComboBox", String(), nullptr, kBlack);
  m_selectionBox->SetPropertyValue<uint32_t>("Color", kBlack);
  m_selectionBox->setRect(10, 10, 180, 18);
  m_selectionBox->itemChosen.connectMember(this, &PropertyEditor::rebuildRows);
}

void PropertyEditor::addRows() {
  m_rowsView = new ScrollView(getFrame(), this, "PropertiesScrollView", ScrollView::kFree,
                              ScrollView::kAutomatic, ScrollView::kAutomatic);
  m_rowsView->setRect(kEditorMargin, kRowsTop, m_rowsView->getWidth(), m_rowsView->getHeight());
  const ScrollView::LayoutSuspension oneLayout(*m_rowsView);
  for (unsigned index = 0; index < kRowCount; ++index) addRow(index);
}

void PropertyEditor::addRow(unsigned index) {
  Frame* const frame = getFrame();
  const auto named = [&](const char* name) { return String(name).Arg(index); };
  Row& row = m_rows[index];
  row.label = new SimpleEdit(frame, m_rowsView, named("Property Edit Label %1"), String());
  row.label->SetPropertyValue<uint32_t>("Color", kBlack);
  row.label->setDimWhenDisabled(false);
  row.label->setEnabled(false);

  row.edit = new SimpleEdit(frame, m_rowsView, named("Property Edit %1"), String());
  row.edit->editingStarted.connectMember(this, &PropertyEditor::rememberEditedWindows);
  row.edit->edited.connect([this, index] { applyPropertyValue(index, {}); }, this);

  row.choices = new ComboBox(frame, m_rowsView, named("Property ComboBox %1"), String(), nullptr, kBlack);
  row.choices->SetPropertyValue<uint32_t>("Color", kBlack);
  row.choices->itemChosen.connect([this, index] { applyPropertyValue(index, {}); }, this);

  row.swatch =
      new PushButton(frame, m_rowsView, named("Color Swatch %1"), checked_value<String>(), {}, kBlack);
  row.swatch->setRect(0, 0, kSideButtonSize, kSideButtonSize);
  row.swatch->clickedSignal.connect([this, index] { colorSwatchClicked(index); }, this);

  row.keyPathButton = new SimplePushButton(frame, m_rowsView, named("KVC Menu Button %1"), String(">"));
  row.keyPathButton->setRect(0, 0, kSideButtonSize, kSideButtonSize);
  row.keyPathButton->clickedSignal.connect([this, index] { keyPathButtonClicked(index); }, this);

  row.imageButton =
      new SimplePushButton(frame, m_rowsView, named("Resource Browse Button %1"), String("..."));
  row.imageButton->setRect(0, 0, static_cast<unsigned>(row.imageButton->getCaptionWidth() + 8),
                           kSideButtonSize);
  row.imageButton->clickedSignal.connect([this, index] { imageBrowseClicked(index); }, this);

  for (Window* widget : row.widgets())
    m_rowsView->insertWindowAt(m_rowsView->getWindowCount(), widget, {0, 0}, false);
}

void PropertyEditor::followDesignAid() {
  m_aid->selectionChanged.connectMember(this, &PropertyEditor::followSelection);
  m_aid->layoutChanged.connectMember(this, &PropertyEditor::rebuildRows);
  followSelection();
  m_aid->resourceFolderChanged.connectMember(this, &PropertyEditor::overrideFolderChanged);
}

void PropertyEditor::updateTabOrder() {
  std::vector<Window*> order;
  for (const Row& row : m_rows) order.push_back(row.edit);
  getFrame()->setTabOrder(order);
}

void PropertyEditor::layout() {
  layoutRows(static_cast<unsigned>(m_shown.size()));
}

// What is edited ------------------------------------------------------------------------------------------

void PropertyEditor::followSelection() {
  const Windows& selection = m_aid->getSelection();
  const bool several = selection.size() > 1;
  if (several) {
    std::vector<String> items{
        String("All selected windows (%1)").Arg(static_cast<unsigned>(selection.size()))};
    for (const Window* window : selection) items.push_back(window->GetName());
    m_selectionBox->setItems(items);
    m_selectionBox->setSelectedIndex(0u);
    const Rect& rect = m_selectionBox->getRect();
    m_selectionBox->setRect(rect.left, rect.top, static_cast<unsigned>(m_selectionBox->getMaxItemTextWidth()),
                            m_selectionBox->getHeight());
    m_selectionBox->show();
    m_selectedText->hide();
  } else {
    const Window* const window = selection.empty() ? nullptr : selection.front();
    m_selectedText->setText(window ? String("%1  (Type: %2)")
                                         .Arg(window->GetName())
                                         .Arg(boost::core::demangle(typeid(*window).name()).c_str())
                                   : String("No windows selected"));
    m_selectedText->show();
    m_selectionBox->hide();
  }
  rebuildRows();
}

PropertyEditor::Windows PropertyEditor::getEditedWindows() const {
  const Windows& selection = m_aid->getSelection();
  if (selection.size() < 2) return selection;
  const checked_value<unsigned>& choice = m_selectionBox->getSelectedIndex();
  if (choice && *choice == 0) return selection;
  // A window may have gone since the box was filled.
  return {choice && *choice <= selection.size() ? selection[*choice - 1] : selection.front()};
}

void PropertyEditor::rememberEditedWindows() {
  m_windowsAtEditStart = getEditedWindows();
}

bool PropertyEditor::isSelected(const Window* window) const {
  const Windows& selection = m_aid->getSelection();
  return std::find(selection.begin(), selection.end(), window) != selection.end();
}

void PropertyEditor::forgetWindow(Window* window) {
  std::erase(m_windowsAtEditStart, window);
  if (m_colorTarget) std::erase(m_colorTarget->windows, window);
}

// Rows ----------------------------------------------------------------------------------------------------

std::map<String, PropertyEditor::PropertyInfo> PropertyEditor::collectProperties() const {
  const Util::PropertySerializer& types = getCanvas()->getPropertyTypes();
  std::map<String, PropertyInfo> properties;
  const Windows windows = getEditedWindows();
  for (const Window* window : windows) {
    for (const PropertyEntry* entry : window->GetPropertyEntries()) {
      PropertyInfo info{.type = String(), .declaredType = String(), .value = kNoTextForm};
      String name;
      types.SerializeProperty(*entry, name, info.type, info.value);
      info.declaredType = entry->second.typeName.value_or(info.type);
      const auto found = properties.find(entry->first);
      if (found == properties.end()) {
        if (window == windows.front()) properties.emplace(entry->first, info);
      } else if (found->second.type == info.type) {
        ++found->second.count;
        if (!(found->second.value == info.value)) found->second.value = kDifferentValues;
      }
    }
  }
  return properties;
}

void PropertyEditor::rebuildRows() {
  endOutdatedColorEdit();
  m_shown.clear();
  m_hasSideColumn = false;
  {
    const ScrollView::LayoutSuspension oneLayout(*m_rowsView);
    const size_t windowCount = getEditedWindows().size();
    for (const auto& [name, info] : collectProperties())
      if (info.count == windowCount && m_shown.size() < kRowCount) fillRow(name, info);
    const auto rowCount = static_cast<unsigned>(m_shown.size());
    for (unsigned index = rowCount; index < kRowCount; ++index) clearRow(m_rows[index]);
    m_rowsView->setContentSize({m_rowsView->getRect().width(), kRowHeight * static_cast<int>(rowCount) + 1});
    layoutRows(rowCount);
  }
  const bool nothingToEdit = m_shown.empty() && !m_aid->getSelection().empty();
  if (nothingToEdit) {
    m_noPropertiesText->show();
    m_rowsView->hide();
  } else {
    m_noPropertiesText->hide();
    m_rowsView->show();
  }
  updateLayoutSection();
}

void PropertyEditor::fillRow(const String& name, const PropertyInfo& info) {
  const auto index = static_cast<unsigned>(m_shown.size());
  const Row& row = m_rows[index];
  const std::vector<String>* const choices = getCanvas()->getPropertyTypes().GetValueNames(info.type);
  m_shown.push_back({name, info.type, choices != nullptr});
  row.label->setText(String("%1 (%2)").Arg(name).Arg(info.declaredType));
  showInRow(row.label, true);
  fillValue(row, info, choices);
  fillSwatch(index, info);
  const bool isKeyPath = info.declaredType == Util::PropertyType::kKeyPath;
  const bool isImage = info.declaredType == Util::PropertyType::kImage;
  showInRow(row.keyPathButton, isKeyPath);
  showInRow(row.imageButton, isImage);
  m_hasSideColumn |= isKeyPath || isImage;
}

void PropertyEditor::fillValue(const Row& row, const PropertyInfo& info, const std::vector<String>* choices) {
  if (choices) {
    row.choices->setItems(*choices);
    const auto found = std::find(choices->begin(), choices->end(), info.value);
    row.choices->setCustomText(info.value == kDifferentValues ? info.value : String());
    if (found != choices->end())
      row.choices->setSelectedIndex(static_cast<unsigned>(found - choices->begin()));
  } else {
    row.choices->clearItems();
    row.edit->setText(info.value);
  }
  row.edit->setToolTip(row.edit->getText());
  showInRow(row.choices, choices != nullptr);
  showInRow(row.edit, choices == nullptr);
}

void PropertyEditor::fillSwatch(unsigned index, const PropertyInfo& info) {
  const Row& row = m_rows[index];
  const bool isColor = info.type == Util::PropertyType::kColor;
  const checked_value<uint32_t> color = isColor ? StringToColor(info.value) : checked_value<uint32_t>();
  m_hasSideColumn |= isColor;
  showInRow(row.swatch, color.has_value());
  if (!color) return;
  row.swatch->SetPropertyValue<uint32_t>("Fill Color", *color);
  if (m_colorTarget && m_colorTarget->row == index && m_pickerHost->isVisible()) setPickerColor(*color);
}

void PropertyEditor::clearRow(const Row& row) {
  row.label->setText(String());
  row.edit->setText(String());
  row.choices->clearItems();
  for (Window* widget : row.widgets()) showInRow(widget, false);
}

void PropertyEditor::showInRow(Window* widget, bool shown) {
  m_rowsView->setWindowFlags(widget, shown);
}

void PropertyEditor::layoutRows(unsigned rowCount) {
  Font* const font = getCanvas()->getFont(DEFAULTFONT_NORMAL);
  const float scale = getFrame()->getScaleFactor();
  const auto widthOf = [&](const String& text) {
    return font ? font->measureText(text, scale) + kFieldPadding : 0;
  };
  int labelWidth = kNarrowestColumn;
  int valueWidth = kNarrowestColumn;
  for (unsigned index = 0; index < rowCount; ++index) {
    const Row& row = m_rows[index];
    labelWidth = std::max(labelWidth, widthOf(row.label->getText()));
    valueWidth =
        std::max(valueWidth, m_shown[index].hasChoices ? row.choices->getMaxItemTextWidth() + kFieldPadding
                                                       : widthOf(row.edit->getText()));
  }

  const ScrollView::LayoutSuspension oneLayout(*m_rowsView);
  const int width = std::max(getRect().width() - 2 * kEditorMargin, 1);
  const int height = std::max(getRect().height() - kEditorMargin - kRowsTop, 1);
  m_rowsView->setRect(kEditorMargin, kRowsTop, static_cast<unsigned>(width), static_cast<unsigned>(height));
  const ScrollBar* const bar = m_rowsView->getVerticalScrollBar();
  const int barWidth = bar && m_rowsView->getContentSize().height > height ? bar->getRect().width() : 0;
  const int sideWidth = m_hasSideColumn ? kSideColumnWidth : kNoSideColumnWidth;
  // Beside a long name a value can still be reached, by scrolling.
  valueWidth = std::max(std::min(valueWidth, width - barWidth - labelWidth - sideWidth), kNarrowestColumn);
  m_rowsView->setContentSize({sideWidth + valueWidth + labelWidth, m_rowsView->getContentSize().height});
  for (unsigned index = 0; index < rowCount; ++index) {
    const Row& row = m_rows[index];
    const int y = kRowHeight * static_cast<int>(index);
    const auto place = [&](Window* widget, int x, int widgetWidth) {
      widget->setRect(widget->getRect().left, widget->getRect().top, static_cast<unsigned>(widgetWidth),
                      widget->getHeight());
      m_rowsView->setWindowPosition(widget, {x, y});
    };
    place(row.label, 0, labelWidth);
    place(row.edit, labelWidth - 1, valueWidth);
    place(row.choices, labelWidth - 1, valueWidth);
    for (Window* const button : {static_cast<Window*>(row.swatch), static_cast<Window*>(row.keyPathButton),
                                 static_cast<Window*>(row.imageButton)})
      m_rowsView->setWindowPosition(button, {labelWidth + valueWidth + 5, y});
  }
}

void PropertyEditor::applyPropertyValue(unsigned row, const checked_value<String>& text) {
  if (m_aid->getSelection().empty() || row >= m_shown.size()) return;
  // What listens to the change may fill the rows anew.
  const ShownProperty property = m_shown[row];
  const bool typed = !text && !property.hasChoices;
  const Windows windows = getEditedWindows();
  if (typed && windows != m_windowsAtEditStart) return rebuildRows();
  const String value = text    ? *text
                       : typed ? m_rows[row].edit->getText()
                               : m_rows[row].choices->getSelectedText();
  if (value == kDifferentValues) return;
  for (Window* window : windows) {
    // The change of one may destroy another.
    if (isSelected(window)) applyToWindow(window, property, value);
  }
  rebuildRows();
}

PropertyEditor::Target PropertyEditor::targetOf(unsigned row) const {
  return {row, m_shown[row].name, getEditedWindows()};
}

bool PropertyEditor::isShown(const Target& target) const {
  return !target.windows.empty() && target.windows == getEditedWindows() && target.row < m_shown.size() &&
         m_shown[target.row].name == target.property;
}

void PropertyEditor::applyToWindow(Window* window, const ShownProperty& property, const String& value) {
  const auto repaintMarks = [&] {
    Design* const design = m_aid->getDesign();
    if (design && isSelected(window)) design->invalidateWindowMarks(window);
  };
  repaintMarks();
  getCanvas()->getPropertyTypes().DeserializeProperty(*window, property.name, property.type, value).fire();
  repaintMarks();
  m_aid->propertyEdited();
}

// Colours -------------------------------------------------------------------------------------------------

void PropertyEditor::addColorPicker() {
  Native::HostWindow* host = nullptr;
  ColorPicker::showColorPicker(getCanvas(), {}, host, m_picker);
  m_pickerHost.reset(host);
  m_picker->colorEdited.connect([this](uint32_t) { pickerColorChanged(); }, this);
  m_picker->accepted.connectMember(this, &PropertyEditor::pickerAccepted);
  m_picker->rejected.connectMember(this, &PropertyEditor::pickerCancelled);
  m_pickerHost->closeRequested.connectMember(this, &PropertyEditor::pickerAccepted);
}

void PropertyEditor::colorSwatchClicked(unsigned row) {
  if (row >= m_shown.size()) return;
  const checked_value<uint32_t> color = m_rows[row].swatch->GetProperty<uint32_t>("Fill Color");
  if (!color) return;
  m_colorTarget = targetOf(row);
  m_startColor = *color;
  setPickerColor(*color);
  m_pickerHost->bringToFront(true, true);
}

/// The picker reports its channels one by one, whoever sets them.
void PropertyEditor::setPickerColor(uint32_t color) {
  if (m_settingPicker || m_picker->getColor() == color) return;
  const Util::ScopedValue<bool, bool> setting(m_settingPicker, true);
  m_picker->setColor(color);
}

void PropertyEditor::pickerColorChanged() {
  if (!m_settingPicker) applyColor(m_picker->getColor());
}

void PropertyEditor::pickerAccepted() {
  pickerColorChanged();
  m_colorTarget.reset();
}

void PropertyEditor::pickerCancelled() {
  if (m_colorTarget) applyColor(m_startColor);
  m_colorTarget.reset();
}

void PropertyEditor::applyColor(uint32_t color) {
  endOutdatedColorEdit();
  if (!m_colorTarget) return;
  const unsigned index = m_colorTarget->row;
  const String text = ColorToString(color, false);
  m_rows[index].swatch->SetPropertyValue<uint32_t>("Fill Color", color);
  m_rows[index].edit->setText(text);
  applyPropertyValue(index, text);
}

/// The picker never writes into other windows or another property than those it was opened for.
void PropertyEditor::endOutdatedColorEdit() {
  if (!m_colorTarget || isShown(*m_colorTarget)) return;
  m_colorTarget.reset();
  m_pickerHost->hide();
}

// Key paths and images ------------------------------------------------------------------------------------

void PropertyEditor::keyPathButtonClicked(unsigned row) {
  if (row >= m_shown.size()) return;
  const std::shared_ptr<Native::PopupMenu> menu = buildKeyPathMenu(getCanvas(), row, String());
  if (menu) menu->popUp(getFrame()->getNativeView(), GetMouseScreenLocation());
}

std::shared_ptr<Native::PopupMenu> PropertyEditor::buildKeyPathMenu(Controller::KeyValueCoding* object,
                                                                    unsigned row, const String& prefix) {
  if (!object) return {};
  const std::shared_ptr<Native::PopupMenu> menu(Native::PlatformSupport::createPopupMenu());
  if (!menu) return {};
  for (const String& key : object->allKeys()) {
    const String path = prefix.IsEmpty() ? key : prefix + "." + key;
    const boost::any value = object->valueForKey(key);
    std::shared_ptr<Native::PopupMenu> submenu;
    if (const auto* const nested = boost::any_cast<Controller::KeyValueCoding*>(&value)) {
      submenu = buildKeyPathMenu(*nested, row, path);
      if (!submenu || submenu->getItemCount() == 0) continue;
    } else if (!fitsKeyPath(m_shown[row].name, value.type().name())) {
      continue;
    }
    menu->addItem(false, key, false, 0, 0, submenu, {}, {})
        ->connect(
            [this, target = targetOf(row), path] {
              if (isShown(target)) applyPropertyValue(target.row, path);
            },
            this);
    menu->setItemEnabled(menu->getItemCount() - 1, true);
  }
  return menu;
}

/// Whether every edited window can take such a value.
bool PropertyEditor::fitsKeyPath(const String& property, const char* valueType) const {
  const Windows windows = getEditedWindows();
  return std::all_of(windows.begin(), windows.end(), [&](const Window* window) {
    const PropertyRecord* const record = window->FindProperty(property);
    return !record || !record->targetType || record->targetType->IsEmpty() ||
           *record->targetType == valueType;
  });
}

void PropertyEditor::imageBrowseClicked(unsigned row) {
  if (row >= m_shown.size()) return;
  const Target target = targetOf(row);
  const checked_value<String> name = askForResource("Select Image file", "Images", ".png");
  if (!name || !isShown(target)) return;
  m_rows[row].edit->setText(*name);
  applyPropertyValue(row, *name);
}

}  // namespace UI
