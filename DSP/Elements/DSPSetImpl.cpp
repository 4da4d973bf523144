#include "DSP/Elements/DSPSetImpl.h"

#include "Controller/ControllerSet.h"
#include "Controller/PersistentParams.h"
#include "DSP/Elements/MeterSet.h"

namespace DSP {
namespace {

/// Binds the persistent parameters of an element's name to its controllers, or unbinds them from it.
class PersistentRegistrationVisitor : public Element::ParamVisitor {
 public:
  PersistentRegistrationVisitor(Controller::PersistentParamsHolder& holder, Element& element, bool detach)
      : m_holder(holder), m_controllers(detach ? nullptr : element.GetControllerSet()) {}

  void VisitFloatParam(const String& id, ElementParam<float>&) override {
    m_holder.AddFloatParam(id, m_controllers ? m_controllers->GetFloatParam(id) : nullptr);
  }
  void VisitBoolParam(const String& id, ElementParam<bool>&) override {
    m_holder.AddBoolParam(id, m_controllers ? m_controllers->GetBoolParam(id) : nullptr);
  }
  void VisitEnumParam(const String& id, ElementParamEnum&) override {
    m_holder.AddEnumParam(id, m_controllers ? m_controllers->GetEnumParam(id) : nullptr);
  }

 private:
  Controller::PersistentParamsHolder& m_holder;
  Controller::ControllerSet* m_controllers;
};

}  // namespace

std::uint32_t DSPSetBase::GetMaxSystemDelay() {
  std::uint32_t sum = 0;
  for (const auto& entry : GetElements()) sum += entry.second->GetMaxSystemDelay();
  return sum;
}

DSPSetImpl::DSPSetImpl(ElementHost* host) : m_host(host), m_meterSet(std::make_shared<Meter::MeterSet>()) {}

DSPSetImpl::~DSPSetImpl() = default;

void DSPSetImpl::AddElement(const String& name, std::shared_ptr<Element> element) {
  m_elements[name] = element;
  ElementAdded(name, element);
  RegisterElement(name, element);
  ElementRegistered(name, element);
}

void DSPSetImpl::RegisterElement(const String& name, const std::shared_ptr<Element>& element) {
  m_meterSet->AddElementMeters(element.get());
  auto& holder = m_persistentParams[name];
  if (!holder) holder = std::make_shared<Controller::PersistentParamsHolder>();
  PersistentRegistrationVisitor visitor(*holder, *element, false);
  element->VisitParams(visitor);
}

void DSPSetImpl::DetachPersistentParams(const String& name, const std::shared_ptr<Element>& element) {
  const auto holder = m_persistentParams.find(name);
  if (!element || holder == m_persistentParams.end()) return;
  PersistentRegistrationVisitor visitor(*holder->second, *element, true);
  element->VisitParams(visitor);
}

boost::any DSPSetImpl::valueForKey(const String& key) {
  const auto holder = m_persistentParams.find(key);
  if (holder == m_persistentParams.end()) return {};
  return static_cast<Controller::KeyValueCoding*>(holder->second.get());
}

std::set<String> DSPSetImpl::allKeys() {
  std::set<String> keys;
  for (const auto& entry : m_persistentParams) keys.insert(entry.first);
  return keys;
}

std::shared_ptr<Element> DSPSetImpl::FindElement(const String& name) const {
  const auto found = m_elements.find(name);
  return found == m_elements.end() ? nullptr : found->second;
}

void DSPSetImpl::RunUICommands() {
  WillRunUICommands();
  if (m_tapSetRefresh) m_tapSetRefresh();
  for (const auto& entry : m_elements) entry.second->RunUICommands();
  DidRunUICommands();
}

void DSPSetImpl::UpdateParamsFromDSP() {
  for (const auto& entry : m_elements) entry.second->UpdateParamsFromDSP();
}

}  // namespace DSP
