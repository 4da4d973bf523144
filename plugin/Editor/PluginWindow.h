#pragma once

#include "Canvas/UI/Core/Window.h"
#include "plugin/Editor/DSPFrame.h"

namespace UI {

/// Second base of widgets that need to know more of the instance than their parameter: they live in a
/// `DSPFrame`.
class PluginWindow {
 public:
  /// Null while no window is set.
  DSPFrame* getFrame() const { return m_window ? static_cast<DSPFrame*>(m_window->getFrame()) : nullptr; }
  EditorOwner* getPluginCore() const { return m_window ? getFrame()->getOwner() : nullptr; }

  // These need a window.
  DSP::DSPSetBase* getDSPSet() const { return getFrame()->getDSPSet(); }
  Util::ConfigFile* getConfigFile() const { return getFrame()->getConfigFile(); }
  float getSampleRate() const { return getFrame()->getSampleRate(); }
  uint32_t getChannelConfig() const { return getFrame()->getChannelConfig(); }
  unsigned getChannelCount() const { return getFrame()->getChannelCount(); }

 protected:
  ~PluginWindow() = default;
  void setWindow(Window* window) { m_window = window; }

 private:
  Window* m_window = nullptr;
};

}  // namespace UI
