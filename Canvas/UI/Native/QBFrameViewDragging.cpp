/// Drags into a view and out of it. A window of the Frame is asked first; files that none takes go to the
/// owner of the host window.

#include <cmath>
#include <cstring>
#include <set>

#include "Canvas/UI/Core/DragInfo.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Native/DesktopCoordinates.h"
#include "Canvas/UI/Native/DragSource.h"
#include "Canvas/UI/Native/HostWindowCocoa.h"
#include "Canvas/UI/Native/QBFrameView.h"
#include "Platform/Desktop/DragSession.h"

namespace UI::Native {

using Platform::DesktopView;
using Platform::DragSession;
using Platform::Pasteboard;

namespace {

class CocoaDragInfo : public DragInfo {
 public:
  explicit CocoaDragInfo(DragSession& session) : m_session(session) {
    for (const std::string& type : session.types()) m_typeNames.insert(typeNameOfPasteboardType(type));
  }

  unsigned getSourceOperations() override { return fromDesktopOperations(m_session.sourceOperations()); }
  const std::set<String>& getTypeNames() override { return m_typeNames; }
  bool getString(const String& typeName, String& text) override {
    const auto bytes = read(typeName);
    if (bytes) text = String(std::string(bytes->begin(), bytes->end()));
    return bytes.has_value();
  }
  bool getData(const String& typeName, std::vector<uint8_t>& data) override {
    auto bytes = read(typeName);
    if (bytes) data = std::move(*bytes);
    return bytes.has_value();
  }
  size_t getDataSize(const String& typeName) override {
    const auto bytes = read(typeName);
    return bytes ? bytes->size() : 0;
  }
  bool copyData(const String& typeName, void* buffer, size_t capacity) override {
    const auto bytes = read(typeName);
    if (!bytes || bytes->size() > capacity) return false;
    if (!bytes->empty()) std::memcpy(buffer, bytes->data(), bytes->size());
    return true;
  }

 private:
  /// Types of other makers go by their own names.
  std::optional<Pasteboard::Bytes> read(const String& typeName) {
    const std::string type = pasteboardType(typeName);
    return m_session.has(type) ? m_session.read(type) : m_session.read(typeName.CStr());
  }

