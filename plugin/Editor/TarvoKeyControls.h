#pragma once

#include "Canvas/UI/Core/ParamView.h"
#include "qBBase/Util/Signal.h"
#include "qBBase/Util/Trackable.h"

namespace UI {

/// What every control of the faceplate does with its parameter when a modifier key is held: set it back to
/// its default, or exchange it with the value that the user last chose. The control decides by which gesture;
/// it derives from this behind its `ParamView`.
template <typename T>
class TarvoKeyControls : public Trackable {
 public:
  explicit TarvoKeyControls(ParamView<T>* owner)
      : m_owner(owner), m_remembered(owner->getParam()->GetDefault()) {
    resetRequested.connectMember(this, &TarvoKeyControls::resetToDefault);
    rememberRequested.connectMember(this, &TarvoKeyControls::rememberValue);
    swapRequested.connectMember(this, &TarvoKeyControls::swapWithRemembered);
  }
  virtual ~TarvoKeyControls() = default;

  Signal<> resetRequested;
  Signal<> rememberRequested;
  Signal<> swapRequested;

  virtual void resetToDefault() {
    rememberRequested();
    m_owner->getParam()->SetValueAsEdit(m_owner->getParam()->GetDefault());
  }
  virtual void rememberValue() { m_remembered = m_owner->getParam()->GetValue(); }
  virtual void swapWithRemembered() {
    const T value = m_remembered;
    rememberRequested();
    m_owner->getParam()->SetValueAsEdit(value);
  }

 private:
  ParamView<T>* m_owner;
  T m_remembered;
};

}  // namespace UI
