/*
 * Checks the in-memory parameters and the editing gesture around them. A write is clamped to the
 * range and reported if it changes the value; a gesture opens with a begin hook for the first
 * holder and closes with an end hook when the last one lets go. Later tests let listeners and
 * hooks throw, take another handle or destroy the parameter in the middle of this, and check the
 * hook log, the editing flag or the destruction signal.
 */
#include "Controller/Param.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>

#include "Controller/GrabbedParamHandle.h"

namespace {

using testing::ElementsAre;

/// The values that a parameter reports, in order.
template <typename T>
std::shared_ptr<std::vector<T>> record(Controller::Param<T>& param) {
  // Shared by the caller and the connection, so the list lives as long as either needs it.
  auto values = std::make_shared<std::vector<T>>();
  param.ValueChangedSignal.connect([values](const T& value) { values->push_back(value); });
  return values;
}

TEST(FloatParamMemory, ClampsAndReportsOnlyChanges) {
  Controller::FloatParamMemory param("dB", 5, {0, 1});
  const auto reported = record(param);
  EXPECT_EQ(param.GetValue(), 5) << "the default stands until the first write";
  // 2 is cut to 1 and reported, 1 and 5 both end at 1 again, 0 is reported, and -0.0 equals 0, so
  // it is dropped and the stored zero keeps its positive sign.
  for (const float value : {2.0f, 1.0f, 5.0f, 0.0f, -0.0f}) param.SetValue(value);
  EXPECT_THAT(*reported, ElementsAre(1, 0));
  EXPECT_FALSE(std::signbit(param.GetValue()));

  const float nan = std::numeric_limits<float>::quiet_NaN();
  param.SetValue(nan);
  param.SetValue(nan);
  EXPECT_EQ(reported->size(), 4u) << "NaN never equals the present value";
}

TEST(FloatParamMemory, NewRangeAppliesToTheNextWrite) {
  Controller::FloatParamMemory param("", 0.5f, {0, 1});
  value_range<float> reported;
  param.RangeChangedSignal.connect([&](const value_range<float>& range) { reported = range; });
  param.SetRange({2, 3});
  EXPECT_EQ(reported, (value_range<float>{2, 3}));
  EXPECT_EQ(param.GetValue(), 0.5f);
  param.SetValue(0.5f);
  EXPECT_EQ(param.GetValue(), 2);

  // 1 lies outside 2 to 3 and NaN in no range, so both are refused; 3 is accepted because the
  // bounds are included.
  param.SetDefault(1);
  param.SetDefault(std::numeric_limits<float>::quiet_NaN());
  EXPECT_EQ(param.GetDefault(), 0.5f);
  param.SetDefault(3);
  EXPECT_EQ(param.GetDefault(), 3);

  // With the bounds the wrong way round the lower one is tested first: 0.5 is below 1 and becomes
  // 1, while 1 is not below 1 but above 0 and becomes 0.
  param.SetRange({1, 0});
  param.SetValue(0.5f);
  EXPECT_EQ(param.GetValue(), 1);
  param.SetValue(1);
  EXPECT_EQ(param.GetValue(), 0);
}

TEST(EnumParamMemory, NamesAndRangesFitOrThereAreNoNames) {
  // Names are looked up by value minus minimum: 2 gives index 0, 5 gives index 3, and 1 or 6 give
  // an empty name.
  Controller::EnumParamMemory shifted(3, value_range<unsigned>{2, 5}, {"a", "b", "c", "d"});
  EXPECT_EQ(shifted.GetValueName(2), "a");
  EXPECT_EQ(shifted.GetValueName(5), "d");
  EXPECT_TRUE(shifted.GetValueName(1).IsEmpty());
  EXPECT_TRUE(shifted.GetValueName(6).IsEmpty());
  shifted.SetValue(0);
  EXPECT_EQ(shifted.GetValue(), 2u);
  shifted.SetValue(9);
  EXPECT_EQ(shifted.GetValue(), 5u);

  Controller::EnumParamMemory mismatched(0, value_range<unsigned>{0, 3}, {"a", "b", "c"});
  EXPECT_TRUE(mismatched.GetValueName(0).IsEmpty());

  EXPECT_EQ(Controller::EnumParamMemory(0, {"a", "b", "c"}).GetRange(), (value_range<unsigned>{0, 2}));
  // No names means the inverted range 1 to 0, so a write lands on the opposite bound: 0 becomes 1
  // and 7 becomes 0.
  Controller::EnumParamMemory nameless(0, std::vector<String>());
  EXPECT_EQ(nameless.GetRange(), (value_range<unsigned>{1, 0}));
  nameless.SetValue(0);
  EXPECT_EQ(nameless.GetValue(), 1u);
  nameless.SetValue(7);
  EXPECT_EQ(nameless.GetValue(), 0u);
}

/// Writes down what it is asked to do, with the state of the editing mark.
class LoggingParam : public Controller::FloatParamMemory {
 public:
  explicit LoggingParam(std::string& log) : FloatParamMemory("", 0, {0, 10}), m_log(log) {}
  void OnBeginEdit() override { note("begin"); }
  void OnEndEdit() override { note("end"); }
  void SetValue(const float& value) override {
    note("set");
    FloatParamMemory::SetValue(value);
  }

