#pragma once

#include <memory>

#include "Canvas/UI/Core/Window.h"

namespace UI {
class Image;
}

namespace UI::Brackle {

/// The dark ground of a meter with two axes: a plain field with a translucent picture stretched over it, and
/// a darker line along its top and its left edge. Windows inside it aren't drawn.
class XYMeterBackground : public Window {
 public:
  XYMeterBackground(Frame* frame, Window* parent, const String& name);

  void draw(DrawContext& context) override;
  void layout() override;

 private:
  std::shared_ptr<Image> m_overlay;
  /// Made once for each size.
  std::shared_ptr<Image> m_backdrop;
};

}  // namespace UI::Brackle
