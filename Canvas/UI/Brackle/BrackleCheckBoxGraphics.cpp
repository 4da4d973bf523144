#include "Canvas/UI/Brackle/BrackleCheckBoxGraphics.h"

#include "Canvas/UI/Brackle/BrackleControlBackground.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI::Brackle {

namespace {

constexpr unsigned kCheckBoxWidth = 15;
constexpr unsigned kCheckBoxHeight = 16;

}  // namespace

CheckBoxGraphics::CheckBoxGraphics(Frame* frame, Window* parent, const String& name, Delegate* delegate)
    : Window(frame, parent, name),
      m_delegate(delegate),
      m_background(new ControlBackground(frame, this, name + " Background",
                                         ControlBackground::Look::kStandard,
                                         ControlBackground::DrawMode::kDefault)) {
  setLayoutSaveMode(kNoSave);
  setWhiteStyle(false);
  setSize(kCheckBoxWidth, kCheckBoxHeight);
  m_mixedImage = Image::create("png/AlteredSelectionState.png");
}

void CheckBoxGraphics::setWhiteStyle(bool white) {
  m_whiteStyle = white;
  m_checkImage = Image::create(white ? "png/Checkbox_Popover_On.png" : "png/Checkmark_Blue.png");
  if (white) {
    m_offImage = Image::create("png/Checkbox_Popover_Off.png");
    m_background->hide();
  } else {
    m_background->show();
  }
  invalidate();
}

void CheckBoxGraphics::layout() {
  m_background->setRect(0, 0, kCheckBoxWidth, kCheckBoxHeight);
}

void CheckBoxGraphics::draw(DrawContext& context) {
  Window::draw(context);
  switch (m_delegate->getCheckState()) {
    case CheckState::kMixed:
      context.drawImage(m_mixedImage, Point{2, 7}, getEffectiveAlpha());
      break;
    case CheckState::kChecked:
      context.drawImage(m_checkImage, Point{0, m_whiteStyle ? 0 : 1}, getEffectiveAlpha());
      break;
    default:
      if (m_whiteStyle) context.drawImage(m_offImage, Point{0, 0}, getEffectiveAlpha());
  }
}

}  // namespace UI::Brackle
