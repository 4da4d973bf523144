/*
 * Drives the static functions of PlatformSupport with no factory, with a default one and with one
 * set by the test, then checks window placement and hot draw against a simulated desktop. Factory
 * is a stub that counts its living instances, and some of its answers differ from the neutral
 * ones, which shows whether a call reached it. An installed factory outlives the test body unless
 * it is taken out, so the tests that install one end by setting null.
 */
#include "Canvas/UI/Basics/PlatformSupport.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Basics/DisplayQueries.h"
#include "Canvas/UI/Basics/HotDraw.h"
#include "Canvas/UI/Basics/PlatformSupportFactoryImpl.h"
#include "Platform/Headless/HeadlessBackend.h"

namespace {

using UI::ConstrainRectToScreen;
using UI::GetScreenRectForRect;
using UI::Point;
using UI::Rect;
namespace PlatformSupport = UI::Native::PlatformSupport;

/// Knows only what the tests ask for.
class Factory : public UI::Native::PlatformSupportFactoryImpl {
 public:
  explicit Factory(int& count) : m_count(count) { ++m_count; }
  ~Factory() override { --m_count; }

  UI::Native::HostWindow* createHostWindow(UI::Canvas*, const String&, UI::Frame*,
                                           Util::ConfigFile*) override {
    return nullptr;
  }
  void makePopupPanel(UI::Native::HostWindow*) override {}
  Rect frameRectForContentRect(const Rect& rect, bool hasMenu, const UI::HostWindowStyle&,
                               const String&) override {
    return rect.movedBy(hasMenu, 0);
  }
  Rect contentRectForFrameRect(const Rect& rect, bool, const UI::HostWindowStyle&, const String&) override {
    return rect;
  }
  bool isViewInKeyWindow(void*) override { return true; }
  void makeViewWindowKey(void*) override {}
  Point getMouseLocationInView(UI::Frame*) override { return {3, 4}; }
  Point viewOriginToScreen(UI::Frame*) override { return {}; }
  UI::Native::Menu* createMenu() override { return nullptr; }
  UI::Native::PopupMenu* createPopupMenu() override { return nullptr; }
  void blitToNativeSurface(const std::shared_ptr<UI::Native::DIBSection>&, void*, void*, const Point&,
                           const Rect&, const Point&, const Rect&) override {}
  bool runInlineTextEditor(UI::Frame*, const Point&, String& text, const checked_value<int>&,
                           const std::vector<char>&, bool, uint32_t) override {
    // Replaces the text and reports success, the reverse of what is expected without a factory,
    // where "kept" stays and the result is false.
    text = "typed";
    return true;
  }
  bool waitForKeyEvent(UI::Frame*, uint64_t, bool&, bool&, bool&, bool&, uint32_t&, uint64_t,
                       void*) override {
    return false;
  }
  void postCustomEvent(void*, uint64_t, uint32_t, uint32_t, void*) override {}
  // Echoes the event id: 7 comes back as 7 from here, but as 0 when no factory is installed.
  int64_t sendCustomEvent(void*, uint32_t, uint32_t eventId, void*) override { return eventId; }
  Rect convertRectToScreen(void*) override { return {}; }
  void* getWindowUnderScreenPoint(const Point&) override { return nullptr; }
  void* getMainWindowContentView() override { return nullptr; }
  bool isControlKeyDown() override { return false; }
  bool isShiftKeyDown() override { return false; }
  bool isShiftKeyDownNow() override { return false; }
  bool isOptionKeyDown() override { return false; }
  bool isCommandKeyDown() override { return false; }
  bool isCapsLockOn() override { return capsLock; }
  bool isAuxiliaryModifierDown() override { return false; }

  bool capsLock = false;

