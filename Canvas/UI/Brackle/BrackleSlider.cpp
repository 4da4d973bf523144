#include "Canvas/UI/Brackle/BrackleSlider.h"

#include <algorithm>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Brackle/BrackleButtonBackground.h"
#include "Canvas/UI/Brackle/BrackleControlBackground.h"
#include "Canvas/UI/Brackle/BrackleLabel.h"
#include "Canvas/UI/Brackle/BrackleSliderReadoutText.h"
#include "Canvas/UI/Core/Cursor.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI::Brackle {

namespace {

using Util::PropertyType::kBool;
using Util::PropertyType::kCheckedColor;
using Util::PropertyType::kColor;
using Util::PropertyType::kInt;
using Util::PropertyType::kUInt;

constexpr char kValueFont[] = "Value Readout Font";
constexpr char kUnitsFont[] = "Unit Readout Font";
constexpr char kGrooveColor[] = "Groove Active Color";
constexpr char kGrooveOffsetColor[] = "Groove Offset Color";
constexpr char kReadoutHeight[] = "Text Readout Height";
constexpr char kReadoutWidth[] = "Text Readout Width";
constexpr char kReadoutColor[] = "Text Readout Color";
constexpr char kReadoutOutside[] = "Draw Readout Outside Of Slider";
constexpr char kReadoutFollows[] = "Vertical Readout Tracks With Slider Position";
constexpr char kEditBoxX[] = "Custom Edit Box X Offset";
constexpr char kEditBoxY[] = "Custom Edit Box Y Offset";
constexpr char kHandleImage[] = "Slider Handle Image";
constexpr char kInnerHandleImage[] = "Inner Slider Handle Image";
constexpr char kFocusedHandleImage[] = "Slider Focused Handle Image";
constexpr char kDisabledHandleImage[] = "Slider Disabled Handle Image";
constexpr char kOverlayColor[] = "Inner Handle Color Overlay";
constexpr char kDrawStyle[] = "Draw Style";

/// Free rows above the ground of a level slider, and above and below it together.
constexpr int kGroundTop = 3;
constexpr unsigned kGroundMargins = 6;
constexpr int kReadoutWidthDefault = 35;
/// The handle of an upright slider casts a shadow on the last rows of its picture.
constexpr int kHandleShadow = 4;
constexpr int kFillRows = 3;
constexpr uint32_t kDisabledFillColor = 0x525956;
constexpr uint32_t kDisabledHandleAlpha = 68;

/// Null for a picture that is missing, and for no name.
std::shared_ptr<Image> loadSliderImage(const String& name) {
  if (name.IsEmpty()) return nullptr;
  std::shared_ptr<Image> image = Image::create(name);
  return image->hasPixels() ? image : nullptr;
}

int uprightWidth(Slider::Style style) {
  return style == Slider::Style::kWideHandle ? 32 : 21;
}

String defaultHandleName(Slider::Style style, Orientation orientation) {
  const char* const kind = style == Slider::Style::kWideHandle ? "Vertical_Fat"
                           : style == Slider::Style::kPopover  ? "Horizontal_Popover"
                           : orientation == kVertical          ? "Vertical"
                                                               : "Horizontal";
  return String("png/SliderHandle%1.png").Arg(kind);
}

}  // namespace

Slider::Slider(Frame* frame, Window* parent, const String& name, Orientation orientation, Style style,
               bool withoutReadout)
    : UI::Slider(frame, parent, name, orientation), m_style(style), m_hasReadout(!withoutReadout) {
  AddStyleClass("Slider");
  setWantsMouseMoves(true);
  createBackground();
  if (m_hasReadout) createReadout();
  addFontProperties();
  setIgnoreShiftClick(true);
  editorJustification = static_cast<unsigned>(Justification::kCenter);
  addLookProperties();
  addPlaceProperties();
  addImageProperties();
  if (m_hasReadout) setUpReadout();
  addDrawStyleProperties();
  setRect(0, 0, 100, 100);
  Slider::paletteChanged();
}

Slider::~Slider() = default;

// Parts and properties --------------------------------------------------------------------------------------

