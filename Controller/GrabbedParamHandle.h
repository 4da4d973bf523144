#pragma once

#include "Controller/Param.h"
#include "qBBase/Util/Trackable.h"
#include "qBBase/Util/noncopyable.h"

namespace Controller {

/// Holds one gesture of the user open on a parameter: from construction until the last shared pointer to the
/// handle goes. Harmless when the parameter goes first.
///
/// Create it with `std::make_shared`. It opens the gesture even when one is open already, and always closes
/// it.
template <typename T>
class GrabbedParamHandle : public Trackable, public noncopyable {
 public:
  explicit GrabbedParamHandle(Param<T>& param) : m_param(&param) {
    param.editing = true;
    param.OnBeginEdit();
    param.DestroyedSignal.connectMember(this, &GrabbedParamHandle::onParamDestroyed);
  }

  ~GrabbedParamHandle() {
    if (!m_alive) return;
    m_param->OnEndEdit();
    m_param->editing = false;
  }

 private:
  void onParamDestroyed() { m_alive = false; }

  Param<T>* m_param;
  bool m_alive = true;
};

}  // namespace Controller
