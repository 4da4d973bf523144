#pragma once

#include <cstdint>
#include <memory>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/Signal.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/Trackable.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

namespace UI::Native {

/// A menu of the window system that a widget fills and pops up at a point of the screen. Indexes count all
/// items from 0, separators too; those out of range change nothing.
/// `UI::Native::PlatformSupport::createPopupMenu` makes one.
class PopupMenu : public Trackable, public noncopyable {
 public:
  virtual ~PopupMenu() = default;

  virtual void setItemText(unsigned index, const String& text) = 0;
  virtual void setItemEnabled(unsigned index, bool enabled) = 0;
  virtual void setItemChecked(unsigned index, bool checked) = 0;
  virtual void clear() = 0;
  /// Returns when the menu is closed: the id of the chosen item less 1, none without a choice.
  virtual checked_value<unsigned> popUp(void* nativeView, const Point& screenPoint) = 0;
  /// Answers the signal that tells of the item's choice, null for a separator. Without an id the item gets
  /// that of its place, from 1.
  virtual Signal<>* addItem(bool separator, const String& text, bool checked, unsigned modifiers,
                            unsigned key, const std::shared_ptr<PopupMenu>& submenu,
                            const checked_value<unsigned>& value, const checked_value<unsigned>& id) = 0;
};

}  // namespace UI::Native
