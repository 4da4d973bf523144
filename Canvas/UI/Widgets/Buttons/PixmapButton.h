#pragma once

#include <memory>

#include "Canvas/UI/Widgets/Buttons/Button.h"

namespace UI {

class DIBits;
class Image;

/// A button made of pictures: one for each state, which also gives the button its size, and one in its
/// middle.
///
/// Layouts name the state pictures in the properties "NormalImage" and "PressedImage". There is no picture
/// for a state that has none. Missing pictures draw nothing.
class PixmapButton : public Button {
 public:
  PixmapButton(Frame* frame, Window* parent, const String& name);

  /// "<prefix>Normal.png" and "<prefix>Pressed.png".
  void setImagePrefix(const String& prefix);
  void setStateImages(std::shared_ptr<Image> normal, std::shared_ptr<Image> pressed);
  void setStateBitmaps(std::shared_ptr<DIBits> normal, std::shared_ptr<DIBits> pressed);

  /// The pictures in the middle, each moved by its placement. They don't size the button.
  virtual void setImages(std::shared_ptr<Image> normal, std::shared_ptr<Image> pressed,
                         const Point& normalPlacement, const Point& pressedPlacement);
  virtual void loadImages(const std::shared_ptr<DIBits>& normal, const std::shared_ptr<DIBits>& pressed,
                          const Point& normalPlacement, const Point& pressedPlacement);

  virtual std::shared_ptr<Image> getCurrentImage();
  /// Leaves the position alone when there is no picture.
  virtual std::shared_ptr<Image> getCenteredImage(Point& position);
  virtual uint8_t getCurrentImageAlpha() { return getEffectiveAlpha(); }
  virtual uint8_t getCenteredImageAlpha() { return getEffectiveAlpha(); }

  void draw(DrawContext& context) override;
  unsigned getDisabledAlpha() override { return 135; }

  /// A new state picture resizes the button.
  bool autoSize = true;
  /// The picture in the middle moves down by a pixel while the button is pressed.
  bool shiftsWhenPressed = true;

 protected:
  /// The upper left corner of something of this size in the button's middle.
  Point centeredPosition(int width, int height, const Point& placement) const;

 private:
  void loadStateImage(const char* property, std::shared_ptr<Image>& image);
  void sizeTo(const Image* image);

  std::shared_ptr<Image> m_normalState;
  std::shared_ptr<Image> m_pressedState;
  std::shared_ptr<Image> m_normalCentered;
  std::shared_ptr<Image> m_pressedCentered;
  Point m_normalPlacement{0, 0};
  Point m_pressedPlacement{0, 0};
};

}  // namespace UI
