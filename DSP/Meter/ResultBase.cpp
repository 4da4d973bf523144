#include "DSP/Meter/ResultBase.h"

namespace DSP::Meter {

Util::Dictionary ResultBase::ToDictionary() const {
  Util::Dictionary dictionary;
  if (time) dictionary["Time"] = static_cast<unsigned int>(*time);
  dictionary["Value"] = GetValue();
  return dictionary;
}

}  // namespace DSP::Meter
