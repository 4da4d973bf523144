#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "qBBase/Util/checked_value.h"

namespace DSP {

/// Reads a ring at positions that the caller gives for every single output, as scrubbing does. The distance
/// from one position to the next is the speed, which sets the cutoff. Jumps across the ring's end count by
/// the short way round.
///
/// One thread at a time. Reading doesn't allocate; without tables it gives silence.
class VariableSpeedReader {
 public:
  /// One sinc table for each doubling of the speed. Never changes, so readers may share it.
  class TableSet {
   public:
    /// `oversampling` is the number of entries between two zeros of the sinc, `zeroCrossings` the number of
    /// zeros on either side.
    TableSet(std::uint32_t oversampling, float zeroCrossings);

   private:
    friend class VariableSpeedReader;
    struct Entry {
      std::vector<float> table;
      /// Table entries for each input sample.
      float density;
      std::uint32_t halfLength;
    };
    std::vector<Entry> m_entries;
  };

  void SetTables(std::shared_ptr<const TableSet> tables) { m_tables = std::move(tables); }

  /// Takes the next position as the start of a read at speed 1.
  void Reset() { m_previousPosition.reset(); }

  void ReadBlock(const float* src, std::uint32_t ringLength, float* dst, std::uint32_t count,
                 const float* positions);
  float ReadOne(const float* src, std::uint32_t ringLength, float position);

  /// How many input samples to either side of a position a read at this speed may use.
  std::uint32_t GetMaxSpan(float speed) const;

 private:
  static float read(const TableSet::Entry& entry, const float* src, std::int64_t ringLength, float position,
                    float speed);

  std::shared_ptr<const TableSet> m_tables;
  checked_value<float> m_previousPosition;
};

}  // namespace DSP