  DragSession& m_session;
  std::set<String> m_typeNames;
};

bool offersFiles(const DragSession& drag) {
  return (drag.sourceOperations() & Platform::kDragCopy) && drag.has(Pasteboard::kFiles);
}

/// In the Frame's view.
Point locationOf(const DesktopView& view, const DragSession& drag) {
  const Platform::Point point = drag.location();
  return {static_cast<int>(point.x), static_cast<int>(view.bounds().height - point.y - 1)};
}

/// By the pixel's upper left corner, as the mouse's place is given everywhere.
Point dragPoint(const Platform::Point& point) {
  return {static_cast<int>(std::round(point.x)),
          static_cast<int>(std::round(primaryScreenHeight() - point.y - 1))};
}

Platform::PixelBuffer pixelsOf(const DIBits& image) {
  return {image.getPixels(), image.getWidth(), image.getHeight(), static_cast<int>(image.getStride())};
}

std::vector<Pasteboard::Item> makeItems(const DragSource& source) {
  std::vector<Pasteboard::Item> items;
  for (const String& name : source.getTypeNames()) {
    Pasteboard::Item item{pasteboardType(name), {}};
    if (const DragSource::TextProvider provideText = source.getTextProvider(name)) {
      const String text = provideText();
      item.bytes.assign(text.CStr(), text.CStr() + text.Length());
    } else if (const DragSource::DataProvider provideData = source.getDataProvider(name)) {
      provideData(item.bytes);
    } else {
      continue;
    }
    items.push_back(std::move(item));
  }
  return items;
}

}  // namespace

// Into the view ---------------------------------------------------------------------------------------------

unsigned QBFrameView::offerDrag(DesktopView& view, DragSession& drag,
                                bool (Frame::*offer)(const Point&, DragInfo&, unsigned&)) {
  const Point mouse = locationOf(view, drag);
  const std::weak_ptr<const void> alive = m_lifetime;
  const HeldFrame frame = getFrame();
  CocoaDragInfo info(drag);
  unsigned answer = kDragNone;
  if (frame && (frame.get()->*offer)(mouse, info, answer)) return toDesktopOperations(answer);
  if (alive.expired()) return Platform::kDragNone;
  const unsigned operation = offersFiles(drag) ? Platform::kDragCopy : Platform::kDragNone;
  if (HostWindowCocoa* const hostWindow = m_pDelegate ? m_pDelegate->getHostWindow() : nullptr)
    hostWindow->dragMovedOver(mouse);
  return operation;
}

unsigned QBFrameView::dragEntered(DesktopView& view, DragSession& drag) {
  return offerDrag(view, drag, &Frame::dragEnter);
}

unsigned QBFrameView::dragMoved(DesktopView& view, DragSession& drag) {
  return offerDrag(view, drag, &Frame::dragOver);
}

void QBFrameView::dragExited(DesktopView&, DragSession&) {
  const std::weak_ptr<const void> alive = m_lifetime;
  const HeldFrame frame = getFrame();
  if ((frame && frame->dragLeave()) || alive.expired() || !m_pDelegate) return;
  if (HostWindowCocoa* const hostWindow = m_pDelegate->getHostWindow()) hostWindow->dragExited();
}

bool QBFrameView::dropped(DesktopView& view, DragSession& drag) {
  const std::weak_ptr<const void> alive = m_lifetime;
  const HeldFrame frame = getFrame();
  CocoaDragInfo info(drag);
  if (frame && frame->drop(locationOf(view, drag), info)) return true;
  if (alive.expired() || !offersFiles(drag)) return false;
  std::vector<String> paths;
  for (const std::string& path : drag.files()) paths.emplace_back(path);
  // The source has taken its time to answer.
  HostWindowCocoa* const hostWindow =
      !alive.expired() && m_pDelegate ? m_pDelegate->getHostWindow() : nullptr;
  if (paths.empty() || !hostWindow || !hostWindow->getFrame() ||
      hostWindow->getFrame()->getInputBlockCount() > 0)
    return false;
  hostWindow->filesDropped(paths);
  return true;
}

// What the host window takes and gives
// ------------------------------------------------------------------------

void HostWindowCocoa::acceptFileDrops() {
  acceptsFileDrops = true;
  registerDragTypes();
}

void HostWindowCocoa::acceptDataDrops(const std::set<String>& typeNames) {
  std::vector<std::string> types;
  for (const String& name : typeNames) types.push_back(pasteboardType(name));
  if (types == dataDragTypes) return;
  dataDragTypes = std::move(types);
  registerDragTypes();
}

void HostWindowCocoa::registerDragTypes() {
  if (!m_frameView) return;
  std::vector<std::string> types = dataDragTypes;
  if (acceptsFileDrops) types.push_back(Pasteboard::kFiles);
  m_frameView->getDesktopView().registerDragTypes(std::move(types));
}

/// The image hangs on the pointer, wherever the drag is said to begin.
void HostWindowCocoa::startFileDrag(const String& path, const Point&, const DIBSection& image,
                                    const Point& hotSpot) {
  if (!m_frameView) return;
  const std::string list = Platform::toUriList({path.CStr()});
  const BorrowedImage pixels = image.createImageWithAlpha();
  Platform::DragSource drag;
  drag.items.push_back({Pasteboard::kFiles, {list.begin(), list.end()}});
  drag.image = {pixels.pixels, pixels.width, pixels.height, pixels.stride};
  drag.hotX = hotSpot.x;
  drag.hotY = hotSpot.y;
  drag.run(m_frameView->getDesktopView());
}

/// The source may belong to a widget that dies with the editor while the drag goes on.
void HostWindowCocoa::startDataDrag(DragSource& source) {
  if (!m_frameView) return;
  const std::weak_ptr<const void> alive = source.getLifetime();
  const std::shared_ptr<DIBits> image = source.getImage();
  Platform::DragSource drag;
  drag.items = makeItems(source);
  drag.operations = toDesktopOperations(source.getOperations());
  if (image) drag.image = pixelsOf(*image);
  drag.hotX = source.getHotSpot().x;
  drag.hotY = source.getHotSpot().y;
  drag.began = [&](Platform::Point point) {
    if (!alive.expired()) source.dragBegan(dragPoint(point));
  };
  drag.moved = [&](Platform::Point point) {
    if (!alive.expired()) source.dragMoved(dragPoint(point));
  };
  drag.ended = [&](Platform::Point point, unsigned operation) {
    if (!alive.expired()) source.dragEnded(dragPoint(point), fromDesktopOperations(operation));
  };
  drag.run(m_frameView->getDesktopView());
}

}  // namespace UI::Native
