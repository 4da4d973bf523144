#include "Canvas/UI/Core/Cursor.h"

#include <map>
#include <utility>

#include "Canvas/UI/Core/CursorImages.h"
#include "Platform/Desktop/DesktopCursor.h"
#include "Platform/Desktop/Screen.h"

namespace UI {
namespace {

using Platform::DesktopCursor;
using Shape = DesktopCursor::Shape;

NativeCursor findStandardCursor(CursorKind kind) {
  switch (kind) {
    case CursorKind::Default:
    case CursorKind::Arrow:
      return DesktopCursor::standard(Shape::Arrow);
    case CursorKind::PointingHand:
      return DesktopCursor::standard(Shape::PointingHand);
    case CursorKind::Move:
    case CursorKind::OpenHand:
      return DesktopCursor::standard(Shape::OpenHand);
    case CursorKind::ClosedHand:
      return DesktopCursor::standard(Shape::ClosedHand);
    case CursorKind::ResizeNS:
      return DesktopCursor::standard(Shape::ResizeUpDown);
    case CursorKind::ResizeWE:
      return DesktopCursor::standard(Shape::ResizeLeftRight);
    case CursorKind::ResizeNESW:
    case CursorKind::ResizeNWSE: {
      const bool rising = kind == CursorKind::ResizeNESW;
      const NativeCursor diagonal = DesktopCursor::standard(rising ? Shape::ResizeNESW : Shape::ResizeNWSE);
      return diagonal ? diagonal : DesktopCursor::standard(Shape::ClosedHand);
    }
    case CursorKind::IBeam:
      return DesktopCursor::standard(Shape::IBeam);
    case CursorKind::IBeamVertical:
      return DesktopCursor::standard(Shape::IBeamVertical);
    case CursorKind::Crosshair:
      return DesktopCursor::standard(Shape::Crosshair);
    default:
      return nullptr;
  }
}

NativeCursor makeNativeCursor(const checked_value<CursorImage>& image) {
  if (!image) return nullptr;
  return DesktopCursor::fromPicture(
      {image->size.width, image->size.height, image->hotSpot.x, image->hotSpot.y, image->pixels});
}

/// Which of our pictures stands for a cursor: its kind and variant, the kind
/// `Default` for none.
std::pair<CursorKind, uint32_t> findPicture(CursorKind kind, uint32_t variant) {
  const std::pair<CursorKind, uint32_t> none{CursorKind::Default, 0}, openHand{CursorKind::OpenHand, 0};
  switch (kind) {
    case CursorKind::Hidden:
    case CursorKind::IBeamVertical:
    case CursorKind::ZoomIn:
    case CursorKind::ZoomOut:
    case CursorKind::OpenHand:
      return {kind, 0};
    case CursorKind::VerticalBeam:
    case CursorKind::HorizontalBeam:
    case CursorKind::ThinCrosshair:
      return variant <= 2 ? std::pair(kind, variant) : openHand;
    case CursorKind::Lasso:
    case CursorKind::Wand:
      return variant <= 2 ? std::pair(kind, variant) : none;
    default:
      return none;
  }
}

NativeCursor findImageCursor(CursorKind kind, uint32_t variant) {
  const auto picture = findPicture(kind, variant);
  if (picture.first == CursorKind::Default) return nullptr;
  static std::map<std::pair<CursorKind, uint32_t>, NativeCursor> cache;
  NativeCursor& cursor = cache[picture];
  if (!cursor) cursor = makeNativeCursor(getCursorImage(picture.first, picture.second));
  return cursor;
}

}  // namespace

Cursor::Cursor(CursorKind kind, uint32_t variant) : m_kind(kind), m_variant(variant) {
  const NativeCursor standard = findStandardCursor(kind);
  resolve(standard ? standard : findImageCursor(kind, variant));
}

Cursor::Cursor(const String& name, const Size& size, const Point& hotSpot,
               array_ref<const uint8_t> transparentPlane, array_ref<const uint8_t> whitePlane,
               uint32_t variant)
    : m_kind(CursorKind::Custom), m_name(name), m_variant(variant) {
  static std::map<String, NativeCursor> cache;
  NativeCursor& cursor = cache[name];
  if (!cursor) cursor = makeNativeCursor(makeCursorImage(size, hotSpot, transparentPlane, whitePlane));
  resolve(cursor);
}

void Cursor::resolve(const NativeCursor& native) {
  m_native = native;
  if (m_native) return;
  m_kind = CursorKind::Default;
  m_name = String();
  m_native = DesktopCursor::standard(Shape::Arrow);
}

void Cursor::apply() const {
  SetNativeCursor(m_native);
}

void SetNativeCursor(const NativeCursor& cursor) {
  if (DesktopCursor::current() != cursor) DesktopCursor::setCurrent(cursor);
}

void SetArrowCursor() {
  SetCursor(CursorKind::Arrow);
}

void SetCursor(CursorKind kind) {
  Cursor(kind).apply();
}

ScopedCursor::ScopedCursor(CursorKind kind) : m_previous(DesktopCursor::current()) {
  SetCursor(kind);
}

ScopedCursor::~ScopedCursor() {
  SetNativeCursor(m_previous);
}

Point GetMouseScreenLocation() {
  const std::vector<Platform::Screen> screens = Platform::Screen::all();
  const Platform::Point mouse = Platform::Screen::mouseLocation();
  // The desktop counts its rows from 0.
  return ToScreenLocation(mouse.x, mouse.y + 2, screens.empty() ? 0 : screens.front().frame.height);
}

Point ToScreenLocation(double x, double y, double firstScreenHeight) {
  return {static_cast<int32_t>(x), static_cast<int32_t>(firstScreenHeight - (y - 1))};
}

}  // namespace UI
