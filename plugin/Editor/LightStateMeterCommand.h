#pragma once

#include "DSP/Elements/DSPCommand.h"
#include "plugin/DSP/RecordElement.h"
#include "qBBase/Util/Object.h"
#include "qBBase/Util/Signal.h"

namespace DSP::Tarvo {

/// Brings something that the record simulation noticed to the user interface, again and again until it is
/// cancelled. The element's mailbox owns it once it is posted.
template <typename T>
class TarvoMeterCommand : public Object, public DSPCommand {
 public:
  explicit TarvoMeterCommand(Tarvo* element) : Object("TarvoMeterCommand"), m_element(element) {}
  /// The mailbox may delete the command while somebody still holds a pointer to it.
  ~TarvoMeterCommand() override { DestroyedSignal(); }

  /// On the main thread, with each value.
  Signal<T> StateSignal;
  Signal<> DestroyedSignal;

 protected:
  Tarvo* const m_element;
  /// Written on the processing side, read on the other; the mailbox orders the two.
  T m_value{};
};

/// Whether an event lit a lamp since the last time. `Accessor` answers that and clears it.
template <bool (Tarvo::*Accessor)()>
class LightStateMeterCommand : public TarvoMeterCommand<bool> {
 public:
  using TarvoMeterCommand::TarvoMeterCommand;

  virtual bool readState() {
    m_value = (m_element->*Accessor)();
    return true;
  }
  virtual bool reportState() {
    StateSignal(m_value);
    return true;
  }

  bool Execute() override { return readState(); }
  bool CompleteOnUI() override { return reportState(); }
};

using DustLightCommand = LightStateMeterCommand<&Tarvo::GetDustLightState>;
using ScratchLightCommand = LightStateMeterCommand<&Tarvo::GetScratchLightState>;

}  // namespace DSP::Tarvo
