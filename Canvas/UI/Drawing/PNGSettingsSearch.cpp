#include "Canvas/UI/Drawing/PNGSettingsSearch.h"

namespace UI::PNG {
namespace {

constexpr int kFilters = 6;
constexpr int kStrategies = 3;
constexpr int kLastStep = 35;

}  // namespace

SettingsSearch::SettingsSearch(Bitmap& bitmap, bool sixteenBit, const WriteOptions& given,
                               ProgressCallback callback, void* context)
    : m_bitmap(bitmap),
      m_sixteenBit(sixteenBit),
      m_given(given),
      m_best(given),
      m_callback(callback),
      m_context(context) {}

bool SettingsSearch::run() {
  return tryFiltersAndStrategies() && tryPalette() && tryFilterPair() && tryPaletteOrder() &&
         tryDeflateParameters() && tryMemoryLevels() && tryTuning() && report(kLastStep);
}

bool SettingsSearch::report(int step) const {
  return !m_callback || m_callback(m_context, static_cast<float>(step) * 100.0f / 37.0f);
}

size_t SettingsSearch::measure(const WriteOptions& trial) {
  const auto key = std::tuple(findFilterMask(trial.filter), trial.strategy, trial.memoryLevel,
                              trial.allowPalette, trial.sortPalette);
  if (const auto known = m_sizes.find(key); known != m_sizes.end()) return known->second;
  const std::pair form(trial.allowPalette, trial.sortPalette);
  if (form != m_form) m_rows = makeRows(m_bitmap, m_sixteenBit, trial);
  m_form = form;
  const size_t size = encode(m_rows, trial).size();
  return m_sizes[key] = size == 0 ? kNoSize : size;
}

bool SettingsSearch::improves(const WriteOptions& trial) {
  const size_t size = measure(trial);
  if (size >= m_bestSize) return false;
  m_bestSize = size;
  m_best = trial;
  return true;
}

bool SettingsSearch::tryFiltersAndStrategies() {
  for (int step = 0; step < kFilters * kStrategies; ++step) {
    if (!report(step)) return false;
    WriteOptions trial = m_given;
    trial.filter = step % kFilters;
    trial.strategy = step / kFilters;
    improves(trial);
  }
  return true;
}

bool SettingsSearch::tryPalette() {
  WriteOptions trial = m_best;
  trial.allowPalette = false;
  if (!improves(trial)) m_best.allowPalette = true;
  return true;
}

bool SettingsSearch::tryFilterPair() {
  if (!report(18)) return false;
  if (m_best.filter < 1 || m_best.filter > 4) return true;
  int second = 5;
  size_t secondSize = kNoSize;
  for (int filter = 1; filter <= 4; ++filter) {
    WriteOptions measured = m_given;
    measured.filter = filter;
    measured.strategy = m_best.strategy;
    if (filter == m_best.filter || measure(measured) >= secondSize) continue;
    second = filter;
    secondSize = measure(measured);
  }
  WriteOptions trial = m_best;
  trial.filter = findFilterMask(m_best.filter) | findFilterMask(second);
  improves(trial);
  return true;
}

bool SettingsSearch::tryPaletteOrder() {
  if (!report(19)) return false;
  WriteOptions trial = m_best;
  trial.sortPalette = !trial.sortPalette;
  improves(trial);
  return true;
}

bool SettingsSearch::tryDeflateParameters() {
  int step = 20;
  for (const int parameter : {4096, 5783, 8192, 11585, 16384, 23170, 32767}) {
    if (!report(step++)) return false;
    WriteOptions trial = m_best;
    trial.extraDeflateParameter = parameter;
    if (trial.strategy == 1) trial.strategy = 0;
    improves(trial);
  }
  return true;
}

bool SettingsSearch::tryMemoryLevels() {
  for (int level = 1; level <= 9; ++level) {
    if (!report(26 + level)) return false;
    WriteOptions trial = m_best;
    trial.memoryLevel = level;
    if (level != m_given.memoryLevel) improves(trial);
  }
  return true;
}

bool SettingsSearch::tryTuning() {
  if (!report(kLastStep)) return false;
  WriteOptions trial = m_best;
  trial.tuning = {1032, 458, 458, 8596};
  improves(trial);
  return true;
}

}  // namespace UI::PNG
