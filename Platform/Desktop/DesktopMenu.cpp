#include "Platform/Desktop/DesktopMenu.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Platform/Desktop/DesktopState.h"
#include "Platform/Desktop/EventQueue.h"
#include "Platform/Desktop/Painter.h"
#include "Platform/RunLoop.h"
#include "Platform/Text/TextEncoding.h"

namespace Platform {
namespace {

using Item = DesktopMenu::Item;
using Kind = DesktopEvent::Kind;
using Verdict = EventFilter::Verdict;

// In points.
constexpr int kItemHeight = 22;
constexpr int kSeparatorHeight = 9;
constexpr int kEdge = 5;
constexpr int kMarkWidth = 22;
constexpr int kRightWidth = 18;
constexpr int kShortcutGap = 24;

/// So long the pointer rests on an item before its submenu opens, or the one beside closes: the way there may
/// lead across other items.
constexpr std::chrono::milliseconds kSubmenuDelay(180);
/// A menu opened by a press chooses at the release, unless that was just a short click.
constexpr std::chrono::milliseconds kShortClick(250);

constexpr struct {
  char32_t character;
  const char32_t* name;
} kShortcutNames[] = {
    {kKeyEnter, U"Enter"},   {kKeyTab, U"Tab"}, {kKeyReturn, U"Return"}, {kKeyEscape, U"Esc"},
    {' ', U"Space"},         {8, U"Backspace"}, {kKeyBackspace, U"Del"}, {kKeyUp, U"↑"},
    {kKeyDown, U"↓"},        {kKeyLeft, U"←"},  {kKeyRight, U"→"},       {kKeyDelete, U"Del"},
    {kKeyHome, U"Home"},     {kKeyEnd, U"End"}, {kKeyPageUp, U"PgUp"},   {kKeyPageDown, U"PgDn"},
    {kKeyInsert, U"Insert"},
};

char32_t upperCase(char32_t character) {
  return character >= 'a' && character <= 'z' ? character - 32 : character;
}

/// "Ctrl+Shift+S"
std::u32string shortcutText(const Item& item) {
  if (!item.key) return {};
  std::u32string text;
  if (item.keyModifiers & kCommand) text += U"Ctrl+";
  if (item.keyModifiers & kOption) text += U"Alt+";
  if (item.keyModifiers & kShift) text += U"Shift+";
  if (item.keyModifiers & kControl) text += U"Super+";
  for (const auto& key : kShortcutNames) {
    if (key.character == item.key) return text + key.name;
  }
  if (item.key >= kKeyF1 && item.key < kKeyF1 + 24) {
    return text + U'F' + decoded(std::to_string(item.key - kKeyF1 + 1));
  }
  return text + upperCase(item.key);
}

bool canChoose(const Item& item) {
  return !item.isSeparator && item.isEnabled;
}

int heightOf(const Item& item) {
  return item.isSeparator ? kSeparatorHeight : kItemHeight;
}

/// One menu on the screen.
class MenuWindow : public ViewDelegate {
 public:
  MenuWindow(const DesktopMenu& menu, bool takesInput)
      : m_menu(menu), m_window({0, 0, 1, 1}, 0), m_takesInput(takesInput) {
    m_window.setCanBecomeKey(takesInput);
    m_window.setLevel(kPopUpMenuLevel);
    m_view = DesktopView::fill(m_window, this);
  }

  /// With the upper left corner there, or else so that it ends at `flippedX`, and within the screen.
  void show(Point corner, double flippedX) {
    const Size size = measure();
    Rect area = Screen::all().front().visibleFrame;
    for (const Screen& screen : Screen::all()) {
      if (screen.frame.contains({corner.x, corner.y - 1})) area = screen.visibleFrame;
    }
    const double height = std::min(size.height, area.height);
    if (corner.x + size.width > area.right()) corner.x = flippedX - size.width;
    const double x = std::max(area.x, std::min(corner.x, area.right() - size.width));
    const double top = std::min(area.top(), std::max(corner.y, area.y + height));
    m_window.setFrame({x, top - height, size.width, height});
    if (m_takesInput) {
      m_window.makeKeyAndOrderFront();
    } else {
      m_window.orderFront();
    }
  }

