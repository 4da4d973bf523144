#pragma once

#include <memory>
#include <vector>

#include "Canvas/UI/Core/Window.h"
#include "qBBase/Util/Connection.h"

namespace UI {

class DIBits;

enum MenuStyle : uint32_t {
  /// Only the item windows are drawn.
  kMenuItemsOnly = 0,
  /// With frame, background, highlight and separators.
  kMenuFramed = 1,
};

/// A pop-up menu that is drawn inside its Frame, with submenus beside their items. Its owner fills it, places
/// it and opens it; while it is open it holds the mouse, until a click chooses an item or closes it.
///
/// Its properties are "Menu Separator Color", "Disabled Item Color" and "Disabled Text Color"; the other
/// colours come from the palette. For the menus of the system see `UI::Native::PopupMenu`.
class Menu : public Window {
 public:
  Menu(Frame* frame, Window* parent, const String& name, MenuStyle style);
  ~Menu() override;

  // Items -----------------------------------------------------------------------------------------------

  /// Doesn't hide the menu.
  void clear();
  /// Each answers the signal that tells of the item's choice. An open menu takes no items and answers a
  /// signal that never fires. The submenu belongs to the caller.
  Signal<>& addTextItem(const String& text, Menu* submenu = nullptr);
  Signal<>& addItem(const std::shared_ptr<Window>& window, Menu* submenu = nullptr);
  void addDisabledTextItem(const String& text);
  unsigned getItemCount() const { return static_cast<unsigned>(m_items.size()); }
  /// The item below which the separator is solid.
  void setDividerAfter(const checked_value<unsigned>& index) { m_dividerAfter = index; }

  // Opening ---------------------------------------------------------------------------------------------

  /// Without items these do nothing.
  void popup();
  /// At a point of the window, or at the mouse; moved to lie within the Frame.
  void popupAt(Window* window, const checked_value<Point>& point);
  /// Where the click that opens the menu lies in it. Its release chooses nothing.
  void setPopupLocation(const checked_value<Point>& point) { m_clickOffset = point; }
  void close();
  bool isOpen() const { return m_open; }
  Signal<> closed;

  void setHighlightedItem(const checked_value<unsigned>& index);
  const checked_value<unsigned>& getHighlightedItem() const { return m_highlighted; }
  Menu* getHighlightedSubmenu() const;

  // Look ------------------------------------------------------------------------------------------------

  static unsigned getItemHeightForStyle(MenuStyle style) { return style == kMenuFramed ? 22 : 18; }
  static unsigned getItemPaddingForStyle(MenuStyle style) { return style == kMenuFramed ? 0 : 1; }
  static unsigned getDefaultTextInset() { return 8; }

  /// These apply to all submenus too. The alignment is 0 for left, 1 for centre, 2 for right.
  void setTextAlignment(unsigned alignment);
  void setTextInset(unsigned inset);
  void setMinimumWidth(unsigned width);
  /// Drawn at items with a submenu when both are there.
  void setSubmenuArrows(const std::shared_ptr<DIBits>& highlighted, const std::shared_ptr<DIBits>& normal);

  /// With the widest of its submenus beside it, and theirs; the same for the height.
  int getTotalWidth() const;
  int getTotalHeight() const;

  virtual checked_value<unsigned> getItemAt(const Point& point);

  void draw(DrawContext& context) override;
  void layout() override { layoutItems(); }
  void paletteChanged() override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool rightMouseDown(const Point& point, unsigned flags) override;
  bool rightMouseUp(const Point& point, unsigned flags) override;
  bool mouseMove(const Point& point, unsigned flags) override;

 private:
  struct Item {
    /// A child of the menu, which the item owns.
    std::shared_ptr<Window> window;
    Rect rect;
    Menu* submenu = nullptr;
    std::shared_ptr<Signal<>> chosen;
    bool disabled = false;
    std::shared_ptr<ScopedConnection> submenuGone;
  };

  void addColorProperty(const char* name, const char* paletteKey, uint32_t fallback, uint32_t& color);
  std::shared_ptr<Window> makeTextItem(const String& text);
  void forgetSubmenu(const Menu* submenu);
  void updateSize();
  void layoutItems();
  void placeSubmenu(const Item& item) const;
  int itemStep() const { return static_cast<int>(m_itemHeight + 2 * m_itemPadding); }
  bool isInside(const Point& point) const;
  template <typename Change>
  void applyToAll(const Change& change);
  std::shared_ptr<Signal<>> signalAt(const Point& point);
  template <typename Handler>
  bool offerToSubmenu(const Point& point, const Handler& handler);

  void drawItems(DrawContext& context);
  void drawSeparator(DrawContext& context, unsigned index);
  void drawArrow(DrawContext& context, unsigned index);
  void colorItem(DrawContext& context, unsigned index);

  std::vector<Item> m_items;
  unsigned m_itemHeight;
  unsigned m_itemPadding;
  unsigned m_textInset = getDefaultTextInset();
  checked_value<unsigned> m_highlighted;
  checked_value<Point> m_clickOffset;
  checked_value<unsigned> m_minimumWidth;
  unsigned m_textAlignment = 1;
  /// Submenus don't hold the mouse: their menu hands them what is theirs.
  bool m_modal = true;
  bool m_open = false;
  Signal<> m_spareSignal;
  uint32_t m_frameColor = 0;
  uint32_t m_selectedColor = 0;
  uint32_t m_unselectedColor = 0;
  uint32_t m_disabledItemColor = 0;
  uint32_t m_textSelectedColor = 0;
  uint32_t m_textUnselectedColor = 0;
  uint32_t m_disabledTextColor = 0;
  uint32_t m_separatorColor = 0;
  std::shared_ptr<DIBits> m_highlightedArrow;
  std::shared_ptr<DIBits> m_normalArrow;
  checked_value<unsigned> m_dividerAfter;
  MenuStyle m_style;
};

}  // namespace UI
