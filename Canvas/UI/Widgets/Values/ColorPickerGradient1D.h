#pragma once

#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Widgets/Values/HSVColor.h"

namespace UI {

/// A strip on which one component of a colour is chosen, from 0 at the bottom to 1 at the top.
class ColorPickerGradient1D : public Window {
 public:
  ColorPickerGradient1D(Frame* frame, Window* parent, const String& name);

  /// The component that the strip shows; the owner repaints it. Others than those of `HSV::Component` draw
  /// nothing.
  uint32_t mode = HSV::kHue;

  /// Rows count from the bottom. `user` is handed on to the signal. On the strip of hues a marker doesn't
  /// jump from one end to the other, which is the same hue.
  void setMarker(int row, bool user);
  int getMarker() const { return m_marker; }
  double valueForMarker(unsigned row) const;
  int markerForValue(double value) const;
  void setValue(double value);
  /// What the strip of saturations or values is drawn with.
  void setOtherComponents(double first, double second, bool user);

  /// The value at the marker, and whether the user moved it.
  Signal<double, bool> changed;

  void draw(DrawContext& context) override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool leftMouseUp(const Point& point, unsigned flags) override;
  bool mouseMove(const Point& point, unsigned flags) override;

 private:
  int lastRow() const { return getRect().height() - 1; }
  uint32_t colorAt(double value) const;
  void followMouse(const Point& point) { setMarker(lastRow() - point.y, true); }

  int m_marker = 0;
  double m_firstOther = 0.0;
  double m_secondOther = 0.0;
};

}  // namespace UI
