#include "Canvas/UI/Widgets/ComboBox.h"

#include <algorithm>
#include <cmath>

#include "Canvas/UI/Basics/DisplayQueries.h"
#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Cursor.h"
#include "Canvas/UI/Core/DefaultWidgetCreators.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Native/PopupMenu.h"
#include "Canvas/UI/Widgets/ComboBoxPopup.h"
#include "Canvas/UI/Widgets/ScrollBar.h"
#include "Canvas/UI/Widgets/ScrollView.h"
#include "Canvas/UI/Widgets/Text.h"
#include "qBBase/Util/ScopedValue.h"

namespace UI {

namespace {

constexpr uint32_t kDefaultBorderColor = 0xFF888888;
/// The mouse has to move so far, in pixels, before a press counts as a drag.
constexpr float kDragDistance = 3.0f;

Point operator+(const Point& a, const Point& b) {
  return {a.x + b.x, a.y + b.y};
}
Point operator-(const Point& a, const Point& b) {
  return {a.x - b.x, a.y - b.y};
}

/// Texts like "inf" are no values here.
checked_value<float> toNumber(const String& text) {
  const checked_value<float> number = text.ToFloat();
  return number && std::isfinite(*number) ? number : checked_value<float>();
}

bool isInside(const Window* window, const Point& point) {
  return Rect::fromSize(0, 0, static_cast<int>(window->getWidth()), static_cast<int>(window->getHeight()))
      .contains(point);
}

}  // namespace

// Construction --------------------------------------------------------------------------------------------

ComboBox::ComboBox(Frame* frame, Window* parent, const String& name, const String& label,
                   Controller::EnumParam* param, const checked_value<uint32_t>& borderColor,
                   PopupCreation popupCreation)
    : Window(frame, parent, name), ParamView<unsigned>(this, param) {
  commonInit(label, borderColor, popupCreation, kReadsParam);
}

ComboBox::ComboBox(Frame* frame, Window* parent, const String& name, const String& label,
                   const String& keyPath, const checked_value<uint32_t>& borderColor,
                   PopupCreation popupCreation)
    : Window(frame, parent, name), ParamView<unsigned>(this, keyPath) {
  commonInit(label, borderColor, popupCreation, kReadsParam);
}

ComboBox::ComboBox(Frame* frame, Window* parent, const String& name, Does_initDerivedParamView readsParam,
                   const String& label, Controller::EnumParam* param)
    : Window(frame, parent, name), ParamView<unsigned>(this, param) {
  commonInit(label, {}, kDefaultPopup, readsParam);
}

ComboBox::ComboBox(Frame* frame, Window* parent, const String& name, Does_initDerivedParamView readsParam,
                   const String& label, const String& keyPath)
    : Window(frame, parent, name), ParamView<unsigned>(this, keyPath) {
  commonInit(label, {}, kDefaultPopup, readsParam);
}

void ComboBox::commonInit(const String& label, const checked_value<uint32_t>& borderColor,
                          PopupCreation popupCreation, Does_initDerivedParamView readsParam) {
  setLayoutSaveMode(kSave);
  m_borderColor = borderColor.value_or(kDefaultBorderColor);
  if (!label.IsEmpty()) ComboBox::setLabelText(label);
  SetPropertyValue<uint32_t>("Color", 0xFFFFFFFF);
  AddStyledProperty<uint32_t>("Border Color", Util::PropertyType::kColor, m_borderColor, [this] {
    m_borderColor = GetProperty<uint32_t>("Border Color").value_or(m_borderColor);
    invalidate();
  });
  AddStyledProperty<String>("Label Text", Util::PropertyType::kString, label,
                            [this] { setLabelText(GetProperty<String>("Label Text").value_or(String())); });
  if (readsParam == kReadsParam && hasParam()) ParamView<unsigned>::updateFromParam();

  createPopupWindow(borderColor);
  if (popupCreation != kOwnPopup)
    setPopup(getCanvas()->getWidgetCreators().createComboBoxPopup(m_popupHostWindow.get(), this));
  setRect(getRect().left, getRect().top, 100, 20);
  resetRequested.connect([this] { selectDefaultItem(); });
}

/// The native side of the window is made when the list opens.
void ComboBox::createPopupWindow(const checked_value<uint32_t>& borderColor) {
  m_popupHostWindow.reset(
      Native::PlatformSupport::createHostWindow(getCanvas(), "ComboBox Popup Host Window", nullptr, nullptr));
  if (!m_popupHostWindow) return;
  m_popupScrollView =
      new ScrollView(m_popupHostWindow->getFrame(), nullptr, "Popup Scroll View", ScrollView::kFree,
                     ScrollView::kNever, ScrollView::kAutomatic, nullptr, nullptr, borderColor);
  m_popupScrollView->setRect(0, 0, 30, 30);
}

/// The list goes with its host window. It must not report its end to what is half destroyed.
ComboBox::~ComboBox() {
  if (m_popup) m_popup->setOpen(false);
}

// Items ---------------------------------------------------------------------------------------------------

void ComboBox::setItems(const std::vector<String>& texts) {
  m_items.clear();
  m_items.reserve(texts.size());
  for (const String& text : texts) m_items.push_back({text, {}});
  m_selected.reset();
  invalidate();
}

void ComboBox::addItem(const String& text, const checked_value<float>& value) {
  m_items.push_back({text, value});
}

void ComboBox::insertItem(unsigned index, const String& text, const checked_value<float>& value) {
  if (index > m_items.size()) return;
  m_items.insert(m_items.begin() + index, {text, value});
  if (m_selected && *m_selected >= index) m_selected = *m_selected + 1;
}

void ComboBox::setItem(unsigned index, const String& text, const checked_value<float>& value) {
  if (index >= m_items.size()) return;
  m_items[index] = {text, value};
  if (m_selected == checked_value<unsigned>(index)) invalidate();
}

void ComboBox::removeItem(unsigned index) {
  if (index >= m_items.size()) return;
  m_items.erase(m_items.begin() + index);
  if (!m_selected || *m_selected < index) return;
  if (*m_selected > index) {
    m_selected = *m_selected - 1;
    return;
  }
  m_selected.reset();
  invalidate();
}

void ComboBox::clearItems() {
  m_items.clear();
  m_selected.reset();
  m_customText = String();
  invalidate();
}

String ComboBox::getItemText(unsigned index) const {
  return index < m_items.size() ? m_items[index].text : String();
}

checked_value<float> ComboBox::getItemValue(unsigned index) const {
  return index < m_items.size() ? m_items[index].value : checked_value<float>();
}

void ComboBox::setItemColors(const std::vector<uint32_t>& colors) {
  if (colors.size() == m_items.size()) m_itemColors = colors;
}

// Selection -----------------------------------------------------------------------------------------------

void ComboBox::setSelectedIndex(const checked_value<unsigned>& index) {
  if (index == m_selected || (index && *index >= m_items.size())) return;
  m_selected = index;
  if (index && hasParam() && m_writesParam) {
    const WindowGuard self(this);
    getParam()->SetValueAsEdit(getParam()->GetRange().min + *index);
    if (!self.isAlive()) return;
  }
  invalidate();
}

void ComboBox::onPopupItemChosen(unsigned index) {
  if (m_choosing) return;
  const WindowGuard self(this);
  setSelectedIndex(index);
  if (!self.isAlive()) return;

  // Handlers may throw, or destroy the combo box.
  struct ChoosingScope {
    ComboBox& comboBox;
    const WindowGuard& self;
    ~ChoosingScope() {
      if (self.isAlive()) comboBox.m_choosing = false;
    }
  };
  {
    m_choosing = true;
    const ChoosingScope scope{*this, self};
    itemChosen();
    if (self.isAlive()) itemChosenIndex(index);
    if (self.isAlive()) changeCompleted();
  }
  if (self.isAlive()) announceSelection();
}

void ComboBox::announceSelection() {
  const String prefix = getUndoPrefix();
  if (prefix.IsEmpty() || !m_selected || *m_selected >= m_items.size()) return;
  KeyboardMessage(String("%1: %2").Arg(prefix).Arg(m_items[*m_selected].text));
}

String ComboBox::getSelectedText() const {
  return m_selected ? getItemText(*m_selected) : m_customText;
}

void ComboBox::setCustomText(const String& text) {
  if (text == m_customText) return;
  m_customText = text;
  if (!m_selected) invalidate();
}

void ComboBox::showCustomText(const String& text) {
  setSelectedIndex({});
  setCustomText(text);
}

checked_value<float> ComboBox::getSelectedValue() const {
  if (m_selected && getItemValue(*m_selected)) return getItemValue(*m_selected);
  return toNumber(getSelectedText());
}

checked_value<unsigned> ComboBox::findItemByValue(float value) const {
  const auto found = std::find_if(m_items.begin(), m_items.end(), [&](const Item& item) {
    if (item.value && *item.value == value) return true;
    const checked_value<float> number = toNumber(item.text);
    return number && *number == value;
  });
  if (found == m_items.end()) return {};
  return static_cast<unsigned>(found - m_items.begin());
}

void ComboBox::setSelectedValue(float value) {
  if (!std::isfinite(value)) return;
  if (const checked_value<unsigned> index = findItemByValue(value))
    setSelectedIndex(index);
  else
    showCustomText(String("%1").Arg(value, m_decimals, 'f'));
}

void ComboBox::setValueText(const String& text) {
  const checked_value<float> value = toNumber(text);
  if (!value) return;
  if (const checked_value<unsigned> index = findItemByValue(*value))
    setSelectedIndex(index);
  else
    showCustomText(text);
}

bool ComboBox::selectItemByText(const String& text) {
  const auto found = std::find_if(m_items.begin(), m_items.end(), [&](const Item& item) {
    return !item.text.IsEmpty() && item.text.Find(text.CStr(), 0, false);
  });
  if (found == m_items.end()) return false;
  onPopupItemChosen(static_cast<unsigned>(found - m_items.begin()));
  return true;
}

void ComboBox::selectDefaultItem() {
  if (m_defaultItem && m_defaultItem != m_selected && *m_defaultItem < m_items.size())
    onPopupItemChosen(*m_defaultItem);
}

// The parameter -------------------------------------------------------------------------------------------

void ComboBox::setEnumParam(Controller::EnumParam* param) {
  setParam(param);
}

void ComboBox::updateFromParam() {
  if (!hasParam()) return;
  const Controller::EnumParam* const param = getParamConst();
  const value_range<unsigned> range = param->GetRange();
  if (range.min > range.max) return;
  const unsigned defaultItem = param->GetDefault() - range.min;
  if (!m_defaultItem) m_defaultItem = defaultItem;
  clearItems();
  const unsigned last = range.max - range.min;
  m_items.reserve(size_t{last} + 1);
  for (unsigned index = 0;; ++index) {
    addItem(param->GetValueName(range.min + index));
    if (index == last) break;
  }
  // The current value follows, by `onParamValueChanged`.
  m_selected = defaultItem;
}

/// Notices of a parameter may come late. Writing back what it has left behind would undo its newer value.
void ComboBox::onParamValueChanged(unsigned value) {
  if (!hasParam()) return;
  const value_range<unsigned> range = getParamConst()->GetRange();
  if (range.min > range.max) return;
  const WindowGuard self(this);
  m_writesParam = getParamConst()->GetValue() == value;
  setSelectedIndex(value - range.min);
  if (self.isAlive()) m_writesParam = true;
}

// Label ---------------------------------------------------------------------------------------------------

void ComboBox::setLabelText(const String& text) {
  if (!m_label) {
    m_label = new Text(getFrame(), getParent(), String("%1 Label Text").Arg(GetName()), String());
    m_label->setToolTipSource(this);
    if (!isVisible()) m_label->hide();
  }
  m_label->setText(text);
  layout();
}

String ComboBox::getLabelText() const {
  return m_label ? m_label->getText() : String();
}

unsigned ComboBox::getLabelChildWidth() const {
  return m_label ? m_label->getWidth() : 0;
}

void ComboBox::setLabelGap(unsigned gap) {
  m_labelGap = gap;
  layout();
}

void ComboBox::setLabelOffset(const Point& offset) {
  m_labelOffset = offset;
  layout();
}

void ComboBox::layout() {
  if (!m_label) return;
  const int width = static_cast<int>(m_label->getWidth());
  const int height = static_cast<int>(m_label->getHeight());
  m_label->setRect(getRect().left - static_cast<int>(m_labelGap) - width + m_labelOffset.x,
                   getRect().top + (static_cast<int>(getHeight()) - height) / 2 + m_labelOffset.y,
                   m_label->getWidth(), m_label->getHeight());
}

void ComboBox::shown() {
  if (m_label) m_label->show();
}

void ComboBox::hidden() {
  if (m_label) m_label->hide();
}

// Look ----------------------------------------------------------------------------------------------------

void ComboBox::setTextInset(unsigned inset) {
  m_textInset = inset;
  invalidate();
}

void ComboBox::setTextVerticalOffset(int offset) {
  m_textVerticalOffset = offset;
  invalidate();
}

void ComboBox::setBorderColor(uint32_t color) {
  SetPropertyValue<uint32_t>("Border Color", color);
}

int ComboBox::getMaxItemTextWidth() {
  Font* const font = getCanvas()->getFont(DEFAULTFONT_NORMAL);
  if (m_items.empty() || !font) return 0;
  int width = 0;
  for (const Item& item : m_items)
    width = std::max(width, font->measureText(item.text, getFrame()->getScaleFactor()));
  return width + 2 * static_cast<int>(m_textInset);
}

void ComboBox::draw(DrawContext& context) {
  const int height = static_cast<int>(getHeight());
  context.fillRect({0, static_cast<int>(getWidth()) - 1, 0, height - 1}, 0, m_borderColor,
                   m_borderColor >> 24);
  Font* const font = getCanvas()->getFont(DEFAULTFONT_NORMAL);
  if (!font) return;
  const Point point{static_cast<int>(m_textInset),
                    (height - font->getLineHeight()) / 2 + m_textVerticalOffset};
  context.drawText(*font, point, getSelectedText(), getColorProperty(), getEffectiveAlpha());
}

// The list ------------------------------------------------------------------------------------------------

void ComboBox::setPopup(ComboBoxPopup* popup) {
  m_popup = popup;
  if (!popup || !m_popupScrollView) return;
  popup->setParent(m_popupScrollView, nullptr);
  m_popupScrollView->insertWindowAt(m_popupScrollView->getWindowCount(), popup, {0, 0}, true);
  connectPopup();
}

void ComboBox::connectPopup() {
  m_popupHostWindow->getFrame()->setDrawingEnabled(true);
  m_popup->itemChosen.connectMember(this, &ComboBox::onPopupItemChosen);
  m_popupHostWindow->resignedKey.connectMember(m_popup, &ComboBoxPopup::dismiss);
}

bool ComboBox::isPopupOpen() const {
  return m_popup && m_popup->isOpen();
}

checked_value<unsigned> ComboBox::getPopupScrollBarWidth() const {
  const ScrollBar* const bar = m_popupScrollView ? m_popupScrollView->getVerticalScrollBar() : nullptr;
  return bar && bar->isVisible() ? checked_value<unsigned>(bar->getWidth()) : checked_value<unsigned>();
}

void ComboBox::setNativeMenuMode(bool native) {
  m_nativeMenuMode = native;
  if (native) m_nativeMenu.reset(Native::PlatformSupport::createPopupMenu());
}

void ComboBox::accessibilityPress() {
  if (!isPopupOpen() && isEnabledUpTo(nullptr)) keyDown(kKeyEnter, 0, false);
}

void ComboBox::openPopup(const Point& point, bool openedByPress) {
  if (m_items.empty()) return;
  if (m_nativeMenuMode && m_nativeMenu) {
    openNativeMenu();
    return;
  }
  if (!m_popup || !m_popupHostWindow || m_popupHostWindow->isClosing()) return;

  const Rect rect = placePopup(sizePopup());
  m_popupScrollView->setSize(static_cast<unsigned>(rect.width()), static_cast<unsigned>(rect.height()));
  m_popup->setHighlightedIndex(m_selected);
  m_popup->scrollToHighlight();
  m_popup->setOpen(true);
  m_pressPoint = point;
  m_dragOrigin = openedByPress ? checked_value<Point>(point) : checked_value<Point>();
  m_enteredPopup = false;
  m_dragged = false;

  const WindowGuard self(this);
  showPopupWindow(rect);
  if (!self.isAlive()) return;
  if (openedByPress) getFrame()->setCapture(this);
  invalidate();
}

/// The menu is filled anew each time, as the items may have changed in any way.
void ComboBox::openNativeMenu() {
  m_nativeMenu->clear();
  for (unsigned index = 0; index < getItemCount(); ++index) {
    const bool checked = m_selected == checked_value<unsigned>(index);
    // A single '&' would mark a letter.
    m_nativeMenu->addItem(false, getItemText(index).Replace("&", "&&"), checked, 0, 0, nullptr, {}, {});
  }
  const Point below =
      getFrame()->getScreenOrigin() + getFramePosition() + Point{0, static_cast<int>(getHeight())};
  const WindowGuard self(this);
  const checked_value<unsigned> chosen = m_nativeMenu->popUp(getFrame()->getNativeView(), below);
  if (chosen && self.isAlive()) onPopupItemChosen(*chosen);
}

/// Sizes the list and the view that scrolls it, and answers the size of the view. A list that needs a scroll
/// bar has room for it only once the bar is there.
Size ComboBox::sizePopup() {
  Size content;
  for (int pass = 0; pass < 2; ++pass) {
    const Size needed = m_popup->getContentSize();
    if (needed == content) break;
    content = needed;
    m_popup->setSize(static_cast<unsigned>(content.width), static_cast<unsigned>(content.height));
    m_popupScrollView->setSize(static_cast<unsigned>(content.width),
                               static_cast<unsigned>(std::min(content.height, getMaxPopupHeight())));
    m_popupScrollView->setContentSize(content);
  }
  return {content.width, std::min(content.height, getMaxPopupHeight())};
}

/// In screen coordinates: below the box, or above it where the display ends.
Rect ComboBox::placePopup(const Size& size) {
  const Point corner = getFrame()->getScreenOrigin() + getFramePosition() + m_popup->getPopupOffset();
  Rect rect = Rect::fromSize(corner.x, corner.y, size.width, size.height);
  if (rect.bottom > GetScreenRectForRect(rect).bottom)
    rect = rect.movedBy(0, -(static_cast<int>(getHeight()) + 1) - (rect.height() - 1));
  return ConstrainRectToScreen(rect);
}

void ComboBox::showPopupWindow(const Rect& rect) {
  Native::HostWindow& hostWindow = *m_popupHostWindow;
  Frame& popupFrame = *hostWindow.getFrame();
  if (hostWindow.getNativeView()) {
    hostWindow.setFrameRect(rect.left, rect.top, rect.width(), rect.height());
  } else {
    HostWindowStyle style;
    style.borderless = true;
    hostWindow.create(getFrame()->getNativeView(), nullptr, String("%1 Popup").Arg(GetName()), rect, false,
                      true, style, true);
    popupFrame.setRuntimeDesignPrevented(getFrame()->isRuntimeDesignPrevented());
    Native::PlatformSupport::makePopupPanel(&hostWindow);
  }
  popupFrame.activateHostWindow();
  popupFrame.setFocus(m_popup);
  onPopupOpened();
  m_popup->onOpened();
  hostWindow.bringToFront(true, true);
  if (Native::HostWindow* const own = getFrame()->getHostWindow()) {
    ComboBoxPopup* const popup = m_popup;
    m_ownWindowGone =
        own->aboutToDestroyNative.connect([popup](Native::HostWindow*) { popup->dismiss(); }, popup);
  }
}

// Mouse ---------------------------------------------------------------------------------------------------

Point ComboBox::mouseInWindow() const {
  return getFrame()->getMouseLocation() - getFramePosition();
}

Point ComboBox::toPopup(const Point& point) const {
  return getFrame()->getScreenOrigin() + getFramePosition() + point - m_popup->getFrame()->getScreenOrigin() -
         m_popup->getFramePosition();
}

bool ComboBox::isHeld() const {
  return getFrame()->getCapture() == this;
}

bool ComboBox::hasDraggedSincePress() {
  if (!m_pressPoint) return false;
  if (!m_dragged) m_dragged = distance(*m_pressPoint, mouseInWindow()) >= kDragDistance;
  return m_dragged;
}

bool ComboBox::leftMouseDown(const Point& point, unsigned) {
  const WindowGuard self(this);
  if (m_takesFocusOnClick) getFrame()->setFocus(this);
  if (!self.isAlive()) return true;
  if (IsOptionKeyDown())
    resetRequested();
  else if (m_editable && getPopupAnchorRect().contains(point))
    editByPress();
  else if (isPopupOpen())
    m_popup->dismiss();
  else
    openPopup(point, true);
  return true;
}

void ComboBox::editByPress() {
  const WindowGuard self(this);
  String text;
  if (!editTextInline(text, getSelectedText()) || !self.isAlive()) return;
  const auto found =
      std::find_if(m_items.begin(), m_items.end(), [&](const Item& item) { return item.text == text; });
  if (found == m_items.end())
    showCustomText(text);
  else
    setSelectedIndex(static_cast<unsigned>(found - m_items.begin()));
}

/// A press that opened the list goes on there, though the mouse is held here.
bool ComboBox::mouseMove(const Point& point, unsigned flags) {
  if (!isHeld() || !isPopupOpen() || !m_dragOrigin) return false;
  const Point screenPoint = getFrame()->getScreenOrigin() + getFramePosition() + point;
  if (!m_popupHostWindow->getFrameRect().contains(screenPoint)) return true;
  const Point popupPoint = toPopup(point);
  if (isInside(m_popup, popupPoint) && distance(point, *m_dragOrigin) >= kDragDistance) m_enteredPopup = true;
  return m_popup->mouseMove(popupPoint, flags);
}

bool ComboBox::leftMouseUp(const Point& point, unsigned) {
  if (!isHeld()) return false;
  const WindowGuard self(this);
  if (m_enteredPopup && isPopupOpen()) m_popup->chooseAt(toPopup(point));
  if (!self.isAlive()) return true;
  m_dragOrigin.reset();
  m_enteredPopup = false;
  getFrame()->releaseCapture();
  invalidate();
  return true;
}

// Keys ----------------------------------------------------------------------------------------------------

bool ComboBox::keyDown(unsigned key, unsigned, bool) {
  const bool backward = key == kKeyLeft || key == kKeyUp;
  const bool upDown = key == kKeyUp || key == kKeyDown;
  const bool leftRight = key == kKeyLeft || key == kKeyRight;
  if (key == kKeyEnter || (upDown && upDownOpensPopup(key)) || (leftRight && leftRightOpensPopup())) {
    openPopup(mouseInWindow(), false);
    return true;
  }
  if (!upDown && !leftRight) return false;
  const unsigned count = getItemCount();
  if (count == 0) return true;
  const unsigned index = m_selected ? (*m_selected + (backward ? count - 1 : 1)) % count : 0;
  if (m_selected != checked_value<unsigned>(index)) onPopupItemChosen(index);
  return true;
}

// Typing --------------------------------------------------------------------------------------------------

void ComboBox::setEditable(bool editable) {
  if (editable == m_editable) return;
  m_editable = editable;
  if (editable) {
    m_hoverTimer = getFrame()->addTimer(this, 0, false);
    return;
  }
  if (m_hoverTimer) getFrame()->removeTimer(*m_hoverTimer);
  m_hoverTimer.reset();
  resetCursor();
}

bool ComboBox::editTextInline(String& text, const checked_value<String>& startText) {
  String typed = startText.value_or(m_selected ? getItemText(*m_selected) : String());
  Rect rect = m_editable ? getPopupAnchorRect() : Rect();
  if (rect.isEmpty())
    rect = Rect::fromSize(0, 0, static_cast<int>(getWidth()), static_cast<int>(getHeight()));
  const Point center = getFramePosition() + Point{rect.left + rect.width() / 2, rect.top + rect.height() / 2};
  const WindowGuard self(this);
  const bool committed =
      Native::PlatformSupport::runInlineTextEditor(getFrame(), center, typed, rect.width(), {}, false, 0);
  if (!committed || !self.isAlive()) return false;
  text = typed;
  textEntered(typed);
  return true;
}

/// The text cursor shows where one can type.
void ComboBox::timerFired(unsigned timerId) {
  if (m_hoverTimer != checked_value<unsigned>(timerId) || !m_editable || !getFrame()->getNativeView()) return;
  if (getPopupAnchorRect().contains(mouseInWindow()))
    setCursor(Cursor(CursorKind::IBeam));
  else
    resetCursor();
}

}  // namespace UI
