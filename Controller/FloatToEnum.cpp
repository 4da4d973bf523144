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

void FloatToEnum::OnBeginEdit() {
  m_gesture = std::make_shared<GrabbedParamHandle<float>>(*m_source);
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
