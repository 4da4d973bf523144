#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/Image.h"
#include "qBBase/Util/String.h"

namespace UI {

/// A picture that takes any size: its corners keep their pixels, its edges stretch along their length and its
/// middle both ways.
///
/// It draws itself anew only when the size changes, once for each backing scale at which it is shown, so a
/// widget may set the size before every draw. A missing picture has no bitmap and the size 0. Main thread
/// only.
class StretchableBits {
 public:
  /// `name` is that of a PNG resource. The borders say in logical pixels what belongs to corners and edges.
  StretchableBits(const String& name, int left, int right, int top, int bottom);
  virtual ~StretchableBits() = default;

  /// Ignored when the borders don't fit.
  void setSize(int width, int height);
  void setWidth(int width) { setSize(width, getHeight()); }
  /// See `UI::getEmbeddedImage`.
  void setGamma(float gamma);
  /// See `UI::DIBits::colorize`. Others who show the same resource don't see the change.
  void colorize(uint32_t color, bool multiplyAlpha);

  /// The picture in its current size, sharp at every backing scale. Null when it is missing.
  const std::shared_ptr<Image>& getImage() const { return m_image; }
  /// The same at the scale 1.
  std::shared_ptr<DIBits> getBits() const { return m_image ? m_image->getBitmapForScale(1.0f) : nullptr; }
  DIBits* getBitsPtr() const { return getBits().get(); }
  Rect getRect() const { return Rect::fromSize(0, 0, getWidth(), getHeight()); }
  Size getSize() const { return m_image ? m_image->getSize() : Size{}; }
  int getWidth() const { return getSize().width; }
  int getHeight() const { return getSize().height; }
  Size getSourceSize() const { return m_source ? m_source->getSize() : Size{}; }
  Size getMinimumSize() const { return {m_left + m_right, m_top + m_bottom}; }

 private:
  struct Tint {
    uint32_t color;
    bool multipliesAlpha;
  };

  void load(float gamma);
  void render(const Size& size);

  const String m_name;
  const int m_left, m_right, m_top, m_bottom;
  /// Null when it is missing.
  std::shared_ptr<Image> m_source;
  std::shared_ptr<Image> m_image;
  std::vector<Tint> m_tints;
  /// Of the last rendering; (-1, -1) before the first.
  Size m_lastSize{-1, -1};
};

}  // namespace UI
