#pragma once

#include <memory>

#include "Canvas/UI/Core/Window.h"

namespace UI {

class DIBits;
class Image;

/// Shows one picture in its middle, at the picture's own size.
///
/// Layouts name the picture in the property "Image", which leaves the size of the window alone. It starts
/// disabled, so that clicks pass it by; enabled, it takes and reports them.
class Bitmap : public Window {
 public:
  /// The name of an embedded picture.
  Bitmap(Frame* frame, Window* parent, const String& name, const String& imageName, const Point& position,
         DynamicLayout saveMode);
  Bitmap(Frame* frame, Window* parent, const String& name, const std::shared_ptr<DIBits>& bits,
         const Point& position, DynamicLayout saveMode);
  Bitmap(Frame* frame, Window* parent, const String& name, DynamicLayout saveMode);

  void setImage(const String& imageName);
  void setBits(const std::shared_ptr<DIBits>& bits);
  /// These two then give the window the size of the picture. True at first.
  void setAutoSize(bool autoSize);
  /// Tints the picture.
  void setColor(uint32_t color);

  Signal<> clicked;
  /// After `clicked`.
  Signal<> doubleClicked;
  Signal<> rightClicked;

  void draw(DrawContext& context) override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool leftMouseDoubleClick(const Point& point, unsigned flags) override;
  bool rightMouseDown(const Point& point, unsigned flags) override;

 private:
  void init(const Point& position, DynamicLayout saveMode);
  void replaceImage(std::shared_ptr<Image> image);
  void sizeToImage();

  std::shared_ptr<Image> m_image;
  bool m_autoSize = true;
};

}  // namespace UI
