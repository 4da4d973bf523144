#pragma once

#include "Canvas/UI/Basics/Geometry.h"
#include "Canvas/UI/Properties/NamedEnums.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

namespace UI {

class DrawContext;
class Window;

/// Draws a border for the window that owns it, in one of several styles: a plain or rounded outline, or edges
/// that look sunk in. As properties the styles have the type "Border Style".
///
/// No setter repaints; that is the owner's business.
class Borders {
 public:
  using BorderStyle = UI::BorderStyle;

  /// Without a colour nothing is drawn. A palette key takes the colour from the palette when it has one.
  Borders(Window* owner, BorderStyle style, const checked_value<uint32_t>& color = {},
          const checked_value<Rect>& rect = {}, const checked_value<String>& paletteKey = {});
  virtual ~Borders() = default;

  /// In the coordinates of the context that is drawn on.
  void setRect(const Rect& rect) { m_rect = rect; }
  void setStyle(BorderStyle style) { m_style = style; }
  void setColor(const checked_value<uint32_t>& color) { m_color = color; }

  virtual void draw(DrawContext& context);
  /// The owner calls this when its own palette has changed.
  virtual void paletteChanged();

 private:
  Window* const m_owner;
  Rect m_rect{0, 99, 0, 99};
  checked_value<uint32_t> m_color;
  BorderStyle m_style;
  const checked_value<String> m_paletteKey;
};

}  // namespace UI
