#include "Canvas/UI/Core/WindowFactory.h"

#include <gtest/gtest.h>

#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Support/PrintString.h"

namespace {

using UI::Window;

class Panel : public Window {
 public:
  using Window::Window;
};
class SpecialPanel : public Panel {
 public:
  using Panel::Panel;
};

template <typename T>
Window* make(UI::Frame* frame, Window* parent, const String& name) {
  return new T(frame, parent, name);
}

TEST(WindowFactoryTest, TheFirstRegistrationWins) {
  TestCanvas ui;
  WindowFactory& factory = ui.canvas.getWindowFactory();
  EXPECT_TRUE(factory.registerType("Panel", make<Panel>, typeid(Panel)));
  EXPECT_FALSE(factory.registerType("Panel", make<Window>, typeid(Window)));
  EXPECT_FALSE(factory.registerType("Other", make<Window>, typeid(Panel)));
  EXPECT_TRUE(factory.registerType(
      "Nothing", [](auto...) { return nullptr; }, typeid(Window)));
  EXPECT_FALSE(factory.isRegistered("Other"));
  EXPECT_EQ(factory.getTypeNames(), (std::vector<String>{"Nothing", "Panel"}));

  Window* const panel = factory.create("Panel", &ui.frame, nullptr, "A");
  ASSERT_NE(dynamic_cast<Panel*>(panel), nullptr);
  EXPECT_TRUE(panel->isCreatedDynamically());
  EXPECT_EQ(panel->getLayoutSaveMode(), Window::kSave);
  EXPECT_EQ(factory.create("panel", &ui.frame, nullptr, "A"), nullptr);
  EXPECT_EQ(factory.create("Nothing", &ui.frame, nullptr, "A"), nullptr);

  EXPECT_EQ(factory.getClassName(panel), checked_value<String>("Panel"));
  EXPECT_FALSE(factory.getClassName(new SpecialPanel(&ui.frame, nullptr, "B")));
  EXPECT_FALSE(factory.getClassName(nullptr));
}

}  // namespace
