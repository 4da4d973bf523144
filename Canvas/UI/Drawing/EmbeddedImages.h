#pragma once

#include <cstdint>
#include <memory>

#include "Canvas/UI/Drawing/DIBits.h"
#include "qBBase/Util/String.h"

namespace UI {

/// The bitmap of a PNG picture in the resources, or null when it is missing or damaged.
///
/// While somebody holds a bitmap, others get the same one. So whoever draws a picture again and again keeps
/// it, or it is decoded each time. `gamma` brightens the colours (up to 100) or darkens them (down to -100);
/// 0 leaves them. Main thread only.
std::shared_ptr<DIBits> getEmbeddedImage(const String& name, bool reportMissing = true, float gamma = 0.0f);

/// The extent of that bitmap, {0, 0} without one. Decodes nothing: the file says it in its first bytes.
Size getEmbeddedImageSize(const String& name);

/// Decodes a PNG file in memory; null when that fails. Any thread.
std::shared_ptr<DIBits> getEmbeddedPNG(uint32_t byteCount, const uint8_t* bytes, float gamma = 0.0f);

/// The same, for cursors.
inline std::shared_ptr<DIBits> decodePNG(uint32_t byteCount, const uint8_t* bytes, float gamma = 0.0f) {
  return getEmbeddedPNG(byteCount, bytes, gamma);
}

/// Lets others find a bitmap under a name that has none yet, for as long as somebody holds it. Main thread
/// only.
void cacheEmbeddedImage(const String& name, const std::shared_ptr<DIBits>& bitmap, float gamma);

}  // namespace UI
