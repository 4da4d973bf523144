#include "Canvas/UI/Brackle/BrackleSearchEditBox.h"

#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI::Brackle {

SearchEditBox::SearchEditBox(Frame* frame, Window* parent, const String& name, const String& text,
                             Style style, bool secondaryColor)
    : EditBox(frame, parent, name, text, false, style, secondaryColor),
      m_icon(Image::create("png/Toolbar_Zoom_On.png")) {
  setJustification(Justification::kLeft);
  m_prompt = new Text(frame, this, name + " Prompt text", "Search");
  AddStyledProperty<uint32_t>("Prompt Color", Util::PropertyType::kColor, frame->standardColors()[2],
                              [this] { updatePromptColor(); });
  AddStyledProperty<String>("Prompt Text", Util::PropertyType::kString, "Search",
                            [this] { updatePromptText(); });
  SearchEditBox::updatePromptColor();
  SearchEditBox::updatePromptText();
  SearchEditBox::layout();
}

void SearchEditBox::updatePromptColor() {
  m_prompt->SetPropertyValue<uint32_t>("Color", GetProperty<uint32_t>("Prompt Color").value_or(0));
  invalidate();
}

void SearchEditBox::updatePromptText() {
  m_prompt->setText(GetProperty<String>("Prompt Text").value_or(String()));
  invalidate();
}

Size SearchEditBox::getIconSize() const {
  return m_icon->hasPixels() ? m_icon->getSize() : Size{0, 0};
}

/// The prompt stands where typed text begins.
void SearchEditBox::layout() {
  EditBox::layout();
  for (Text* line : {getInnerText(), m_prompt})
    if (line)
      line->setRect(getIconSize().width, getInnerText()->getRect().top, line->getWidth(), line->getHeight());
}

void SearchEditBox::draw(DrawContext& context) {
  if (getText().IsEmpty())
    m_prompt->show();
  else
    m_prompt->hide();
  Window::draw(context);
  context.drawImage(m_icon, Point{0, getRect().height() / 2 - getIconSize().height / 2}, getEffectiveAlpha());
}

}  // namespace UI::Brackle
