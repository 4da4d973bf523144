#pragma once

#include <functional>

#include "Canvas/UI/Widgets/Containers/OwnedWindow.h"
#include "Canvas/UI/Widgets/Values/ScrubText.h"

namespace UI {

class Text;

/// A scrub text with its units behind the number and a caption beside it. It is always exactly as large as
/// number, gap and units, and takes its colour from the palette.
///
/// Its properties are "Fill Color Palette ID", "Palette Color For Units", "Readout Font", "Abbreviate
/// Thousands" (1.23 kHz in place of 1234 Hz), "Num Decimal Places", "Min Displayed Digits", and the text,
/// font, colour and offset of the caption ("Label ...") and of the units ("Units ...").
class TamarelScrubText : public ScrubText {
 public:
  TamarelScrubText(Frame* frame, Window* parent, const String& name, Controller::FloatParam* param);
  TamarelScrubText(Frame* frame, Window* parent, const String& name, const String& keyPath);
  ~TamarelScrubText() override;

  void restyle() override { refresh(); }
  void draw(DrawContext& context) override;
  void shown() override;
  void hidden() override;
  void enabledChanged() override;
  void layout() override;
  void paletteChanged() override;
  void updateText() override;

 private:
  void init();
  void addNumberProperties();
  void addDigitProperties();
  OwnedWindow<Text>& makeText(OwnedWindow<Text>& text, Window* parent, const char* nameSuffix);
  void addTextProperties(const char* text, const char* font, const char* color, OwnedWindow<Text>& target,
                         const std::function<void()>& changed);
  void addOffset(const char* name, int defaultValue, int& offset);
  void abbreviate();
  void sizeToText();

  OwnedWindow<Text> m_caption{this};
  OwnedWindow<Text> m_units{this};
  /// The gap between number and units, and how far the units stand below the middle.
  Point m_unitsOffset{0, 0};
  Point m_captionOffset{0, 0};
  bool m_paletteColorForUnits = true;
  bool m_abbreviates = false;
};

}  // namespace UI
