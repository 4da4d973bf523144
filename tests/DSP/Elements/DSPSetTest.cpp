/*
 * Tests a set of named elements that is reached through key paths. Parameters and meters are
 * looked up by text such as "Alpha.Level" and come back as boost::any, so a cast must name the
 * exact pointer type. The elements can be rebuilt while the parameter objects stay.
 */
#include <gtest/gtest.h>

#include "Controller/Param.h"
#include "DSP/Elements/MeterSet.h"
#include "tests/DSP/Elements/TestHost.h"
#include "tests/Support/PrintString.h"

namespace {

TEST(DSPSet, ParametersOfTheUserInterfaceSurviveARebuild) {
  TestHost host;
  TestSet set(&host);
  const auto find = [&] {
    return boost::any_cast<Controller::FloatParam*>(set.valueForKeyPath("Alpha.Level"));
  };
  Controller::FloatParam* level = find();
  level->SetValue(0.5f);
  EXPECT_EQ(set.Get("Alpha").level, 0.5f);

  // A weak pointer, so that the test itself doesn't keep the old element alive.
  const std::weak_ptr<DSP::Element> old = set.FindElement("Alpha");
  set.BuildElements(DSP::ChannelConfig::Mono, 96000);
  EXPECT_TRUE(old.expired());
  // The same parameter object now drives the new element, and its value is back at 1.
  EXPECT_EQ(find(), level);
  EXPECT_EQ(level->GetValue(), 1);
  level->SetValue(0.25f);
  EXPECT_EQ(set.Get("Alpha").level, 0.25f);
  EXPECT_EQ(set.Get("Beta").level, 1);
}

TEST(DSPSet, UnknownNamesLeadNowhere) {
  TestHost host;
  TestSet set(&host);
  EXPECT_EQ(set.FindElement("Gamma"), nullptr);
  EXPECT_TRUE(set.valueForKey("Gamma").empty());
  EXPECT_TRUE(set.valueForKeyPath("Gamma.Level").empty());
  EXPECT_EQ(set.allKeys(), (std::set<String>{"Alpha", "Beta"}));
  EXPECT_EQ(set.GetElements().size(), 2u);
}

TEST(DSPSet, ListsTheMetersOfItsElements) {
  class Metered : public TestElement {
   public:
    Metered(DSP::ElementHost* host, int* result) : TestElement(host, "Meter") {
      MeterDelegates["Peak"] = result;
    }
  };
  TestHost host;
  TestSet set(&host);
  int result = 0;
  set.AddElement("Meter", std::make_shared<Metered>(&host, &result));
  EXPECT_EQ(boost::any_cast<int*>(set.GetMeterSet().valueForKeyPath("Meter.Peak")), &result);
  EXPECT_TRUE(set.GetMeterSet().valueForKeyPath("Nothing.Peak").empty());
  // An unknown name gives a typed null pointer here, not an empty value, as the cast would
  // otherwise throw.
  EXPECT_EQ(boost::any_cast<Controller::KeyValueCoding*>(set.GetMeterSet().valueForKey("Nothing")), nullptr);
}

TEST(DSPSet, AnElementTellsWhenItIsGone) {
  TestHost host;
  auto element = std::make_unique<TestElement>(&host);
  int told = 0;
  element->Destroyed.connect([&] { ++told; });
  element.reset();
  EXPECT_EQ(told, 1);
}

}  // namespace
