#include "plugin/Editor/ParamPanel.h"

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "Canvas/UI/Widgets/Containers/ScrollView.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "Canvas/UI/Widgets/Lists/SimpleComboBox.h"
#include "Canvas/UI/Widgets/Lists/SimpleComboBoxPopup.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "DSP/Elements/DSPSetImpl.h"
#include "DSP/Elements/Element.h"
#include "DSP/Elements/ParamSet.h"
#include "DSP/Elements/PresetMetadata.h"

namespace UI {

namespace {

constexpr uint32_t kBackground = 0xFF9090FF;
constexpr uint32_t kMissing = 0xFFB04000;
constexpr uint32_t kChanged = 0xFF40FF40;

/// By the values of `DSP::ParamSerialization`.
constexpr const char* kSerializations[] = {"Session", "Config File", "None"};
constexpr const char* kTypes[] = {"Float", "Bool", "Enum"};
constexpr const char* kEmptyCategory = "< empty >";

constexpr int kRowWidth = 680;
constexpr int kRowHeight = 35;

checked_value<unsigned> orderOf(const MultiText& text) {
  return text.getText().ToUInt();
}

void setColor(Window* window, uint32_t color) {
  window->SetPropertyValue<uint32_t>("Color", color);
}

void setShown(Window* window, bool shown) {
  if (shown)
    window->show();
  else
    window->hide();
}

bool designates(const DSP::ElementParamVariant& a, const DSP::ElementParamVariant& b) {
  if (a.index() != b.index()) return false;
  return std::visit(
      [&b](const auto& handle) { return handle == std::get<std::decay_t<decltype(handle)>>(b); }, a);
}

}  // namespace

// Building ------------------------------------------------------------------------------------------------

ParamPanel::ParamPanel(Frame* frame, Window* parent, DSP::DSPSetBase* dspSet, DSP::ParamSetBase* automatable,
                       Util::ConfigFile* preferences)
    : Window(frame, parent, "Param Panel"),
      m_preferences(preferences),
      m_scrollView(new ScrollView(frame, this, "ParamPanel ScrollView", ScrollView::kVerticalStack,
                                  ScrollView::kNever, ScrollView::kAutomatic)),
      m_automatableList(new ListBox(frame, this, "Automatable Params ListBox")),
      m_resetButton(new SimplePushButton(frame, this, "Reset PushButton", String("Reset"))),
      m_exportButton(
          new SimplePushButton(frame, this, "Export File PushButton", String("Export to File..."))),
      m_differenceText(new Text(frame, this, "Difference Count Text", "")) {
  m_automatableList->displayOnly = true;
  m_resetButton->clickedSignal.connect([this] { resetAll(); });
  m_exportButton->clickedSignal.connect([this] { exportToFile(); });
  setColor(m_differenceText, kChanged);

  const Preset::PresetMetadataBase* const metadata = dspSet->GetPresetMetadata();
  readCategories(metadata);
  {
    const ScrollView::LayoutSuspension suspension(*m_scrollView);
    for (const auto& [name, element] : dspSet->GetElements()) {
      for (const auto& [id, param] : element->GetParams())
        addParamRow(name, id, param, *automatable, metadata);
      if (element->GetExtraBytesSize() != 0) addExtraBytesRow(name, metadata);
    }
  }
  resetAll();
  setRect(getRect().left, getRect().top, 690, 510);
}

void ParamPanel::readCategories(const Preset::PresetMetadataBase* metadata) {
  if (metadata) m_categories.assign(metadata->GetNames().begin(), metadata->GetNames().end());
  for (unsigned index = 0; index < m_categories.size(); ++index) m_categoryIndex[m_categories[index]] = index;
  m_categories.push_back(kEmptyCategory);
}

unsigned ParamPanel::categoryOf(const checked_value<String>& name) const {
  const auto found = name ? m_categoryIndex.find(*name) : m_categoryIndex.end();
  return found == m_categoryIndex.end() ? emptyCategoryIndex() : found->second;
}

Window* ParamPanel::addRowWindow(const char* name) {
  auto* const window = new Window(getFrame(), m_scrollView, String(name).Arg(m_rows.size()));
  window->setRect(0, 0, kRowWidth, kRowHeight);
  m_rows.emplace_back();
  return window;
}

MultiText* ParamPanel::addText(Window* row, const char* name, const String& text, int x, unsigned wrapWidth) {
  auto* const window =
      new MultiText(getFrame(), row, String("Param %1 %2 Text").Arg(m_rows.size() - 1).Arg(name), text,
                    DEFAULTFONT_NORMAL, wrapWidth == 0);
  window->moveAnchored(x, 0, 0);
  if (wrapWidth != 0) {
    window->setWidth(wrapWidth);
    window->fitHeightToLines(2);
  }
  return window;
}

SimpleComboBox* ParamPanel::addCategoryBox(Window* row) {
  const unsigned index = static_cast<unsigned>(m_rows.size()) - 1;
  auto* const box = new SimpleComboBox(
      getFrame(), row, String("Param %1 Preset Category ComboBox").Arg(index), "", ComboBox::kOwnPopup);
  box->setPopup(new SimpleComboBoxPopup(box->getPopupHostWindow(), box));
  box->setItems(m_categories);
  box->moveAnchored(570, 0, 0);
  box->itemChosen.connect([this, index] { updateRow(index); });
  return box;
}

void ParamPanel::addParamRow(const String& element, const String& id, const DSP::ElementParamVariant& param,
                             const DSP::ParamSetBase& automatable,
                             const Preset::PresetMetadataBase* metadata) {
  const unsigned index = static_cast<unsigned>(m_rows.size());
  Window* const window = addRowWindow("Param %1 Window");
  ParamRow& row = m_rows.back();
  row.elementID = addText(window, "Element ID", element, 0);
  row.paramID = addText(window, "Param ID", id, 110, 105);
  row.type = addText(window, "Type", kTypes[param.index()], 220);

  row.serialization =
      new SimplePushButton(getFrame(), window, String("Param %1 Serialization Type Button").Arg(index));
  row.serialization->setRect(290, 0, 60, 20);
  row.serialization->acceptsRightClick = true;
  row.serialization->clickedSignal.connect([this, index] { cycleSerialization(index, true); });
  row.serialization->rightClickedSignal.connect([this, index] { cycleSerialization(index, false); });

  row.order = addText(window, "Automation Order", "", 390);
  row.order->setRect(390, 0, 30, row.elementID->getHeight());
  row.order->setEnabled(true);
  row.order->doubleClicked.connect([this, index] { editAutomationOrder(index); });
  row.name = addText(window, "Automation Name", "", 430);
  row.name->setRect(430, 0, 130, row.elementID->getHeight());
  row.name->setEnabled(true);
  row.name->doubleClicked.connect([this, index] { editAutomationName(index); });
  // The mouse passes through it to the name below.
  row.noAutomation = addText(window, "No Automation", "< not automatable >", 430);
  setColor(row.noAutomation, kMissing);
  row.category = addCategoryBox(window);
  m_scrollView->insertWindow(index, window);

  row.definedSerialization = static_cast<unsigned>(DSP::GetParamInfo(param).GetSerialization());
  for (const DSP::ParamSetEntry& entry : automatable.GetEntries()) {
    if (!designates(entry.handle, param)) continue;
    row.definedOrder = ++m_automatableCount;
    row.definedName = entry.hostName;
    break;
  }
  const bool hasCategory = metadata && row.definedSerialization == kSaved;
  row.definedCategory = categoryOf(hasCategory ? metadata->Get(element, id) : checked_value<String>());
}

void ParamPanel::addExtraBytesRow(const String& element, const Preset::PresetMetadataBase* metadata) {
  Window* const window = addRowWindow("ExtraBytes %1 Window");
  ParamRow& row = m_rows.back();
  row.elementID = addText(window, "Element ID", element, 0);
  row.type = addText(window, "Type", "ExtraBytes", 220);
  row.category = addCategoryBox(window);
  m_scrollView->insertWindow(static_cast<unsigned>(m_rows.size()) - 1, window);
  row.definedCategory = categoryOf(metadata ? metadata->Get(element) : checked_value<String>());
}

// Look ----------------------------------------------------------------------------------------------------

void ParamPanel::draw(DrawContext& context) {
  struct Header {
    int x;
    const char* text;
  };
  constexpr Header kHeaders[] = {{5, "Element ID"},
                                 {115, "Param ID"},
                                 {225, "Type"},
                                 {295, "Serialization"},
                                 {395, "Order"},
                                 {435, "Automation Name"},
                                 {575, "Preset Category"},
                                 {700, "Automatable Params"}};
  const int width = static_cast<int>(getWidth());
  const int height = static_cast<int>(getHeight());
  context.fillRect({0, width - 1, 0, height - 1}, 1, kBackground, 255);
  Font& font = *getCanvas()->getFont();
  for (const Header& header : kHeaders) context.drawText(font, {header.x, 5}, header.text, kBlack, 255);
  context.drawLine({0, 25}, {width, 25}, kBlack, false, 255);
  context.drawLine({290, 26}, {290, height - 40}, kBlack, false, 255);
  context.drawLine({0, height - 40}, {width, height - 40}, kBlack, false, 255);
  Window::draw(context);
}

void ParamPanel::layout() {
  const int width = static_cast<int>(getWidth());
  const int height = static_cast<int>(getHeight());
  const auto placeAboveBottom = [height](Window* window, int x, int distance) {
    window->moveAnchored(x, height - distance, 2);
  };
  m_scrollView->setRect(5, 30, 690, height - 70);
  const int listLeft = m_scrollView->getRect().right + 6;
  m_automatableList->setRect(listLeft, 30, width - listLeft, height - 70);
  placeAboveBottom(m_resetButton, 10, 10);
  placeAboveBottom(m_exportButton, m_resetButton->getRect().right + 21, 10);
  placeAboveBottom(m_differenceText, m_exportButton->getRect().right + 31, 15);
}

// Changes -------------------------------------------------------------------------------------------------

void ParamPanel::resetAll() {
  m_automatableCount = 0;
  for (unsigned index = 0; index < m_rows.size(); ++index) {
    const ParamRow& row = m_rows[index];
    if (!row.isExtraBytes()) {
      row.serialization->setCaptionText(kSerializations[row.definedSerialization]);
      row.order->setText(row.definedOrder ? String::Number(*row.definedOrder) : String());
      row.name->setText(row.definedName);
      if (row.definedOrder) ++m_automatableCount;
    }
    row.category->setSelectedIndex(row.definedCategory);
    updateRow(index);
  }
  refreshAutomatableList();
}

unsigned ParamPanel::serializationOf(const ParamRow& row) {
  if (row.isExtraBytes()) return kSaved;
  const String caption = row.serialization->getCaptionText();
  return caption == kSerializations[0] ? 0 : caption == kSerializations[1] ? 1 : 2;
}

bool ParamPanel::isAutomatable(unsigned index) const {
  if (index >= m_rows.size() || m_rows[index].isExtraBytes()) return false;
  const ParamRow& row = m_rows[index];
  return serializationOf(row) == kSaved && !row.name->getText().IsEmpty();
}

template <typename Change>
void ParamPanel::changeAutomation(unsigned index, Change change) {
  const bool was = isAutomatable(index);
  change(m_rows[index]);
  const bool is = isAutomatable(index);
  if (was && !is) removeFromAutomation(index);
  if (is && !was) appendToAutomation(index);
  updateRow(index);
  refreshAutomatableList();
}

void ParamPanel::cycleSerialization(unsigned index, bool forward) {
  if (index >= m_rows.size()) return;
  changeAutomation(index, [forward](const ParamRow& row) {
    const unsigned next = (serializationOf(row) + (forward ? 1 : 2)) % 3;
    row.serialization->setCaptionText(kSerializations[next]);
  });
}

void ParamPanel::editAutomationName(unsigned index) {
  if (index >= m_rows.size()) return;
  String name = m_rows[index].name->getText();
  if (!editText(*m_rows[index].name, name, 200)) return;
  changeAutomation(index, [&name](const ParamRow& row) { row.name->setText(name); });
}

void ParamPanel::editAutomationOrder(unsigned index) {
  if (index >= m_rows.size() || !orderOf(*m_rows[index].order)) return;
  String text = m_rows[index].order->getText();
  if (!editText(*m_rows[index].order, text, 40)) return;
  const checked_value<int> typed = text.ToInt();
  if (!typed || text.Trimmed().IsEmpty()) return;
  // Negative numbers count as very large ones.
  const unsigned order = *typed == 0 ? 1 : std::min(static_cast<unsigned>(*typed), m_automatableCount);
  moveAutomationOrder(index, order);
  refreshAutomatableList();
}

/// False when the user called it off, or the panel is gone.
bool ParamPanel::editText(const Window& over, String& text, int width) {
  const WindowGuard self(this);
  const Rect area = over.getFrameRect();
  const Point centre{area.left + area.width() / 2, area.top + area.height() / 2};
  return Native::PlatformSupport::runInlineTextEditor(getFrame(), centre, text, width, {}, false, 0) &&
         self.isAlive();
}

void ParamPanel::shiftOrders(unsigned first, unsigned last, int difference) {
  for (unsigned index = 0; index < m_rows.size(); ++index) {
    if (m_rows[index].isExtraBytes()) continue;
    const checked_value<unsigned> order = orderOf(*m_rows[index].order);
    if (!order || *order < first || *order > last) continue;
    m_rows[index].order->setText(String::Number(static_cast<int>(*order) + difference));
    updateRow(index);
  }
}

void ParamPanel::moveAutomationOrder(unsigned index, unsigned order) {
  const checked_value<unsigned> old = orderOf(*m_rows[index].order);
  if (!old) return;
  if (*old <= order)
    shiftOrders(*old + 1, order, -1);
  else
    shiftOrders(order, *old - 1, 1);
  m_rows[index].order->setText(String::Number(order));
  updateRow(index);
}

void ParamPanel::removeFromAutomation(unsigned index) {
  const checked_value<unsigned> old = orderOf(*m_rows[index].order);
  if (m_automatableCount == 0 || !old) return;
  m_rows[index].order->setText("");
  shiftOrders(*old + 1, m_automatableCount, -1);
  --m_automatableCount;
}

void ParamPanel::appendToAutomation(unsigned index) {
  m_rows[index].order->setText(String::Number(++m_automatableCount));
}

// Showing the state ---------------------------------------------------------------------------------------

void ParamPanel::updateRow(unsigned index) {
  if (index >= m_rows.size()) return;
  ParamRow& row = m_rows[index];
  const checked_value<unsigned>& category = row.category->getSelectedIndex();
  const bool otherCategory = !category || *category != row.definedCategory;
  row.category->setBorderColor(otherCategory ? kChanged : kGrey);
  setColor(row.category, category && *category != emptyCategoryIndex() ? kWhite : kMissing);
  row.differenceCount = otherCategory;

  if (!row.isExtraBytes()) {
    const unsigned serialization = serializationOf(row);
    const String name = row.name->getText();
    const checked_value<unsigned> order = name.IsEmpty() ? checked_value<unsigned>() : orderOf(*row.order);
    const bool otherSerialization = serialization != row.definedSerialization;
    const bool otherName = !(name == row.definedName);
    const bool otherOrder = !(order == row.definedOrder);
    row.serialization->setColorFillOff(otherSerialization ? kChanged : kGrey);
    setColor(row.name, otherName ? kChanged : kBlack);
    setColor(row.order, otherOrder ? kChanged : kBlack);

    // Only what is saved with the project can be automated and belongs to presets.
    const bool saved = serialization == kSaved;
    setShown(row.name, saved);
    setShown(row.order, saved);
    setShown(row.noAutomation, saved && name.IsEmpty());
    setShown(row.category, saved);
    row.differenceCount =
        saved ? otherSerialization + otherName + otherOrder + otherCategory : otherSerialization;
  }
  updateDifferenceCount();
}

void ParamPanel::updateDifferenceCount() {
  unsigned total = 0;
  for (const ParamRow& row : m_rows) total += row.differenceCount;
  m_differenceText->setText(total == 0 ? String()
                                       : String("%1 difference%2").Arg(total).Arg(total == 1 ? "" : "s"));
}

void ParamPanel::refreshAutomatableList() {
  std::map<unsigned, String> names;
  for (unsigned index = 0; index < m_rows.size(); ++index) {
    if (!isAutomatable(index)) continue;
    if (const checked_value<unsigned> order = orderOf(*m_rows[index].order))
      names[*order] = m_rows[index].name->getText();
  }
  m_automatableList->clear();
  for (const auto& [order, name] : names) {
    if (order >= 1 && order <= m_automatableCount)
      m_automatableList->addItem(String("%1  %2").Arg(order).Arg(name));
  }
}

}  // namespace UI