void Slider::createBackground() {
  const String name = GetName() + " Background";
  if (m_style == Style::kPopover)
    m_background = new ButtonBackground(getFrame(), this, name, ButtonBackground::kPopoverSliderTrack, 0);
  else if (m_style != Style::kNoBackground)
    m_background = new ControlBackground(getFrame(), this, name, ControlBackground::Look::kStandard,
                                         ControlBackground::DrawMode::kDefault);
}

/// Both texts stand beside the slider, where the plain readout stood.
void Slider::createReadout() {
  Window* const place = getReadout()->getParent();
  auto* const readout = new SliderReadoutText(getFrame(), place, GetName() + " Readout", "");
  readout->setCursor(Cursor(CursorKind::IBeam));
  replaceReadout(readout);

  m_unitsLabel.reset(makeLabel(getFrame(), place, GetName() + " Readout Units Label"));
  m_unitsLabel->setFont(DEFAULTFONT_NORMAL);
  m_unitsLabel->hide();
  m_unitsLabel->setRect(0, 0, kReadoutWidthDefault, m_unitsLabel->getHeight());
  m_unitsLabel->setLayoutSaveMode(kNoSave);
}

void Slider::setUpReadout() {
  Text& readout = *getReadout();
  readout.setEnabled(true);
  readout.setAutoSize(false);
  readout.setFixedSize(false, false);
  readout.setAlignment(Text::kCenter);
  Window* const self = this;
  readout.clickedSignal.connect([this] { onReadoutMouseDown(); }, self);
  readout.doubleClickedSignal.connect([this] { editInReadoutBox(); }, self);
  readout.getRightClickSignal().forwardTo(readoutRightClickSignal);
  setReadoutBoxWidth(kReadoutWidthDefault);
  readout.setFont(GetProperty<uint32_t>(kValueFont));
  takeReadoutSize();
  m_unitsLabel->setFont(GetProperty<uint32_t>(kUnitsFont));
}

template <typename T>
void Slider::addField(const char* name, const char* type, const std::type_identity_t<T>& defaultValue,
                      T& field) {
  AddStyledProperty<T>(name, type, defaultValue, [this, name, &field] {
    field = GetProperty<T>(name).value_or(T());
    invalidate();
    layout();
  });
  field = GetProperty<T>(name).value_or(T());
}

void Slider::addFontProperties() {
  AddStyledProperty<uint32_t>(kValueFont, kUInt, 0, [this] {
    if (Text* const readout = getReadout()) readout->setFont(GetProperty<uint32_t>(kValueFont));
    centreReadoutText();
  });
  AddStyledProperty<uint32_t>(kUnitsFont, kUInt, 0, [this] {
    if (m_unitsLabel) m_unitsLabel->setFont(GetProperty<uint32_t>(kUnitsFont));
  });
}

void Slider::addLookProperties() {
  AddStyledProperty<uint32_t>(kGrooveColor, kColor, 0xFF363636, [this] { invalidate(); });
  AddStyledProperty<uint32_t>(kGrooveOffsetColor, kColor, 0xFF606060, [this] { invalidate(); });
  addField("Slider Height", kUInt, 15, m_groundHeight);
  addField("Slider Width", kUInt, 15, m_groundWidth);
  const auto resizeReadout = [this](const char* property) {
    takeReadoutSize();
    setReadoutBoxWidth(GetProperty<uint32_t>(property));
    invalidate();
  };
  AddStyledProperty<uint32_t>(kReadoutHeight, kUInt, 18, [=] { resizeReadout(kReadoutHeight); });
  AddStyledProperty<uint32_t>(kReadoutWidth, kUInt, 10, [=] { resizeReadout(kReadoutWidth); });
  AddStyledProperty<uint32_t>("Slider Background Color", kColor, 0x00141616);
  addField("Slider Fill Color", kColor, 0x00A9B6AF, m_fillColor);
  addField("Slider Alternate Fill Color", kColor, 0x00767F7A, m_alternateFillColor);
  AddStyledProperty<uint32_t>(kReadoutColor, kColor, 0x00A9B6AF, [this] {
    setTextColor();
    invalidate();
  });
  addField("Controversial Mode", kBool, false, m_drawsSegments);
}

