#pragma once

#include <memory>

#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Properties/NamedEnums.h"

namespace UI {
class Image;
}

namespace UI::Brackle {

class NinePartImage;

/// The panel of a popover, with an arrow that points at what the popover belongs to. It takes all mouse
/// events that its contents leave, so that nothing behind it gets them.
///
/// Its properties are "Arrow" and "Arrow Offset", the arrow's distance from the top edge or, for the arrows
/// at the bottom, from the left one.
class PopoverBackground : public Window {
 public:
  enum class ArrowStyle : uint32_t { kNone, kLeft, kRight, kBottom, kBottomRight };

  PopoverBackground(Frame* frame, Window* parent, const String& name, ArrowStyle arrowStyle, int arrowOffset);

  void onArrowChanged();

  void draw(DrawContext& context) override;
  void layout() override;
  bool leftMouseDown(const Point&, unsigned) override { return true; }
  bool leftMouseUp(const Point&, unsigned) override { return true; }
  bool leftMouseDoubleClick(const Point&, unsigned) override { return true; }
  bool rightMouseDown(const Point&, unsigned) override { return true; }
  bool rightMouseUp(const Point&, unsigned) override { return true; }
  bool rightMouseDoubleClick(const Point&, unsigned) override { return true; }
  bool mouseMove(const Point&, unsigned) override { return true; }
  bool mouseWheel(const Point&, int, unsigned) override { return true; }

 private:
  void drawArrow(DrawContext& context);

  /// Null without an arrow.
  std::shared_ptr<Image> m_arrow;
  ArrowStyle m_arrowStyle;
  int m_arrowOffset;
  NinePartImage* m_mainBackground = nullptr;
};

inline array_ref<const char* const> ValueNames(PopoverBackground::ArrowStyle) {
  static constexpr const char* kNames[] = {"None", "Left", "Right", "Bottom", "Bottom Right"};
  return kNames;
}

}  // namespace UI::Brackle
