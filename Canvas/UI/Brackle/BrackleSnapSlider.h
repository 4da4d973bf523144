#pragma once

#include <deque>
#include <vector>

#include "Canvas/UI/Brackle/BrackleSlider.h"
#include "Canvas/UI/Core/ParamView.h"

namespace UI::Brackle {

/// A level slider that chooses one of a few named values. The values stand evenly along the track, each with
/// a tick on the groove and its name below. The thumb follows the mouse and chooses the nearest one.
///
/// Bound to a parameter, it takes names and range from there.
class SnapSlider : public Slider, public ParamView<unsigned> {
 public:
  SnapSlider(Frame* frame, Window* parent, const String& name, Orientation orientation,
             const std::vector<String>& labels, Controller::EnumParam* param);
  SnapSlider(Frame* frame, Window* parent, const String& name, Orientation orientation,
             const std::vector<String>& labels, const String& keyPath);

  unsigned getSelectedIndex() const { return m_selected; }
  /// As the user's choice. An index without a position changes nothing.
  void setSelectedIndex(unsigned index);
  void setLabelText(unsigned index, const String& text);

  /// The new index.
  Signal<unsigned> selectionChanged;

  /// Null leaves the slider on its own.
  virtual void setEnumParam(Controller::EnumParam* param) { setParam(param); }
  /// Follows a value of the parameter.
  virtual void selectValue(unsigned value);
  /// Reads names and range from the parameter again. A position that was there stays.
  virtual void rebuildSnapLabels();

  void drawOverlay(DrawContext& context) override;
  void shown() override;
  void hidden() override;
  void enabledChanged() override;
  void layout() override;
  void paletteChanged() override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool leftMouseUp(const Point& point, unsigned flags) override;
  bool mouseWheel(const Point& point, int delta, unsigned flags) override;
  bool keyDown(unsigned key, unsigned flags, bool repeat) override;
  void willUpdateFromParam() override { rebuildSnapLabels(); }
  void paramValueChanged(unsigned value) override { selectValue(value); }

 protected:
  unsigned snapped(unsigned position) const override { return position; }

 private:
  void init(const std::vector<String>& labels);
  void addLabel(const String& text);
  void layoutSnapLabels();
  /// In the colour of the moment.
  void placeLabels();
  void placeLabel(unsigned index);
  void snapToNearest();
  void showValueMessage();
  bool isBound() const { return !hasPrivateParam(); }
  unsigned getDefaultIndex() const;
  bool selectNeighbour(bool next);
  /// Without writing the parameter. False when nothing changed.
  bool changeSelection(unsigned index);
  void announceSelection();
  void moveThumbToSelection();

  std::deque<OwnedWindow<Text>> m_labels;
  ScopedConnection m_positionConnection;
  unsigned m_selected = 0;
  /// What a Shift-click gives back.
  unsigned m_previous = 0;
  bool m_dragging = false;
  int m_wheelDelta = 0;
};

}  // namespace UI::Brackle
