#pragma once

#include <memory>

#include "Platform/DisplayBackend.h"

namespace Platform {

class X11Backend {
 public:
  static std::unique_ptr<DisplayBackend> connect();
  static bool canConnect();
};

}  // namespace Platform
