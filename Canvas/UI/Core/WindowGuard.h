#pragma once

#include "Canvas/UI/Core/Window.h"
#include "qBBase/Util/Trackable.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

/// Tells whether a window still exists after a signal or a nested loop, whose handlers may have destroyed it:
///
///     const WindowGuard self(this);
///     clickedSignal();
///     if (!self.isAlive()) return true;
///
/// Without a window there is nothing that could die.
class WindowGuard : public Trackable, public noncopyable {
 public:
  explicit WindowGuard(Window* window) {
    if (window) window->DestroyedSignal.connectMember(this, &WindowGuard::onDestroyed);
  }
  bool isAlive() const { return m_alive; }

 private:
  void onDestroyed() { m_alive = false; }

  bool m_alive = true;
};

}  // namespace UI
