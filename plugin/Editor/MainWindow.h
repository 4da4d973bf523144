#pragma once

#include <memory>
#include <vector>

#include "Controller/FloatToEnum.h"
#include "plugin/Editor/MainPluginWindow.h"

namespace DSP {
class DSPSet;
}

namespace UI {

struct FaceplateControl;
class TarvoIndicatorLight;
class TarvoLevelMeter;
class TarvoToolTip;

/// The editor of Tarvo: makes the controls of the faceplate, binds them to their parameters and has the
/// layout file place them.
class MainWindow : public MainPluginWindow {
 public:
  MainWindow(Canvas* canvas, void* parentView, const Point& origin, EditorOwner& owner,
             std::shared_ptr<MainPluginWindowNativeState> nativeState);
  ~MainWindow() override;

 protected:
  void buildEditor() override;
  void updateMeters() override;

 private:
  void makeControl(const FaceplateControl& control);
  void makeKnob(const FaceplateControl& control);
  void makeWarpButton(const FaceplateControl& control);
  void connectValueTip(const FaceplateControl& control);
  void disableSpinDownWhereUseless();
  void setTabOrder();

  DSP::DSPSet& m_elements;
  /// The amounts of dust and scratches are continuous, but their knobs have detents.
  Controller::FloatToEnum m_dustSteps;
  Controller::FloatToEnum m_scratchSteps;
  TarvoToolTip* m_toolTip = nullptr;
  std::vector<TarvoLevelMeter*> m_meters;
  std::vector<TarvoIndicatorLight*> m_lights;
};

}  // namespace UI