void Slider::addPlaceProperties() {
  AddStyledProperty<bool>(kReadoutOutside, kBool, false,
                          [this] { setReadoutVisible(GetProperty<bool>(kReadoutOutside).value_or(false)); });
  addField("Readout X Offset", kInt, 10, m_readoutOffset.x);
  addField("Readout Y Offset", kInt, 5, m_readoutOffset.y);
  addField("Track X Offset", kInt, 6, m_trackOffset.x);
  addField("Track Y Offset", kInt, -4, m_trackOffset.y);
  addField(kReadoutFollows, kBool, false, m_readoutFollowsHandle);
  AddStyledProperty<int>(kEditBoxX, kInt, 0);
  AddStyledProperty<int>(kEditBoxY, kInt, 0);
}

void Slider::addImage(const char* name, std::shared_ptr<Image>& image, bool tinted) {
  AddStyledProperty<String>(name, Util::PropertyType::kImage, "", [=, this, &image] {
    if (tinted)
      loadHandleImage(image, name);
    else
      image = loadSliderImage(GetProperty<String>(name).value_or(String()));
    invalidate();
    layout();
  });
  image = loadSliderImage(GetProperty<String>(name).value_or(String()));
}

void Slider::addImageProperties() {
  addImage("Slider Track Image", m_track, false);
  addImage(kHandleImage, m_handle, false);
  addImage(kInnerHandleImage, m_innerHandle, true);
  addImage(kFocusedHandleImage, m_focusedHandle, true);
  addImage(kDisabledHandleImage, m_disabledHandle, true);
  AddStyledProperty<checked_value<uint32_t>>(kOverlayColor, kCheckedColor, {}, [this] {
    loadHandleImage(m_innerHandle, kInnerHandleImage);
    loadHandleImage(m_focusedHandle, kFocusedHandleImage);
    loadHandleImage(m_disabledHandle, kDisabledHandleImage);
    invalidate();
  });
}

/// No name leaves the picture as it is.
void Slider::loadHandleImage(std::shared_ptr<Image>& image, const char* property) {
  const String name = GetProperty<String>(property).value_or(String());
  if (name.IsEmpty()) return;
  image = loadSliderImage(name);
  const auto color = GetProperty<checked_value<uint32_t>>(kOverlayColor).value_or({});
  if (image && color) image->setColor(*color);
}

void Slider::addDrawStyleProperties() {
  AddStyledProperty<uint32_t>(kDrawStyle, kUInt, kGroove, [this] { applyDrawStyle(); });
  applyDrawStyle();
  addField("Draw Track Fill (Halvix Style)", kBool, true, m_drawsFill);
  addField("Draw Main Handle (Halvix Style)", kBool, true, m_drawsMainHandle);
}

void Slider::applyDrawStyle() {
  m_drawStyle = GetProperty<uint32_t>(kDrawStyle).value_or(kGroove);
  refreshAppearance();
  dimGroove();
  if (m_drawStyle <= kFillBar) showsDefaultOffset = m_drawStyle == kGroove;
  styleReadout();
  invalidate();
  layout();
}

void Slider::styleReadout() {
  Text* const readout = getReadout();
  if (!readout || m_drawStyle > kFillBar) return;
  const bool grooved = m_drawStyle == kGroove;
  if (grooved || m_hasReadout) readout->setAlignment(grooved ? Text::kCenter : Text::kRight);
  if (!m_hasReadout) return;
  takeReadoutSize();
  static_cast<SliderReadoutText*>(readout)->setBackgroundVisible(grooved);
  if (!grooved) setTextColor();
}

// Geometry --------------------------------------------------------------------------------------------------

Size Slider::getHandleSize() const {
  return m_handle ? m_handle->getSize() : Size{0, 0};
}

int Slider::getSideMargin() const {
  return std::max(0, (getRect().width() - uprightWidth(m_style)) / 2);
}

