/*
 * Lets the user choose a window type, by name or from a list of live examples, and place a new
 * window of it in a designed Frame. The combo box and the list both show m_selectedType, and
 * updateExampleHighlight() brings them in line after a choice in either. createClicked() hands
 * type, parent and name to the Design and locks the controls, until the Design Aid's
 * placementEnded signal unlocks them. The parent follows the Design Aid's selection.
 */
#include "Canvas/UI/Design/WindowMaker.h"

#include <algorithm>

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Design/Design.h"
#include "Canvas/UI/Design/DesignAid.h"
#include "Canvas/UI/Design/ToolWindows.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "Canvas/UI/Widgets/Containers/ScrollView.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"
#include "Canvas/UI/Widgets/Text/SimpleEdit.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

namespace {

constexpr uint32_t kMarkedColor = 0xFFBBBBBB;
constexpr uint32_t kItemColor = 0xFFFFFFFF;

/// Between a label and its field.
constexpr unsigned kLabelGap = 3;

// Around the example, and between it and the type name.
constexpr int kItemMargin = 5;
constexpr unsigned kSmallestItemHeight = 20;
constexpr unsigned kLargestExampleWidth = 100;
constexpr unsigned kLargestExampleHeight = 25;
/// Below that a type leaves its size to its owner.
constexpr unsigned kSmallestExample = 4;
constexpr unsigned kUsualExampleHeight = 14;

}  // namespace

// A row ---------------------------------------------------------------------------------------------------

ExampleWindowItem::ExampleWindowItem(Frame* frame, Window* parent, const String& name, const String& typeName)
    : Window(frame, parent, name), m_typeName(typeName) {
  // Can be null. The row then shows just the name of the type, at the smallest height.
  m_example = getCanvas()->getWindowFactory().create(typeName, frame, this, "Example Window");
  unsigned height = kSmallestItemHeight;
  if (m_example) {
    sizeExample();
    // An example 14 high without overhang needs 14 + 2 * 5 = 24, one of 25 needs 35. What sticks
    // out above the example is added.
    height =
        std::max(height, m_example->getHeight() + 2 * kItemMargin + static_cast<unsigned>(m_overhang.height));
  }
  // The height has to be set before the text is made, which is centred in it.
  setRect(0, 0, getWidth(), height);
  m_typeText = addToolText(this, "Window Type Text", typeName);
  m_typeText->setRect(kItemMargin, (getRect().height() - m_typeText->getRect().height()) / 2,
                      m_typeText->getWidth(), m_typeText->getHeight());
}

void ExampleWindowItem::sizeExample() {
  // Very small sizes are replaced and large ones cut. As a width, 0 becomes 100, 60 stays and 300
  // becomes 100; as a height, 0 becomes 14.
  const auto limit = [](unsigned size, unsigned largest, unsigned usual) {
    return size < kSmallestExample ? usual : std::min(size, largest);
  };
  m_example->setFixedSize(false, false);
  m_example->setRect(0, 0, limit(m_example->getWidth(), kLargestExampleWidth, kLargestExampleWidth),
                     limit(m_example->getHeight(), kLargestExampleHeight, kUsualExampleHeight));
  Rect all = m_example->getRect();
  // A widget can put further parts beside itself into the row, such as a label. They count towards
  // the overhang: one that begins 16 above the example gives a height of 16. The type text must
  // not exist yet, or it would count as well.
  for (const Window* part : getChildren()) all = Rect::unite(all, part->getRect());
  m_exampleWidth = m_example->getRect().width();
  m_overhang = {all.right - m_example->getRect().right, m_example->getRect().top - all.top};
}

void ExampleWindowItem::setMarked(bool marked) {
  m_marked = marked;
  invalidate();
}

/// A long name takes some of the example's room.
void ExampleWindowItem::layout() {
  // The constructor sets the size of the row before it makes the text, and a type that can't be
  // created has no example.
  if (!m_example || !m_typeText) return;
  const int right = getRect().width() - kItemMargin - m_overhang.width;
  const int room = right - m_typeText->getRect().right - 2 * kItemMargin;
  // In a row 280 wide without overhang, the right edge is 275. A name that ends at 85 leaves 180,
  // so an example of 100 keeps its width; one that ends at 200 leaves 65, and the example shrinks
  // to that. The upper bound must not fall below 1, which the limits in sizeExample() see to.
  const int width = std::clamp(room, 1, m_exampleWidth);
  m_example->setRect(right - width, kItemMargin + m_overhang.height, static_cast<unsigned>(width),
                     m_example->getHeight());
}

