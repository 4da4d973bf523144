#include "Canvas/UI/Brackle/BrackleBackgroundTexture.h"

namespace UI::Brackle {

BackgroundTexture::BackgroundTexture(Frame* frame, Window* parent, const String& name)
    : TiledImage(frame, parent, name, "png/DialogBackground.png", GammaHandler::GammaMode::kFollow) {
  setLayoutSaveMode(kNoSave);
}

}  // namespace UI::Brackle
