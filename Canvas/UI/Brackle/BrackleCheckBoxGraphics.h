#pragma once

#include <memory>

#include "Canvas/UI/Core/Window.h"

namespace UI {
class Image;
}

namespace UI::Brackle {

class ControlBackground;

/// The box of a skinned check box, with its tick. Mouse events pass it by.
class CheckBoxGraphics : public Window {
 public:
  enum class CheckState : uint32_t {
    kChecked = 0,
    /// Of several that it stands for, some are checked.
    kMixed = 1,
    kUnchecked = 2,
  };

  /// The widget whose state the box shows. It outlives the box.
  class Delegate {
   public:
    virtual ~Delegate() = default;
    virtual CheckState getCheckState() = 0;
  };

  CheckBoxGraphics(Frame* frame, Window* parent, const String& name, Delegate* delegate);

  /// Two pictures of a smaller box, one for each state, in place of a background with a tick.
  void setWhiteStyle(bool white);
  ControlBackground* getBackground() const { return m_background; }

  void draw(DrawContext& context) override;
  void layout() override;

 private:
  bool m_whiteStyle = false;
  Delegate* const m_delegate;
  ControlBackground* const m_background;
  std::shared_ptr<Image> m_checkImage;
  std::shared_ptr<Image> m_offImage;
  std::shared_ptr<Image> m_mixedImage;
};

}  // namespace UI::Brackle
