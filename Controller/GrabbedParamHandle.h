#pragma once

#include "Controller/Param.h"
#include "qBBase/Util/Trackable.h"
#include "qBBase/Util/noncopyable.h"

namespace Controller {

/// Holds one gesture of the user open on a parameter: from construction until the last shared pointer to the
/// handle goes. Harmless when the parameter goes first.
///
/// Create it with `std::make_shared`. Two controls may hold the same parameter at once: whoever listens hears
/// of one gesture, from the first hold to the end of the last.
template <typename T>
class GrabbedParamHandle : public Trackable, public noncopyable {
 public:
  explicit GrabbedParamHandle(Param<T>& param) : m_param(&param) {
    param.DestroyedSignal.connectMember(this, &GrabbedParamHandle::onParamDestroyed);
    param.editing = true;
    if (param.m_grabs++ > 0) return;
    try {
      param.OnBeginEdit();
    } catch (...) {
      if (m_alive && --m_param->m_grabs == 0) m_param->editing = false;
      throw;
    }
  }

  ~GrabbedParamHandle() {
    if (m_alive && --m_param->m_grabs > 0) return;
    // A listener may destroy the parameter, as that of a close button does. A host may also let the user go
    // on meanwhile, who then begins the next gesture.
    if (m_alive) m_param->OnEndEdit();
    if (m_alive) m_param->editing = m_param->m_grabs > 0;
  }

 private:
  void onParamDestroyed() { m_alive = false; }

  Param<T>* m_param;
  bool m_alive = true;
};

}  // namespace Controller
