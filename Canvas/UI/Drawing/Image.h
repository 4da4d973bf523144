#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

class DIBits;

/// A picture that widgets draw, sharp at every backing scale: a resource with its variants for other scales
/// ("Knob.png", "Knob@2x.png"), or one bitmap that code has made. Draw it with `DrawContext::drawImage`.
///
/// Each variant is loaded when it is first asked for. Main thread only.
class Image : public noncopyable {
 public:
  static std::shared_ptr<Image> create(const String& name) { return std::make_shared<Image>(name); }
  static std::shared_ptr<Image> create(std::shared_ptr<DIBits> bits) {
    return std::make_shared<Image>(std::move(bits));
  }

  /// The name of a resource, such as "UI/png/Knob.png".
  explicit Image(const String& name);
  explicit Image(std::shared_ptr<DIBits> bits);

  /// False for a picture that is missing: its width and height are then 0xFFFFFFFF.
  bool hasPixels() const { return m_width != kUnknown; }
  /// In logical pixels.
  uint32_t getWidth() const { return m_width; }
  uint32_t getHeight() const { return m_height; }
  Size getSize() const { return {static_cast<int32_t>(m_width), static_cast<int32_t>(m_height)}; }
  Rect getRect() const { return Rect::fromSize(0, 0, getSize().width, getSize().height); }
  const String& getName() const { return m_name; }

  /// Null when there is no variant for exactly this scale.
  std::shared_ptr<DIBits> getBitmapForScale(float scale);
  /// The variant to draw at this scale: its own, or else the one for 1. Null when the picture is missing.
  std::shared_ptr<DIBits> getBestBitmap(float scale);

  /// Tints the picture at every scale: the pixels take this colour and keep their alpha.
  void setColor(uint32_t color);

  /// The name of the resource for a scale: "Knob.png" gives "Knob@2x.png" for 2. Empty when the name has no
  /// extension.
  static String scaledName(const String& name, float scale);

 private:
  static constexpr uint32_t kUnknown = 0xFFFFFFFF;

  const String m_name;
  uint32_t m_width = kUnknown;
  uint32_t m_height = kUnknown;
  /// By scale. A null stands for a variant that is missing.
  std::unordered_map<float, std::shared_ptr<DIBits>> m_variants;
  checked_value<uint32_t> m_color;
};

}  // namespace UI
