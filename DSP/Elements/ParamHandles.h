#pragma once

#include "DSP/Elements/ElementDispatcher.h"

namespace DSP {

/// What a registration returns: names the parameter by its element and index. The setters fill its descriptor
/// and chain; the bind operations make it drive another parameter. Usable until `FinishParamRegistration`.
template <typename T>
class ElementDispatcher::RegisterParamHandle {
 public:
  RegisterParamHandle(ElementDispatcher* dispatcher, std::uint32_t index)
      : m_dispatcher(dispatcher), m_index(index) {}

  RegisterParamHandle& SetSerialization(unsigned int serialization);
  RegisterParamHandle& SetRemembered();
  RegisterParamHandle& SetNotSaved();
  RegisterParamHandle& SetUnits(const String& units);
  RegisterParamHandle& SetPresetCategory(unsigned int category);
  RegisterParamHandle& SetFlag();
  ParamInfo& GetParamInfo();

  /// Every set of this parameter also sets the target's, on the thread where the change began.
  RegisterParamHandle& Bind(ElementDispatcher* target, unsigned int targetIndex);

 protected:
  ElementDispatcher* m_dispatcher;
  std::uint32_t m_index;
};

class ElementDispatcher::RegisterFloatParamHandle : public RegisterParamHandle<float> {
 public:
  using RegisterParamHandle::Bind;
  using RegisterParamHandle::RegisterParamHandle;
  /// Maps the registered range linearly onto the two values; a falling map is allowed.
  RegisterFloatParamHandle& Bind(ElementDispatcher* target, unsigned int targetIndex, float valueAtMin,
                                 float valueAtMax);
  RegisterFloatParamHandle& Bind(ElementDispatcher* target, unsigned int targetIndex,
                                 const value_range<float>& targetRange);
  RegisterFloatParamHandle& Bind(ElementDispatcher* target, unsigned int targetIndex,
                                 boost::function<float(float)> convert);
};

class ElementDispatcher::RegisterEnumParamHandle : public RegisterParamHandle<unsigned int> {
 public:
  using RegisterParamHandle::Bind;
  using RegisterParamHandle::RegisterParamHandle;
  RegisterEnumParamHandle& Bind(ElementDispatcher* target, unsigned int targetIndex,
                                boost::function<unsigned int(unsigned int)> convert);
  RegisterEnumParamHandle& BindToFloatParam(ElementDispatcher* target, unsigned int targetIndex,
                                            boost::function<float(unsigned int)> convert);
};

class ElementDispatcher::RegisterBoolParamHandle : public RegisterParamHandle<bool> {
 public:
  using RegisterParamHandle::Bind;
  using RegisterParamHandle::RegisterParamHandle;
  RegisterBoolParamHandle& Bind(ElementDispatcher* target, unsigned int targetIndex,
                                boost::function<unsigned int(bool)> convert);
  RegisterBoolParamHandle& BindInverted(ElementDispatcher* target, unsigned int targetIndex);
};

}  // namespace DSP
