#pragma once

#include <bitset>
#include <memory>
#include <string>

#include "Platform/X11/X11Connection.h"

namespace Platform {

/// What keys mean, by the server's own layout, with dead keys and Compose. Without the server's keyboard
/// extension every key is a mystery and goes on to the host.
class X11Keyboard {
 public:
  explicit X11Keyboard(std::shared_ptr<X11Connection> connection);

  /// True when the event was news about the keyboard itself.
  bool handle(const X11Event& event);

  /// Completes `input` with the key's character and, for a press, the text that it types.
  void describe(const xcb_key_press_event_t& key, bool isPress, SurfaceInput& input);
  /// Modifier bits for the state in an event or of the pointer.
  static unsigned modifiers(unsigned state);

 private:
  struct Layout;

  void readLayout();
  char32_t characterOf(xcb_keycode_t code, bool isShifted) const;
  std::string typedText(xcb_keycode_t code);

  std::shared_ptr<X11Connection> m_connection;
  uint8_t m_firstEvent = 0;
  int32_t m_device = -1;
  std::shared_ptr<Layout> m_layout;
  static constexpr size_t kMostKeys = 256;
  /// Which keys are down, to know repeats; behind them those that a host has sent.
  std::bitset<2 * kMostKeys> m_isDown;
};

}  // namespace Platform
