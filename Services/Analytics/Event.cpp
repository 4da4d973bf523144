#include "Services/Analytics/Event.h"

#include <cmath>

namespace Analytics {

bool Event::IsValid() const {
  if (const auto* nested = std::get_if<std::shared_ptr<Event>>(&value);
      nested && !(*nested && (*nested)->IsValid()))
    return false;
  if (const auto* number = std::get_if<float>(&value); number && !std::isfinite(*number)) return false;
  return !action.IsEmpty() && hitType;
}

}  // namespace Analytics
