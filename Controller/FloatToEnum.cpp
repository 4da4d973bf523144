#include "Controller/FloatToEnum.h"

namespace Controller {

FloatToEnum::FloatToEnum(FloatParam* source, const ToIndex& toIndex, const ToFloat& toFloat,
                         const NameOf& nameOf)
    : m_source(source), m_toIndex(toIndex), m_toFloat(toFloat), m_nameOf(nameOf) {
  source->ValueChangedSignal.connect(boost::bind(&FloatToEnum::NotifyValueChanged, this));
}

void FloatToEnum::SetValue(const unsigned int& index) {
  m_source->SetValueAsEdit(m_toFloat(index, m_source->GetRange()));
}

unsigned int FloatToEnum::GetValue() const {
  return m_toIndex(m_source->GetValue(), m_source->GetRange());
}

/// Whoever hears of it may destroy this view of the source, as a host does that closes the editor.
void FloatToEnum::OnBeginEdit() {
  const std::weak_ptr<const void> alive = m_lifetime;
  auto gesture = std::make_shared<GrabbedParamHandle<float>>(*m_source);
  if (!alive.expired()) m_gesture = std::move(gesture);
}

void FloatToEnum::OnEndEdit() {
  m_gesture.reset();
}

value_range<unsigned int> FloatToEnum::GetRange() const {
  const value_range<float> range = m_source->GetRange();
  return {m_toIndex(range.min, range), m_toIndex(range.max, range)};
}

unsigned int FloatToEnum::GetDefault() const {
  return m_toIndex(m_source->GetDefault(), m_source->GetRange());
}

String FloatToEnum::GetValueName(unsigned int index) const {
  return m_nameOf(index, m_source);
}

}  // namespace Controller
