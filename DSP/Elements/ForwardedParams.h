#pragma once

#include "DSP/Elements/Element.h"
#include "DSP/Elements/ElementDispatcherParam.h"

namespace DSP {

/// The implementation of an element's parameter: `ElementDispatcherParam<float>`,
/// `ElementDispatcherParam<bool>` or `ElementDispatcherParamEnum`. Null for an unknown ID or a parameter of
/// another kind.
template <typename Impl>
Impl* FindDispatcherParam(const Element& element, const String& id) {
  const auto found = element.GetParams().find(id);
  if (found == element.GetParams().end()) return nullptr;
  return std::visit([](const auto& param) { return dynamic_cast<Impl*>(param.GetImpl().get()); },
                    found->second);
}

}  // namespace DSP
