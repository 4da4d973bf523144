#pragma once

#include <cstdint>

#include "qBBase/Util/Dictionary.h"
#include "qBBase/Util/checked_value.h"

namespace DSP::Meter {

class MeterDSPHolder;

/// A finished measurement on its way from the processing thread to the observers. Results are pooled and
/// reused: they are built at full size and only overwritten afterwards.
class ResultBase {
 public:
  virtual ~ResultBase() = default;

  /// The memory that the result takes, its lists included, in bytes.
  virtual std::uint32_t GetSize() const = 0;
  virtual Util::DictionaryValue GetValue() const = 0;
  /// "Time", cut to 32 bits, once the result has been posted; and "Value".
  virtual Util::Dictionary ToDictionary() const;

  /// Sample position at which the result was posted.
  checked_value<std::uint64_t> time;
  checked_value<std::uint32_t> tag;
  /// The element that measured it.
  MeterDSPHolder* source = nullptr;
};

}  // namespace DSP::Meter
