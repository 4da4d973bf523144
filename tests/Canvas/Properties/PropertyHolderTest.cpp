#include "Canvas/UI/Properties/PropertyHolder.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <memory>
#include <stdexcept>
#include <string>

#include "Canvas/UI/Properties/StyleSheet.h"

namespace {

using testing::ElementsAre;
using Util::PropertyHolder;
using Util::StyleSheet;
using Pending = PropertyHolder::PendingSignal;
using Value = checked_value<unsigned>;

/// Counts how often a signal fires.
struct Counter {
  int count = 0;
  Signal<>::Slot slot() {
    return [this] { ++count; };
  }
};

std::shared_ptr<StyleSheet> makeStyleSheet() {
  auto sheet = std::make_shared<StyleSheet>();
  sheet->SetProperty("Window", "Color", "Color", 1u);
  sheet->SetProperty("Slider", "Color", "Color", 2u);
  sheet->SetProperty("Slider", "Font", "Int", 3);
  return sheet;
}

TEST(PropertyHolder, KeepsTheFirstPropertyOfAName) {
  PropertyHolder holder;
  const auto first = holder.AddProperty<unsigned>("Color", "Color", 7);
  EXPECT_TRUE(first);
  EXPECT_FALSE(holder.AddProperty<String>("Color", "String", "red"));
  EXPECT_EQ(holder.GetProperty<unsigned>("Color"), Value(7u));
  EXPECT_EQ(*first.record->typeName, "Color");

  // Records stay where they are, however many follow.
  for (int i = 0; i < 500; ++i) holder.AddProperty<int>(String("%1").Arg(i), "Int", i);
  EXPECT_EQ(holder.FindProperty("Color"), first.record);
  EXPECT_EQ(first.record->order, 1u);
  EXPECT_EQ(holder.FindProperty("499")->order, 501u);
}

TEST(PropertyHolder, ReadsExactlyTheHeldType) {
  PropertyHolder holder;
  holder.AddProperty<int>("int", "Int", 5);
  holder.AddProperty<Value>("checked", "Checked UInt", {});
  EXPECT_EQ(holder.GetProperty<int>("int"), checked_value<int>(5));
  EXPECT_FALSE(holder.GetProperty<unsigned>("int"));
  EXPECT_FALSE(holder.GetProperty<bool>("absent"));
  EXPECT_FALSE(holder.GetProperty<unsigned>("checked"));
  // An absent value that is there.
  ASSERT_TRUE(holder.GetProperty<Value>("checked"));
  EXPECT_EQ(*holder.GetProperty<Value>("checked"), Value());
}

TEST(PropertyHolder, FollowsTheBaseValueUntilSetDirectly) {
  PropertyHolder holder;
  Counter changes;
  holder.AddStyledProperty<unsigned>("value", "UInt", 1, changes.slot());
  EXPECT_EQ(changes.count, 0);

  EXPECT_TRUE(holder.SetPropertyAnyByName("value", 2u));
  EXPECT_EQ(holder.GetProperty<unsigned>("value"), Value(2u));
  EXPECT_FALSE(holder.SetPropertyAnyByName("value", 2));
  EXPECT_EQ(changes.count, 1);

  // An equal value is a change as well.
  EXPECT_TRUE(holder.SetPropertyValue<unsigned>("value", 2));
  EXPECT_EQ(changes.count, 2);

  EXPECT_FALSE(holder.SetPropertyAnyByName("value", 3u));
  EXPECT_EQ(holder.GetProperty<unsigned>("value"), Value(2u));
  EXPECT_EQ(boost::any_cast<unsigned>(holder.FindProperty("value")->baseValue), 3u);
  EXPECT_EQ(changes.count, 2);
}

TEST(PropertyHolder, CeasesToFollowEvenWhenTheTypeIsWrong) {
  PropertyHolder holder;
  holder.AddProperty<unsigned>("value", "UInt", 1);
  EXPECT_FALSE(holder.SetPropertyValue<int>("value", 9));
  EXPECT_FALSE(holder.SetPropertyAnyByName("value", 2u));
  EXPECT_EQ(holder.GetProperty<unsigned>("value"), Value(1u));

  // By the handle it goes on.
  const auto other = holder.AddProperty<String>("text", "String", "a");
  EXPECT_TRUE(holder.SetPropertyValue<String>(other, "b"));
  EXPECT_FALSE(holder.SetPropertyValue<int>(other, 9));
  EXPECT_TRUE(holder.SetPropertyAny(other, String("c")));
  EXPECT_EQ(*holder.GetProperty<String>("text"), "c");
}

TEST(PropertyHolder, AnswersForMissingProperties) {
  PropertyHolder holder;
  Counter spare;
  holder.GetPropertySignal("absent").connect(spare.slot());
  holder.AddProperty<int>("absent", "Int", 0);
  holder.SetPropertyValue<int>("absent", 1);
  EXPECT_EQ(spare.count, 0);

  EXPECT_FALSE(holder.SetPropertyValue<int>("none", 1));
  EXPECT_FALSE(holder.SetPropertyAnyByName("none", 1));
  EXPECT_FALSE(holder.SetPropertyAny({}, 1));
  EXPECT_FALSE(holder.SetPersistent("none", true));
  EXPECT_EQ(holder.GetPropertyAuxText("none"), checked_value<String>(String()));
  EXPECT_FALSE(holder.GetPropertyAuxText("absent"));
}

TEST(PropertyHolder, TakesTheStyleOfTheLastClass) {
  PropertyHolder holder;
  holder.SetStyleSheet(makeStyleSheet());
  holder.SetStyleSheet(std::make_shared<StyleSheet>());  // Too late.
  Counter changes;
  holder.AddStyleClass("Window");
  holder.AddStyledProperty<unsigned>("Color", "Color", 0, changes.slot());
  EXPECT_EQ(holder.GetProperty<unsigned>("Color"), Value(1u));

  holder.AddStyleClass("Slider");
  EXPECT_EQ(holder.GetProperty<unsigned>("Color"), Value(2u));
  EXPECT_EQ(changes.count, 1);
  holder.AddStyleClass("Window");  // Known: not applied again.
  EXPECT_EQ(holder.GetProperty<unsigned>("Color"), Value(2u));

  PropertyHolder later;
  later.SetStyleSheet(makeStyleSheet());
  later.AddStyleClass("Window");
  later.AddStyleClass("Slider");
  later.AddStyledProperty<unsigned>("Color", "Color", 0);
  later.AddStyledProperty<unsigned>("Font", "UInt", 9);  // The sheet has an int.
  EXPECT_EQ(later.GetProperty<unsigned>("Color"), Value(2u));
  EXPECT_EQ(later.GetProperty<unsigned>("Font"), Value(9u));
}

TEST(PropertyHolder, StopsStylingAtAValueOfAnotherType) {
  PropertyHolder holder;
  holder.SetStyleSheet(makeStyleSheet());
  holder.AddProperty<float>("Font", "Float", 1.0f);
  holder.AddProperty<unsigned>("Color", "Color", 0);
  holder.AddStyleClass("Slider");
  EXPECT_EQ(holder.GetProperty<float>("Font"), checked_value<float>(1.0f));
  EXPECT_EQ(holder.GetProperty<unsigned>("Color"), Value(0u));
}

TEST(PropertyHolder, SlotsMayAddPropertiesAndDestroyTheHolder) {
  auto holder = std::make_unique<PropertyHolder>();
  holder->SetStyleSheet(makeStyleSheet());
  holder->AddStyledProperty<unsigned>("Color", "Color", 0, [&] {
    for (int i = 0; i < 100; ++i) holder->AddProperty<int>(String("%1").Arg(i), "Int", i);
  });
  holder->AddStyleClass("Window");
  EXPECT_EQ(holder->GetProperty<int>("99"), checked_value<int>(99));

  holder->AddStyledProperty<int>("Font", "Int", 0);
  holder->GetPropertySignal("Color").connect([&] { holder.reset(); });
  Pending font({holder.get(), holder->FindProperty("Font")});
  holder->AddStyleClass("Slider");
  EXPECT_FALSE(holder);
  font.fire();  // Its window is gone.
}

TEST(PendingSignal, FiresOnceInTheOrderOfTheProperties) {
  PropertyHolder holder;
  std::vector<std::string> fired;
  std::vector<Pending> pending;
  for (const char* name : {"a", "b", "c", "d"}) {
    holder.AddStyledProperty<int>(name, "Int", 0, [&fired, name] { fired.push_back(name); });
  }
  for (const char* name : {"d", "b", "a", "c"})
    pending.emplace_back(Pending({&holder, holder.FindProperty(name)}));
  std::sort(pending.begin(), pending.end());
  EXPECT_THAT(fired, ElementsAre());

  EXPECT_TRUE(pending[0].isValid());
  for (Pending& signal : pending) signal.fire();
  EXPECT_FALSE(pending[0].isValid());
  pending.clear();
  EXPECT_THAT(fired, ElementsAre("a", "b", "c", "d"));

  EXPECT_FALSE(Pending().isValid());
  Pending().fire();
}

TEST(PendingSignal, IsNeverLost) {
  PropertyHolder holder;
  Counter changes;
  const auto property = holder.AddProperty<int>("a", "Int", 0);
  property.record->changed.connect(changes.slot());
  { Pending dropped(property); }
  EXPECT_EQ(changes.count, 1);
  Pending replaced(property);
  replaced = Pending();
  EXPECT_EQ(changes.count, 2);

  property.record->changed.connect([] { throw std::runtime_error("slot"); });
  { Pending dropped(property); }
  EXPECT_THROW(Pending(property).fire(), std::runtime_error);
}

}  // namespace
