#pragma once

#include <array>
#include <boost/function.hpp>
#include <memory>

#include "Canvas/UI/Core/ParamView.h"
#include "Canvas/UI/Core/Window.h"
#include "plugin/Editor/TarvoKeyControls.h"

namespace UI {

class Image;

/// Shows the shape of the record's warp. Keys choose another one while it has the focus; a click only takes
/// the focus.
class TarvoWarpDisplay : public Window,
                         public ParamView<unsigned int>,
                         public TarvoKeyControls<unsigned int> {
 public:
  /// From the parameter's value to the number of the picture and back.
  struct Traits {
    boost::function<unsigned(unsigned)> valueToIndex = [](unsigned value) { return value; };
    boost::function<unsigned(unsigned)> indexToValue = [](unsigned index) { return index; };
  };

  TarvoWarpDisplay(Frame* frame, Window* parent, const String& name, Controller::EnumParam* param,
                   const Traits& traits);

  void setIndex(unsigned index);

  void draw(DrawContext& context) override;
  Rect getFocusRect() override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool leftMouseDoubleClick(const Point& point, unsigned flags) override;
  bool keyDown(unsigned key, unsigned flags, bool repeat) override;
  virtual void refresh() { invalidate(); }
  void paramValueChanged(unsigned) override { refresh(); }

 private:
  const Traits m_traits;
  std::array<std::shared_ptr<Image>, 4> m_pictures;
};

}  // namespace UI