int Slider::getTrackEndInset() const {
  const Size& handle = getHandleSize();
  if (isVertical())
    return m_style == Style::kPopover ? handle.height / 2 : m_style == Style::kWideHandle ? 11 : 8;
  return m_style == Style::kWideHandle ? handle.width / 2 : 6;
}

void Slider::computeTrackLength() {
  const Rect track = getTrackRect();
  const int length = isVertical() ? track.height() : track.width();
  const int inset = getTrackEndInset();
  if (length <= 2 * inset || (isVertical() ? getWidth() : getHeight()) < 3) return;
  if (m_drawStyle != kFillBar) {
    setPositionCount(static_cast<unsigned>(length - 1 - 2 * inset));
    return;
  }
  const int room = isVertical() ? getRect().height() - getHandleSize().height
                                : getRect().width() - getHandleSize().width - 3;
  if (room >= 0) setPositionCount(static_cast<unsigned>(room), false);
}

unsigned Slider::positionFromPoint(const Point& point, bool clamp) {
  const Rect track = getTrackRect();
  const int position = (isVertical() ? track.bottom - point.y : point.x - track.left) - getTrackEndInset();
  return static_cast<unsigned>(clamp ? std::clamp(position, 0, static_cast<int>(getPositionCount()))
                                     : position);
}

void Slider::getTrackInsets(int& start, int& end) {
  start = end = (isVertical() ? getHandleSize().height : getHandleSize().width) / 2;
}

checked_value<Point> Slider::getHandleOrigin(unsigned position) {
  const Rect track = getTrackRect();
  if (m_drawStyle > kFillBar) return Point{0, 0};
  if (m_drawStyle == kGroove && track.isEmpty()) return {};
  const int shift = m_style == Style::kNormal || m_style == Style::kNoBackground ? 0 : 1;
  const int way = static_cast<int>(position);
  if (isVertical())
    return Point{m_drawStyle == kGroove ? getSideMargin() + shift : 0,
                 track.bottom + 1 - way - getHandleSize().height};
  return m_drawStyle == kGroove ? Point{track.left + way - 1 + shift, 0} : Point{track.left + way + 3, 1};
}

checked_value<Point> Slider::getThumbCentre(unsigned position) {
  const checked_value<Point> origin = getHandleOrigin(position);
  if (!origin) return {};
  return Point{origin->x + getHandleSize().width / 2, origin->y + getHandleSize().height / 2};
}

void Slider::refreshAppearance() {
  const String name = defaultHandleName(m_style, getOrientation());
  if (GetProperty<String>(kHandleImage).value_or(String()).IsEmpty() &&
      !(m_handle && m_handle->getName() == name))
    m_handle = loadSliderImage(name);

  const Rect& rect = getRect();
  const auto handleHeight = static_cast<unsigned>(getHandleSize().height);
  if (isVertical())
    setRect(rect.left, rect.top, static_cast<unsigned>(uprightWidth(m_style)), getHeight());
  else if (m_drawStyle == kFillBar)
    setRect(rect.left, rect.top, getWidth(),
            (getReadout() ? getReadout()->getHeight() : 0) + m_groundHeight + handleHeight);
  else
    setRect(rect.left, rect.top, getWidth(), std::max(m_groundHeight + kGroundMargins, handleHeight));
}

void Slider::layout() {
  UI::Slider::layout();
  if (!m_background || !m_background->isVisible()) return;
  const Rect track = getTrackRect();
  const int width = static_cast<int>(m_groundWidth);
  const int length = std::max(0, track.height() - 4);
  if (!isVertical())
    m_background->setRect(
        Rect::fromSize(track.left, kGroundTop, track.width(), static_cast<int>(m_groundHeight)));
  else
    m_background->setRect(
        Rect::fromSize(getSideMargin() + (m_style == Style::kWideHandle ? 9 : 3), track.top, width, length));
}

// Readout ---------------------------------------------------------------------------------------------------

void Slider::takeReadoutSize() {
  Text* const readout = getReadout();
  if (!readout) return;
  readout->setRect(readout->getRect().left, readout->getRect().top,
                   GetProperty<uint32_t>(kReadoutWidth).value_or(0),
                   GetProperty<uint32_t>(kReadoutHeight).value_or(0));
  centreReadoutText();
}

