#pragma once

#include "Canvas/UI/Fonts/AGGFontRenderer.h"
#include "Canvas/UI/Fonts/FreeTypeFont.h"

namespace UI {

/// The FreeType font of `aaMode` 2: text as outlines, whose strokes and distances the description can change.
class FreeTypeFontAGG : public FreeTypeFont {
 public:
  FreeTypeFontAGG(FontEnvironment& environment, FontDescription& description);

 protected:
  bool selectSize() override;
  const GlyphRun& layoutText(const uint16_t* text) override;
  bool renderText(const uint16_t* text, const GlyphRun& run, Rendering& rendering) override;
  int measureGlyphs(const uint16_t* text, const GlyphRun& run) override;
  /// Weaker the larger and heavier the text is.
  float gammaForLevel(int level) const override;

 private:
  /// Null without a face.
  std::unique_ptr<AGGFontRenderer> m_renderer;
};

}  // namespace UI
