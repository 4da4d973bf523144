#pragma once

#include <array>
#include <memory>

#include "Canvas/UI/Core/ParamView.h"
#include "Canvas/UI/Widgets/Buttons/Button.h"

namespace UI {

class Image;

/// A button that shows another picture while the mouse is over it, and while it is on. Everything about it is
/// a property, so that layouts and the style sheet can build it.
///
/// In the modes that keep a state a click writes the bound parameter; in the others the picture only shows
/// the parameter. In the names of the properties "Pressed" means on.
class MouseOverPixmapButton : public Button, public ParamView<bool> {
 public:
  struct State {
    bool enabled;
    bool pressed;
    bool mouseOver;
    /// What the pictures show: the parameter, or its opposite in an inverted button.
    bool on;
  };

  /// Draws the picture. It lies in the button and lets the mouse through.
  class InternalPixmap : public Window {
   public:
    using Window::Window;
    void setImage(std::shared_ptr<Image> image);
    void draw(DrawContext& context) override;

   private:
    std::shared_ptr<Image> m_image;
  };

  MouseOverPixmapButton(Frame* frame, Window* parent, const String& name);

  bool isOn() const { return applyInvert(getParamConst()->GetValue()); }
  void setOn(bool on);
  /// Between the parameter's value and what is shown.
  bool applyInvert(bool value) const;
  /// Clicks switch the parameter.
  bool isStatefulMode() const;

  State getState() const;
  /// The state may have changed.
  Signal<State> stateSignal;
  void emitState() { stateSignal(getState()); }

  /// A state without a picture shows that of an idle button. Null without any.
  std::shared_ptr<Image> getCurrentImage() const;
  InternalPixmap* getInternalPixmap() const { return m_pixmap; }

  virtual void onClicked();
  virtual void paramChanged(bool value);

  void draw(DrawContext& context) override;
  void enabledChanged() override;
  void mouseEnter() override;
  void mouseLeave() override;
  void onPressedChanged() override { emitState(); }
  bool leftMouseUp(const Point& point, unsigned flags) override;
  void paramValueChanged(bool value) override { paramChanged(value); }

 private:
  void addProperties();
  void modeChanged();
  void invertChanged();
  void updateImages();
  void resizeToImage();
  void applyDisabledAlpha();
  void refreshPixmap();

  bool m_mouseOver = false;
  InternalPixmap* const m_pixmap;
  /// In the order of `kLooks`.
  std::array<std::shared_ptr<Image>, 4> m_images;
};

}  // namespace UI