void ExampleWindowItem::draw(DrawContext& context) {
  // Goes first, or it would cover what Window::draw() paints.
  context.fillRect(Rect::fromSize(0, 0, getRect().width(), getRect().height()), DrawContext::kFill,
                   m_marked ? kMarkedColor : kItemColor, 255);
  Window::draw(context);
}

bool ExampleWindowItem::leftMouseDown(const Point&, unsigned) {
  clickedSignal(this);
  return true;
}

// The tool ------------------------------------------------------------------------------------------------

WindowMaker::WindowMaker(Frame* frame, DesignAid* aid) : Window(frame, nullptr, "WindowMaker"), m_aid(aid) {
  setOwnedByParent(false);
  m_parentText = addToolText(this, "Parent Text", String());
  m_parentText->setRect(5, 12, m_parentText->getWidth(), m_parentText->getHeight());
  // Has to come before addControls(), which lines up the name label with the type box and marks
  // the first example.
  addTypes();
  addControls();
  openToolWindow(this, {.title = "Window Maker",
                        .contentRect = Rect::fromSize(250, 325, 300, 150),
                        .minimumSize = {300, 150},
                        .backgroundColor = 0xFFCCCCCD});
  m_aid->selectionChanged.connectMember(this, &WindowMaker::updateParent);
  m_aid->placementEnded.connectMember(this, &WindowMaker::placementEnded);
  // The signal only tells of later changes, so the present selection is fetched once.
  updateParent();
  // Comes after updateParent(), which would overwrite the explanation.
  if (m_examples.empty()) explainMissingTypes();
  frame->setTabOrder({m_typeBox, m_nameEdit, m_createButton});
}

WindowMaker::~WindowMaker() = default;

void WindowMaker::addTypes() {
  m_typeBox = new ComboBox(getFrame(), this, "Windows ComboBox", "Type: ", nullptr, kBlack);
  m_typeBox->SetPropertyValue<uint32_t>("Color", kBlack);
  if (Text* const label = m_typeBox->getLabel()) label->SetPropertyValue<uint32_t>("Color", kBlack);
  m_typeBox->setLabelGap(kLabelGap);
  m_typeBox->setRect(49, 30, 180, 18);
  const std::vector<String> types = getCanvas()->getWindowFactory().getTypeNames();
  m_typeBox->setItems(types);
  if (!types.empty()) {
    m_typeBox->setSelectedIndex(0u);
    m_selectedType = types.front();
  }
  m_typeBox->itemChosen.connectMember(this, &WindowMaker::typeChosen);

  m_exampleList = new ScrollView(getFrame(), this, "Window Scroll View", ScrollView::kVerticalStack,
                                 ScrollView::kNever, ScrollView::kAutomatic, nullptr, nullptr, kBlack);
  // Lives until the end of the function, so that the list is laid out once and not for each
  // inserted row.
  const ScrollView::LayoutSuspension oneLayout(*m_exampleList);
  for (const String& type : types) {
    auto* const item =
        new ExampleWindowItem(getFrame(), m_exampleList, String("Example Item %1").Arg(type), type);
    item->clickedSignal.connectMember(this, &WindowMaker::exampleClicked);
    m_exampleList->insertWindow(m_exampleList->getWindowCount(), item);
    m_examples.push_back(item);
  }
}

void WindowMaker::addControls() {
  m_nameEdit = new SimpleEdit(getFrame(), this, "Window Name Edit", String());
  m_nameEdit->setRect(49, 50, 180, 18);
  m_nameEdit->textChanged.connectMember(this, &WindowMaker::nameChanged);
  m_nameEdit->edited.connectMember(this, &WindowMaker::nameChanged);
  Text* const nameText = addToolText(this, "Name Text", "Name:");
  // Makes both labels end at the same place, 49 - 3 = 46. A text 30 wide then starts at 16.
  const int labelEnd = m_typeBox->getRect().left - static_cast<int>(kLabelGap);
  nameText->setRect(labelEnd - nameText->getRect().width(), 52, nameText->getWidth(), nameText->getHeight());
  m_createButton = new SimplePushButton(getFrame(), this, "Create Button", String("Create"));
  m_createButton->setRect(90, 80, 100, 20);
  m_createButton->clickedSignal.connectMember(this, &WindowMaker::createClicked);
  // The name is still empty, and nameChanged() enables the button once there is one.
  m_createButton->setEnabled(false);
  updateExampleHighlight();
}

