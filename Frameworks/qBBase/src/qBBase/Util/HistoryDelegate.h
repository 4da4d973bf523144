#pragma once

#include <cstdint>

#include "qBBase/Util/String.h"

namespace Util {

/// What a history of snapshots needs of the object whose states it keeps. A state travels as a chunk of bytes
/// in one of two forms; ask for its size right before writing it, because that depends on every value.
/// User-interface side only.
class HistoryDelegate {
 public:
  virtual ~HistoryDelegate() = default;

  virtual uint32_t writeStateChunkSize() = 0;
  virtual uint32_t getAlternateStateChunkSize() = 0;
  /// Belongs with every chunk that is kept: `restoreStateChunk` wants it back.
  virtual uint32_t GetStateVersion() const = 0;
  /// True when a chunk of exactly `size` bytes was written; likewise `writeStateChunk`, for the other form.
  virtual bool writeAlternateStateChunk(uint32_t size, void* buffer) = 0;
  /// False changes nothing.
  virtual bool restoreStateChunk(uint32_t size, const void* chunk, uint32_t version) = 0;
  virtual bool writeStateChunk(uint32_t size, void* buffer) = 0;

  /// Where the snapshots lie, as the operating system takes it.
  virtual String GetHistoryFilePath() const = 0;
  /// Shows the present state, where something shows it.
  virtual void requestEditorRefresh() {}
};

}  // namespace Util