void Slider::centreReadoutText() {
  Text* const readout = getReadout();
  if (!readout) return;
  const int line = Text::measureString(getFrame(), "", readout->getFont()).height;
  readout->setVerticalOffset(1 + std::max(0, readout->getRect().height() - line) / 2);
}

void Slider::setTextColor() {
  const uint32_t color = GetProperty<uint32_t>(kReadoutColor).value_or(0xFFFFFF);
  setReadoutColor(color);
  if (m_unitsLabel) m_unitsLabel->SetPropertyValue<uint32_t>("Color", color);
}

void Slider::restyle() {
  takeReadoutSize();
  placeReadout();
}

/// In the slider's coordinates.
void Slider::moveReadoutTo(const Point& topLeft, int width) {
  Text& readout = *getReadout();
  readout.setRectInFrame(getFramePosition().x + topLeft.x, getFramePosition().y + topLeft.y,
                         static_cast<unsigned>(width), readout.getHeight());
  if (m_showsUnitsLabel) placeUnitsLabel();
}

void Slider::placeReadoutHorizontal() {
  const Text* const readout = getReadout();
  if (isVertical() || !readout) return;
  const int middle = getRect().height() / 2 - readout->getRect().height() / 2;
  if (m_drawStyle == kGroove)
    moveReadoutTo({getRect().width() + 2 + getReadoutXOffset(), middle + getReadoutYOffset()},
                  static_cast<int>(getChosenReadoutBoxWidth().value_or(kReadoutWidthDefault)));
  else if (m_drawStyle == kFillBar)
    moveReadoutTo({getRect().width() + m_readoutOffset.x, middle + m_readoutOffset.y},
                  readout->getRect().width());
}

void Slider::placeReadoutVertical() {
  const Text* const readout = getReadout();
  if (!isVertical() || !readout) return;
  const int width = static_cast<int>(getChosenReadoutBoxWidth().value_or(kReadoutWidthDefault));
  Point place{getRect().width() / 2, getRect().height() - 2};
  if (m_readoutFollowsHandle) {
    const checked_value<Point> centre = getThumbCentre(getPosition());
    place = centre ? Point{centre->x, centre->y - readout->getRect().height() / 2} : Point{0, 0};
  }
  moveReadoutTo({place.x - width / 2 + getReadoutXOffset(), place.y + getReadoutYOffset()}, width);
}

Rect Slider::getReadoutBoxHorizontal() {
  if (isVertical()) return {};
  const int middle = getRect().height() / 2 - getReadoutBoxSize().height / 2;
  if (m_drawStyle != kFillBar)
    return Rect::fromSize(getRect().width() + 2 + getReadoutXOffset(), middle + getReadoutYOffset() - 2,
                          getReadoutBoxSize().width, getReadoutBoxSize().height);
  return Rect::fromSize(getRect().width() + GetProperty<int>(kEditBoxX).value_or(0) + m_readoutOffset.x + 4,
                        middle + GetProperty<int>(kEditBoxY).value_or(0) + m_readoutOffset.y,
                        kReadoutWidthDefault, 10);
}

Rect Slider::getReadoutBoxVertical() {
  if (!isVertical()) return {};
  const Size& size = getReadoutBoxSize();
  Point place{getRect().width() / 2, getRect().height() - 2};
  if (m_readoutFollowsHandle) {
    const checked_value<Point> centre = getThumbCentre(getPosition());
    if (!centre) return {};
    place = {centre->x, centre->y - size.height / 2};
  }
  return Rect::fromSize(place.x - size.width / 2 + getReadoutXOffset(), place.y + getReadoutYOffset(),
                        size.width, size.height);
}

void Slider::getEditorPlacement(int& width, Point& anchor) {
  const Rect box = getReadoutBox();
  width = static_cast<int>(getReadoutBoxWidth());
  anchor = {box.left + box.width() / 2, box.top + box.height() / 2};
}

