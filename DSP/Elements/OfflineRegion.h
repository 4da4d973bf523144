#pragma once

#include <cstdint>
#include <memory>

namespace DSP {

class Region;

/// Stored audio that an element renders offline: a caller's document that can be read and written at any
/// frame and carries the region to process. All calls come from the thread that runs `Element::RunOffline`.
class OfflineSource {
 public:
  virtual ~OfflineSource() = default;
  /// Frames in the source; reads and writes stay below it.
  virtual std::uint64_t GetLength() const = 0;
  /// An end of 0 means that there is nothing to process.
  virtual void GetSelection(std::uint64_t& start, std::uint64_t& end) const = 0;
  virtual std::shared_ptr<Region> GetRegion() const = 0;
  virtual void SetSourceSettings(std::uint32_t setting, bool flag) = 0;
  /// Both take one list of samples for each of the element's channels and answer false on failure.
  virtual bool Read(std::uint64_t firstFrame, std::uint32_t frames, float** channels) = 0;
  virtual bool Write(std::uint64_t firstFrame, std::uint32_t frames, float** channels) = 0;
  /// True once the user has asked to stop.
  virtual bool IsCancelled() const = 0;
  /// Of the whole job, 0 to 1.
  virtual void SetProgress(float progress) = 0;
  virtual void SetStatus(const char* text) = 0;
};

}  // namespace DSP