 private:
  int& m_count;
};

// Static storage lets the captureless lambda below use the counter, and keeps it alive for a
// factory that PlatformSupport still owns after a test.
int liveFactories = 0;

TEST(PlatformSupport, AnswersNeutrallyWithoutAFactory) {
  PlatformSupport::setInstance(nullptr);
  String text = "kept";
  EXPECT_FALSE(PlatformSupport::runInlineTextEditor(nullptr, {}, text, {}, {}, false, 0));
  EXPECT_EQ(text, String("kept"));
  EXPECT_EQ(PlatformSupport::getMouseLocationInView(nullptr), Point());
  EXPECT_EQ(PlatformSupport::sendCustomEvent(nullptr, 0, 7, nullptr), 0);
  EXPECT_FALSE(PlatformSupport::createMenu());
  EXPECT_EQ(UI::Native::queryWindowSystem(), checked_value<int>(2));
}

TEST(PlatformSupport, MakesTheDefaultFactoryOnce) {
  PlatformSupport::setDefaultFactory([]() -> std::unique_ptr<UI::Native::PlatformSupportFactoryImpl> {
    return std::make_unique<Factory>(liveFactories);
  });
  EXPECT_TRUE(PlatformSupport::isViewInKeyWindow(nullptr));
  EXPECT_EQ(liveFactories, 1);
  EXPECT_EQ(PlatformSupport::sendCustomEvent(nullptr, 0, 7, nullptr), 7);

  // Somebody hands back what he got.
  PlatformSupport::setInstance(
      std::unique_ptr<UI::Native::PlatformSupportFactoryImpl>(PlatformSupport::getInstance()));
  // The pointer handed back is the one already owned. If setInstance deleted the old instance
  // before taking the same pointer, the count would drop to 0 and the pointer would dangle.
  EXPECT_EQ(liveFactories, 1);
  PlatformSupport::setInstance(nullptr);
  EXPECT_EQ(liveFactories, 0);
  // An explicit null stays null: the default factory was registered above, yet asking for the
  // instance does not build another.
  EXPECT_FALSE(PlatformSupport::getInstance());
}

TEST(DisplayQueries, KeepWindowsOnAScreen) {
  Platform::HeadlessBackend::install({.screens = {{0, 0, 1440, 900}, {1440, 100, 800, 600}}});
  // The second screen covers x from 1440 to 2240 and y from 100 to 700. The window at 1300, 90 has
  // 140 x 300 units on the first screen and 260 x 290 on the second, so it moves to the second
  // one's corner. The window at 1240, 200 has 200 columns on both; the tie goes to the first,
  // where its left edge becomes 1440 - 400 = 1040. A window off both screens ends in the lower
  // right corner of the first, at 1440 - 400 and 900 - 300.
  const struct {
    Rect rect, expected;
  } cases[] = {
      // Left of the main screen, and under its menu bar.
      {Rect::fromSize(-100, 50, 400, 300), Rect::fromSize(0, 50, 400, 300)},
      {Rect::fromSize(10, 0, 400, 300), Rect::fromSize(10, 22, 400, 300)},
      {Rect::fromSize(-500, 50, 2000, 300), Rect::fromSize(0, 50, 1440, 300)},
      // Most of it is on the second screen.
      {Rect::fromSize(1300, 90, 400, 300), Rect::fromSize(1440, 100, 400, 300)},
      // As much on one as on the other: the first one.
      {Rect::fromSize(1240, 200, 400, 300), Rect::fromSize(1040, 200, 400, 300)},
      {Rect::fromSize(5000, 5000, 400, 300), Rect::fromSize(1040, 600, 400, 300)},
      {Rect::fromSize(500, 100, 400, 300), Rect::fromSize(500, 100, 400, 300)},
  };
  for (const auto& test : cases)
    EXPECT_EQ(ConstrainRectToScreen(test.rect), test.expected) << Rect::toString(test.rect).CStr();
  EXPECT_EQ(GetScreenRectForRect({1500, 1600, 200, 300}), Rect::fromSize(1440, 100, 800, 600));
  // Replaces the two screens, which later tests would otherwise still find.
  Platform::HeadlessBackend::install();
}

TEST(HotDraw, IsActiveAsItsModeSays) {
  auto factory = std::make_unique<Factory>(liveFactories);
  // Taken before the move, since the unique_ptr is empty afterwards; valid until
  // setInstance(nullptr) at the end destroys the factory.
  Factory& keyboard = *factory;
  PlatformSupport::setInstance(std::move(factory));
  EXPECT_FALSE(UI::isHotDrawActive(UI::kHotDrawOff));
  EXPECT_TRUE(UI::isHotDrawActive(UI::kHotDrawOn));
  EXPECT_FALSE(UI::isHotDrawActive(4));
  EXPECT_FALSE(UI::isHotDrawActive(UI::kHotDrawCapsLock));
  keyboard.capsLock = true;
  EXPECT_TRUE(UI::isHotDrawActive(UI::kHotDrawCapsLock));

  Platform::HeadlessBackend& desktop = Platform::HeadlessBackend::install();
  // In cursor mode the active corner ends at 20 in both directions: 19, 19 is inside, and a 20 in
  // either coordinate is outside.
  for (const auto& [x, y, active] :
       {std::tuple(19, 19, true), {20, 5, false}, {0, 0, true}, {5, 20, false}}) {
    desktop.moveMouse(x, y);
    desktop.settle();
    EXPECT_EQ(UI::isHotDrawActive(UI::kHotDrawCursor), active) << x << " " << y;
  }
  PlatformSupport::setInstance(nullptr);
}

}  // namespace
