#pragma once

#include "Canvas/UI/Brackle/BrackleTiledImage.h"

namespace UI::Brackle {

/// The ground of dialogs.
class BackgroundTexture : public TiledImage {
 public:
  BackgroundTexture(Frame* frame, Window* parent, const String& name);
};

}  // namespace UI::Brackle
