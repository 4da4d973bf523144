#pragma once

#include <memory>
#include <vector>

#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Properties/NamedEnums.h"
#include "qBBase/Util/noncopyable.h"
#include "qBBase/Util/value_range.h"

namespace UI {

class Borders;
class ScrollBar;
class Splitter;

/// Shows part of a larger area, with scroll bars where they are needed. What it scrolls are windows of its
/// own: placed freely, or stacked one after the other and stretched across the stack.
///
/// The windows are children of the view, which their makers then hand to it. A splitter in a stack resizes
/// the window before it.
class ScrollView : public Window {
 public:
  enum Arrangement : uint32_t { kFree, kVerticalStack, kHorizontalStack };
  enum ScrollBarPolicy : uint32_t { kAutomatic, kNever, kAlways };

  /// Scroll bars that are null are made by the Canvas's default widget creators. Without a border colour
  /// there is no border.
  ScrollView(Frame* frame, Window* parent, const String& name, Arrangement arrangement,
             ScrollBarPolicy horizontalPolicy, ScrollBarPolicy verticalPolicy,
             ScrollBar* horizontalBar = nullptr, ScrollBar* verticalBar = nullptr,
             const checked_value<uint32_t>& borderColor = {});
  ~ScrollView() override;

  // Content ---------------------------------------------------------------------------------------------

  /// Before the window at the index; an index beyond the end does nothing. The limits apply when a splitter
  /// resizes the window along the stack.
  void insertWindow(unsigned index, Window* window, const checked_value<unsigned>& minimumSize = {},
                    const checked_value<unsigned>& maximumSize = {});
  /// At the end of a stack, at a cost that doesn't grow with it. Only for windows whose neighbours have kept
  /// their sizes since the last layout.
  void appendWindow(Window* window);
  /// For the free arrangement: the position is that in the content.
  void insertWindowAt(unsigned index, Window* window, const Point& position, bool shown);
  void setWindowPosition(Window* window, const Point& position);
  /// Windows that aren't shown stay hidden, wherever one scrolls.
  void setWindowFlags(Window* window, bool shown);
  /// These forget the windows, which stay where they are.
  void removeWindowAt(unsigned index);
  /// Each later window moves to the place of the one before it.
  void removeWindowClosingGap(unsigned index);
  void removeAllWindows();
  checked_value<unsigned> findWindow(const Window* window) const;
  unsigned getWindowCount() const { return static_cast<unsigned>(m_content.size()); }

  /// For the free arrangement; a stack knows its own size.
  void setContentSize(const Size& size);
  const Size& getContentSize() const { return m_contentSize; }
  /// After the last window of a stack.
  void setTrailingSpace(unsigned width, unsigned height);
  /// Of a stack, across it.
  void setMinimumCrossSize(const checked_value<unsigned>& size);
  void setCrossSizeReductions(const checked_value<unsigned>& width, const checked_value<unsigned>& height);

  /// Places everything anew.
  void relayout();
  /// No layout pass for as long as it lives, and one at its end.
  class LayoutSuspension : public noncopyable {
   public:
    explicit LayoutSuspension(ScrollView& view);
    ~LayoutSuspension();

   private:
    ScrollView& m_view;
  };

  // Scrolling -------------------------------------------------------------------------------------------

  /// The content's point that lies in the upper left corner of the view.
  const Point& getOffset() const { return m_offset; }
  void setOffsetClamped(const Point& offset);
  void scrollBy(int x, int y);
  void clampOffset(Point& offset) const;
  /// One more than the largest offset.
  Size getScrollExtent() const;
  /// The ranges include their ends, in the content's coordinates. Scrolls no further than needed.
  void scrollRectIntoView(const value_range<int>& x, const value_range<int>& y);
  void scrollToShowWindow(const Window* window);

  /// Inside the border, without the scroll bar if asked for.
  int getVisibleWidth(bool withoutBar = true) const;
  int getVisibleHeight(bool withoutBar = true) const;
  /// What a content of this height can be as wide as without a horizontal bar.
  int getWidthForContentHeight(int height) const;

  /// The new offset, after every notch of the wheel.
  Signal<Point> wheelScrolled;

  // Bars and border -------------------------------------------------------------------------------------

  /// Null where there is none.
  ScrollBar* getHorizontalScrollBar() const { return m_horizontalBar; }
  ScrollBar* getVerticalScrollBar() const { return m_verticalBar; }
  void setHorizontalScrollBarPolicy(ScrollBarPolicy policy);
  void setVerticalScrollBarPolicy(ScrollBarPolicy policy);
  ScrollBarPolicy getVerticalScrollBarPolicy() const { return m_verticalPolicy; }
  /// Shorten the bars at their far ends.
  void setScrollBarEndInsets(unsigned horizontal, unsigned vertical);
  /// Between the view's edges and its bars.
  void setScrollBarInset(unsigned inset);
  /// Wheel events with Control and Shift go on to the parent.
  void setLeavesControlShiftWheel(bool leaves) { m_leavesControlShiftWheel = leaves; }

  void setBorderColor(const checked_value<uint32_t>& color);
  void setBorderStyle(BorderStyle style);

  void draw(DrawContext& context) override;
  void childRemoved(Window* child) override;
  void enabledChanged() override;
  void layout() override;
  bool mouseWheel(const Point& point, int delta, unsigned flags) override;

 private:
  struct ContentRecord {
    Window* window;
    Point position{0, 0};
    /// Along the stack.
    checked_value<unsigned> minimumSize;
    checked_value<unsigned> maximumSize;
    bool shown = true;
  };
  struct ShownBars {
    bool horizontal;
    bool vertical;
  };

  ScrollBar* adoptBar(ScrollBar* bar, uint32_t orientation);
  void connectSplitter(Window* window);
  void insertRecord(unsigned index, const ContentRecord& record);
  ContentRecord* findRecord(const Window* window);
  Point maximumOffset() const;
  /// 0 while the bar is hidden.
  int barWidth() const;
  int barHeight() const;
  int crossSize() const;
  void updateBorderInset();

  ShownBars decideScrollBars() const;
  void layoutScrollBars();
  void updateContentSize();
  void fitContentSize(int length);
  void arrangeWindows();
  /// Stretches the window across the stack, puts it there and gives the place of the next one.
  int arrangeWindow(ContentRecord& record, int along, int cross) const;
  Rect visibleContent() const;
  void placeWindow(const ContentRecord& record, const Rect& visible) const;
  void onHorizontalScroll(unsigned position);
  void onVerticalScroll(unsigned position);
  void onSplitterMoved(Splitter* splitter, int position);

  const Arrangement m_arrangement;
  ScrollBarPolicy m_horizontalPolicy;
  ScrollBarPolicy m_verticalPolicy;
  ScrollBar* m_horizontalBar = nullptr;
  ScrollBar* m_verticalBar = nullptr;
  checked_value<uint32_t> m_borderColor;
  BorderStyle m_borderStyle = BorderStyle::kOutline;
  std::unique_ptr<Borders> m_borders;
  int m_borderInset = 0;
  int m_barInset = 0;
  int m_horizontalEndInset = 0;
  int m_verticalEndInset = 0;
  Size m_trailingSpace{0, 0};
  checked_value<unsigned> m_minimumCrossSize;
  checked_value<unsigned> m_widthReduction;
  checked_value<unsigned> m_heightReduction;
  bool m_leavesControlShiftWheel = false;
  std::vector<ContentRecord> m_content;
  Size m_contentSize{100, 100};
  Point m_offset{0, 0};
  unsigned m_suspensions = 0;
};

}  // namespace UI
