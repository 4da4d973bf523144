#include "Canvas/UI/Native/InlineTextEditor.h"

#include <optional>
#include <string>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Platform/Desktop/DesktopView.h"
#include "Platform/Desktop/TextField.h"

namespace UI::Native {

bool RunInlineTextEditor(Frame* frame, const Point& center, String& text, const checked_value<int>& width,
                         const std::vector<char>& refused, bool, uint32_t alignment) {
  constexpr int kDefaultWidth = 100;
  constexpr int kDefaultHeight = 22;
  Platform::DesktopView* const view = frame ? Platform::DesktopView::find(frame->getNativeView()) : nullptr;
  if (!view) return false;

  Platform::TextField field;
  if (const Font* const font = frame->getCanvas()->getFont()) field.font = font->nativeFont();
  const int fieldWidth = width.value_or(kDefaultWidth);
  const int fontHeight = static_cast<int>(Platform::TextField::heightFor(field.font));
  const int fieldHeight = fontHeight > 0 ? fontHeight : kDefaultHeight;
  const Point middle{center.x + frame->getOrigin().x, center.y + frame->getOrigin().y};
  field.frame = {static_cast<double>(middle.x - fieldWidth / 2),
                 static_cast<double>(static_cast<int>(view->bounds().height) - middle.y - fieldHeight / 2),
                 static_cast<double>(fieldWidth), static_cast<double>(fieldHeight)};
  field.text = text.CStr();
  if (alignment <= static_cast<uint32_t>(Platform::TextField::Alignment::Right))
    field.alignment = static_cast<Platform::TextField::Alignment>(alignment);
  field.refused.assign(refused.begin(), refused.end());

  const std::optional<std::string> typed = field.run(*view);
  if (typed) text = String(*typed);
  return typed.has_value();
}

}  // namespace UI::Native
