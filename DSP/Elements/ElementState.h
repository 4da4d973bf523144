#pragma once

#include <cstdint>
#include <span>

#include "DSP/Elements/ElementParam.h"

namespace Util {
class DictionaryWriter;
}  // namespace Util

namespace DSP {

class Element;

// The saved state of single elements; `DSPSetBase::WriteState` and its kin save a whole set. Only parameters
// whose serialization is `State` take part. User-interface side only.

void WriteElementState(Element& element, Util::DictionaryWriter& writer);
void WriteElementStateAlternate(Element& element, Util::DictionaryWriter& writer);
void WriteElementParamData(const ElementParamData& data, Util::DictionaryWriter& writer);
void ApplyElementState(Element& element, ElementParamData& data);
checked_value<bool> CompareElementState(Element& element, const ElementParamData& data, float tolerance);

// One element's state as a packed block in native byte order.

bool IsParamSaved(const ElementParamVariant& param);
std::uint32_t GetParamStateSize(const ElementParamVariant& param);
std::uint32_t GetElementParamsStateSize(Element& element);
std::uint32_t GetElementStateSize(Element& element);
std::uint32_t GetElementDefaultStateSize(Element& element);
bool WriteElementStateBinary(Element& element, std::span<std::uint8_t> bytes);
bool WriteElementDefaultStateBinary(Element& element, std::span<std::uint8_t> bytes);
/// A block of another length than it should have changes nothing and answers false.
bool ReadElementStateBinary(Element& element, std::span<const std::uint8_t> bytes);
checked_value<bool> CompareElementStateBinary(Element& element, std::span<const std::uint8_t> bytes,
                                              float tolerance);

}  // namespace DSP
