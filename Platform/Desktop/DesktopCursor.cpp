#include "Platform/Desktop/DesktopCursor.h"

#include <map>
#include <utility>

#include "Platform/Desktop/DesktopState.h"
#include "Platform/Desktop/DisplayBackend.h"
#include "Platform/Desktop/EventQueue.h"

namespace Platform {
namespace {

std::shared_ptr<const DesktopCursor>& currentCursor() {
  static auto* const cursor = new std::shared_ptr<const DesktopCursor>;
  return *cursor;
}

}  // namespace

std::shared_ptr<const DesktopCursor> DesktopCursor::standard(Shape shape) {
  static auto* const known = new std::map<Shape, std::shared_ptr<const DesktopCursor>>;
  if (shape != Shape::Arrow && !DisplayBackend::current().hasCursor(shape)) return nullptr;
  auto& cursor = (*known)[shape];
  if (!cursor) cursor.reset(new DesktopCursor(shape, {}));
  return cursor;
}

std::shared_ptr<const DesktopCursor> DesktopCursor::fromPicture(Picture picture) {
  constexpr int kLargest = 256;
  const bool isPossible = picture.width > 0 && picture.width <= kLargest && picture.height > 0 &&
                          picture.height <= kLargest && picture.hotX >= 0 && picture.hotX < picture.width &&
                          picture.hotY >= 0 && picture.hotY < picture.height &&
                          picture.pixels.size() >= size_t(picture.width) * picture.height;
  if (!isPossible) return nullptr;
  return std::shared_ptr<const DesktopCursor>(new DesktopCursor({}, std::move(picture)));
}

std::shared_ptr<const DesktopCursor> DesktopCursor::current() {
  return currentCursor() ? currentCursor() : standard(Shape::Arrow);
}

void DesktopCursor::setCurrent(std::shared_ptr<const DesktopCursor> cursor) {
  currentCursor() = std::move(cursor);
  const auto view = EventQueue::main().viewUnderPointer();
  if (view && view->surface) view->surface->setCursor(*current());
}

}  // namespace Platform
