#include "Canvas/UI/Core/AnimationManager.h"

#include <gmock/gmock.h>

#include <vector>

#include "tests/Canvas/Core/TestCanvas.h"

namespace {

using UI::Rect;
using UI::Window;

/// Writes down the values that it is given, and may do something about them.
class AnimatedWindow : public Window {
 public:
  using Window::Window;
  void animationValueChanged() override {
    values.push_back(getAnimationValue());
    if (onValue) onValue();
  }

  std::vector<float> values;
  std::function<void()> onValue;
};

class AnimationManagerTest : public testing::Test {
 protected:
  TestCanvas m_ui;
  AnimationManager& m_animations = *m_ui.frame.getAnimationManager();
  AnimatedWindow* const m_window = new AnimatedWindow(&m_ui.frame, nullptr, "Window");
  int m_completions = 0;
  const AnimationManager::Completion m_count = boost::function<void()>([this] { ++m_completions; });

  unsigned start(uint32_t duration, const checked_value<unsigned>& waitFor = {},
                 const AnimationManager::Tag& tag = {}) {
    return m_animations.animateValue(tag, m_window, duration, waitFor, m_count, false, 0, 100);
  }
  std::vector<float> takeValues() { return std::exchange(m_window->values, {}); }
};

TEST_F(AnimationManagerTest, StepsEveryKindOfValue) {
  m_window->AddProperty<String>("Text", Util::PropertyType::kString, "old");
  m_animations.animateAlpha({}, m_window, 1000, 0, 255, {}, m_count, false, true);
  m_animations.animateRect({}, m_window, 1000, Rect{0, 9, 0, 9}, Rect{-15, 24, 5, 34}, {}, m_count);
  m_animations.animateText({}, m_window, 1000, "", "h\u00e9llo", {}, m_count);
  start(1000);
  EXPECT_EQ(m_window->getAlpha(), 0);
  EXPECT_EQ(m_window->getStateAlpha(), 255) << "only steps set it";
  EXPECT_EQ(m_window->getTextProperty(), "");

  struct Step {
    uint64_t time;
    uint8_t alpha;
    Rect rect;
    const char* text;
    float value;
  };
  // The text has six bytes, two of them for its second letter. Halves are rounded away from zero.
  const Step kSteps[] = {
      {300, 77, {-5, 14, 2, 17}, "h", 30},
      {200, 128, {-8, 17, 3, 22}, "h\u00e9", 50},
      {400, 230, {-14, 23, 5, 32}, "h\u00e9ll", 90},
      {5000, 255, {-15, 24, 5, 34}, "h\u00e9llo", 100},
  };
  takeValues();
  for (const Step& step : kSteps) {
    EXPECT_EQ(m_completions, 0);
    m_ui.advance(step.time);
    EXPECT_EQ(m_window->getAlpha(), step.alpha);
    EXPECT_EQ(m_window->getStateAlpha(), step.alpha);
    EXPECT_EQ(m_window->getRect(), step.rect);
    EXPECT_EQ(m_window->getTextProperty(), step.text);
    EXPECT_THAT(takeValues(), testing::ElementsAre(testing::FloatEq(step.value)));
  }
  EXPECT_EQ(m_completions, 4);
  m_ui.advance(1000);
  EXPECT_TRUE(takeValues().empty());
  EXPECT_EQ(m_completions, 4);
}

TEST_F(AnimationManagerTest, JumpsToTheEndWhenThereIsNothingToSee) {
  EXPECT_EQ(start(0), 0u);
  EXPECT_EQ(takeValues(), std::vector<float>{100});
  m_animations.enabled = false;
  EXPECT_EQ(start(500), 0u);
  EXPECT_EQ(m_completions, 2);
  EXPECT_EQ(m_animations.animateAlpha({}, m_window, 500, 10, 20, {}, {}, true), 1u) << "forced";
  EXPECT_EQ(m_window->getAlpha(), 10);
  EXPECT_EQ(m_animations.animateAlpha({}, m_window, 0, 10, 20, {}, {}, true, true), 0u);
  EXPECT_EQ(m_window->getAlpha(), 20);
  EXPECT_EQ(m_window->getStateAlpha(), 255);
}

TEST_F(AnimationManagerTest, GivesTheLowestFreeId) {
  for (unsigned id = 1; id <= 4; ++id) EXPECT_EQ(start(100), id);
  m_animations.stop(3, false);
  EXPECT_EQ(start(100), 3u);
  EXPECT_EQ(start(100), 5u);
}

TEST_F(AnimationManagerTest, WaitsForItsPredecessor) {
  const unsigned first = start(100);
  const unsigned second = start(100, first);
  start(100, second);
  takeValues();

  m_ui.advance(1000);
  EXPECT_EQ(takeValues(), std::vector<float>{100}) << "the first one alone";
  m_ui.advance(50);
  EXPECT_EQ(takeValues(), std::vector<float>{50}) << "the second one began when the first ended";
  m_animations.stop(second, false);
  EXPECT_EQ(m_completions, 2) << "stopping completes";
  EXPECT_TRUE(takeValues().empty()) << "but leaves the value";
  m_ui.advance(10);
  EXPECT_EQ(takeValues(), std::vector<float>{10});
}

TEST_F(AnimationManagerTest, StoppingCanRemoveAllThatFollow) {
  const unsigned first = start(100);
  const unsigned second = start(100, first);
  start(100, second);
  m_animations.stop(first, true);
  EXPECT_EQ(m_completions, 1);
  EXPECT_EQ(m_animations.countTag({}), 0u);

  // Two that wait for each other don't keep anybody busy.
  start(100, 2u);
  start(100, 1u);
  m_animations.removeFollowers(1);
  EXPECT_EQ(m_animations.countTag({}), 0u);
}

TEST_F(AnimationManagerTest, TagsGroupAnimations) {
  start(100);
  start(100, {}, 7u);
  start(100, {}, 7u);
  const unsigned predecessor = start(100, {}, 8u);
  start(100, predecessor);
  EXPECT_EQ(m_animations.countTag({}), 2u);
  EXPECT_EQ(m_animations.countTag(7u), 2u);
  m_animations.cancelTag(7u);
  EXPECT_FALSE(m_animations.isAnimatingTag(7u));
  EXPECT_EQ(m_animations.countTag({}), 2u);
  m_animations.cancelTag(8u);
  m_ui.advance(1000);
  EXPECT_EQ(m_completions, 1) << "cancelling completes nothing";
  EXPECT_EQ(m_animations.countTag({}), 1u) << "who waits for a cancelled one waits on";
}

TEST_F(AnimationManagerTest, SurvivesTheWrapOfItsClockAndOneThatGoesBack) {
  TestClock::set(0xFFFFFFFF - 49);
  start(100);
  takeValues();
  m_ui.advance(50);
  EXPECT_EQ(takeValues(), std::vector<float>{50});
  TestClock::set(0xFFFFFFFF - 1000);
  m_ui.canvas.tick();
  EXPECT_TRUE(takeValues().empty());
  TestClock::set(0x100000000 + 50);
  m_ui.canvas.tick();
  EXPECT_EQ(takeValues(), std::vector<float>{100});
}

TEST_F(AnimationManagerTest, CompletionsMayStartAndStopOthers) {
  unsigned second = 0;
  const AnimationManager::Completion restart = boost::function<void()>([&] {
    m_animations.cancelTag(1u);
    second = start(100, {}, 1u);
  });
  const unsigned first = m_animations.animateAlpha(1u, m_window, 100, 0, 255, {}, restart);
  m_ui.advance(100);
  EXPECT_EQ(second, first) << "the id was free again";
  EXPECT_TRUE(m_animations.isAnimatingTag(1u)) << "the new animation is not taken for the old one";
}

TEST_F(AnimationManagerTest, EndsWithItsWindow) {
  auto* other = new AnimatedWindow(&m_ui.frame, nullptr, "Other");
  const unsigned first = start(100);
  m_animations.animateValue({}, other, 100, first, {}, false, 0, 1);
  // The window goes in the middle of a step that has more to do with it.
  m_window->onValue = [this] { delete m_window; };
  m_ui.advance(50);
  EXPECT_EQ(m_completions, 0);
  m_ui.advance(50);
  EXPECT_EQ(other->getAnimationValue(), 0.5f) << "who waited starts";

  auto* third = new AnimatedWindow(&m_ui.frame, nullptr, "Third");
  third->onValue = [third] { delete third; };
  EXPECT_EQ(m_animations.animateValue({}, third, 100, {}, m_count, false, 0, 1), 0u);
  EXPECT_EQ(m_completions, 0);
}

}  // namespace
