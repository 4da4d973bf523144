#pragma once

#include <string>

#include "qBBase/Util/DataStream.h"

/// The message of the failure that an operation on a stream reports.
template <typename Action>
std::string failureOf(Action action) {
  try {
    action();
  } catch (const Util::Exception::DataStreamIO& error) {
    return error.GetMessage().CStr();
  }
  return "no failure";
}