void Slider::onReadoutMouseDown() {
  if (IsOptionKeyDown()) {
    resetRequested();
    return;
  }
  const WindowGuard self(this);
  readoutClickedSignal();
  if (self.isAlive()) editInReadoutBox();
}

void Slider::editInReadoutBox() {
  const Rect box = getReadoutBox();
  if (!box.isEmpty())
    UI::Slider::leftMouseDoubleClick({box.left + box.width() / 2, box.top + box.height() / 2}, 0);
}

// Units label -----------------------------------------------------------------------------------------------

void Slider::setUnitsText(const String& text) {
  if (m_unitsLabel) m_unitsLabel->setText(text);
}

void Slider::showUnitsLabel(bool visible) {
  m_showsUnitsLabel = visible;
  if (!m_unitsLabel) return;
  if (!visible || !isVisible()) {
    m_unitsLabel->hide();
    return;
  }
  placeUnitsLabel();
  m_unitsLabel->show();
}

void Slider::placeUnitsLabel() {
  if (!m_unitsLabel || !getReadout()) return;
  const Rect& readout = getReadout()->getRect();
  const Rect& label = m_unitsLabel->getRect();
  m_unitsLabel->setRect(Rect::fromSize(readout.right + m_unitsLabelOffset.x + 5,
                                       readout.bottom + m_unitsLabelOffset.y + 2 - label.height(),
                                       label.width(), label.height()));
}

// What the window tells -------------------------------------------------------------------------------------

void Slider::shown() {
  UI::Slider::shown();
  showUnitsLabel(m_showsUnitsLabel);
}

void Slider::hidden() {
  if (m_unitsLabel) m_unitsLabel->hide();
  UI::Slider::hidden();
}

void Slider::enabledChanged() {
  const bool enabled = looksEnabled();
  const auto dim = [&](Window* text) {
    if (!text || !m_hasReadout) return;
    text->setEnabled(enabled);
    text->setAlpha(enabled ? 255 : getDisabledAlpha());
  };
  dim(getReadout());
  dim(m_unitsLabel.get());
  dimGroove();
  if (!enabled) endPress();
}

/// The other styles have colours and pictures for it.
void Slider::dimGroove() {
  setStateAlpha(m_drawStyle != kGroove || looksEnabled() ? 255 : getDisabledAlpha());
}

void Slider::setEnabledLook(bool enabled) {
  m_enabledLook = enabled;
  invalidate();
  Slider::enabledChanged();
}

void Slider::paletteChanged() {
  if (m_drawStyle == kFillBar)
    setTextColor();
  else
    setReadoutColor(getPaletteColor("SliderReadoutTextColor").value_or(0));
}

void Slider::mouseEnter() {
  m_hovered = true;
  invalidate();
}

void Slider::mouseLeave() {
  m_hovered = false;
  invalidate();
}

// Drawing ---------------------------------------------------------------------------------------------------

void Slider::draw(DrawContext& context) {
  if (m_drawStyle == kGroove)
    drawGrooveStyle(context);
  else if (m_drawStyle == kFillBar && m_innerHandle)
    drawFillStyle(context);
}

/// Nothing of the slider shines through its handle: what lies behind is drawn in two parts around it.
void Slider::drawGrooveStyle(DrawContext& context) {
  const checked_value<Point> handle = getHandleOrigin(getPosition());
  if (!handle) return;
  if (!m_handle) {
    drawBehindHandle(context);
    return;
  }
  const Rect clip = context.getClipRect();
  const Point origin = context.getOrigin();
  const Size size = getHandleSize();
  Rect before = Rect::fromSize(origin.x, origin.y, getRect().width(), getRect().height());
  Rect behind = before;
  if (isVertical()) {
    before.bottom = origin.y + handle->y;
    behind.top = origin.y + handle->y + size.height - kHandleShadow;
  } else {
    before.right = origin.x + handle->x;
    behind.left = origin.x + handle->x + size.width - 1;
  }
  for (const Rect& part : {before, behind}) {
    const Rect visible = part.isEmpty() ? part : Rect::intersect(clip, part);
    if (visible.isEmpty()) continue;
    context.setClipRect(visible);
    drawBehindHandle(context);
  }
  context.setClipRect(clip);
  context.drawImage(m_handle, *handle, getEffectiveAlpha());
}

