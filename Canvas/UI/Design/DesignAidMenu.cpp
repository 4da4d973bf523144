/*
 * Fills a pop-up menu with the actions of design mode and shows it at the mouse. Enabled states
 * and check marks are read from the current Design while a new menu is filled, so they are as old
 * as that moment when an entry is chosen. Commands and switches act on the Design and first check
 * that the aid still has it; tools go through the aid and skip that check. The order of the add
 * calls is the order of the entries.
 */
#include <algorithm>
#include <boost/function.hpp>
#include <memory>
#include <string_view>

#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Cursor.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Design/Design.h"
#include "Canvas/UI/Design/DesignAid.h"
#include "Canvas/UI/Design/WindowTree.h"
#include "Canvas/UI/Native/PopupMenu.h"

namespace UI {

namespace {

/// The sign of the command key, which is Ctrl here.
constexpr char kCommandSign[] = "⌘";

/// Fills the menu. The captions name the keys that do the same in design mode.
class OptionsMenuBuilder {
 public:
  using Command = void (*)(Design& design);

  OptionsMenuBuilder(Native::PopupMenu& menu, DesignAid& aid, Design& design)
      : m_menu(menu), m_aid(aid), m_design(design) {}

  void addCommand(const char* caption, bool enabled, Command command) {
    addItem(caption, enabled, false, guarded(command));
  }
  // A switch can be chosen at any time; the mark shows the state at filling, and the command flips
  // it.
  void addSwitch(const char* caption, bool checked, Command command) {
    addItem(caption, true, checked, guarded(command));
  }
  void addTool(const char* caption, const boost::function<void()>& action) {
    addItem(caption, true, false, action);
  }
  void addSeparator() { m_menu.addItem(true, String(), false, 0, 0, nullptr, {}, {}); }

 private:
  /// The designed Frame may go while the menu is open.
  boost::function<void()> guarded(Command command) const {
    // Captures the two pointers and not the builder, which is a local of showMoreOptionsMenu. The
    // Design pointer is compared before it is dereferenced, so once the aid has another Design, or
    // none, the command does nothing.
    return [aid = &m_aid, design = &m_design, command] {
      if (aid->getDesign() == design) command(*design);
    };
  }

  void addItem(const char* caption, bool enabled, bool checked, const boost::function<void()>& action) {
    // Arg runs only on captions with a place for the sign: "Deselect (%1D)" becomes "Deselect
    // (⌘D)", while "Select parent (P)" stays as written.
    const bool namesCommandKey = std::string_view(caption).find("%1") != std::string_view::npos;
    const String text = namesCommandKey ? String(caption).Arg(kCommandSign) : String(caption);
    m_menu.addItem(false, text, checked, 0, 0, nullptr, {}, {})->connect(action, &m_aid);
    // Items are enabled by index, and the new one is the last. This has to follow directly on
    // adding it, before the count grows again.
    m_menu.setItemEnabled(m_menu.getItemCount() - 1, enabled);
  }

