#include <gtest/gtest.h>

#include <cstring>
#include "Canvas/UI/Basics/DiagnosticHooks.h"

#include "tests/plugin/TestEngine.h"
#include "tests/plugin/TestInstance.h"

namespace {

TEST(Operations, AnswerToRecordsOfZeros) {
  TestInstance instance;
  alignas(8) char record[8192];
  for (uint32_t operation = 2; operation < kPluginOperationCount; ++operation) {
    if (operation == kPluginDestroy) continue;
    std::memset(record, 0, sizeof record);
    uint32_t expected = kPluginDone;
    switch (operation) {
      case kPluginGetAutomatableParamInfo:  // for no parameters
      case kPluginGetElementParamInfo:
      case kPluginUnsupported35:
      case kPluginUnsupported36:
      case kPluginGetProperty:
        expected = kPluginNotSupported;
        break;
      case kPluginSettle:
      case kPluginProcess:
      case kPluginProcessAuxiliary:
        expected = kPluginWrongThread;
        break;
      case kPluginEditor:
        expected = kPluginEditorNotOpened;
        break;
      default:
        break;
    }
    EXPECT_EQ(instance.call(operation, kPluginThreadUI, record), expected) << operation;
  }
  PluginPropertyRecord property{kPluginPropertySelectEntry, 0, 0};
  EXPECT_EQ(instance.call(kPluginGetProperty, 0, &property), 0u);
}

TEST(Operations, TheAllocationQueueIsEmpty) {
  TestEngineScope engine;
  TestInstance instance;
  uint32_t count = 9, capacity = 9, size = 9;
  uint8_t buffer = 9;
  PluginMessageQueueRecord queue{&count, &capacity, &size, &buffer, 9, 9};
  EXPECT_EQ(instance.call(kPluginGetMessages, 1, &queue), 0u);
  EXPECT_EQ(count, 0u);
  EXPECT_EQ(capacity, 200u);
  EXPECT_EQ(size, 0u);
  EXPECT_EQ(queue.reference1, 0u);
  EXPECT_EQ(buffer, 9);
}

std::string settled;

TEST(Operations, TheInspectorNamesElementsAndWatchesThemSettle) {
  TestInstance instance;
  PluginInspectorRecord record{};
  EXPECT_EQ(instance.call(kPluginInspect, 1, &record), 0u);
  ASSERT_EQ(record.elementCount, 5u);
  record.operation = kPluginInspectGetElement;
  std::string names;
  for (; record.elementIndex < 5; ++record.elementIndex) {
    EXPECT_EQ(instance.call(kPluginInspect, 1, &record), 0u);
    EXPECT_NE(record.elementAddress, 0u);
    names += std::string(record.elementName) + " ";
  }
  EXPECT_EQ(names, "Gain Global InputLevel OutputLevel Tarvo ");
  EXPECT_EQ(instance.call(kPluginInspect, 1, &record), 6u);
  record.elementIndex = 0;
  record.elementCount = 4;
  EXPECT_EQ(instance.call(kPluginInspect, 1, &record), 6u);

  record.operation = kPluginInspectSetSettleObserver;
  record.settleObserver = [](uint64_t context, void* element, uint32_t begins) {
    settled += static_cast<char>(context);
    settled += element != nullptr && begins != 0 ? '(' : ')';
  };
  record.settleContext = 'x';
  EXPECT_EQ(instance.call(kPluginInspect, 1, &record), 0u);
  settled.clear();
  instance.call(kPluginSettle, 0);
  EXPECT_EQ(settled, "x(x)x(x)x(x)x(x)x(x)");
  record.settleObserver = nullptr;
  EXPECT_EQ(instance.call(kPluginInspect, 1, &record), 0u);
  instance.call(kPluginSettle, 0);
  EXPECT_EQ(settled.size(), 20u);
}

TEST(Operations, TheInspectorMakesDrawingVisible) {
  TestInstance instance;
  PluginInspectorRecord record{};
  record.operation = kPluginInspectSetDrawingMode;
  record.drawingMode = 2;
  EXPECT_EQ(instance.call(kPluginInspect, 0, &record), 0u);
  EXPECT_EQ(UI::HotDrawMode, UI::kHotDrawCursor);
  record.operation = kPluginInspectSetDrawingSwitch;
  record.drawingSwitch = 1;
  EXPECT_EQ(instance.call(kPluginInspect, 1, &record), 0u);
  EXPECT_TRUE(UI::HotDrawTextOnly);
  record.operation = kPluginInspectSetTextReport;
  record.textReport = [](void*, int32_t, uint32_t, const char*) {};
  record.textReportContext = &record;
  EXPECT_EQ(instance.call(kPluginInspect, 1, &record), 0u);
  EXPECT_EQ(UI::textDrawnHook().get().function, record.textReport);
  EXPECT_EQ(UI::textDrawnHook().get().context, &record);
  record.operation = kPluginInspectOperationCount;
  EXPECT_EQ(instance.call(kPluginInspect, 1, &record), 6u);
  UI::HotDrawMode = UI::kHotDrawOff;
  UI::HotDrawTextOnly = false;
  UI::textDrawnHook().set({});
}

}  // namespace