void Slider::drawBehindHandle(DrawContext& context) {
  Window::draw(context);
  drawOverlay(context);
  drawGroove(context);
}

void Slider::drawGroove(DrawContext& context) {
  if (m_style == Style::kPopover) return;
  const Rect track = getTrackRect();
  const int row = static_cast<int>(m_groundHeight) / 2 + kGroundTop;
  const int column = getRect().width() / 2;
  const Point from = isVertical() ? Point{column, track.top + 6} : Point{track.left + 6, row};
  const Point to = isVertical() ? Point{column, track.bottom - 10} : Point{track.right - 6, row};
  if (to.x < from.x || to.y < from.y) return;
  context.drawLine(from, to, GetProperty<uint32_t>(kGrooveColor).value_or(0), false,
                   m_style == Style::kNoBackground ? 255 : getEffectiveAlpha());

  const checked_value<Point> thumb = getThumbCentre(getPosition());
  if (!showsDefaultOffset || !thumb) return;
  const int start = static_cast<int>(defaultPosition.value_or(0));
  const uint32_t color = GetProperty<uint32_t>(kGrooveOffsetColor).value_or(0);
  if (isVertical())
    context.drawLine({column, to.y - start}, {column, thumb->y}, color, false, getEffectiveAlpha());
  else
    context.drawLine({from.x + start, row}, {thumb->x, row}, color, false, getEffectiveAlpha());
}

bool Slider::isLit() const {
  const Window* const capture = getFrame()->getCapture();
  return capture ? capture == this : m_hovered;
}

void Slider::drawFillStyle(DrawContext& context) {
  const uint32_t alpha = getEffectiveAlpha();
  const Point thumb = *getThumbCentre(getPosition());
  context.drawImage(m_track, {m_trackOffset.x, getHandleSize().height / 2 + m_trackOffset.y}, alpha);
  if (m_drawsMainHandle) context.drawImage(m_handle, *getHandleOrigin(getPosition()), alpha);
  if (m_drawsSegments)
    drawSegments(context, thumb.x);
  else if (m_drawsFill)
    drawFill(context, thumb.x);

  const Size inner = m_innerHandle->getSize();
  const Point place{thumb.x - inner.width / 2, thumb.y - inner.height / 2};
  if (m_focusedHandle && isLit())
    context.drawImage(m_focusedHandle, place, alpha);
  else if (looksEnabled())
    context.drawImage(m_innerHandle, place, alpha);
  else
    context.drawImage(m_disabledHandle ? m_disabledHandle : m_innerHandle, place,
                      std::min(alpha, kDisabledHandleAlpha));
}

void Slider::drawFill(DrawContext& context, int thumbX) {
  const int top = getHandleSize().height / 2;
  const Rect bar{m_trackOffset.x + 4, thumbX + 3, top, top + kFillRows - 1};
  const uint32_t color = !looksEnabled() ? kDisabledFillColor : isLit() ? m_alternateFillColor : m_fillColor;
  if (!bar.isEmpty()) context.drawRoundRect(bar, 2, DrawContext::kFill, color, 235);
}

void Slider::drawSegments(DrawContext& context, int thumbX) {
  const int top = getHandleSize().height / 2;
  const int length = static_cast<int>(m_groundWidth / 5);
  if (length <= 0) return;
  const int count = (thumbX + length - 1) / length;
  for (int i = 0; i < count; ++i) {
    const int left = i == 0 ? m_trackOffset.x + 3 : i * length;
    const int right = i == count - 1 ? thumbX : (i + 1) * length + m_trackOffset.x;
    const Rect segment{left, right - 1, top, top + kFillRows - 1};
    const uint32_t color = !looksEnabled() ? kDisabledFillColor
                           : i % 2 != 0    ? m_fillColor
                                           : m_alternateFillColor;
    if (!segment.isEmpty()) context.drawRoundRect(segment, 2, DrawContext::kFill, color, 255);
  }
}

}  // namespace UI::Brackle
