#include "DSP/Elements/Element.h"

namespace DSP {

Element::~Element() {
  Destroyed();
}

std::uint32_t Element::GetDefaultExtraBytesSize() {
  PrepareDefaultExtraBytes();
  return GetExtraBytesSize();
}

float Element::GetFloatParamValueByID(ElementThreadID thread, const String& id) const {
  return ValueOr0<float>(GetParamValueByID(thread, id));
}

bool Element::GetBoolParamValueByID(ElementThreadID thread, const String& id) const {
  return ValueOr0<bool>(GetParamValueByID(thread, id));
}

unsigned int Element::GetEnumParamValueByID(ElementThreadID thread, const String& id) const {
  return ValueOr0<unsigned int>(GetParamValueByID(thread, id));
}

ElementParamVariant Element::FindParam(const String& id) const {
  const ElementParamMap& params = GetParams();
  const auto found = params.find(id);
  return found == params.end() ? ElementParamVariant() : found->second;
}

void Element::VisitParams(ParamVisitor& visitor) {
  for (auto& [id, param] : GetParams()) {
    if (auto* floatParam = std::get_if<ElementParam<float>>(&param)) {
      visitor.VisitFloatParam(id, *floatParam);
    } else if (auto* boolParam = std::get_if<ElementParam<bool>>(&param)) {
      visitor.VisitBoolParam(id, *boolParam);
    } else {
      visitor.VisitEnumParam(id, std::get<ElementParamEnum>(param));
    }
  }
}

}  // namespace DSP
