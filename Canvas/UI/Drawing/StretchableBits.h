#pragma once

#include <cstdint>
#include <memory>

#include "Canvas/UI/Basics/Geometry.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "qBBase/Util/String.h"

namespace UI {

/// A picture that takes any size: its corners keep their pixels, its edges stretch along their length and its
/// middle both ways.
///
/// It draws itself anew only when the size changes, so a widget may set the size before every draw. A missing
/// picture has no bitmap and the size 0. Main thread only.
class StretchableBits {
 public:
  /// `name` is that of a PNG resource. The borders say in pixels what belongs to corners and edges.
  StretchableBits(const String& name, int left, int right, int top, int bottom);
  virtual ~StretchableBits() = default;

  /// Ignored when the borders don't fit.
  void setSize(int width, int height);
  void setWidth(int width) { setSize(width, getHeight()); }
  /// See `UI::getEmbeddedImage`.
  void setGamma(float gamma);
  /// See `UI::DIBits::colorize`. Changes the picture for everybody who holds it.
  void colorize(uint32_t color, bool multiplyAlpha);

  /// The picture in its current size.
  const std::shared_ptr<DIBits>& getBits() const { return m_rendered; }
  DIBits* getBitsPtr() const { return m_rendered.get(); }
  Rect getRect() const { return Rect::fromSize(0, 0, getWidth(), getHeight()); }
  Size getSize() const { return sizeOf(m_rendered); }
  int getWidth() const { return getSize().width; }
  int getHeight() const { return getSize().height; }
  Size getSourceSize() const { return sizeOf(m_source); }
  Size getMinimumSize() const { return {m_left + m_right, m_top + m_bottom}; }

 private:
  static Size sizeOf(const std::shared_ptr<DIBits>& bits);
  void render(const Size& size);

  std::shared_ptr<DIBits> m_source;
  std::shared_ptr<DIBits> m_rendered;
  const String m_name;
  const int m_left, m_right, m_top, m_bottom;
  /// Of the last rendering; (-1, -1) before the first.
  Size m_lastSize{-1, -1};
};

}  // namespace UI