 private:
  // The star shows that editing is set before the begin hook and cleared only after the end hook.
  // The log belongs to the test, so it can be read after the parameter is destroyed.
  void note(const char* what) { m_log += std::string(what) + (editing ? "* " : " "); }
  std::string& m_log;
};

TEST(Param, WritesAValueAsOneGesture) {
  std::string log;
  LoggingParam param(log);
  param.SetValueAsEdit(1);
  EXPECT_EQ(log, "begin* set* end* ");
  EXPECT_FALSE(param.editing);

  log.clear();
  // Two pointers share one handle, so the gesture ends with the second reset. SetValueAsEdit finds
  // the gesture open and adds neither a begin nor an end.
  auto grabbed = std::make_shared<Controller::GrabbedParamHandle<float>>(param);
  auto shared = grabbed;
  param.SetValueAsEdit(2);
  grabbed.reset();
  EXPECT_EQ(log, "begin* set* ");
  shared.reset();
  EXPECT_EQ(log, "begin* set* end* ");
  EXPECT_FALSE(param.editing);
}

TEST(Param, IsOneGestureForAllWhoHoldIt) {
  std::string log;
  LoggingParam param(log);
  auto knob = std::make_shared<Controller::GrabbedParamHandle<float>>(param);
  auto field = std::make_shared<Controller::GrabbedParamHandle<float>>(param);
  knob.reset();
  param.SetValueAsEdit(1);
  field.reset();
  EXPECT_EQ(log, "begin* set* end* ");
  param.SetValueAsEdit(2);
  EXPECT_EQ(log, "begin* set* end* begin* set* end* ");
}

TEST(Param, GestureSurvivesWhatListenersDo) {
  std::string log;
  auto param = std::make_unique<LoggingParam>(log);
  const auto failing = param->ValueChangedSignal.connect([](float) { throw std::runtime_error("listener"); });
  EXPECT_THROW(param->SetValueAsEdit(1), std::runtime_error);
  EXPECT_EQ(log, "begin* set* end* ");
  EXPECT_FALSE(param->editing);
  failing.disconnect();

  log.clear();
  param->ValueChangedSignal.connect([&](float) { param.reset(); });
  param->SetValueAsEdit(2);
  EXPECT_EQ(log, "begin* set* ") << "no hook runs on a parameter that is gone";
}

/// A host may run its event loop in every notice, and the user goes on in it.
TEST(Param, StaysHeldByAGestureThatBeginsInANotice) {
  Controller::BoolParamMemory param(false);
  std::shared_ptr<Controller::GrabbedParamHandle<bool>> next;
  // Takes a handle while SetValueAsEdit still holds the parameter, so one holder is left when that
  // call returns and editing stays set.
  const auto hold = [&](bool) { next = std::make_shared<Controller::GrabbedParamHandle<bool>>(param); };
  param.ValueChangedSignal.connect(hold);
  param.SetValueAsEdit(true);
  EXPECT_TRUE(param.editing);
  next.reset();
  EXPECT_FALSE(param.editing);

  struct Busy : Controller::BoolParamMemory {
    Busy() : BoolParamMemory(false) {}
    void OnEndEdit() override {
      // Only the first end takes a new handle; otherwise each release would open another gesture
      // and editing would never clear.
      if (++ends == 1) next = std::make_shared<Controller::GrabbedParamHandle<bool>>(*this);
    }
    int ends = 0;
    std::shared_ptr<Controller::GrabbedParamHandle<bool>> next;
  } busy;
  std::make_shared<Controller::GrabbedParamHandle<bool>>(busy).reset();
  EXPECT_TRUE(busy.editing);
  busy.next.reset();
  EXPECT_FALSE(busy.editing);
  EXPECT_EQ(busy.ends, 2);
}

TEST(Param, AGestureThatFailsToBeginLeavesNoTrace) {
  std::string log;
  struct Failing : LoggingParam {
    using LoggingParam::LoggingParam;
    void OnBeginEdit() override {
      LoggingParam::OnBeginEdit();
      // Throws on the first call only. The failed begin gets no end hook and the next handle
      // begins afresh, hence two begins and one end in the log.
      if (std::exchange(fails, false)) throw std::runtime_error("listener");
    }
    bool fails = true;
  } param(log);
  EXPECT_THROW(Controller::GrabbedParamHandle<float>{param}, std::runtime_error);
  EXPECT_FALSE(param.editing);
  std::make_shared<Controller::GrabbedParamHandle<float>>(param).reset();
  EXPECT_EQ(log, "begin* begin* end* ");
}

/// With the address sanitizer this shows what is written into a parameter that is gone.
TEST(Param, MayDieWhenItsGestureBeginsOrEnds) {
  struct Fragile : Controller::BoolParamMemory {
    explicit Fragile(bool diesFirst) : BoolParamMemory(false), diesFirst(diesFirst) {}
    void OnBeginEdit() override {
      // Deletes the object whose hook is running, so it must come from new, and the handle must
      // not touch it once the hook returns.
      if (diesFirst) delete this;
    }
    void OnEndEdit() override { delete this; }
    const bool diesFirst;
  };
  for (const bool diesFirst : {true, false}) {
    int deaths = 0;
    auto* const param = new Fragile(diesFirst);
    param->DestroyedSignal.connect([&] { ++deaths; });
    std::make_shared<Controller::GrabbedParamHandle<bool>>(*param).reset();
    EXPECT_EQ(deaths, 1);
  }
}

TEST(Param, HandleOutlivesItsParameter) {
  std::string log;
  auto param = std::make_unique<LoggingParam>(log);
  int notices = 0;
  param->DestroyedSignal.connect([&] { ++notices; });
  auto handle = std::make_shared<Controller::GrabbedParamHandle<float>>(*param);
  param.reset();
  handle.reset();
  EXPECT_EQ(notices, 1);
  EXPECT_EQ(log, "begin* ");
}

}  // namespace