  Native::PopupMenu& m_menu;
  DesignAid& m_aid;
  Design& m_design;
};

bool hasSelectedGuides(const Design& design) {
  return !design.getSelectedGuides(Design::kXAxis).empty() ||
         !design.getSelectedGuides(Design::kYAxis).empty();
}

// Parent, sibling and child entries look at the first selected window only. Its parent's children
// include the window itself, so it takes two of them for a sibling to exist; a window without a
// parent gets neither sibling entry.
void addSelectionItems(OptionsMenuBuilder& menu, const Design& design) {
  const Window* const first = design.getSelection().empty() ? nullptr : design.getSelection().front();
  const Window* const parent = first ? first->getParent() : nullptr;
  const bool hasSiblings = parent && parent->getChildren().size() > 1;
  // Guides count here too: with one guide and no window selected, Deselect and Delete are enabled
  // while the window entries are not.
  const bool anySelection = first || hasSelectedGuides(design);

  menu.addCommand("Deselect (%1D)", anySelection, [](Design& design) { design.deselectAll(); });
  menu.addCommand("Select parent (P)", parent != nullptr, [](Design& design) { design.selectParent(); });
  menu.addCommand("Select next sibling (N, tab)", hasSiblings,
                  [](Design& design) { design.selectSibling(true); });
  menu.addCommand("Select previous sibling (shift+N, shift+tab)", hasSiblings,
                  [](Design& design) { design.selectSibling(false); });
  menu.addCommand("Select child (C)", first && !first->getChildren().empty(),
                  [](Design& design) { design.selectFirstChild(); });
  menu.addSwitch("Show selection frames (\\)", design.showsSelectionFrames(),
                 [](Design& design) { design.toggleSelectionFrames(); });
  menu.addSwitch("Show guides at the centers of selected windows ([)", design.showsCenterLines(),
                 [](Design& design) { design.toggleCenterLines(); });
  menu.addSwitch("Show guides at the edges of selected windows (])", design.showsEdgeLines(),
                 [](Design& design) { design.toggleEdgeLines(); });
  menu.addSwitch("Show guides projecting from cursor (I)", design.showsCursorLines(),
                 [](Design& design) { design.toggleCursorLines(); });
  menu.addCommand("Toggle no-select state for selected windows (1)", first != nullptr,
                  [](Design& design) { design.toggleNoSelect(); });
  // Enabled for any selected window, though deleteSelectedWindows takes only those created
  // dynamically; the others stay selected.
  menu.addCommand("Delete selected windows and guides (delete)", anySelection, [](Design& design) {
    design.deleteSelectedWindows();
    design.deleteSelectedGuides();
  });
}

void addWindowItems(OptionsMenuBuilder& menu, DesignAid& aid) {
  menu.addTool("Make new window (M)", [&aid] { aid.showWindowMaker(); });
  menu.addSeparator();
  const DesignAid::Windows& selection = aid.getSelection();
  // all_of is true for an empty range, so the empty selection has to be ruled out separately.
  const bool allDynamic =
      !selection.empty() && std::all_of(selection.begin(), selection.end(),
                                        [](const Window* window) { return window->isCreatedDynamically(); });
  // The selection is read again when the entry is chosen, and beginReparent gets a copy of it.
  menu.addCommand("Reparent selected windows (R)", allDynamic,
                  [](Design& design) { design.beginReparent(DesignAid::Windows(design.getSelection())); });
  menu.addSeparator();
  menu.addCommand("Find window by name (F)", true, [](Design& design) { design.findWindowByName(); });
  menu.addCommand("Dump window tree to debug console (J)", true,
                  [](Design& design) { design.dumpWindowTree(); });
  menu.addTool("Show window tree tool (T)", [&aid] { aid.showWindowTree(); });
}

// Aligning and spacing relate windows to each other, so these entries need at least two selected
// ones.
void addGeometryItems(OptionsMenuBuilder& menu, const Design& design) {
  const bool several = design.getSelection().size() > 1;
  menu.addCommand("Align objects to min X or Y (A)", several,
                  [](Design& design) { design.beginAlign(false); });
  menu.addCommand("Align objects to max X or Y (shift+A)", several,
                  [](Design& design) { design.beginAlign(true); });
  menu.addCommand("Space objects evenly (S)", several, [](Design& design) { design.beginSpace(); });
  menu.addSeparator();
  menu.addCommand("Undo most recent geometry change (%1Z)", design.canUndo(),
                  [](Design& design) { design.undo(); });
  menu.addCommand("Redo most recent geometry change (shift+%1Z)", design.canRedo(),
                  [](Design& design) { design.redo(); });
  // The flag tells toggleGeometry whether to swap all windows or just the selected ones. Either
  // way it pushes an undo step first.
  menu.addCommand("A/B selected windows between original and current geometries (B)", true,
                  [](Design& design) { design.toggleGeometry(false); });
  menu.addCommand("A/B all windows between original and current geometries (%1B)", true,
                  [](Design& design) { design.toggleGeometry(true); });
  menu.addCommand("Reload layout from layout file (%1L)", true,
                  [](Design& design) { design.reloadLayout(); });
}

/// They do nothing before the tree was shown for the first time, as do its keys.
void addTreeItems(OptionsMenuBuilder& menu, DesignAid& aid) {
  // Wraps an action so that the tree is looked up when the entry is chosen, not when the menu is
  // filled. A tree that showTool has since made anew is then the one that is acted on.
  const auto withTree = [&aid](void (*action)(WindowTree&)) {
    return [&aid, action] {
      if (WindowTree* const tree = aid.getWindowTree()) action(*tree);
    };
  };
  menu.addTool("Show children of selected windows in Window Tree (+)",
               withTree([](WindowTree& tree) { tree.setSelectedExpanded(true); }));
  menu.addTool("Hide children of selected windows in Window Tree (-)",
               withTree([](WindowTree& tree) { tree.setSelectedExpanded(false); }));
  menu.addTool("Select previous window in Window Tree (9)",
               withTree([](WindowTree& tree) { tree.selectPrevious(); }));
  menu.addTool("Select next window in Window Tree (0)",
               withTree([](WindowTree& tree) { tree.selectNext(); }));
}

}  // namespace

void DesignAid::showMoreOptionsMenu() {
  Design* const design = getDesign();
  // Without a Design no menu is made, so the one test below covers both a missing Design and a
  // menu that could not be created. Past it, both can be dereferenced.
  const std::unique_ptr<Native::PopupMenu> menu(design ? Native::PlatformSupport::createPopupMenu()
                                                       : nullptr);
  if (!menu) return;
  OptionsMenuBuilder builder(*menu, *this, *design);
  addSelectionItems(builder, *design);
  builder.addSeparator();
  addWindowItems(builder, *this);
  builder.addSeparator();
  addGeometryItems(builder, *design);
  builder.addSeparator();
  addTreeItems(builder, *this);
  builder.addSeparator();
  builder.addTool("Show palette editor (console: 'editpalette')",
                  [this] { getCanvas()->showPaletteEditor(getFrame()); });
  // Has to come last, when all entries are in. The menu belongs to this function and is destroyed
  // when it returns.
  menu->popUp(getFrame()->getNativeView(), GetMouseScreenLocation());
}

}  // namespace UI