  DesktopWindow& window() { return m_window; }
  const DesktopMenu& menu() const { return m_menu; }
  int highlighted() const { return m_highlighted; }
  const Item* item() const { return m_highlighted >= 0 ? &m_menu.items[size_t(m_highlighted)] : nullptr; }

  void highlight(int index) {
    if (std::exchange(m_highlighted, index) == index) return;
    if (index >= 0) reveal(index);
    m_view->setNeedsDisplay();
  }
  /// The next one in that direction that can be chosen.
  void step(int direction) {
    const int count = int(m_menu.items.size());
    int index = m_highlighted < 0 && direction < 0 ? count : m_highlighted;
    for (int i = 0; i < count; ++i) {
      index = (index + direction + count) % count;
      if (canChoose(m_menu.items[size_t(index)])) return highlight(index);
    }
  }
  void scroll(double rows) {
    const double most = std::max(0.0, measure().height - m_view->bounds().height);
    m_scroll = std::clamp(m_scroll - rows * kItemHeight, 0.0, most);
    m_view->setNeedsDisplay();
  }

  bool contains(Point onScreen) const { return m_window.contentRect().contains(onScreen); }
  /// −1 for none that can be chosen.
  int indexAt(Point onScreen) const {
    const Rect place = m_window.contentRect();
    double y = place.top() - 1 - onScreen.y + m_scroll - kEdge;
    for (size_t i = 0; i < m_menu.items.size() && y >= 0; ++i) {
      const Item& item = m_menu.items[i];
      if (y < heightOf(item)) return canChoose(item) ? int(i) : -1;
      y -= heightOf(item);
    }
    return -1;
  }
  /// Of the item on the screen.
  Rect placeOf(int index) const {
    const Rect place = m_window.contentRect();
    double top = place.top() - kEdge + m_scroll;
    for (int i = 0; i < index; ++i) top -= heightOf(m_menu.items[size_t(i)]);
    return {place.x, top - kItemHeight, place.width, kItemHeight};
  }

  void draw(DesktopView& view, const std::vector<Rect>&) override {
    const int width = int(std::lround(view.bounds().width));
    const int height = int(std::lround(view.bounds().height));
    Painter painter(width, height, view.backingScale());
    painter.fill({0, 0, width, height}, Painter::kLine);
    painter.fill({1, 1, width - 2, height - 2}, kBackground);
    painter.clip({1, 1, width - 2, height - 2});
    int y = kEdge - int(m_scroll);
    for (size_t i = 0; i < m_menu.items.size(); ++i) {
      const Item& item = m_menu.items[i];
      drawItem(painter, item, {0, y, width, heightOf(item)}, int(i) == m_highlighted);
      y += heightOf(item);
    }
    view.showPixels(painter.picture());
  }

 private:
  static constexpr uint32_t kBackground = 0xF7F7F7;

  void drawItem(Painter& painter, const Item& item, const PixelRect& row, bool isHighlighted) {
    if (item.isSeparator) {
      painter.fill({row.x + 10, row.y + row.height / 2, row.width - 20, 1}, Painter::kLine);
      return;
    }
    TextFace& face = TextFace::system(painter.scale());
    const double top = row.y + std::floor((row.height - face.lineHeight()) / 2);
    const uint32_t colour = isHighlighted    ? Painter::kAccentText
                            : item.isEnabled ? Painter::kText
                                             : Painter::kFaintText;
    if (isHighlighted)
      painter.fillRounded({row.x + kEdge, row.y, row.width - 2 * kEdge, row.height}, 4, Painter::kAccent);
    if (item.isChecked) {
      const int x = row.x + kEdge + 4;
      const int middle = row.y + row.height / 2;
      painter.line(x, middle, x + 3, middle + 3, 1.6, colour);
      painter.line(x + 3, middle + 3, x + 8, middle - 4, 1.6, colour);
    }
    painter.text(decoded(item.title), row.x + kMarkWidth, top, face, colour);
    if (item.submenu) {
      const double x = row.right() - 14;
      const double middle = row.y + row.height / 2.0;
      painter.line(x, middle - 4, x + 4, middle, 1.4, colour);
      painter.line(x + 4, middle, x, middle + 4, 1.4, colour);
    } else if (const auto shortcut = shortcutText(item); !shortcut.empty()) {
      const double x = row.right() - kRightWidth - face.widthOf(shortcut);
      painter.text(shortcut, x, top, face, isHighlighted ? colour : Painter::kFaintText);
    }
  }

