#pragma once

#include <memory>

#include "Canvas/UI/Brackle/BrackleGammaHandler.h"
#include "Canvas/UI/Core/Window.h"

namespace UI {
class Image;
}

namespace UI::Brackle {

/// Covers itself with copies of one picture, laid edge to edge from its upper left corner.
class TiledImage : public Window {
 public:
  TiledImage(Frame* frame, Window* parent, const String& name, const String& imageName,
             GammaHandler::GammaMode gammaMode);

  void draw(DrawContext& context) override;

 private:
  void reloadImage();

  const String m_imageName;
  std::shared_ptr<Image> m_image;
  const std::shared_ptr<GammaHandler> m_gammaHandler;
};

}  // namespace UI::Brackle
