#pragma once

#include <memory>

#include "Canvas/UI/Core/Window.h"

namespace UI {

class DIBits;

/// A ground in the window's "Color", with the picture of the property "Image" in its upper left corner: an
/// embedded PNG, by name.
class SimpleBannerBG : public Window {
 public:
  SimpleBannerBG(Frame* frame, Window* parent, const String& name, const checked_value<uint32_t>& color = {},
                 const checked_value<String>& image = {});

  void draw(DrawContext& context) override;

 private:
  void imagePropertyChanged();

  std::shared_ptr<DIBits> m_image;
};

}  // namespace UI