  Size measure() const {
    TextFace& face = TextFace::system(Screen::backingScale());
    double titles = 0;
    double shortcuts = 0;
    int height = 2 * kEdge;
    for (const Item& item : m_menu.items) {
      height += heightOf(item);
      if (item.isSeparator) continue;
      titles = std::max(titles, face.widthOf(decoded(item.title)));
      if (item.key) shortcuts = std::max(shortcuts, kShortcutGap + face.widthOf(shortcutText(item)));
    }
    constexpr double kNarrowest = 80;
    return {std::max(kNarrowest, std::ceil(kMarkWidth + titles + shortcuts + kRightWidth)), double(height)};
  }

  void reveal(int index) {
    const Rect place = m_window.contentRect();
    const Rect row = placeOf(index);
    if (row.top() > place.top() - kEdge) m_scroll -= row.top() - (place.top() - kEdge);
    if (row.y < place.y + kEdge) m_scroll += place.y + kEdge - row.y;
  }

  const DesktopMenu& m_menu;
  DesktopWindow m_window;
  bool m_takesInput;
  std::unique_ptr<DesktopView> m_view;
  int m_highlighted = -1;
  double m_scroll = 0;
};

/// The open menus, from the first to the innermost submenu, and the user's way through them.
class MenuTracker {
 public:
  MenuTracker(const DesktopMenu& menu, DesktopView& owner)
      : m_owner(ViewState::ofSurface(owner.nativeId())),
        m_filter([this](DesktopView& view, const DesktopEvent& event) { return handle(view, event); }) {
    m_levels.push_back(std::make_unique<MenuWindow>(menu, true));
  }
  ~MenuTracker() { RunLoop::main().removeTimer(m_waiting); }

  const Item* run(Point corner) {
    m_opened = RunLoop::Clock::now();
    m_levels.front()->show(corner, corner.x);
    RunLoop::main().runUntil([this] { return m_isDone || isCutShort(); });
    return m_owner->view ? m_chosen : nullptr;
  }

 private:
  /// The view, the display or the hold on the mouse has gone.
  bool isCutShort() { return !m_owner->view || !m_owner->surface || !m_levels.front()->window().isKey(); }
  void choose(const Item* item) {
    m_chosen = item;
    m_isDone = true;
  }

  Verdict handle(DesktopView& view, const DesktopEvent& event) {
    switch (event.kind) {
      case Kind::KeyUp:
        return Verdict::Deliver;  // to whom the press went
      case Kind::KeyDown:
        if (!m_isDone) pressKey(event);
        break;
      case Kind::Wheel:
        if (MenuWindow* level = levelAt(view.toScreen(event.location))) level->scroll(event.deltaY);
        break;
      case Kind::MouseMove:
        hover(view.toScreen(event.location));
        break;
      case Kind::MouseDown:
        pressMouse(view.toScreen(event.location));
        break;
      case Kind::MouseUp:
        releaseMouse(view.toScreen(event.location));
        break;
      default:
        break;
    }
    return Verdict::Drop;
  }

  MenuWindow* levelAt(Point place) {
    for (auto level = m_levels.rbegin(); level != m_levels.rend(); ++level) {
      if ((*level)->contains(place)) return level->get();
    }
    return nullptr;
  }
  size_t depthOf(const MenuWindow& level) const {
    size_t depth = 0;
    while (m_levels[depth].get() != &level) ++depth;
    return depth;
  }

  void hover(Point place) {
    MenuWindow* level = levelAt(place);
    m_hasMoved |= level != nullptr;
    if (!level) {
      if (m_levels.back()->item() && !m_levels.back()->item()->submenu) m_levels.back()->highlight(-1);
      return;
    }
    const int index = level->indexAt(place);
    if (index == level->highlighted()) return;
    level->highlight(index);
    RunLoop::main().removeTimer(m_waiting);
    m_waiting = RunLoop::main().runAfter(kSubmenuDelay, [this, depth = depthOf(*level)] { settle(depth); });
  }

