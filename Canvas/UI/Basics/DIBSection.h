#pragma once

#include <cstdint>
#include <memory>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {
class DIBits;
}

namespace UI::Native {

/// Pixels of a `DIBSection` as the window system reads them, in place: draw them before the buffer goes.
struct BorrowedImage {
  const uint32_t* pixels = nullptr;
  int32_t width = 0;
  int32_t height = 0;
  /// In pixels.
  int32_t stride = 0;
  /// Straight alpha in the top byte; without it every pixel is opaque.
  bool hasAlpha = false;
};

/// The pixels that a frame is painted into and the screen is refreshed from.
///
/// A pixel is a word 0xAARRGGBB with straight alpha. Rows begin at multiples of 16 pixels. Memory contexts,
/// native views and whoever else shows the pixels share the buffer through `std::shared_ptr`.
class DIBSection : public noncopyable {
 public:
  /// See `create`.
  DIBSection(const Size& size, float scaleFactor);

  /// Replaces the buffer by one of `size` device pixels, all transparent black, for a surface that has
  /// `scaleFactor` device pixels for each logical one. A negative size has no pixels, one beyond 32767 throws
  /// `std::bad_alloc`.
  void create(const Size& size, float scaleFactor);
  /// Frees the pixels.
  void destroy();

  int32_t getWidth() const { return m_size.width; }
  int32_t getHeight() const { return m_size.height; }
  const Size& getSize() const { return m_size; }
  Rect getRect() const { return Rect::fromSize(0, 0, m_size.width, m_size.height); }
  float getScaleFactor() const { return m_scaleFactor; }

  /// Null without pixels.
  uint32_t* getPixels() { return m_pixels.get(); }
  const uint32_t* getPixels() const { return m_pixels.get(); }
  /// Pixels from one row to the next.
  int32_t getStride() const { return m_stride; }

  /// For the screen, which ignores alpha.
  BorrowedImage createImage() const;
  /// For images that are dragged and for snapshots.
  BorrowedImage createImageWithAlpha() const;
  /// A copy with the stride of this buffer and the scale 1. It needs `UI::DIBits`, which is of the drawing
  /// library, and is defined there.
  std::shared_ptr<DIBits> copyToDIBits() const;

 private:
  Size m_size;
  float m_scaleFactor = 1.0f;
  std::unique_ptr<uint32_t[]> m_pixels;
  int32_t m_stride = 0;
};

}  // namespace UI::Native
