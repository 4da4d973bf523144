#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "Canvas/UI/Core/Window.h"
#include "Controller/ParamConfigFile.h"

namespace UI {

class CheckBox;
class DIBits;
class MemoryDrawContext;
class SimpleSliderGroup;
class SimpleTimer;
namespace Native {
class DIBSection;
}

/// A magnifier: shows the pixels of another Frame around the mouse, with rulers, a grid, and the colour and
/// place of the pixel under the mouse.
///
/// While it is frozen, it stays where it is, and clicks and drags in it choose and measure pixels. Clicks
/// with the right button copy the colour or the enlarged picture. A click with it on the upper right corner
/// switches to round pixels and back.
class PixelZoom : public Window {
 public:
  /// As a top-level window in the upper left corner of the Frame. The store keeps the settings.
  PixelZoom(Frame* frame, std::shared_ptr<Util::ConfigFile> store);
  ~PixelZoom() override;

  /// The Frame to magnify. While frozen it has to wait. Null forgets every Frame at once.
  void setSourceFrame(Frame* frame);
  Frame* getSourceFrame() const { return m_source; }
  /// The Frame is being destroyed.
  void forgetFrame(const Frame* frame);
  void toggleFreeze();
  bool isFrozen() const { return m_freezeParam.GetValue(); }
  /// Appends the controls in the order in which Tab walks through them.
  void getTabOrder(std::vector<Window*>& windows) const;

  void executeColorSwatchContextMenu();
  void executeZoomAreaContextMenu();

  void draw(DrawContext& context) override;
  void layout() override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool leftMouseUp(const Point& point, unsigned flags) override;
  bool rightMouseDown(const Point& point, unsigned flags) override;
  bool mouseMove(const Point& point, unsigned flags) override;
  bool mouseWheel(const Point& point, int delta, unsigned flags) override;

 private:
  void addSliderGroups();
  void addCheckBoxes();
  void freezeChanged(bool frozen);
  void refresh();

  const Native::DIBSection* getSourceBitmap() const;
  unsigned getZoomFactor() const;
  bool updateSourceRect(const Native::DIBSection& source);
  /// Keeps the side where the selection lies in view while zooming in.
  void keepSelectionInView(int columns, int rows);
  Rect getSelectionBox() const;
  Point sourcePixelAt(const Point& point) const;

  void drawSizeHint(DrawContext& context);
  void drawPixels(DrawContext& context, const Native::DIBSection& source);
  void drawCircles(DrawContext& context, const Native::DIBSection& source);
  void drawGrid(DrawContext& context);
  void drawRulers(DrawContext& context);
  void drawSelection(DrawContext& context);
  void drawSelectionSize(DrawContext& context, const Rect& marked);
  void drawColorReadout(DrawContext& context, const Native::DIBSection& source);

  const std::shared_ptr<Util::ConfigFile> m_store;
  Frame* m_source = nullptr;
  /// Taken over when freezing ends.
  Frame* m_pendingSource = nullptr;
  // The controls are destroyed after these, which they must not touch any more: see the destructor.
  Controller::FloatParamConfigFile m_zoomParam;
  Controller::FloatParamConfigFile m_rulerParam;
  Controller::BoolParamConfigFile m_gridParam;
  Controller::BoolParamConfigFile m_rulersParam;
  Controller::BoolParamMemory m_freezeParam;
  SimpleSliderGroup* m_zoomSlider = nullptr;
  SimpleSliderGroup* m_rulerSlider = nullptr;
  CheckBox* m_gridBox = nullptr;
  CheckBox* m_rulersBox = nullptr;
  CheckBox* m_freezeBox = nullptr;
  std::shared_ptr<DIBits> m_zoomed;
  /// In pixels of the source, as are the points.
  Rect m_sourceRect{0, -1, 0, -1};
  /// Where they are shown.
  Rect m_view{0, -1, 0, -1};
  Point m_center{0, 0};
  /// The corners of what is marked and measured.
  Point m_selected{0, 0};
  Point m_dragged{0, 0};
  uint32_t m_readoutColor = 0;
  bool m_circles = false;
  /// Pixels for each pixel of the source, when it was last painted.
  int m_appliedZoom = 0;
  std::unique_ptr<SimpleTimer> m_refreshTimer;
};

}  // namespace UI
