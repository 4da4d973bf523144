#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"

/// A picture to draw on, with a frame of pixels around it that nobody may touch.
class GuardedPixels {
 public:
  GuardedPixels(int width, int height, uint32_t fill = 0xFF000000)
      : width(width), height(height), m_words(size_t(stride()) * (height + 2 * kFrame), kGuard) {
    for (int y = 0; y < height; ++y) std::fill_n(pixels() + y * stride(), width, fill);
  }

  uint32_t* pixels() { return m_words.data() + kFrame * stride() + kFrame; }
  const uint32_t* pixels() const { return const_cast<GuardedPixels*>(this)->pixels(); }
  int stride() const { return width + 2 * kFrame; }
  UI::Rect rect() const { return UI::Rect::fromSize(0, 0, width, height); }
  uint32_t& at(int x, int y) { return pixels()[y * stride() + x]; }
  uint32_t at(int x, int y) const { return pixels()[y * stride() + x]; }

  bool isFrameIntact() const {
    size_t untouched = 0;
    for (const uint32_t word : m_words) untouched += word == kGuard;
    return untouched >= m_words.size() - size_t(width) * height;
  }

  /// Every pixel is random, and so is its alpha; a quarter of them is opaque and another transparent.
  void fillWithNoise(unsigned seed) {
    std::mt19937 random(seed);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        at(x, y) = uint32_t(random());
        if (const unsigned kind = random() % 4; kind < 2)
          at(x, y) = (at(x, y) & 0xFFFFFF) | kind * 0xFF000000;
      }
    }
  }

  friend bool operator==(const GuardedPixels&, const GuardedPixels&) = default;

  const int width, height;

 private:
  static constexpr int kFrame = 3;
  static constexpr uint32_t kGuard = 0x5A5AA5A5;
  std::vector<uint32_t> m_words;
};

/// A picture as text, one letter a pixel and one line a row; '?' stands for colours that the legend lacks.
template <typename Picture>
std::string letters(const Picture& picture, const std::map<uint32_t, char>& legend) {
  std::string text = "\n";
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      const auto found = legend.find(picture.at(x, y));
      text += found != legend.end() ? found->second : '?';
    }
    text += '\n';
  }
  return text;
}
