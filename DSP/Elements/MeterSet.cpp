#include "DSP/Elements/MeterSet.h"

#include "DSP/Elements/Element.h"

namespace DSP::Meter {
namespace {

template <typename Map>
std::set<String> keysOf(const Map& map) {
  std::set<String> keys;
  for (const auto& entry : map) keys.insert(entry.first);
  return keys;
}

}  // namespace

boost::any MeterDelegatesCollection::valueForKey(const String& key) {
  return m_delegates[key];
}
std::set<String> MeterDelegatesCollection::allKeys() {
  return keysOf(m_delegates);
}

void MeterSet::AddElementMeters(Element* element) {
  m_elements[element->GetName()] = std::make_shared<MeterDelegatesCollection>(element->GetMeterDelegates());
}

boost::any MeterSet::valueForKey(const String& key) {
  return static_cast<Controller::KeyValueCoding*>(m_elements[key].get());
}

std::set<String> MeterSet::allKeys() {
  return keysOf(m_elements);
}

}  // namespace DSP::Meter
