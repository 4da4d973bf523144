#pragma once

#include "Controller/Param.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace Controller {

/// Hands out the parameters of one owner by their IDs.
///
/// Every request for an ID gives the same object, which isn't the caller's and stays valid at least as long
/// as the set. An ID that is unknown, or that names a parameter of another type, gives null.
class ControllerSet : public noncopyable {
 public:
  virtual FloatParam* GetFloatParam(const String& id) = 0;
  virtual BoolParam* GetBoolParam(const String& id) = 0;
  virtual EnumParam* GetEnumParam(const String& id) = 0;
  virtual ~ControllerSet() = default;
};

}  // namespace Controller
