#pragma once

#include <utility>

#include "Canvas/UI/Core/Window.h"
#include "qBBase/Util/Trackable.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

/// A part that a widget destroys itself, such as a label that stands beside it in its parent. Such a label
/// goes along to another parent, and stays directly above or below the widget in the drawing order. When
/// somebody else destroys the part first, as the design tools may, the pointer turns null.
template <typename Part>
class OwnedWindow : public Trackable, public noncopyable {
 public:
  enum Place : bool { kAbove, kBelow };

  explicit OwnedWindow(Window* owner, Place place = kAbove) : m_owner(owner), m_place(place) {}
  ~OwnedWindow() { reset(); }

  /// Destroys the old part.
  void reset(Part* part = nullptr) {
    if (Part* const old = std::exchange(m_part, nullptr)) delete old;
    if (!part) return;
    m_part = part;
    part->setOwnedByParent(false);
    if (m_place == kBelow) part->placeBelow(m_owner);
    part->DestroyedSignal.connectMember(this, &OwnedWindow::onDestroyed);
    m_owner->MovedInTreeSignal.connect([this](Window* moved, Window* oldParent) { follow(moved, oldParent); },
                                       static_cast<Window*>(part));
  }

  Part* get() const { return m_part; }
  Part* operator->() const { return m_part; }
  Part& operator*() const { return *m_part; }
  explicit operator bool() const { return m_part != nullptr; }

 private:
  void onDestroyed() { m_part = nullptr; }

  /// What moved may also be an ancestor of the owner, beside which the part stands.
  void follow(Window* moved, Window* oldParent) {
    if (!m_part || m_part->getParent() != oldParent) return;
    m_part->setParent(moved->getParent(), moved->getFrame());
    if (m_place == kAbove)
      m_part->placeAbove(moved);
    else
      m_part->placeBelow(moved);
  }

  Window* const m_owner;
  const Place m_place;
  Part* m_part = nullptr;
};

}  // namespace UI
