#pragma once

#include <utility>

#include "Canvas/UI/Core/Window.h"
#include "qBBase/Util/Trackable.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

/// A part that a widget destroys itself, such as a label that stands beside it in its parent. When somebody
/// else destroys the part first, as the design tools may, the pointer turns null.
template <typename Part>
class OwnedWindow : public Trackable, public noncopyable {
 public:
  OwnedWindow() = default;
  ~OwnedWindow() { reset(); }

  /// Destroys the old part.
  void reset(Part* part = nullptr) {
    if (Part* const old = std::exchange(m_part, nullptr)) delete old;
    if (!part) return;
    m_part = part;
    part->setOwnedByParent(false);
    part->DestroyedSignal.connectMember(this, &OwnedWindow::onDestroyed);
  }

  Part* get() const { return m_part; }
  Part* operator->() const { return m_part; }
  Part& operator*() const { return *m_part; }
  explicit operator bool() const { return m_part != nullptr; }

 private:
  void onDestroyed() { m_part = nullptr; }

  Part* m_part = nullptr;
};

}  // namespace UI
