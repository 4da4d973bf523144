#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "Platform/Desktop/DesktopGeometry.h"
#include "Platform/Text/NativeFont.h"

namespace Platform {

class DesktopView;

/// A field for one line of text that lies over a view while the user types. Main thread only.
struct TextField {
  enum class Alignment { Left = 0, Centre = 1, Right = 2 };

  /// In the view.
  Rect frame;
  std::string text;
  NativeFont font;
  Alignment alignment = Alignment::Left;
  /// Characters that can't be typed: codes up to 255.
  std::vector<uint8_t> refused;

  /// The height that fits a font, with the field's border.
  static double heightFor(const NativeFont& font);

  /// Shows the field with all of its text selected and pumps the main run loop until the user has finished.
  /// Return, Enter, Tab, a press elsewhere and the loss of the keyboard keep the text, Escape doesn't; the
  /// press then acts where it went. Answers the text; nothing when it was called off, also by the end of the
  /// view.
  std::optional<std::string> run(DesktopView& view);
};

}  // namespace Platform
