#pragma once

#include "Canvas/UI/Core/Palette.h"

namespace UI {

/// The colours, opacities and sizes with which the editor's widgets are drawn. The faceplate's own controls
/// are pictures and need none of it.
class TarvoPalette : public Palette {
 public:
  TarvoPalette();

  std::unique_ptr<Palette> clone() const override { return std::make_unique<TarvoPalette>(*this); }
  void setDefaults() override;
};

}  // namespace UI
