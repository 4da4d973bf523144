#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "qBBase/Util/checked_value.h"

namespace UI {

/// The guides of one axis: lines across the Frame that windows snap to. They are known by their index, in the
/// order in which they were made; positions are pixels of the Frame.
class DesignGuides {
 public:
  const std::vector<uint32_t>& getPositions() const { return m_positions; }
  /// The first one that a mouse at this position takes hold of.
  checked_value<unsigned> findNear(int position) const;

  /// The new one is selected, beside those that are.
  void add(uint32_t position);
  void removeSelected();

  bool hasSelection() const { return !m_selected.empty(); }
  bool isSelected(unsigned index) const { return m_selected.count(index) != 0; }
  /// Sorted.
  std::vector<uint32_t> getSelectedPositions() const;
  void select(unsigned index, bool selected);
  void clearSelection() { m_selected.clear(); }
  /// Each is kept between 0 and `limit`.
  void moveSelected(int64_t distance, uint32_t limit);

  /// The one that the mouse holds.
  const checked_value<unsigned>& getDragged() const { return m_dragged; }
  void setDragged(const checked_value<unsigned>& index) { m_dragged = index; }
  void moveDragged(uint32_t position) { m_positions[*m_dragged] = position; }

 private:
  std::vector<uint32_t> m_positions;
  std::set<unsigned> m_selected;
  checked_value<unsigned> m_dragged;
};

}  // namespace UI
