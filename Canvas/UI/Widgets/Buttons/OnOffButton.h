#pragma once

#include <array>
#include <memory>

#include "Canvas/UI/Core/ParamView.h"
#include "Canvas/UI/Widgets/Buttons/PixmapButton.h"
#include "Canvas/UI/Widgets/Buttons/PulseOverlayTimer.h"

namespace UI {

class StretchableBits;

/// A switch made of pictures, bound to a bool parameter: a click inverts it, an Option-click restores its
/// default.
///
/// Layouts name the pictures of its four states, and one for a disabled button, in its properties ("On Bits",
/// "Off Bits", "On Bits Pressed", "Off Bits Pressed", "Disabled Bits"). A caption, a picture in the middle
/// and one that pulses while the button is on may lie over them. A state without a picture shows none.
class OnOffButton : public PixmapButton, public ParamView<bool>, public PulseOverlayTimerClient {
 public:
  OnOffButton(Frame* frame, Window* parent, const String& name, Controller::BoolParam* param);
  OnOffButton(Frame* frame, Window* parent, const String& name, const String& keyPath);
  ~OnOffButton() override;

  bool isOn() const { return getParamConst()->GetValue(); }
  void setOn(bool on);

  /// The button itself changed the parameter; an Option-click doesn't count.
  Signal<> toggledSignal;

  // Caption ---------------------------------------------------------------------------------------------

  String getCaption() const;
  virtual void setCaption(const String& caption);
  /// 0x00RRGGBB.
  virtual void setCaptionColors(uint32_t on, uint32_t off);
  void setCaptionStateColors(uint32_t on, uint32_t onPressed, uint32_t off, uint32_t offPressed);
  void setCaptionAndColors(const String& caption, uint32_t on, uint32_t onPressed, uint32_t off,
                           uint32_t offPressed, int xOffset, int yOffset);

  // Pictures --------------------------------------------------------------------------------------------

  void setBits(const std::shared_ptr<DIBits>& on, const std::shared_ptr<DIBits>& onPressed,
               const std::shared_ptr<DIBits>& off, const std::shared_ptr<DIBits>& offPressed);
  /// Pictures that are stretched to the button's size, all but their borders. They win over the plain ones. A
  /// state with an empty name has none.
  void setStretchableBits(const String& on, const String& onPressed, const String& off,
                          const String& offPressed, unsigned left, unsigned right, unsigned top,
                          unsigned bottom);
  /// Pictures in the middle, moved by their placements.
  void setCenteredImages(const std::shared_ptr<DIBits>& off, const std::shared_ptr<DIBits>& on,
                         const Point& offPlacement, const Point& onPlacement);
  /// The placements are the upper left corners.
  void setCenteredImagesAt(const std::shared_ptr<DIBits>& off, const std::shared_ptr<DIBits>& on,
                           const Point& offPlacement, const Point& onPlacement);
  void setCenteredImage(const std::shared_ptr<DIBits>& image, const Point& placement);
  /// Drawn over everything while the button is on, as bright as the timer says.
  void setPulseOverlay(PulseOverlayTimer* timer, const std::shared_ptr<DIBits>& overlay,
                       const std::shared_ptr<DIBits>& overlayPressed, const Point& position,
                       const Point& pressedPosition);
  void refreshPulse();

  virtual void refresh() { invalidate(); }
  virtual void toggle();
  virtual void refreshState() { invalidate(); }
  virtual void updateValueText() { emitValueText(); }
  virtual void updatePulse();

  void draw(DrawContext& context) override;
  String getAccessibilityValue() override;
  void layout() override;
  void onPressedChanged() override;
  /// The pictures of this button are set by the operations above.
  void setImages(std::shared_ptr<Image>, std::shared_ptr<Image>, const Point&, const Point&) override {}
  std::shared_ptr<Image> getCurrentImage() override;
  std::shared_ptr<Image> getCenteredImage(Point& position) override;
  void paramValueChanged(bool value) override;
  void pulseUpdate(unsigned phase, uint8_t alpha) override;

 private:
  enum State : unsigned { kOn = 0, kOnPressed = 1, kOff = 2, kOffPressed = 3 };

  void init();
  State state() const { return static_cast<State>((isOn() ? kOn : kOff) + (isPressed() ? 1 : 0)); }
  void loadState(const char* property, std::shared_ptr<Image>& image, bool resize);
  void onOptionClick();
  void emitValueText();
  void drawCaption(DrawContext& context);
  void drawPulseOverlay(DrawContext& context);

  /// By state.
  std::array<std::shared_ptr<Image>, 4> m_stateImages;
  std::array<std::shared_ptr<StretchableBits>, 4> m_stretchableBits;
  std::array<uint32_t, 4> m_captionColors{};
  std::shared_ptr<Image> m_disabledImage;
  std::shared_ptr<Image> m_onCentered;
  std::shared_ptr<Image> m_offCentered;
  Point m_onPlacement{0, 0};
  Point m_offPlacement{0, 0};
  bool m_placementIsCorner = false;
  int m_captionXOffset = 0;
  int m_captionYOffset = 0;
  std::shared_ptr<DIBits> m_overlay;
  std::shared_ptr<DIBits> m_overlayPressed;
  Point m_overlayPosition{0, 0};
  Point m_overlayPressedPosition{0, 0};
  PulseOverlayTimer::Link m_pulseTimer;
  bool m_pulsing = false;
};

}  // namespace UI
