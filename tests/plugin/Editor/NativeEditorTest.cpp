#include <gtest/gtest.h>

#include <set>

#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Native/PlatformSupportFactoryCocoa.h"
#include "Platform/Headless/HeadlessBackend.h"
#include "Platform/RunLoop.h"
#include "tests/plugin/TestInstance.h"

namespace {

/// An instance whose editor lives in a window of another program, on a desktop in memory.
class HostedEditor {
 public:
  HostedEditor() : desktop(Platform::HeadlessBackend::install()) {
    UI::Native::PlatformSupport::setInstance(std::make_unique<UI::Native::PlatformSupportFactoryCocoa>());
  }
  ~HostedEditor() { close(); }

  uint32_t open() {
    host = desktop.createHostWindow({0, 0, 700, 500});
    return openIn(host);
  }
  uint32_t openIn(uint32_t window) {
    PluginEditorRecord record{};
    record.operation = kPluginEditorOpen;
    record.parentView = reinterpret_cast<void*>(uintptr_t(window));
    record.mayActivate = 1;
    return instance.call(kPluginEditor, 1, &record);
  }
  void close() {
    PluginEditorRecord record{};
    record.operation = kPluginEditorClose;
    instance.call(kPluginEditor, 1, &record);
  }

  Platform::HeadlessBackend& desktop;
  TestInstance instance;
  uint32_t host = 0;
};

size_t countColours(const Platform::HeadlessBackend::Picture& picture) {
  return std::set<uint32_t>(picture.pixels.begin(), picture.pixels.end()).size();
}

/// Its tick runs and its meters are read, yet as long as nothing changes nothing is painted.
TEST(NativeEditor, ShowsTheFaceplateAndRests) {
  HostedEditor editor;
  ASSERT_EQ(editor.open(), kPluginDone);
  Platform::RunLoop::main().runFor(0.2);
  editor.desktop.settle();
  EXPECT_GT(countColours(editor.desktop.pictureOf(editor.host)), 1000u);
  editor.desktop.takeDrawnPixels();
  Platform::RunLoop::main().runFor(0.3);
  EXPECT_EQ(editor.desktop.takeDrawnPixels(), 0u);
}

TEST(NativeEditor, OpensAgainAfterTheHostHasDestroyedItsWindow) {
  HostedEditor editor;
  ASSERT_EQ(editor.open(), kPluginDone);
  editor.desktop.destroyHostWindow(editor.host);
  editor.desktop.settle();
  editor.instance.plugin().requestEditorRefresh();
  editor.desktop.settle();
  EXPECT_EQ(editor.openIn(editor.host), kPluginEditorNotOpened);

  ASSERT_EQ(editor.open(), kPluginDone);
  editor.desktop.settle();
  EXPECT_GT(countColours(editor.desktop.pictureOf(editor.host)), 1000u);
  EXPECT_EQ(editor.openIn(editor.host), kPluginEditorNotOpened) << "it is open already";
}

}  // namespace
