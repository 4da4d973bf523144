#pragma once

namespace UI {

/// What happened to the mouse. An even click count gives the double-click kinds.
enum MouseEventKind : unsigned {
  kLeftMouseDown = 0,
  kLeftMouseUp = 1,
  kLeftMouseDoubleClick = 2,
  kRightMouseDown = 3,
  kRightMouseUp = 4,
  kRightMouseDoubleClick = 5,
  /// With or without a pressed button.
  kMouseMove = 6,
  /// Counts `kWheelNotch` for each notch, positive away from the user.
  kMouseWheel = 7,
  /// The system asks which cursor to show.
  kCursorUpdate = 8,
};

/// What a wheel event tells for one notch. Wheels that scroll smoothly tell less at a time.
inline constexpr float kWheelNotch = 120.0f;

enum KeyEventKind : unsigned {
  kKeyPress = 0,
  kKeyRelease = 1,
  kCharacter = 2,
};

/// Buttons and modifier keys of mouse and key events. Option has no flag: ask `UI::IsOptionKeyDown`.
enum EventFlag : unsigned {
  /// A pressed button as hosts report it; the native view never sets it.
  kButtonFlag = 0x01,
  kMiddleButtonFlag = 0x02,
  kRightButtonFlag = 0x04,
  kControlFlag = 0x08,
  kShiftFlag = 0x10,
  kCommandFlag = 0x20,
};

}  // namespace UI
