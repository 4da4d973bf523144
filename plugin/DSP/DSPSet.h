#pragma once

#include <memory>

#include "DSP/Elements/DSPSetImpl.h"
#include "DSP/Meter/Level.h"
#include "plugin/DSP/GainElement.h"
#include "plugin/DSP/GlobalElement.h"
#include "plugin/DSP/RecordElement.h"

namespace DSP {

/// The product's elements: "Global", "Tarvo", "Gain", "InputLevel" and "OutputLevel". The engine reaches them
/// through their typed handles, everybody else by name.
class DSPSet : public DSPSetImpl {
 public:
  explicit DSPSet(ElementHost* host) : DSPSetImpl(host) {}
  ~DSPSet() override;

  /// Replaces all five elements.
  void BuildElements(ChannelConfig config, float sampleRate) override;

  /// Whether the elements fade to their dry signal themselves when they are bypassed.
  void SetBypassCrossfade(bool enabled);
  bool IsBypassCrossfadeEnabled() const { return m_bypassCrossfade; }

  Tarvo::Global& GetGlobal() const { return *m_global; }
  Tarvo::Tarvo& GetTarvo() const { return *m_tarvo; }
  Gain::Gain& GetGain() const { return *m_gain; }
  Meter::Level::Level& GetInputLevel() const { return *m_inputLevel; }
  Meter::Level::Level& GetOutputLevel() const { return *m_outputLevel; }

 private:
  template <typename T, typename Create>
  void buildElement(const char* name, std::shared_ptr<T>& handle, ChannelConfig config, float sampleRate,
                    Create create);

  bool m_bypassCrossfade = false;
  std::shared_ptr<Tarvo::Global> m_global;
  std::shared_ptr<Tarvo::Tarvo> m_tarvo;
  std::shared_ptr<Gain::Gain> m_gain;
  std::shared_ptr<Meter::Level::Level> m_inputLevel;
  std::shared_ptr<Meter::Level::Level> m_outputLevel;
};

}  // namespace DSP
