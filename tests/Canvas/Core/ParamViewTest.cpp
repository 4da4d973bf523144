#include "Canvas/UI/Core/ParamView.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Support/PrintString.h"

namespace {

using Controller::EnumParam;
using Controller::FloatParam;
using UI::Window;

std::string& eventLog() {
  static std::string log;
  return log;
}
std::string takeLog() {
  return std::exchange(eventLog(), {});
}

/// Writes down what the view hears.
class FloatView : public Window, public UI::ParamView<float> {
 public:
  template <typename Source>
  FloatView(UI::Frame* frame, const Source& source)
      : Window(frame, nullptr, "View"), ParamView<float>(this, source) {
    updateFromParam();
    takeLog();
  }
  void willUpdateFromParam() override { eventLog() += "new "; }
  void paramValueChanged(float value) override {
    eventLog() += String::Number(value, 2).CStr() + std::string(" ");
  }
};

class EnumView : public Window, public UI::ParamView<unsigned> {
 public:
  explicit EnumView(UI::Frame* frame) : Window(frame, nullptr, "View"), ParamView<unsigned>(this, true) {}
};

/// A parameter of somebody else, with the gestures on it.
class Gain : public FloatParam {
 public:
  void SetValue(const float& value) override {
    m_value = value;
    NotifyValueChanged();
  }
  float GetValue() const override { return m_value; }
  value_range<float> GetRange() const override { return {-10, 10}; }
  float GetDefault() const override { return 0; }
  void OnBeginEdit() override { eventLog() += "begin "; }
  void OnEndEdit() override { eventLog() += "end "; }

 private:
  float m_value = 5;
};

class ParamViewTest : public testing::Test {
 protected:
  ParamViewTest() { m_ui.canvas.setValueForKey("gain", static_cast<FloatParam*>(&m_gain)); }

  static constexpr char kProperty[] = "Controller Key Path";
  Gain m_gain;
  TestCanvas m_ui;
};

TEST_F(ParamViewTest, HasAParameterOfItsOwn) {
  FloatView& view = *new FloatView(&m_ui.frame, true);
  FloatParam* const param = view.getParam();
  EXPECT_EQ(param->GetName(), "Param");
  EXPECT_EQ(param->GetValue(), 0);
  param->SetValue(2);
  param->SetValue(1);
  param->SetValue(std::nanf(""));
  EXPECT_EQ(param->GetValue(), 1);
  EXPECT_EQ(takeLog(), "1.00 ");

  EnumView& choice = *new EnumView(&m_ui.frame);
  choice.getParam()->SetValue(7);
  EXPECT_EQ(choice.getParam()->GetValue(), 7u);
  EXPECT_EQ(choice.getParam()->GetValueName(7), "7");
}

TEST_F(ParamViewTest, FindsItsParameterByTheKeyPathOfTheLayout) {
  FloatView& view = *new FloatView(&m_ui.frame, true);
  FloatParam* const own = view.getParam();
  m_ui.canvas.setValueForKey("choice", static_cast<EnumParam*>(nullptr));
  for (const char* path : {"nothing", "choice", ""}) {
    view.SetPropertyAnyByName(kProperty, String(path));
    EXPECT_EQ(view.getParam(), own) << path;
  }
  EXPECT_EQ(takeLog(), "");
  view.SetPropertyAnyByName(kProperty, String("gain"));
  EXPECT_EQ(view.getParam(), &m_gain);
  EXPECT_EQ(takeLog(), "new 5.00 ");
  view.SetPropertyAnyByName(kProperty, String(""));
  EXPECT_EQ(view.getParam(), &m_gain);
  m_gain.SetValue(6);
  EXPECT_EQ(takeLog(), "6.00 ");

  view.setParam(nullptr);
  takeLog();
  m_gain.SetValue(7);
  EXPECT_EQ(takeLog(), "");
  EXPECT_EQ(view.GetProperty<String>(kProperty), checked_value<String>(""));
  view.SetPropertyAnyByName(kProperty, String("gain"));
  EXPECT_NE(view.getParam(), &m_gain) << "what the code has bound stays";
}

TEST_F(ParamViewTest, ARebindEndsTheGestureFirst) {
  FloatView& view = *new FloatView(&m_ui.frame, static_cast<FloatParam*>(&m_gain));
  view.grabParam();
  view.setParam(nullptr);
  view.releaseParam();
  EXPECT_EQ(takeLog(), "begin end new 0.00 ");

  view.setParam(&m_gain);
  takeLog();
  view.setParam(&m_gain);
  EXPECT_EQ(takeLog(), "new 5.00 ");
  view.grabParam();
  delete &view;
  EXPECT_EQ(takeLog(), "begin end ");
  m_gain.SetValue(1);
  EXPECT_EQ(takeLog(), "");
}

}  // namespace
