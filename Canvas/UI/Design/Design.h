#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

namespace Controller {
class BoolParamConfigFile;
}
namespace Util {
class ConfigFile;
}

namespace UI {

class DesignAid;
class DrawContext;
class Frame;
class SimpleTimer;
class Window;
namespace Native {
class HostWindow;
}

/// Edits the layout of one running Frame: while design mode is on, it takes the Frame's mouse and keys, so
/// that windows can be selected, moved, sized, aligned, deleted and given another parent, and the result be
/// saved.
///
/// Every Frame owns one. Design mode is on while Caps Lock is, or the Design Aid's "Force design mode on", in
/// an editor whose preferences allow it; `update` finds out. The Design Aid shows what is selected and every
/// message.
///
/// Windows may go at any moment; `windowRemoved` then takes them out of everything that is kept here. Main
/// thread only, inside the user-interface code token.
class Design : public noncopyable {
 public:
  /// Guides of the x axis are vertical lines, those of the y axis horizontal ones.
  enum Axis : unsigned { kXAxis = 0, kYAxis = 1 };

  /// The part of a window that the mouse holds, counter-clockwise from the upper left corner.
  enum Handle : uint32_t {
    kMoveHandle = 0,
    kTopLeftHandle,
    kLeftHandle,
    kBottomLeftHandle,
    kBottomHandle,
    kBottomRightHandle,
    kRightHandle,
    kTopRightHandle,
    kTopHandle,
  };

  /// What design mode is waiting for.
  enum Prompt : uint32_t {
    kAlignMinimumPrompt = 0,
    kAlignMaximumPrompt,
    kSpacePrompt,
    kHorizontalSpacePrompt,
    kVerticalSpacePrompt,
    kPlacementPrompt,
    kNewParentPrompt,
  };

  using Windows = std::vector<Window*>;

  explicit Design(Frame* frame);
  virtual ~Design();

  // Called by the Frame and the Canvas ------------------------------------------------------------------

  /// Reads anew whether the preferences allow design mode; the next `update` acts on it.
  void readSettings();
  /// Switches design mode on or off when its conditions have changed. Called with every tick and paint.
  void update();
  bool isActive() const { return m_active; }
  /// True: the event is used up. The point is in the Frame's coordinates.
  bool handleMouse(unsigned kind, const Point& point, unsigned flags, int delta);
  bool keyEvent(unsigned kind, unsigned key, char character, unsigned flags, bool repeat);
  /// Paints guides, marks and measures over the Frame's windows.
  void drawOverlay(DrawContext& context);
  /// A window was destroyed or went to another Frame (`gone`), or only got another parent.
  void windowRemoved(Window* window, bool gone);
  /// What a screenshot shows: the whole Frame, or what `setScreenshotRect` has said.
  Rect getScreenshotRect() const;
  void setScreenshotRect(const Rect& rect) { m_screenshotRect = rect; }

  // Status line -----------------------------------------------------------------------------------------

  /// Dropped without a Design Aid.
  void setStatusText(const String& text);
  /// Says what is asked for, or else what is selected.
  void updateStatus();
  void toggleDesignAid();

  // Selection -------------------------------------------------------------------------------------------

  /// In the order in which they were selected. Many commands start from the first.
  const Windows& getSelection() const { return m_selection; }
  void addToSelection(Window* window);
  void clearSelection();
  void selectWindow(Window* window);
  void setSelectedWindows(const Windows& windows);
  void selectParent();
  /// Goes round; without a selection the first window of the Frame.
  void selectSibling(bool forward);
  void selectFirstChild();
  /// The guides, too.
  void deselectAll();
  /// Windows in the no-select list aren't picked by clicks.
  void toggleNoSelect();
  void invalidateSelection();
  void invalidateWindowMarks(const Window* window);

  // Overlay switches ------------------------------------------------------------------------------------

  bool showsSelectionFrames() const { return m_showFrames; }
  void toggleSelectionFrames();
  /// Lines through the centres, or along the edges, of the selected windows across the Frame.
  bool showsCenterLines() const { return m_showCenterLines; }
  void toggleCenterLines();
  bool showsEdgeLines() const { return m_showEdgeLines; }
  void toggleEdgeLines();
  /// Lines through the mouse.
  bool showsCursorLines() const { return m_showCursorLines; }
  void toggleCursorLines();

  // Guides ----------------------------------------------------------------------------------------------

  /// Positions in the Frame's coordinates, in the order in which they were made.
  const std::vector<uint32_t>& getGuides(Axis axis) const { return m_guides[axis].positions; }
  /// Positions of the selected ones, sorted.
  std::vector<uint32_t> getSelectedGuides(Axis axis) const;
  /// Moves all selected ones so that the first of them comes to `position`.
  void moveSelectedGuides(uint32_t position, Axis axis);
  void deleteSelectedGuides();

  // Geometry --------------------------------------------------------------------------------------------

  /// Gives a window a rectangle, relative to its parent, as far as it fits in there; with Option held, into
  /// the Frame. The corners belong to the window.
  void applyRect(Window* window, Point topLeft, Point bottomRight, uint32_t handle);
  /// After every edit of a rectangle. An edit ends the comparison of `toggleGeometry`.
  void geometryChanged(bool edited);
  void beginAlign(bool maximum);
  void beginSpace();

  /// Remembers the rectangles of all windows that were ever selected.
  void pushUndo();
  bool canUndo() const { return !m_undo.empty(); }
  bool canRedo() const { return !m_redo.empty(); }
  void undo();
  void redo();
  /// Shows the selected windows, or all that were ever selected, where they were when they were selected; the
  /// second call brings them back.
  void toggleGeometry(bool all);

  // Windows and files -----------------------------------------------------------------------------------

  /// The next click makes a window of this type there. Without a parent it becomes a top-level window.
  void beginWindowPlacement(const String& type, Window* parent, const String& name);
  /// The next window that is selected becomes the parent of these, as far as they were made dynamically.
  void beginReparent(const Windows& windows);
  /// Only those that were made dynamically: by a layout file or by the window maker.
  void deleteSelectedWindows();
  void findWindowByName();
  void dumpWindowTree();
  void saveLayout();
  void reloadLayout();

 private:
  struct Guides {
    std::vector<uint32_t> positions;
    /// Indexes into the positions.
    std::set<uint32_t> selected;
    checked_value<unsigned> dragged;
  };
  struct WindowState {
    Rect rect;
    bool selected;
  };
  using Rects = std::map<Window*, Rect>;
  using Snapshot = std::map<Window*, WindowState>;

  Frame* const m_frame;
  bool m_active = false;
  std::array<Guides, 2> m_guides;
  Windows m_selection;
  bool m_showFrames = true;
  bool m_showCenterLines = false;
  bool m_showEdgeLines = false;
  bool m_showCursorLines = false;
  checked_value<Rect> m_screenshotRect;
  std::vector<Snapshot> m_undo;
  std::vector<Snapshot> m_redo;
};

}  // namespace UI
