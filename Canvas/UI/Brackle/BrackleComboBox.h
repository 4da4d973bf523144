#pragma once

#include <array>

#include "Canvas/UI/Drawing/ImageStrip.h"
#include "Canvas/UI/Properties/NamedEnums.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"

namespace UI {
class PixmapButton;
}

namespace UI::Brackle {

class ComboBoxSpinButton;
class ControlBackground;
class ControlBackgroundDivider;

/// The skinned combo box. Its styles add a gear button, two arrows that step through the items, or a picture
/// of the chosen fade curve.
///
/// Its properties are "Style", "Label Position" and "ComboBox ControlBackground Base Image", besides those of
/// every combo box.
class ComboBox : public UI::ComboBox {
 public:
  enum class Style : uint32_t { kNormal, kGear, kFade, kSpinButtons, kPopover };
  enum class LabelPosition : uint32_t { kLeft, kAbove };

  /// The curve set 0 shows fades in, every other one fades out.
  ComboBox(Frame* frame, Window* parent, const String& name, const String& labelText,
           Controller::EnumParam* param, Style style, LabelPosition labelPosition, unsigned fadeCurveSet);
  ComboBox(Frame* frame, Window* parent, const String& name, const String& labelText, const String& keyPath,
           Style style, LabelPosition labelPosition, unsigned fadeCurveSet);

  /// A click on the gear button.
  Signal<> gearClicked;

  Style getStyle() const { return m_style; }
  /// Of an item in the fade style; null for the fifth and later ones.
  std::shared_ptr<Image> getFadeCurve(unsigned index) const;

  /// To the next item, or from a custom text to the item with the next larger number.
  void spinUp();
  void spinDown();

  void draw(DrawContext& context) override;
  void enabledChanged() override;
  void layout() override;
  void paletteChanged() override;
  int getMaxItemTextWidth() override;
  int getSelectedTextWidth() override;
  void onPopupOpened() override;
  void onPopupClosed() override;
  int getMaxPopupHeight() override;
  Rect getPopupAnchorRect() override;

 private:
  void init(Style style, LabelPosition labelPosition);
  void createBackground();
  void createButtons();
  void onStyleChanged();
  void onLabelPositionChanged();
  void loadStyleImages();
  void updateLabel();

  /// Of a text, with the room that the style needs beside it.
  int widthFor(const String& text) const;
  int getButtonAreaWidth() const { return m_style == Style::kGear ? 32 : 22; }
  /// At the right edge, where the value text isn't drawn.
  int getRightStrip() const;
  void drawValue(DrawContext& context);
  void drawFadeCurve(DrawContext& context);

  ControlBackground* m_background = nullptr;
  ControlBackgroundDivider* m_divider = nullptr;
  ControlBackgroundDivider* m_secondDivider = nullptr;
  PixmapButton* m_gearButton = nullptr;
  ComboBoxSpinButton* m_spinUpButton = nullptr;
  ComboBoxSpinButton* m_spinDownButton = nullptr;
  std::shared_ptr<Image> m_arrow;
  ImageStrip m_popover;
  ImageStrip m_pressedPopover;
  std::array<std::shared_ptr<Image>, 4> m_fadeCurves;
  Style m_style = Style::kNormal;
  LabelPosition m_labelPosition = LabelPosition::kLeft;
  const unsigned m_fadeCurveSet;
};

inline array_ref<const char* const> ValueNames(ComboBox::Style) {
  static constexpr const char* kNames[] = {"Normal", "Gear", "Fade", "SpinButtons", "Popover"};
  return kNames;
}
inline array_ref<const char* const> ValueNames(ComboBox::LabelPosition) {
  static constexpr const char* kNames[] = {"Left", "Above"};
  return kNames;
}

}  // namespace UI::Brackle
