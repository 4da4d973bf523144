#include "DSP/Elements/ElementDispatcherControllerSet.h"

#include "DSP/Elements/ElementDispatcher.h"
#include "DSP/Elements/ForwardedParams.h"

namespace Controller {
namespace {

constexpr DSP::ParamValueSource kUserInterface = {DSP::ParamOrigin::Ordinary, DSP::kUIThread};

}  // namespace

void ElementDispatcherFloatController::SetValue(const float& value) {
  m_param->SetValue(DSP::kUIThread, value, kUserInterface);
}

void ElementDispatcherBoolController::SetValue(const bool& value) {
  m_param->SetValue(DSP::kUIThread, value, kUserInterface);
}

void ElementDispatcherEnumController::SetValue(const unsigned int& value) {
  m_param->SetValue(DSP::kUIThread, value, kUserInterface);
}

template <typename Controller, typename Impl, typename T>
Controller* ElementDispatcherControllerSet::getOrCreate(const String& id) {
  const auto found = m_controllers.find(id);
  if (found != m_controllers.end()) {
    const auto* controller = std::get_if<std::shared_ptr<Controller>>(&found->second);
    return controller ? controller->get() : nullptr;
  }
  Impl* param = DSP::FindDispatcherParam<Impl>(*m_element, id);
  if (!param) return nullptr;
  auto controller = std::make_shared<Controller>(param);
  m_controllers.emplace(id, controller);
  if (Signal<T>* changed = m_element->GetDispatchTable().GetValueSignal<T>(param->GetIndex())) {
    Controller* listener = controller.get();
    changed->connect([listener](T value) { listener->ValueChangedSignal(value); }, listener);
  }
  return controller.get();
}

FloatParam* ElementDispatcherControllerSet::GetFloatParam(const String& id) {
  return getOrCreate<ElementDispatcherFloatController, DSP::ElementDispatcherParam<float>, float>(id);
}

BoolParam* ElementDispatcherControllerSet::GetBoolParam(const String& id) {
  return getOrCreate<ElementDispatcherBoolController, DSP::ElementDispatcherParam<bool>, bool>(id);
}

EnumParam* ElementDispatcherControllerSet::GetEnumParam(const String& id) {
  return getOrCreate<ElementDispatcherEnumController, DSP::ElementDispatcherParamEnum, unsigned int>(id);
}

}  // namespace Controller
