#include "DSP/Meter/LevelResult.h"

namespace DSP::Meter::Level {
namespace {

template <typename Result, typename Entry>
std::uint32_t sizeWithList(const Result& result, const std::vector<Entry>& list) {
  return static_cast<std::uint32_t>(sizeof(result) + list.size() * sizeof(Entry));
}

}  // namespace

std::uint32_t LevelResult::GetSize() const {
  return sizeWithList(*this, channels);
}
std::uint32_t LoudnessHistoryResult::GetSize() const {
  return sizeWithList(*this, values);
}
std::uint32_t SurroundResult::GetSize() const {
  return sizeWithList(*this, values);
}

// Dictionaries tell when a result was measured, not what.

Util::DictionaryValue LevelResult::GetValue() const {
  return Util::Dictionary();
}
Util::DictionaryValue LoudnessHistoryResult::GetValue() const {
  return Util::Dictionary();
}
Util::DictionaryValue SurroundResult::GetValue() const {
  return Util::Dictionary();
}

}  // namespace DSP::Meter::Level
