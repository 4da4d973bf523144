#include "Canvas/UI/Brackle/BrackleEditBox.h"

#include <gtest/gtest.h>

#include <cstring>
#include <limits>

#include "qBBase/Util/Clipboard.h"
#include "tests/Canvas/Core/TestCanvas.h"

namespace {

using UI::Brackle::EditBox;
using Action = EditBox::ClipboardAction;

/// "qBAS"
constexpr uint32_t kSliderValue = 0x71424153;

std::vector<uint8_t> bytesOf(float value) {
  std::vector<uint8_t> bytes(sizeof value);
  std::memcpy(bytes.data(), &value, sizeof value);
  return bytes;
}

}  // namespace

TEST(BrackleEditBox, CentresItsText) {
  TestCanvas ui;
  for (const auto& [style, height] :
       {std::pair(EditBox::Style::kStandard, 17u), {EditBox::Style::kIndented, 22u}}) {
    EditBox box(&ui.frame, nullptr, "Box", "12.5", false, style, false);
    EXPECT_EQ(box.getRect(), UI::Rect::fromSize(0, 0, 150, int(height)));
    const UI::Rect text = box.findChild("Edit Text")->getRect();
    EXPECT_NEAR(text.left, 149 - text.right, 1);
    EXPECT_EQ(text.top, int(height) / 2 - (text.height() - 1) / 2);
    // Layouts may still widen it.
    box.setRect(0, 0, 60, 40);
    EXPECT_EQ(box.getRect(), UI::Rect::fromSize(0, 0, 60, int(height)));
    EXPECT_EQ(box.getCharIndexAt({text.left - 45, 5}), 0u);
  }
}

TEST(BrackleEditBox, SharesNumbersWithSliders) {
  TestCanvas ui;
  EditBox box(&ui.frame, nullptr, "Box", "loud", false, {}, false);
  int edits = 0;
  box.edited.connect([&] { ++edits; });
  const auto paste = [&](const std::vector<uint8_t>& bytes, const char* text) {
    Util::Clipboard::SetData(nullptr, kSliderValue, bytes, text);
    box.setValue(5);
    box.onContextMenuItem(Action::kPaste);
    return *box.getValue();
  };
  box.onContextMenuItem(Action::kCopy);
  EXPECT_EQ(Util::Clipboard::GetText(nullptr, 100), "0.00000");
  EXPECT_EQ(paste(bytesOf(0.25f), "7"), 0.25f);
  EXPECT_EQ(edits, 1);
  EXPECT_EQ(paste(bytesOf(std::numeric_limits<float>::infinity()), "7"), 5);
  EXPECT_EQ(paste(bytesOf(std::numeric_limits<float>::quiet_NaN()), "7"), 5);
  EXPECT_EQ(paste({1, 2, 3}, "7"), 5);
  EXPECT_EQ(paste({}, "abc"), 5);
  EXPECT_EQ(edits, 1);
  EXPECT_EQ(paste({}, "-12.5"), -12.5f);
  box.setNumericRange({0, 10});
  EXPECT_EQ(paste(bytesOf(99), ""), 10);
  box.onContextMenuItem(Action::kCopy);
  EXPECT_EQ(Util::Clipboard::GetText(nullptr, 100), "10.00000");
  // There is no menu to show.
  EXPECT_FALSE(box.rightMouseDown({5, 5}, 0));
}
