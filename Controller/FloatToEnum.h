#pragma once

#include <boost/function.hpp>
#include <memory>

#include "Controller/GrabbedParamHandle.h"
#include "Controller/Param.h"

namespace Controller {

/// Shows a float parameter as an enumeration, for controls that step through named values.
///
/// Every change of the source is reported, also when the index stays the same; changes of its range are not.
class FloatToEnum : public EnumParam {
 public:
  using ToIndex = boost::function<unsigned int(float value, value_range<float> sourceRange)>;
  using ToFloat = boost::function<float(unsigned int index, value_range<float> sourceRange)>;
  using NameOf = boost::function<String(unsigned int index, const FloatParam* source)>;

  /// The source must outlive this view. An empty function throws `boost::bad_function_call` when it is
  /// needed.
  FloatToEnum(FloatParam* source, const ToIndex& toIndex, const ToFloat& toFloat, const NameOf& nameOf);

  void SetValue(const unsigned int& index) override;
  unsigned int GetValue() const override;
  void OnBeginEdit() override;
  void OnEndEdit() override;
  value_range<unsigned int> GetRange() const override;
  unsigned int GetDefault() const override;
  String GetValueName(unsigned int index) const override;

 private:
  FloatParam* m_source;
  ToIndex m_toIndex;
  ToFloat m_toFloat;
  NameOf m_nameOf;
  std::shared_ptr<GrabbedParamHandle<float>> m_gesture;
  std::shared_ptr<const void> m_lifetime = std::make_shared<char>();
};

}  // namespace Controller
