#pragma once

#include <xcb/randr.h>

#include <memory>
#include <vector>

#include "Platform/X11/X11Connection.h"

namespace Platform {

/// The screens that make up the desktop, and how large it wants things to be drawn.
class X11Screens {
 public:
  explicit X11Screens(std::shared_ptr<X11Connection> connection);

  /// The primary one first.
  const std::vector<DisplayBackend::ScreenInfo>& all();
  /// 1, or 2 where the desktop asks for a resolution of 144 dots an inch or more.
  double backingScale();

  enum class News { None, Screens, Scale };
  News handle(const X11Event& event);

 private:
  void readScreens();
  void readScale();
  double refreshRate(xcb_randr_output_t output) const;

  std::shared_ptr<X11Connection> m_connection;
  uint8_t m_firstEvent = 0;
  std::vector<DisplayBackend::ScreenInfo> m_screens;
  double m_scale = 0;
};

}  // namespace Platform
