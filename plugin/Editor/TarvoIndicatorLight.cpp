#include "plugin/Editor/TarvoIndicatorLight.h"

#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI {

TarvoIndicatorLight::TarvoIndicatorLight(Frame* frame, Window* parent, const String& name,
                                         DSP::Tarvo::Tarvo& element,
                                         DSP::Tarvo::TarvoMeterCommand<bool>* command)
    : Window(frame, parent, name),
      m_onPicture(Image::create("UI/png/TarvoIndicatorLight_On.png")),
      m_offPicture(Image::create("UI/png/TarvoIndicatorLight_Off.png")),
      m_command(command) {
  if (m_offPicture->hasPixels()) setSize(m_offPicture->getWidth(), m_offPicture->getHeight());
  m_command->StateSignal.connectMember(this, &TarvoIndicatorLight::setState);
  m_command->DestroyedSignal.connect([this] { m_command = nullptr; }, this);
  element.PostCommand(m_command);
}

TarvoIndicatorLight::~TarvoIndicatorLight() {
  // A command left over would take the events away from the lamps of the next editor.
  if (m_command) m_command->Cancel();
}

void TarvoIndicatorLight::setState(bool lit) {
  if (lit == m_lit) return;
  m_lit = lit;
  invalidate();
}

void TarvoIndicatorLight::draw(DrawContext& context) {
  context.drawImage(m_lit ? m_onPicture : m_offPicture, Point{0, 0}, getEffectiveAlpha());
}

}  // namespace UI
