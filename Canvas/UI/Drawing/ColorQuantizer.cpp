#include "Canvas/UI/Drawing/ColorQuantizer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <unordered_set>
#include <vector>

#include "qBBase/Math/KMeansPP/Random.h"

namespace UI {
namespace {

using PNG::Bitmap;
/// Red, green and blue from 0 to 255.
using Color = std::array<float, 3>;

constexpr PNG::Channel kColors[] = {PNG::kRed, PNG::kGreen, PNG::kBlue};

struct ColorHash {
  size_t operator()(const Color& color) const {
    const std::hash<float> hash;
    return (hash(color[0]) * 31 + hash(color[1])) * 31 + hash(color[2]);
  }
};

Color getColor(const Bitmap& bitmap, size_t pixel) {
  return {bitmap.plane(PNG::kRed)[pixel], bitmap.plane(PNG::kGreen)[pixel], bitmap.plane(PNG::kBlue)[pixel]};
}

void setColor(Bitmap& bitmap, size_t pixel, const Color& color) {
  for (const PNG::Channel channel : kColors) bitmap.plane(channel)[pixel] = color[channel];
}

bool isOpaque(const Bitmap& bitmap, size_t pixel) {
  return !bitmap.hasAlpha() || bitmap.plane(PNG::kAlpha)[pixel] == 255.0f;
}

float squaredDistance(const Color& a, const Color& b) {
  float sum = 0;
  for (const PNG::Channel channel : kColors) sum += (a[channel] - b[channel]) * (a[channel] - b[channel]);
  return sum;
}

/// In the order in which they appear, up to `limit` + 1 of them.
std::vector<Color> findDistinctColors(const Bitmap& bitmap, unsigned limit) {
  std::vector<Color> colors;
  std::unordered_set<Color, ColorHash> known;
  for (size_t i = 0; i < bitmap.pixelCount() && colors.size() <= limit; ++i) {
    const Color color = getColor(bitmap, i);
    if (known.insert(color).second) colors.push_back(color);
  }
  return colors;
}

void makeAlphaTwoLevel(Bitmap& bitmap) {
  for (float& alpha : bitmap.plane(PNG::kAlpha)) alpha = std::abs(alpha - 255.0f) <= 0.5f ? 255.0f : 0.0f;
}

// The palette

/// A place that the clustering leaves as it is keeps this value and ends the palette.
constexpr double kUnset = -2000.0;

/// Finds up to `count` colours that lie close to those of the opaque pixels.
std::vector<Color> clusterColors(const Bitmap& bitmap, unsigned count, int exponent,
                                 KMeans::Progress progress, void* context) {
  if (count == 0) return {};
  std::vector<double> points;
  for (size_t i = 0; i < bitmap.pixelCount(); ++i) {
    if (!isOpaque(bitmap, i)) continue;
    for (const float value : getColor(bitmap, i)) points.push_back(value);
  }
  const auto pointCount = static_cast<int32_t>(points.size() / 3);
  std::vector<double> centres(size_t{count} * 3, kUnset);
  // Taking the assignment refines the centres once more.
  std::vector<int32_t> assignment(static_cast<size_t>(pointCount));
  const auto cluster = [&](int32_t used) {
    try {
      KMeans::clusterPlusPlus(used, static_cast<int32_t>(count), 3, points.data(), 8, centres.data(),
                              assignment.data(), exponent, progress, context);
      return true;
    } catch (...) {
      return false;
    }
  };
  // It fails for want of memory, so fewer points may do.
  bool done = cluster(pointCount);
  for (int32_t part = 2; !done && part < pointCount / 100; ++part) done = cluster(pointCount / part);

  std::vector<Color> colors;
  for (size_t i = 0; i < centres.size() && std::abs(centres[i]) < 1000.0; i += 3) {
    colors.push_back({static_cast<float>(centres[i]), static_cast<float>(centres[i + 1]),
                      static_cast<float>(centres[i + 2])});
  }
  return colors;
}

class Palette {
 public:
  explicit Palette(std::vector<Color> colors) : m_colors(std::move(colors)) {
    for (Color& color : m_colors) {
      for (float& value : color) value = std::min(std::max(0.0f, std::nearbyint(value)), 255.0f);  // NaN is 0
    }
  }

  size_t size() const { return m_colors.size(); }
  const Color& operator[](size_t index) const { return m_colors[index]; }

  struct Match {
    uint32_t index = 0;
    float squaredDistance = 1e30f;
  };
  Match findNearest(const Color& color) const {
    Match best;
    for (uint32_t i = 0; i < m_colors.size() && best.squaredDistance > 0; ++i) {
      const float distance = squaredDistance(color, m_colors[i]);
      if (distance < best.squaredDistance) best = {i, distance};
    }
    return best;
  }

 private:
  std::vector<Color> m_colors;
};

// Dithering

/// Gives pixels the nearest colours and lets what is missing move those that come after them.
class Ditherer {
 public:
  Ditherer(Bitmap& bitmap, const Palette& palette, float strength)
      : m_bitmap(bitmap), m_palette(palette), m_strength(strength) {}