  /// Shows what belongs to the highlighted item of that menu, and nothing else behind it.
  void settle(size_t depth) {
    if (depth >= m_levels.size()) return;
    const Item* item = m_levels[depth]->item();
    const bool isOpen =
        depth + 1 < m_levels.size() && item && &m_levels[depth + 1]->menu() == item->submenu.get();
    if (isOpen) return;
    m_levels.resize(depth + 1);
    if (!item || !item->submenu || item->submenu->items.empty()) return;
    const Rect row = m_levels[depth]->placeOf(m_levels[depth]->highlighted());
    m_levels.push_back(std::make_unique<MenuWindow>(*item->submenu, false));
    m_levels.back()->show({row.right() - 3, row.top() + kEdge}, row.x + 3);
  }

  void pressMouse(Point place) {
    m_hasPressed = true;
    MenuWindow* level = levelAt(place);
    if (!level) return choose(nullptr);
    level->highlight(level->indexAt(place));
    settle(depthOf(*level));
  }

  void releaseMouse(Point place) {
    // The end of the click that opened the menu chooses nothing.
    const bool isShort = RunLoop::Clock::now() - m_opened < kShortClick;
    if (!m_hasPressed && (isShort || !m_hasMoved)) return;
    MenuWindow* level = levelAt(place);
    if (!level) return;
    const int index = level->indexAt(place);
    level->highlight(index);
    if (index >= 0 && !level->item()->submenu) choose(level->item());
  }

  void pressKey(const DesktopEvent& event) {
    MenuWindow& level = *m_levels.back();
    switch (event.character) {
      case kKeyEscape:
        return choose(nullptr);
      case kKeyUp:
        return level.step(-1);
      case kKeyDown:
        return level.step(1);
      case kKeyLeft:
        if (m_levels.size() > 1) m_levels.pop_back();
        return;
      case kKeyRight:
      case kKeyReturn:
      case kKeyEnter:
      case ' ':
        if (!level.item() || event.isRepeat) return;
        if (level.item()->submenu) {
          settle(m_levels.size() - 1);
          if (&level != m_levels.back().get()) m_levels.back()->step(1);
        } else if (event.character != kKeyRight) {
          choose(level.item());
        }
        return;
    }
    if (const Item* item = findShortcut(m_levels.front()->menu(), event)) return choose(item);
    jumpTo(level, event.character);
  }

  static const Item* findShortcut(const DesktopMenu& menu, const DesktopEvent& event) {
    constexpr unsigned kMeant = kShift | kControl | kOption | kCommand;
    for (const Item& item : menu.items) {
      if (!canChoose(item)) continue;
      const bool isMeant = item.key && upperCase(item.key) == upperCase(event.character) &&
                           (item.keyModifiers & kMeant) == (event.modifiers & kMeant);
      if (isMeant && !item.submenu) return &item;
      if (const Item* inner = item.submenu ? findShortcut(*item.submenu, event) : nullptr) return inner;
    }
    return nullptr;
  }

  /// To the next item that begins with a letter.
  static void jumpTo(MenuWindow& level, char32_t letter) {
    const auto& items = level.menu().items;
    for (size_t i = 1; i <= items.size(); ++i) {
      const size_t index = (size_t(level.highlighted() + 1) + i - 1) % items.size();
      const std::u32string title = decoded(items[index].title);
      if (canChoose(items[index]) && !title.empty() && upperCase(title[0]) == upperCase(letter)) {
        return level.highlight(int(index));
      }
    }
  }

  std::shared_ptr<ViewState> m_owner;
  std::vector<std::unique_ptr<MenuWindow>> m_levels;
  RunLoop::Clock::time_point m_opened;
  RunLoop::TimerId m_waiting = 0;
  bool m_hasMoved = false;
  bool m_hasPressed = false;
  bool m_isDone = false;
  const Item* m_chosen = nullptr;
  EventFilter m_filter;
};

}  // namespace

const DesktopMenu::Item* DesktopMenu::popUp(DesktopView& owner, Point screenPoint) {
  if (items.empty() || !owner.exists() || !DisplayBackend::current().hasUser()) return nullptr;
  return MenuTracker(*this, owner).run(screenPoint);
}

}  // namespace Platform
