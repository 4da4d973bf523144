#pragma once

#include <boost/function.hpp>
#include <memory>
#include <vector>

#include "Canvas/UI/Core/ParamView.h"
#include "Canvas/UI/Core/Window.h"
#include "plugin/Editor/TarvoKeyControls.h"
#include "plugin/Editor/ValueTip.h"

namespace UI {

class FilmStrip;

/// A rotary knob with a few detents, each with a picture of its own. It turns by vertical dragging, the wheel
/// and the keys, and jumps to the detent that is clicked.
class TarvoKnob : public Window, public ParamView<unsigned int>, public TarvoKeyControls<unsigned int> {
 public:
  struct Traits {
    using Conversion = boost::function<unsigned(unsigned)>;

    /// From the parameter's value to the detent and back.
    Conversion valueToStep = [](unsigned value) { return value; };
    Conversion stepToValue = [](unsigned step) { return step; };
    /// One frame for each detent.
    std::shared_ptr<FilmStrip> filmStrip;
    unsigned width = 0xFFFFFFFF;
    unsigned height = 0xFFFFFFFF;
    /// Where the value tip goes for the wheel and the keys, from the knob's upper left corner.
    Point tipOffset{-5, -10};
    bool tipAnchorLeft = true;
    /// The direction of each detent in radians, clockwise from the right.
    std::vector<float> stepAngles;
  };

  TarvoKnob(Frame* frame, Window* parent, const String& name, Controller::EnumParam* param,
            const Traits& traits);
  TarvoKnob(Frame* frame, Window* parent, const String& name, const String& keyPath, const Traits& traits);

  ValueTipSignal valueTipRequested;

  void draw(DrawContext& context) override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool leftMouseUp(const Point& point, unsigned flags) override;
  bool leftMouseDoubleClick(const Point& point, unsigned flags) override;
  bool mouseMove(const Point& point, unsigned flags) override;
  bool mouseWheel(const Point& point, int delta, unsigned flags) override;
  bool keyDown(unsigned key, unsigned flags, bool repeat) override;
  bool queryFlagC() override { return true; }
  virtual void refresh() { invalidate(); }
  void paramValueChanged(unsigned) override { refresh(); }

 private:
  unsigned getStep() const { return m_traits.valueToStep(getParamConst()->GetValue()); }
  unsigned getLastStep() const { return m_traits.valueToStep(getParamConst()->GetRange().max); }
  /// False when the host has closed the editor at that.
  bool setStep(unsigned step) { return setValue(m_traits.stepToValue(step)); }
  bool setValue(unsigned value);
  unsigned nearestDetent(const Point& point) const;
  void showTip(bool show, const Point& point, bool anchorLeft);
  void showTipAtOffset() { showTip(true, m_traits.tipOffset, m_traits.tipAnchorLeft); }

  const Traits m_traits;
  /// During a drag: where the mouse was last, and the detent of then.
  checked_value<Point> m_dragPoint;
  checked_value<unsigned> m_dragStep;
  /// Parts of a step that wait for more of the same movement.
  float m_dragRemainder = 0.0f;
  float m_wheelRemainder = 0.0f;
};

}  // namespace UI
