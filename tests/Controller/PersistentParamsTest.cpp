/*
 * Checks parameters that stand in front of an exchangeable target: writes and gesture hooks go to
 * the bound target, its signals are passed on, and listeners stay connected when Bind puts another
 * target behind them. While unbound, such a parameter answers from a memory of its own. A holder
 * keeps them under names for lookup by dotted key paths, and an adapter presents a float parameter
 * as numbered steps.
 */
#include "Controller/PersistentParams.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "Controller/FloatToEnum.h"

namespace {

using Controller::BoolParamMemory;
using Controller::EnumParamMemory;
using Controller::FloatParamMemory;

/// Writes down range and value signals in their order.
template <typename Param>
void logTo(std::string& log, Param& param) {
  param.ValueChangedSignal.connect(
      [&log](const auto& value) { log += "value " + std::to_string(value) + "; "; });
  param.RangeChangedSignal.connect(
      [&log](const auto& range) { log += "range to " + std::to_string(range.max) + "; "; });
}

TEST(PersistentFloatParam, ReportsWhatAnotherTargetChanges) {
  FloatParamMemory first("dB", 0, {0, 2});
  FloatParamMemory same("dB", 0, {0, 2});
  FloatParamMemory moved("dB", 1, {1, 3});
  std::string log;
  Controller::PersistentFloatParam param(&first);
  logTo(log, param);

  param.Bind(&first);
  param.Bind(&same);
  EXPECT_EQ(log, "");
  // Both ranges are 2 wide, so comparing widths would miss the move from 0..2 to 1..3. The range
  // is sent before the value, so a listener can place the 1 on the new scale.
  param.Bind(&moved);
  EXPECT_EQ(log, "range to 3.000000; value 1.000000; ") << "equally wide, but moved";

  log.clear();
  first.SetValue(2);
  EXPECT_EQ(log, "") << "an old target is no longer heard";
  param.SetValue(9);
  EXPECT_EQ(moved.GetValue(), 3);
  EXPECT_EQ(log, "value 3.000000; ");
}

TEST(PersistentParams, KeepTheirValuesWhileUnbound) {
  auto boolTarget = std::make_unique<BoolParamMemory>(false);
  auto enumTarget =
      std::make_unique<EnumParamMemory>(0, value_range<unsigned>{1, 3}, std::vector<String>{"a", "b", "c"});
  auto floatTarget = std::make_unique<FloatParamMemory>("Hz", 5, value_range<float>{0, 10});
  Controller::PersistentBoolParam aBool(boolTarget.get());
  Controller::PersistentEnumParam anEnum(enumTarget.get());
  Controller::PersistentFloatParam aFloat(floatTarget.get());
  aBool.SetValue(true);
  anEnum.SetValue(2);
  aFloat.SetValue(7);

  std::string log;
  logTo(log, aFloat);
  // Unbinding comes before the targets are destroyed, and the reads below are answered without
  // them. Bool and enum keep the value last written, whereas the float goes from 7 to its target's
  // default 5, without a signal.
  aBool.Bind(nullptr);
  anEnum.Bind(nullptr);
  aFloat.Bind(nullptr);
  EXPECT_EQ(log, "");
  boolTarget.reset();
  enumTarget.reset();
  floatTarget.reset();

  EXPECT_TRUE(aBool.GetValue());
  EXPECT_EQ(anEnum.GetValue(), 2u);
  EXPECT_EQ(anEnum.GetValueName(3), "c");
  EXPECT_EQ(aFloat.GetValue(), 5) << "the default of the target";
  EXPECT_EQ(aFloat.GetUnits(), "Hz");
  EXPECT_EQ(aFloat.GetRange(), (value_range<float>{0, 10}));
  aFloat.SetValue(6);
  EXPECT_EQ(log, "value 6.000000; ") << "once, through the connection to the memory";

  FloatParamMemory next("Hz", 1, {0, 10});
  // A spell with another target does not touch what was written while unbound: 6 comes back, not
  // the 1 of this target.
  aFloat.Bind(&next);
  aFloat.Bind(nullptr);
  EXPECT_EQ(aFloat.GetValue(), 6);
}

TEST(PersistentFloatParam, GestureStaysWithItsTarget) {
  auto old = std::make_unique<FloatParamMemory>("", 0, value_range<float>{0, 1});
  FloatParamMemory next("", 0, {0, 1});
  Controller::PersistentFloatParam param(old.get());
  auto drag = std::make_shared<Controller::GrabbedParamHandle<float>>(param);
  EXPECT_TRUE(old->editing);
  // The gesture stays on the target where it began, since that one still needs its end hook, while
  // writes already go to the new one.
  param.Bind(&next);
  EXPECT_TRUE(old->editing);
  param.SetValue(0.5f);
  EXPECT_EQ(next.GetValue(), 0.5f) << "the drag goes on with the new target";
  drag.reset();
  EXPECT_FALSE(old->editing);

  drag = std::make_shared<Controller::GrabbedParamHandle<float>>(param);
  param.Bind(old.get());
  EXPECT_TRUE(next.editing);
  // The bound target goes while the drag is still held on next. When the test ends, the drag is
  // released first, then param and then next are destroyed, in reverse order of declaration.
  old.reset();
}

TEST(PersistentFloatParam, ClosesItsGestureWhenDestroyed) {
  // Reports a value from within the end hook, as an element's controller may.
  struct Reporting : FloatParamMemory {
    using FloatParamMemory::FloatParamMemory;
    void OnEndEdit() override { NotifyValueChanged(); }
  } target("", 0, value_range<float>{0, 1});
  auto param = std::make_unique<Controller::PersistentFloatParam>(&target);
  // Called without a handle, so only the parameter's destructor can end the gesture. The target
  // then reports from its end hook, and the dying parameter must not pass that on.
  param->OnBeginEdit();
  int late = 0;
  param->ValueChangedSignal.connect([&](float) { ++late; });
  param.reset();
  EXPECT_FALSE(target.editing);
  EXPECT_EQ(late, 0);
}

/// Elements by name, as the DSP set has them.
struct Set : Controller::KeyValueCoding {
  boost::any valueForKey(const String& key) override {
    // The cast matters because any_cast matches the exact stored type; without it the any would
    // hold a PersistentParamsHolder pointer.
    if (key == "Gain") return static_cast<KeyValueCoding*>(&gain);
    if (key == "Nothing") return static_cast<KeyValueCoding*>(nullptr);
    if (key == "Number") return 5;
    return {};
  }
  Controller::PersistentParamsHolder gain;
};

TEST(PersistentParamsHolder, AnswersKeyPathsWithTheSameParameterAfterARebuild) {
  Set set;
  auto level = std::make_unique<FloatParamMemory>("dB", 0, value_range<float>{-60, 6});
  BoolParamMemory on(true);
  set.gain.AddFloatParam("Level.Left", level.get());
  set.gain.AddBoolParam("On", &on);

  const boost::any found = set.valueForKeyPath("Gain.Level.Left");
  Controller::FloatParam* const* param = boost::any_cast<Controller::FloatParam*>(&found);
  ASSERT_TRUE(param);
  // Adding null unbinds the parameter but keeps the object, so the pointer found earlier stays
  // valid and reaches the new target.
  set.gain.AddFloatParam("Level.Left", nullptr);
  level = std::make_unique<FloatParamMemory>("dB", 0, value_range<float>{-60, 6});
  set.gain.AddFloatParam("Level.Left", level.get());
  (*param)->SetValue(-6);
  EXPECT_EQ(level->GetValue(), -6);

  set.gain.AddFloatParam("On", level.get());
  EXPECT_FALSE(set.gain.HasFloatParam("On"));
  EXPECT_TRUE(set.gain.FindBoolParam("On")->GetValue()) << "a parameter of another type is left alone";
  EXPECT_EQ(set.gain.allKeys(), (std::set<String>{"Level.Left", "On"}));

  for (const char* path : {"Gain", "Gain.On"}) EXPECT_FALSE(set.valueForKeyPath(path).empty()) << path;
  // Empty steps, unknown names, a null holder and a plain number on the way each give an empty
  // any.
  for (const char* path : {"", ".Gain", "Gain.", "Gain.Off", "Nothing.On", "Number.On", "Other.On"}) {
    EXPECT_TRUE(set.valueForKeyPath(path).empty()) << path;
  }
}

TEST(FloatToEnum, StepsThroughAPercentage) {
  FloatParamMemory percent("%", 50, {0, 100});
  // The functions turn a value into an index, an index into a value and an index into a name: 50 /
  // 10 gives step 5, and 7 * 100 / 10 gives 70.
  Controller::FloatToEnum steps(
      &percent, [](float value, value_range<float>) { return static_cast<unsigned>(value / 10); },
      [](unsigned index, value_range<float> range) { return index * range.max / 10; },
      [](unsigned index, const Controller::FloatParam* source) {
        return String::Number(index * 10) + source->GetUnits();
      });
  EXPECT_EQ(steps.GetDefault(), 5u);
  EXPECT_EQ(steps.GetRange(), (value_range<unsigned>{0, 10}));
  EXPECT_EQ(steps.GetValueName(3), "30%");

  std::string log;
  steps.ValueChangedSignal.connect([&](unsigned index) { log += std::to_string(index) + " "; });
  // 41 and 43 both fall in step 4, yet each write to the source is passed on, so 4 is logged
  // twice.
  percent.SetValue(41);
  percent.SetValue(43);
  steps.SetValue(7);
  EXPECT_EQ(log, "4 4 7 ");
  EXPECT_EQ(percent.GetValue(), 70);

  steps.OnBeginEdit();
  EXPECT_TRUE(percent.editing);
  steps.OnEndEdit();
  EXPECT_FALSE(percent.editing);
}

}  // namespace
