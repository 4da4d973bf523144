#pragma once

#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Widgets/Values/HSVColor.h"

namespace UI {

/// A plane on which two components of a colour are chosen: the first one, in the order hue, saturation,
/// value, grows to the right and the second one upwards. A strip beside it has the third.
class ColorPickerGradient2D : public Window {
 public:
  ColorPickerGradient2D(Frame* frame, Window* parent, const String& name);

  /// The component that the plane doesn't show; the owner repaints it. Others than those of `HSV::Component`
  /// draw nothing.
  uint32_t mode = HSV::kHue;

  /// The point counts from the lower left corner. `user` is handed on to the signal.
  void setMarker(const Point& point, bool user);
  const Point& getMarker() const { return m_marker; }
  Point pointForValues(double x, double y) const;
  void valuesForPoint(unsigned column, unsigned row, double* x, double* y) const;
  void setValues(double x, double y);
  void setFixedComponent(double value, bool user);

  /// Both values at the marker, and whether the user moved it.
  Signal<double, double, bool> changed;

  void draw(DrawContext& context) override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool leftMouseUp(const Point& point, unsigned flags) override;
  bool mouseMove(const Point& point, unsigned flags) override;

 private:
  int lastColumn() const { return getRect().width() - 1; }
  int lastRow() const { return getRect().height() - 1; }
  uint32_t colorAt(double x, double y) const;
  void drawColors(DrawContext& context) const;
  void drawMarker(DrawContext& context) const;
  void followMouse(const Point& point) { setMarker(Point{point.x, lastRow() - point.y}, true); }

  Point m_marker{0, 0};
  double m_fixedComponent = 0.0;
};

}  // namespace UI
