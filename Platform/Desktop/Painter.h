#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "Platform/Desktop/DesktopGeometry.h"
#include "Platform/Desktop/DisplayBackend.h"
#include "Platform/Text/TextFace.h"

namespace Platform {

/// Draws the desktop's own menus, fields and panels into memory, for every display alike.
///
/// Positions are points from the upper left corner downwards; all edges fall on whole points. Colours are
/// 0xRRGGBB.
class Painter {
 public:
  // The colours of everything it draws.
  static constexpr uint32_t kPanel = 0xECECEC;
  static constexpr uint32_t kField = 0xFFFFFF;
  static constexpr uint32_t kLine = 0xB4B4B4;
  static constexpr uint32_t kText = 0x202020;
  static constexpr uint32_t kFaintText = 0x909090;
  static constexpr uint32_t kAccent = 0x2D6CDF;
  static constexpr uint32_t kAccentText = 0xFFFFFF;
  static constexpr uint32_t kSelectedText = 0xB9D3F8;

  Painter(int width, int height, double scale);

  double scale() const { return m_scale; }
  PixelBuffer picture() const { return {m_pixels.data(), m_width, m_height, m_width}; }

  /// Until `release` nothing is drawn outside.
  void clip(const PixelRect& area);
  void release();

  void fill(const PixelRect& rect, uint32_t colour);
  void fillRounded(const PixelRect& rect, double radius, uint32_t colour);
  /// A line one point wide along the inside of the edge.
  void frameRounded(const PixelRect& rect, double radius, uint32_t line, uint32_t inside);
  /// From one place to another, also slanted, with round ends.
  void line(double x1, double y1, double x2, double y2, double width, uint32_t colour);
  /// The whole text beginning at `x`, whose line has its top at `y`.
  void text(std::u32string_view text, double x, double y, TextFace& face, uint32_t colour);

 private:
  void blend(int x, int y, uint32_t colour, unsigned cover);

  double m_scale;
  int m_width;
  int m_height;
  std::vector<uint32_t> m_pixels;
  PixelRect m_clip;
};

/// Cut to fit, with "…" at the end.
std::u32string shortened(std::u32string_view text, double width, TextFace& face);
/// Text in UTF-8; where it isn't valid, each byte is a character.
std::u32string decoded(std::string_view text);

}  // namespace Platform
