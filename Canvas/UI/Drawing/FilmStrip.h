#pragma once

#include <boost/function.hpp>
#include <cstdint>
#include <memory>

#include "Canvas/UI/Basics/Geometry.h"
#include "Canvas/UI/Drawing/Image.h"
#include "qBBase/Util/String.h"

namespace UI {

class DrawContext;

/// One picture that holds all looks of a widget side by side, such as the positions of a knob.
///
/// The function says where each frame lies, in logical pixels. Strips of the same picture share its bitmap.
class FilmStrip {
 public:
  using FrameFunction = boost::function<Rect(unsigned frame)>;

  /// `imageName` is that of a PNG resource.
  FilmStrip(const String& imageName, const FrameFunction& frameFunction);

  /// Draws nothing when the picture is missing. Throws `boost::bad_function_call` without a function.
  void drawFrame(DrawContext& context, unsigned frame, Point position, uint8_t alpha) const;

 private:
  const FrameFunction m_frameFunction;
  const std::shared_ptr<Image> m_image;
};

}  // namespace UI
