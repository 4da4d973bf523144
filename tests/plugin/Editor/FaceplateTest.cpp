#include <gtest/gtest.h>

#include "Canvas/UI/Drawing/PNGCodec.h"
#include "TestEditor.h"

TEST(Faceplate, Opens) {
  for (float scale : {1.0f, 2.0f}) {
    TestEditor editor(scale);
    ASSERT_EQ(editor.status, kPluginDone);
    UI::PNG::saveDIBits(editor.picture(), String("/tmp/plate%1.png").Arg(static_cast<int>(scale)), {},
                        nullptr, false);
  }
}
