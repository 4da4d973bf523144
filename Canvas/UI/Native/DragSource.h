#pragma once

#include <boost/function.hpp>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"
#include "Canvas/UI/Core/DragInfo.h"
#include "qBBase/Util/Signal.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {
class DIBits;
}

namespace UI::Native {

/// What a widget lets the user drag away: things by the names of their types, made when the drag begins.
/// Given to `HostWindow::startDataDrag`, which returns when the drag is over.
class DragSource : public noncopyable {
 public:
  using TextProvider = boost::function<String()>;
  using DataProvider = boost::function<void(std::vector<uint8_t>&)>;

  virtual ~DragSource() = default;

  /// What is seen under the pointer; null for nothing. The hot spot counts from the corner of the image.
  void setImage(std::shared_ptr<DIBits> newImage) { image = std::move(newImage); }
  const std::shared_ptr<DIBits>& getImage() const { return image; }
  void setHotSpot(const Point& point) { hotSpot = point; }
  const Point& getHotSpot() const { return hotSpot; }
  /// Bits of `DragOperation` that the receiver may choose from.
  void setOperations(unsigned newOperations) { operations = newOperations; }
  unsigned getOperations() const { return operations; }

  /// Where a type has both, the text wins.
  void setTextProvider(const String& typeName, TextProvider provider);
  void setDataProvider(const String& typeName, DataProvider provider);
  /// Empty when there is none.
  TextProvider getTextProvider(const String& typeName) const;
  DataProvider getDataProvider(const String& typeName) const;
  std::set<String> getTypeNames() const;

  // With the place on the screen, and in the end with what became of it: a `DragOperation`.
  Signal<const Point&> dragBegan;
  Signal<const Point&> dragMoved;
  Signal<const Point&, unsigned> dragEnded;

  /// Tells a drag whether its source still exists.
  std::weak_ptr<const void> getLifetime() const { return m_lifetime; }

 private:
  std::shared_ptr<DIBits> image;
  unsigned operations = kDragNone;
  Point hotSpot;
  std::map<String, TextProvider> textProviders;
  std::map<String, DataProvider> dataProviders;
  std::shared_ptr<const void> m_lifetime = std::make_shared<char>();
};

/// The pasteboard's name for a type of the user interface. "String" is plain text; all others are the
/// maker's own.
std::string pasteboardType(const String& typeName);
/// The way back. Types of other makers keep their names.
String typeNameOfPasteboardType(const std::string& type);

/// Between `DragOperation` here and that of `Platform/`.
unsigned toDesktopOperations(unsigned operations);
unsigned fromDesktopOperations(unsigned operations);

}  // namespace UI::Native
