#pragma once

#include <memory>

#include "Canvas/UI/Brackle/BrackleEditBox.h"

namespace UI {
class Image;
}

namespace UI::Brackle {

/// A text field for what one looks for: an icon at its left edge, and a prompt for as long as it is empty.
///
/// Its properties are "Prompt Color" and "Prompt Text", besides those of every text field.
class SearchEditBox : public EditBox {
 public:
  SearchEditBox(Frame* frame, Window* parent, const String& name, const String& text, Style style,
                bool secondaryColor);

  void draw(DrawContext& context) override;
  void layout() override;
  virtual void updatePromptColor();
  virtual void updatePromptText();

 private:
  /// 0 by 0 when it is missing.
  Size getIconSize() const;

  const std::shared_ptr<Image> m_icon;
  Text* m_prompt = nullptr;
};

}  // namespace UI::Brackle
