#include "Canvas/UI/Widgets/Lists/ListBox.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Widgets/Containers/ScrollBar.h"

namespace UI {

namespace {

constexpr uint8_t kDimmedAlpha = 125;
constexpr unsigned kModifierFlags = kControlFlag | kShiftFlag | kCommandFlag;
constexpr unsigned kRowWheelFlags = kControlFlag | kShiftFlag;

}  // namespace

ListBox::ListBox(Frame* frame, Window* parent, const String& name, const checked_value<uint32_t>& normalText,
                 const checked_value<uint32_t>& selectedText,
                 const checked_value<uint32_t>& highlightBackground,
                 const checked_value<uint32_t>& selectionBackground, ScrollBar* horizontalBar,
                 ScrollBar* verticalBar, const checked_value<uint32_t>& normalBackground,
                 const checked_value<uint32_t>& highlightedText,
                 const checked_value<EllipsisMode>& ellipsisMode)
    : Window(frame, parent, name),
      m_colors{normalText,          selectedText,     highlightBackground,
               selectionBackground, normalBackground, highlightedText},
      m_ellipsisMode(ellipsisMode) {
  setLayoutSaveMode(kSave);
  m_scrollView = new ScrollView(frame, this, "Scroll View", ScrollView::kVerticalStack, ScrollView::kNever,
                                ScrollView::kAutomatic, horizontalBar, verticalBar);
  setRect(getRect().left, getRect().top, 200, 250);
  addProperties();
}

ListBox::~ListBox() {
  clear();
}

void ListBox::addProperties() {
  using namespace Util::PropertyType;
  AddStyledProperty<bool>("Icon On Left", kBool, false, [this] {
    m_iconOnLeft = GetProperty<bool>("Icon On Left").value_or(false);
    for (const auto& item : m_items) item->setIconOnLeft(m_iconOnLeft);
  });
  AddStyledProperty<bool>("Highlight Icon", kBool, true, [this] {
    m_highlightIcon = GetProperty<bool>("Highlight Icon").value_or(true);
    for (const auto& item : m_items) item->setHighlightIcon(m_highlightIcon);
  });
  AddStyledProperty<int>("Cell Height", kInt, 18, [this] {
    setCellHeight(static_cast<unsigned>(std::max(GetProperty<int>("Cell Height").value_or(0), 0)));
  });
  AddStyledProperty<int>("Cell Margin", kInt, 0, [this] {
    setCellMargin(static_cast<unsigned>(std::max(GetProperty<int>("Cell Margin").value_or(0), 0)));
  });
  AddStyledProperty<uint32_t>("Border Color", kColor, 0xFF000000,
                              [this] { setBorderColor(GetProperty<uint32_t>("Border Color")); });
  AddStyledProperty<uint32_t>("Divider Color", kColor, getColorProperty(), [this] {
    m_dividerColor = GetProperty<uint32_t>("Divider Color");
    for (const auto& item : m_items) item->setDividerColor(m_dividerColor);
  });
}

// Rows ----------------------------------------------------------------------------------------------------

void ListBox::addItem(const String& text, const checked_value<unsigned>& index) {
  insertItem(text, nullptr, index);
}

void ListBox::insertItem(const String& text, std::shared_ptr<DIBits> icon,
                         const checked_value<unsigned>& index) {
  const unsigned count = getItemCount();
  const unsigned position = std::min(index.value_or(count), count);
  if (m_selection && *m_selection >= position) m_selection = *m_selection + 1;
  if (m_anchor >= position && position < count) ++m_anchor;

  auto item = std::make_unique<ListBoxItem>(getFrame(), m_scrollView, String("ListBoxItem %1").Arg(count),
                                            text, m_font, std::move(icon), m_cellHeight, m_colors,
                                            m_cellMargin, m_ellipsisMode);
  item->setOwnedByParent(false);
  item->setIconOnLeft(m_iconOnLeft);
  item->setHighlightIcon(m_highlightIcon);
  item->setDividerColor(m_dividerColor);
  item->setRowEnabled(isEnabled());
  ListBoxItem* const row = item.get();
  m_items.insert(m_items.begin() + position, std::move(item));
  if (position == count)
    m_scrollView->appendWindow(row);
  else
    m_scrollView->insertWindow(position, row);
  invalidate();
}

void ListBox::removeItem(unsigned index) {
  if (index >= getItemCount()) return;
  if (m_selection == index)
    m_selection.reset();
  else if (m_selection && *m_selection > index)
    m_selection = *m_selection - 1;
  if (m_anchor > index) --m_anchor;
  const std::unique_ptr<ListBoxItem> removed = std::move(m_items[index]);
  m_items.erase(m_items.begin() + index);
  invalidate();
}

/// The scroll view forgets the rows first, so that it doesn't look for each of them.
void ListBox::clear() {
  m_selection.reset();
  m_anchor = 0;
  m_scrollView->removeAllWindows();
  while (!m_items.empty()) m_items.pop_back();
  invalidate();
}

String ListBox::getItemText(unsigned index) const {
  const ListBoxItem* const item = getItem(index);
  return item ? item->getText() : String();
}

std::vector<String> ListBox::getItemTexts() const {
  std::vector<String> texts;
  for (const auto& item : m_items) texts.push_back(item->getText());
  return texts;
}

checked_value<unsigned> ListBox::findItem(const String& text) const {
  const auto found =
      std::find_if(m_items.begin(), m_items.end(), [&](const auto& item) { return item->getText() == text; });
  if (found == m_items.end()) return {};
  return static_cast<unsigned>(found - m_items.begin());
}

void ListBox::setItemText(unsigned index, const String& text) {
  if (ListBoxItem* const item = getItem(index)) item->setText(text);
}
void ListBox::setItemIcon(unsigned index, std::shared_ptr<DIBits> icon) {
  if (ListBoxItem* const item = getItem(index)) item->setIcon(std::move(icon));
}
void ListBox::setItemToolTip(unsigned index, const String& text) {
  if (ListBoxItem* const item = getItem(index)) item->setToolTip(text);
}
void ListBox::setItemFont(unsigned index, unsigned font) {
  if (ListBoxItem* const item = getItem(index)) item->setFont(font);
}
void ListBox::setItemSelected(unsigned index, bool selected) {
  if (ListBoxItem* const item = getItem(index)) item->setSelected(selected);
}
bool ListBox::isItemSelected(unsigned index) const {
  const ListBoxItem* const item = getItem(index);
  return item && item->isSelected();
}
void ListBox::setItemHighlighted(unsigned index, bool highlighted) {
  if (ListBoxItem* const item = getItem(index)) item->setHighlighted(highlighted);
}
void ListBox::setItemMargin(unsigned index, unsigned margin) {
  if (ListBoxItem* const item = getItem(index)) item->setMargin(margin);
}
void ListBox::setAllItemsMargin(unsigned margin) {
  for (const auto& item : m_items) item->setMargin(margin);
}
void ListBox::setItemColor(unsigned index, const checked_value<uint32_t>& color) {
  if (ListBoxItem* const item = getItem(index)) item->setColorValue(color);
}
void ListBox::setItemNumber(unsigned index, const checked_value<uint32_t>& number) {
  if (ListBoxItem* const item = getItem(index)) item->setNumber(number);
}

void ListBox::setItemVisible(unsigned index, bool visible) {
  ListBoxItem* const item = getItem(index);
  if (!item) return;
  item->setListed(visible, m_cellHeight);
  m_scrollView->setWindowFlags(item, visible);
  invalidate();
}

// Look ----------------------------------------------------------------------------------------------------

void ListBox::setCellColors(const checked_value<uint32_t>& normalText,
                            const checked_value<uint32_t>& selectedText,
                            const checked_value<uint32_t>& highlightBackground,
                            const checked_value<uint32_t>& selectionBackground,
                            const checked_value<uint32_t>& normalBackground,
                            const checked_value<uint32_t>& highlightedText) {
  m_colors = {normalText,          selectedText,     highlightBackground,
              selectionBackground, normalBackground, highlightedText};
  for (const auto& item : m_items) item->setColors(m_colors);
}

void ListBox::setCellHeight(unsigned height) {
  m_cellHeight = height;
  for (const auto& item : m_items) item->setListed(item->isListed(), height);
  m_scrollView->relayout();
}

void ListBox::setCellMargin(unsigned margin) {
  m_cellMargin = margin;
  for (const auto& item : m_items) item->setCellMargin(margin);
}

void ListBox::setBorderColor(const checked_value<uint32_t>& color) {
  m_borderColor = color;
  invalidate();
}

void ListBox::setVerticalScrollBarPolicy(ScrollBarPolicy policy) {
  m_scrollView->setVerticalScrollBarPolicy(policy);
}
ListBox::ScrollBarPolicy ListBox::getVerticalScrollBarPolicy() const {
  return m_scrollView->getVerticalScrollBarPolicy();
}
bool ListBox::isVerticalScrollBarShown() const {
  const ScrollBar* const bar = m_scrollView->getVerticalScrollBar();
  return bar && bar->isVisible();
}

void ListBox::setMultiSelect(bool reportsRowWheel) {
  m_reportsRowWheel = reportsRowWheel;
  m_scrollView->setLeavesControlShiftWheel(reportsRowWheel);
}

void ListBox::setDimRowsAfterSelection(bool dim) {
  if (dim == m_dimsRowsAfterSelection) return;
  m_dimsRowsAfterSelection = dim;
  invalidate();
}

// Selection -----------------------------------------------------------------------------------------------

void ListBox::selectItem(unsigned index, bool scrollIntoView) {
  if (index >= getItemCount()) return;
  m_selection = index;
  if (scrollIntoView) scrollToItem();
  for (unsigned i = 0; i < getItemCount(); ++i) {
    m_items[i]->setSelected(i == index);
    if (m_dimsRowsAfterSelection) m_items[i]->setStateAlpha(i > index ? kDimmedAlpha : 255);
  }
}

void ListBox::selectItemByText(const String& text, bool scrollIntoView) {
  if (const checked_value<unsigned> index = findItem(text)) selectItem(*index, scrollIntoView);
}

void ListBox::clearSelection() {
  if (!m_selection || *m_selection >= getItemCount()) return;
  m_items[*m_selection]->setSelected(false);
  m_selection.reset();
}

void ListBox::setItemSelectedInMultipleMode(unsigned index, bool selected, bool scrollIntoView, bool notify) {
  if (!multipleSelection || index >= getItemCount()) return;
  m_items[index]->setSelected(selected);
  m_selection = index;
  m_anchor = index;
  if (scrollIntoView) scrollToItem();
  if (notify) selectionChanged(m_selection);
}

/// From the anchor to this row, which becomes the current one.
void ListBox::selectRange(unsigned last) {
  const unsigned first = std::min(m_anchor, getItemCount() - 1);
  for (unsigned i = 0; i < getItemCount(); ++i)
    m_items[i]->setSelected(m_items[i]->isListed() && i >= std::min(first, last) &&
                            i <= std::max(first, last));
  m_selection = last;
}

std::vector<unsigned> ListBox::getSelectedIndices() const {
  std::vector<unsigned> indices;
  if (!multipleSelection) {
    if (m_selection) indices.push_back(*m_selection);
    return indices;
  }
  for (unsigned i = 0; i < getItemCount(); ++i)
    if (m_items[i]->isSelected()) indices.push_back(i);
  return indices;
}

std::vector<ListBoxItem*> ListBox::getSelectedItems() const {
  std::vector<ListBoxItem*> items;
  for (const unsigned index : getSelectedIndices()) items.push_back(m_items[index].get());
  return items;
}

void ListBox::scrollToItem(const checked_value<unsigned>& index) {
  const checked_value<unsigned>& wanted = index ? index : m_selection;
  if (!wanted || *wanted >= getItemCount()) return;
  m_scrollView->scrollToShowWindow(m_items[*wanted].get());
  invalidate();
}

checked_value<unsigned> ListBox::hitTestItem(const Point& point) const {
  const Point inFrame{point.x + getFramePosition().x, point.y + getFramePosition().y};
  for (unsigned i = 0; i < getItemCount(); ++i)
    if (m_items[i]->isVisible() && m_items[i]->getFrameRect().contains(inFrame)) return i;
  return {};
}

void ListBox::editItem(const checked_value<unsigned>& index) {
  const checked_value<unsigned> wanted = index ? index : m_selection;
  if (!wanted || *wanted >= getItemCount()) return;
  scrollToItem(wanted);
  ListBoxItem* const item = m_items[*wanted].get();
  const String before = item->getText();
  const Rect rect = item->getFrameRect();
  const Point middle{rect.left + rect.width() / 2, rect.top + rect.height() / 2};

  // Meanwhile everything goes on: the editor may close, or the row may go.
  const WindowGuard self(this);
  const WindowGuard row(item);
  String text = before;
  const bool completed = Native::PlatformSupport::runInlineTextEditor(getFrame(), middle, text, rect.width(),
                                                                      m_refusedEditCharacters, false, 0);
  if (!self.isAlive()) return;
  const bool renamed = completed && row.isAlive() && text != before;
  if (renamed) item->setText(text);
  if (takesFocusOnClick) takeFocus();
  if (!self.isAlive()) return;
  invalidate();
  if (!renamed || !row.isAlive()) return;
  const auto place =
      std::find_if(m_items.begin(), m_items.end(), [&](const auto& each) { return each.get() == item; });
  itemRenamed(static_cast<unsigned>(place - m_items.begin()), before);
}

// Layout and drawing --------------------------------------------------------------------------------------

Rect ListBox::getContentRect() {
  return Rect::fromSize(0, 0, static_cast<int>(getWidth()), static_cast<int>(getHeight()));
}

void ListBox::layout() {
  m_scrollView->setRect(getContentRect());
}

void ListBox::enabledChanged() {
  for (const auto& item : m_items) item->setRowEnabled(isEnabled());
}

void ListBox::draw(DrawContext& context) {
  const Rect whole = Rect::fromSize(0, 0, static_cast<int>(getWidth()), static_cast<int>(getHeight()));
  context.fillRect(whole, DrawContext::kFill, getColorProperty(), getEffectiveAlpha());
  Window::draw(context);
  if (m_borderColor) context.fillRect(whole, DrawContext::kOutline, *m_borderColor, getEffectiveAlpha());
}

// Mouse ---------------------------------------------------------------------------------------------------

void ListBox::clickItem(unsigned index) {
  if (index >= getItemCount()) return;
  scrollToItem(index);
  const Rect row = m_items[index]->getFrameRect();
  const Point middle{row.left + row.width() / 2 - getFramePosition().x,
                     row.top + row.height() / 2 - getFramePosition().y};
  const WindowGuard self(this);
  leftMouseDown(middle, 0);
  if (self.isAlive()) leftMouseUp(middle, 0);
}

bool ListBox::leftMouseDown(const Point& point, unsigned) {
  if (m_items.empty()) return false;
  const WindowGuard self(this);
  if (takesFocusOnClick) takeFocus();
  if (!self.isAlive() || displayOnly) return true;
  const checked_value<unsigned> hit = hitTestItem(point);
  invalidate();
  if (!hit) return true;
  const int x = point.x - m_scrollView->getRect().left;
  if (m_iconOnLeft && x < static_cast<int>(m_items[*hit]->getIconSpace()))
    iconClicked(*hit);
  else
    selectByClick(*hit);
  return true;
}

void ListBox::selectByClick(unsigned index) {
  if (multipleSelection && IsCommandKeyDown()) {
    m_items[index]->setSelected(!m_items[index]->isSelected());
    m_selection = index;
    m_anchor = index;
  } else if (multipleSelection && IsShiftKeyDown()) {
    selectRange(index);
  } else {
    if (getSelectedIndices() == std::vector{index} && m_selection == index) return;
    selectItem(index, true);
    m_anchor = index;
  }
  scrollToItem();
  selectionChanged(m_selection);
}

bool ListBox::leftMouseUp(const Point&, unsigned) {
  if (getFrame()->getCapture() == this) getFrame()->releaseCapture();
  invalidate();
  return true;
}

bool ListBox::leftMouseDoubleClick(const Point& point, unsigned flags) {
  if (displayOnly) return true;
  const checked_value<unsigned> hit = hitTestItem(point);
  if (!hit || (multipleSelection && flags & kModifierFlags)) return leftMouseDown(point, flags);
  invalidate();
  itemDoubleClicked(*hit);
  return true;
}

bool ListBox::mouseMove(const Point&, unsigned) {
  return false;
}

/// The scroll view takes the other wheel events.
bool ListBox::mouseWheel(const Point& point, int delta, unsigned flags) {
  if (!m_reportsRowWheel || (flags & kRowWheelFlags) != kRowWheelFlags) return false;
  const checked_value<unsigned> hit = hitTestItem(point);
  if (hit && *hit > 0) rowWheel(*hit, static_cast<float>(delta) / kWheelNotch);
  return true;
}

// Keyboard ------------------------------------------------------------------------------------------------

/// In rows, or nothing for a key that moves none.
checked_value<int> ListBox::stepOfKey(unsigned key) const {
  const int cellHeight = static_cast<int>(std::max(m_cellHeight, 1u));
  const int page = static_cast<int>(getHeight()) / cellHeight;
  const int current = static_cast<int>(*m_selection);
  const int offset = m_scrollView->getOffset().y;
  switch (key) {
    case kKeyPageUp:
      return -page;
    case kKeyPageDown:
      return page;
    case kKeyEnd:
      return m_selection ? static_cast<int>(getItemCount()) - 1 - current
                         : (m_scrollView->getContentSize().height - offset) / cellHeight;
    case kKeyHome:
      return m_selection ? -current : -offset / cellHeight;
    case kKeyLeft:
    case kKeyUp:
      return -1;
    case kKeyRight:
    case kKeyDown:
      return 1;
    default:
      return {};
  }
}

/// So many listed rows further, or as far as there are any.
checked_value<unsigned> ListBox::findListedRow(const checked_value<unsigned>& from, int step) const {
  checked_value<unsigned> found = from;
  const int direction = step < 0 ? -1 : 1;
  int row = from ? static_cast<int>(*from) : -1;
  for (int left = std::abs(step); left > 0;) {
    row += direction;
    if (row < 0 || row >= static_cast<int>(getItemCount())) break;
    if (!m_items[static_cast<size_t>(row)]->isListed()) continue;
    found = static_cast<unsigned>(row);
    --left;
  }
  return found;
}

void ListBox::moveSelection(int step, bool extend) {
  const checked_value<unsigned> target = findListedRow(m_selection, m_selection ? step : 1);
  if (!target) return;
  const unsigned wanted = *target;
  if (m_selection && multipleSelection && extend) {
    selectRange(wanted);
    scrollToItem();
  } else {
    selectItem(wanted, true);
    m_anchor = wanted;
  }
}

bool ListBox::keyDown(unsigned key, unsigned flags, bool) {
  if (m_items.empty()) return false;
  const checked_value<int> step = stepOfKey(key);
  if (!step) return false;
  invalidate();
  if (displayOnly) {
    // The wheel may have left the list between two rows.
    const int distance =
        key == kKeyHome ? -m_scrollView->getOffset().y : *step * static_cast<int>(std::max(m_cellHeight, 1u));
    m_scrollView->scrollBy(0, distance);
    return true;
  }
  const checked_value<unsigned> before = m_selection;
  moveSelection(*step, flags & kShiftFlag);
  if (m_selection == before) return true;
  const WindowGuard self(this);
  selectionChanged(m_selection);
  if (self.isAlive()) keyStep(static_cast<unsigned>(*step));
  return true;
}

}  // namespace UI
