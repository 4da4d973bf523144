#include "plugin/Editor/DSPFrame.h"

#include "Canvas/UI/Basics/KeyCodes.h"
#include "DSP/Elements/DSPSetImpl.h"
#include "plugin/EditorOwner.h"

namespace UI {

namespace {

template <typename Param>
Param* paramIn(const boost::any& value) {
  Param* const* const param = boost::any_cast<Param*>(&value);
  return param ? *param : nullptr;
}

unsigned channelCountOf(uint32_t config) {
  return DSP::GetChannelCount(static_cast<DSP::ChannelConfig>(config));
}

}  // namespace

DSPFrame::DSPFrame(Canvas* canvas, const Point& origin, EditorOwner& owner, const String& name,
                   const Rect& rect)
    : ControllerSetFrame(canvas, nullptr, nullptr, origin, name, rect),
      m_owner(&owner),
      m_dspSet(&owner.getElements()),
      m_configFile(&owner.getPreferences()),
      m_sampleRate(owner.getEngineSampleRate()),
      m_channelConfig(owner.getEngineChannelConfig()),
      m_channelCount(channelCountOf(m_channelConfig)) {}

DSPFrame::DSPFrame(Canvas* canvas, const Point& origin, DSP::DSPSetBase& dspSet, uint32_t channelConfig,
                   Util::ConfigFile* configFile, const String& name, const Rect& rect, float sampleRate)
    : ControllerSetFrame(canvas, nullptr, nullptr, origin, name, rect),
      m_owner(nullptr),
      m_dspSet(&dspSet),
      m_configFile(configFile),
      m_sampleRate(sampleRate),
      m_channelConfig(channelConfig),
      m_channelCount(channelCountOf(channelConfig)) {}

Controller::FloatParam* DSPFrame::GetFloatParam(const String& keyPath) {
  return paramIn<Controller::FloatParam>(valueForKeyPath(keyPath));
}
Controller::BoolParam* DSPFrame::GetBoolParam(const String& keyPath) {
  return paramIn<Controller::BoolParam>(valueForKeyPath(keyPath));
}
Controller::EnumParam* DSPFrame::GetEnumParam(const String& keyPath) {
  return paramIn<Controller::EnumParam>(valueForKeyPath(keyPath));
}

Controller::FloatParam* DSPFrame::GetFloatController(const String& element, const String& id) {
  const std::shared_ptr<DSP::Element> found = m_dspSet->FindElement(element);
  return found ? found->GetControllerSet()->GetFloatParam(id) : nullptr;
}
Controller::BoolParam* DSPFrame::GetBoolController(const String& element, const String& id) {
  const std::shared_ptr<DSP::Element> found = m_dspSet->FindElement(element);
  return found ? found->GetControllerSet()->GetBoolParam(id) : nullptr;
}
Controller::EnumParam* DSPFrame::GetEnumController(const String& element, const String& id) {
  const std::shared_ptr<DSP::Element> found = m_dspSet->FindElement(element);
  return found ? found->GetControllerSet()->GetEnumParam(id) : nullptr;
}

bool DSPFrame::mousePreHook(unsigned kind, const Point& point, unsigned flags, int) {
  constexpr Rect kCorner{0, 19, 0, 19};
  constexpr unsigned kKeys = kCommandFlag | kShiftFlag;
  const bool doubleClick = kind == kLeftMouseDoubleClick || kind == kRightMouseDoubleClick;
  if (!doubleClick || (flags & kKeys) != kKeys || !IsOptionKeyDown() || !kCorner.contains(point) ||
      !m_openConsoleEntry)
    return false;
  // The editor may be closed while the entry is open.
  const boost::function<void()> open = m_openConsoleEntry;
  open();
  return true;
}

}  // namespace UI
