#include "Canvas/UI/Basics/DIBSection.h"

#include <new>

namespace UI::Native {

DIBSection::DIBSection(const Size& size, float scaleFactor) {
  create(size, scaleFactor);
}

void DIBSection::create(const Size& size, float scaleFactor) {
  constexpr int32_t kLargest = 32767;
  constexpr int32_t kRowUnit = 16;
  if (size.width > kLargest || size.height > kLargest) throw std::bad_alloc();

  destroy();
  m_size = size;
  m_scaleFactor = scaleFactor;
  if (size.width < 0 || size.height < 0) return;
  const int32_t stride = (size.width + kRowUnit - 1) / kRowUnit * kRowUnit;
  m_pixels = std::make_unique<uint32_t[]>(static_cast<size_t>(stride) * static_cast<size_t>(size.height));
  m_stride = stride;
}

void DIBSection::destroy() {
  m_pixels.reset();
  m_stride = 0;
}

BorrowedImage DIBSection::createImage() const {
  return {m_pixels.get(), m_size.width, m_size.height, m_stride, false};
}

BorrowedImage DIBSection::createImageWithAlpha() const {
  return {m_pixels.get(), m_size.width, m_size.height, m_stride, true};
}

}  // namespace UI::Native