  /// The rows run to and fro, so that no pattern leans to one side.
  void run(std::vector<uint32_t>& indices, uint32_t transparentIndex) {
    const auto width = static_cast<int32_t>(m_bitmap.width());
    for (uint32_t y = 0; y < m_bitmap.height(); ++y) {
      const int32_t step = y % 2 == 0 ? -1 : 1;
      for (int32_t i = 0, x = step < 0 ? width - 1 : 0; i < width; ++i, x += step) {
        const size_t pixel = size_t{y} * m_bitmap.width() + static_cast<size_t>(x);
        if (isOpaque(m_bitmap, pixel)) {
          indices[pixel] = placePixel(x, y, step);
        } else {
          setColor(m_bitmap, pixel, m_palette[0]);
          indices[pixel] = transparentIndex;
        }
      }
    }
  }

 private:
  static Color clamped(Color color) {
    for (float& value : color) value = std::clamp(value, 0.0f, 255.0f);
    return color;
  }

  uint32_t placePixel(int32_t x, uint32_t y, int32_t step) {
    const size_t pixel = size_t{y} * m_bitmap.width() + static_cast<size_t>(x);
    Color color = clamped(getColor(m_bitmap, pixel));
    const Palette::Match match = m_palette.findNearest(color);
    const float noise = makeNoise(match.squaredDistance);
    for (float& value : color) value += noise;
    color = clamped(color);
    setColor(m_bitmap, pixel, color);

    const float limit = 3 * m_strength * m_strength;
    const float damping =
        match.squaredDistance >= limit ? std::pow(limit / match.squaredDistance, 0.25f) : 1.0f;
    const float weight = damping * findWeight(x, y, color) / 16;
    Color error;
    for (const PNG::Channel channel : kColors) {
      error[channel] = (color[channel] - m_palette[match.index][channel]) * weight;
    }
    addError(x + step, y, error, 7);
    addError(x - step, y + 1, error, 3);
    addError(x, y + 1, error, 5);
    addError(x + step, y + 1, error, 1);
    return match.index;
  }

  /// The further the palette is from a pixel, the more.
  static float makeNoise(float squaredDistance) {
    const double first = KMeans::Random();
    const double second = KMeans::Random();
    return static_cast<float>((first - second) * std::sqrt(squaredDistance) * 0.2 / 2147483648.0);
  }

  /// How much of the error goes on: less where the picture has edges, which would fray.
  float findWeight(int32_t x, uint32_t y, const Color& color) const {
    if (x == 0 || x + 1 == static_cast<int32_t>(m_bitmap.width()) || y + 1 == m_bitmap.height()) return 0.75f;
    const size_t pixel = size_t{y} * m_bitmap.width() + static_cast<size_t>(x);
    const size_t below = pixel + m_bitmap.width();
    float sum = 0;
    for (const size_t neighbour : {pixel - 1, pixel + 1, below - 1, below, below + 1}) {
      sum += squaredDistance(color, getColor(m_bitmap, neighbour));
    }
    const float contrast = std::sqrt(sum);
    return 0.95f - 0.8f * std::clamp((contrast - m_strength) / (3 * m_strength), 0.0f, 1.0f);
  }

  void addError(int32_t x, uint32_t y, const Color& error, float share) {
    if (x < 0 || x >= static_cast<int32_t>(m_bitmap.width()) || y >= m_bitmap.height()) return;
    for (const PNG::Channel channel : kColors) m_bitmap.row(channel, y)[x] += error[channel] * share;
  }

  Bitmap& m_bitmap;
  const Palette& m_palette;
  const float m_strength;
};

}  // namespace

unsigned countDistinctColors(const PNG::Bitmap& bitmap, unsigned limit) {
  return static_cast<unsigned>(findDistinctColors(bitmap, limit).size());
}

void quantizeColors(PNG::Bitmap& bitmap, unsigned k, uint8_t* paletteOut, uint8_t* indicesOut,
                    unsigned* countOut, int exponent, KMeans::Progress progress, void* context,
                    float dither) {
  makeAlphaTwoLevel(bitmap);
  const unsigned maxColors = bitmap.hasAlpha() && k > 0 ? k - 1 : k;
  KMeans::SeedRandom(25);
  std::vector<Color> colors = findDistinctColors(bitmap, maxColors);
  const bool fits = colors.size() <= maxColors;
  if (!fits) colors = clusterColors(bitmap, maxColors, exponent, progress, context);
  const Palette palette(std::move(colors));

  std::vector<uint32_t> indices(bitmap.pixelCount());
  if (!fits && dither != 0 && palette.size() > 0) {
    Ditherer(bitmap, palette, dither).run(indices, k - 1);
  } else {
    for (size_t i = 0; i < indices.size(); ++i) {
      indices[i] = isOpaque(bitmap, i) ? palette.findNearest(getColor(bitmap, i)).index : k - 1;
    }
  }

  for (size_t i = 0; i < indices.size(); ++i) {
    if (indices[i] < palette.size()) setColor(bitmap, i, palette[indices[i]]);
    if (indicesOut) indicesOut[i] = static_cast<uint8_t>(indices[i]);
  }
  for (size_t i = 0; paletteOut && i < palette.size(); ++i) {
    for (const float value : palette[i]) *paletteOut++ = static_cast<uint8_t>(value);
  }
  if (countOut) *countOut = static_cast<unsigned>(palette.size());
}

}  // namespace UI
