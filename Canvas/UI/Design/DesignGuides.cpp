/*
 * Keeps the guides of one axis as positions in order of creation, with the selection and the
 * dragged guide as indexes into them. Removing guides shifts those indexes, so both are dropped
 * then.
 */
#include "Canvas/UI/Design/DesignGuides.h"

#include <algorithm>
#include <cstdlib>

namespace UI {

checked_value<unsigned> DesignGuides::findNear(int position) const {
  constexpr int64_t kReach = 4;
  const auto found = std::find_if(m_positions.begin(), m_positions.end(), [&](uint32_t guide) {
    // Guide 100 is held from 96 to 104. The cast keeps the difference signed.
    return std::abs(static_cast<int64_t>(guide) - position) <= kReach;
  });
  if (found == m_positions.end()) return {};
  return static_cast<unsigned>(found - m_positions.begin());
}

void DesignGuides::add(uint32_t position) {
  // The size before the push is the new guide's index.
  m_selected.insert(static_cast<unsigned>(m_positions.size()));
  m_positions.push_back(position);
}

void DesignGuides::removeSelected() {
  // From the last on, so that the other indexes stay good.
  for (auto index = m_selected.rbegin(); index != m_selected.rend(); ++index)
    m_positions.erase(m_positions.begin() + *index);
  m_selected.clear();
  m_dragged.reset();
}

std::vector<uint32_t> DesignGuides::getSelectedPositions() const {
  std::vector<uint32_t> positions;
  for (const unsigned index : m_selected) positions.push_back(m_positions[index]);
  // The set runs in order of creation, not position.
  std::sort(positions.begin(), positions.end());
  return positions;
}

void DesignGuides::select(unsigned index, bool selected) {
  if (selected)
    m_selected.insert(index);
  else
    m_selected.erase(index);
}

void DesignGuides::moveSelected(int64_t distance, uint32_t limit) {
  for (const unsigned index : m_selected) {
    const int64_t position = m_positions[index] + distance;
    // Each guide is clamped alone: moving 10 and 30 by -25 gives 0 and 5.
    m_positions[index] = static_cast<uint32_t>(std::clamp<int64_t>(position, 0, limit));
  }
}

}  // namespace UI