void WindowMaker::explainMissingTypes() {
  m_parentText->setText("No window factory classes have been registered.");
  m_parentText->setToolTip(
      "To create windows dynamically, you must register their classes with the window factory.\n"
      "See Canvas/UI/WindowFactoryRegistration for an example of how to do this.");
  m_nameEdit->setEnabled(false);
}

void WindowMaker::layout() {
  // Leaves 105 above for the controls and 10 on the other sides. At 300 by 150 the list is 280 by
  // 35. In a very low window it keeps a height of 1.
  m_exampleList->setRect(10, 105, getRect().width() - 20, std::max(getRect().height() - 115, 1));
}

// Choosing ------------------------------------------------------------------------------------------------

void WindowMaker::typeChosen() {
  // When the box has no choice, the previous type stays.
  if (m_typeBox->getSelectedIndex()) m_selectedType = m_typeBox->getSelectedText();
  updateExampleHighlight();
}

void WindowMaker::exampleClicked(ExampleWindowItem* item) {
  // While a window waits to be placed, its type stands.
  if (!m_typeBox->isEnabled()) return;
  m_selectedType = item->getTypeName();
  updateExampleHighlight();
}

void WindowMaker::updateExampleHighlight() {
  for (size_t index = 0; index < m_examples.size(); ++index) {
    ExampleWindowItem* const item = m_examples[index];
    // Visits every row, so that the one marked before loses its mark. If no row has the type,
    // nothing is marked and the box stays as it is.
    item->setMarked(item->getTypeName() == m_selectedType);
    if (!item->isMarked()) continue;
    m_exampleList->scrollToShowWindow(item);
    // The box has the same types in the same order.
    m_typeBox->setSelectedIndex(static_cast<unsigned>(index));
  }
}

void WindowMaker::nameChanged() {
  m_createButton->setEnabled(!m_nameEdit->getText().IsEmpty());
}

void WindowMaker::updateParent() {
  const std::vector<Window*>& selection = m_aid->getSelection();
  // Only a single selected window can be the parent. With none or several, the new window gets no
  // parent.
  m_parent = selection.size() == 1 ? selection.front() : nullptr;
  m_parentText->setText(m_parent            ? String("Parent: %1").Arg(m_parent->GetName())
                        : selection.empty() ? "No parent (select a window to use it as a parent)"
                                            : "No parent (select one window to use it as a parent)");
}

void WindowMaker::forgetWindow(const Window* window) {
  // m_parent is a plain pointer that createClicked() follows, so it must not outlive the window.
  if (m_parent == window) m_parent = nullptr;
}

// Placing -------------------------------------------------------------------------------------------------

void WindowMaker::createClicked() {
  // Without a parent, the window goes into the Frame that the Design Aid works on.
  Frame* const frame = m_parent ? m_parent->getFrame() : m_aid->getDesignFrame();
  Design* const design = frame ? frame->getDesign() : nullptr;
  // Has to be checked before the controls are locked: they open again only when a placement ends,
  // and here none would begin.
  if (!design || !design->isActive()) {
    // No click would place it.
    m_parentText->setText("No live design frame is active");
    return;
  }
  const String name = m_nameEdit->getText();
  design->beginWindowPlacement(m_selectedType, m_parent, name);
  m_parentText->setText(String("Click to place the new %1 '%2'").Arg(m_selectedType).Arg(name));
  setControlsEnabled(false);
  m_createButton->setEnabled(false);
}

void WindowMaker::placementEnded() {
  setControlsEnabled(true);
  m_nameEdit->setText(String());
  // With the name emptied, this leaves the create button disabled until a new one is typed.
  nameChanged();
  // Replaces the request to click with the parent text.
  updateParent();
}

void WindowMaker::setControlsEnabled(bool enabled) {
  // The state of the box also tells exampleClicked() whether a placement is under way. The create
  // button is left out, because it depends on the name.
  m_typeBox->setEnabled(enabled);
  m_nameEdit->setEnabled(enabled);
}

}  // namespace UI
