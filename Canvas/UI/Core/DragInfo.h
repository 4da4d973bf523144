#pragma once

#include <cstddef>
#include <cstdint>
#include <set>
#include <vector>

#include "qBBase/Util/String.h"

namespace UI::Native {

/// What the source of a drag allows, and what became of it.
enum DragOperation : unsigned { kDragNone = 0, kDragCopy = 1, kDragMove = 2, kDragLink = 4 };

/// A drag in progress, as the windows under it see it. It lives for one call only.
class DragInfo {
 public:
  virtual ~DragInfo() = default;

  /// Bits of `DragOperation`.
  virtual unsigned getSourceOperations() = 0;
  virtual const std::set<String>& getTypeNames() = 0;

  /// False, with the output untouched, when the drag has no such data.
  virtual bool getString(const String& typeName, String& text) = 0;
  virtual bool getData(const String& typeName, std::vector<uint8_t>& data) = 0;
  /// 0 when there is none.
  virtual size_t getDataSize(const String& typeName) = 0;
  /// False when the buffer is too small.
  virtual bool copyData(const String& typeName, void* buffer, size_t capacity) = 0;
};

}  // namespace UI::Native
