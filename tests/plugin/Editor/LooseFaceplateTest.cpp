#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

#include "Canvas/UI/Drawing/PNGCodec.h"
#include "TestEditor.h"
#include "plugin/Editor/TarvoFaceplate.h"

/// The first step of the swing and its centre after it, worked out by hand for a plate that hangs from (20,
/// 20).
TEST(PlateMotion, SwingsAndFalls) {
  UI::PlateMotion motion;
  motion.hangFrom({20, 20});
  motion.swing(0.016f);
  EXPECT_NEAR(motion.angularVelocity, 0.7063f, 1e-4);
  EXPECT_NEAR(motion.angle, 0.01130f, 1e-5);
  EXPECT_NEAR(motion.centre.x, 20 + 257.5 * std::cos(0.0113) - 172.5 * std::sin(0.0113), 0.01);

  // It comes to rest below the rivet.
  for (int step = 0; step < 3000; ++step) motion.swing(0.016f);
  EXPECT_NEAR(motion.angularVelocity, 0, 0.05);
  EXPECT_NEAR(motion.centre.x, 20, 1);
  EXPECT_GT(motion.centre.y, 300);

  motion.angularVelocity = 2;
  motion.letGo();
  const float top = motion.centre.y;
  motion.fall(0.016f);
  EXPECT_NEAR(motion.centre.y - top, 0.5 * 15000 * 0.016 * 0.016, 0.1);
  // It was moving to the left, as what hangs does when it turns clockwise.
  EXPECT_LT(motion.velocity.x, -500);
}

TEST(LooseFaceplate, HangsFromTheLastRivetFallsAndComesBack) {
  // Set to a folder, this films it.
  const char* const film = std::getenv("TARVO_FILM");
  TestClock clock;
  TestEditor editor(film ? 2.0f : 1.0f);
  ASSERT_TRUE(editor.open());
  auto& plate = *static_cast<UI::TarvoFaceplate*>(editor.find("Faceplate"));
  int frames = 0;
  const auto play = [&](int count) {
    for (int frame = 0; frame < count; ++frame) {
      editor.advance(33);
      if (!film) continue;
      const String path = String("%1/%2.png").Arg(film).Arg(100 + frames++);
      UI::PNG::saveDIBits(editor.picture(), path, {}, nullptr, false);
    }
  };
  const auto whole = editor.picture();

  editor.click({14, 14});
  play(3);
  editor.click({541, 14});
  play(3);
  EXPECT_FALSE(plate.isDetached());
  editor.click({14, 371});
  play(12);
  EXPECT_TRUE(plate.isHanging());

  // The controls have gone with the plate.
  editor.instance.notices.clear();
  editor.click({541, 371});
  play(12);
  EXPECT_TRUE(plate.isDetached());
  EXPECT_FALSE(plate.isHanging());
  EXPECT_FALSE(TestEditor::difference(*whole, *editor.picture()).isEmpty());

  editor.click({201, 295});
  EXPECT_FALSE(plate.isDetached());
  EXPECT_TRUE(editor.instance.notices.empty());
  EXPECT_TRUE(TestEditor::difference(*whole, *editor.picture()).isEmpty());
}
