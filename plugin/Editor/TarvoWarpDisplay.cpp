#include "plugin/Editor/TarvoWarpDisplay.h"

#include <algorithm>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"
#include "plugin/Editor/ControlSteps.h"

namespace UI {

TarvoWarpDisplay::TarvoWarpDisplay(Frame* frame, Window* parent, const String& name,
                                   Controller::EnumParam* param, const Traits& traits)
    : Window(frame, parent, name),
      ParamView<unsigned>(this, param),
      TarvoKeyControls<unsigned>(this, false),
      m_traits(traits),
      m_pictures{Image::create("UI/png/TarvoWarpModelSine.png"),
                 Image::create("UI/png/TarvoWarpModelInverseSine.png"),
                 Image::create("UI/png/TarvoWarpModelPeak.png"),
                 Image::create("UI/png/TarvoWarpModelInversePeak.png")} {
  setSize(86, 37);
  updateFromParam();
}

void TarvoWarpDisplay::setIndex(unsigned index) {
  editParam(m_traits.indexToValue(index));
}

/// Around the brass frame, on which the mark would be lost.
Rect TarvoWarpDisplay::getFocusRect() {
  constexpr int kBrass = 3;
  const Rect rect = getFrameRect();
  return {rect.left - kBrass, rect.right + kBrass, rect.top - kBrass, rect.bottom + kBrass};
}

void TarvoWarpDisplay::draw(DrawContext& context) {
  const unsigned index = m_traits.valueToIndex(getParam()->GetValue());
  if (index < m_pictures.size()) context.drawImage(m_pictures[index], Point{0, 0}, getEffectiveAlpha());
}

bool TarvoWarpDisplay::leftMouseDown(const Point&, unsigned) {
  takePress(false);
  return true;
}

bool TarvoWarpDisplay::leftMouseDoubleClick(const Point&, unsigned) {
  return takePress(true);
}

bool TarvoWarpDisplay::keyDown(unsigned key, unsigned, bool) {
  const value_range<unsigned> range = getParam()->GetRange();
  if (key == kKeyEnd || key == kKeyHome) {
    if (editParam(key == kKeyEnd ? range.min : range.max)) invalidate();
    return true;
  }
  const checked_value<int> steps = stepsOfKey(key, IsShiftKeyDown(), IsCommandKeyDown());
  if (!steps) return false;
  setIndex(stepFrom(m_traits.valueToIndex(getParam()->GetValue()), *steps, m_traits.valueToIndex(range.max)));
  return true;
}

}  // namespace UI
