/// A test driver asks about the editor and is told what happens there.

#include <dlfcn.h>
#include <gtest/gtest.h>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Widgets/Files/FileExplorerView.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "Canvas/UI/Widgets/Lists/SimpleComboBox.h"
#include "Canvas/UI/Widgets/Text/SimpleEdit.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "ConsoleUser.h"
#include "Platform/Folders.h"
#include "Services/TestAutomation/TestAutomationCore.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/MakerDomain.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

/// The driver as an administrator installs it, and the user's wish to have it.
class TestAutomationTest : public testing::Test {
 protected:
  TestAutomationTest() {
    std::filesystem::create_directories(m_library.parent_path());
    std::filesystem::copy_file(TARVO_BUILD_DIR "/tests/TestDriver.so", m_library);
    Platform::replaceFolder(Platform::Folder::kSystemData, m_data.path());
    Util::ConfigFile(Util::kMakerDomain).SetBool("EnableTestAutomation", true);
  }
  ~TestAutomationTest() override {
    TestAutomation::Shutdown(0, 0, 0, 0, 0);
    if (m_handle) dlclose(m_handle);
    Util::ConfigFile(Util::kMakerDomain).Remove("EnableTestAutomation");
    Platform::replaceFolder(Platform::Folder::kSystemData, "");
  }

  bool isLoaded() const { return dlopen(m_library.c_str(), RTLD_LAZY | RTLD_NOLOAD) != nullptr; }

  /// What the driver has noted since the last call.
  std::string transcript() {
    const std::string text = driver<const char*()>("TestDriver_Transcript")();
    driver<void()>("TestDriver_Forget")();
    return text;
  }
  /// Asks, lets the editor tick until it has heard that, and gives the answer.
  std::string ask(const std::string& request, const std::string& arguments = {}) {
    transcript();
    driver<void(const char*, const char*)>("TestDriver_Ask")(request.c_str(), arguments.c_str());
    const auto isAnswered = driver<bool()>("TestDriver_IsAnswered");
    for (int ticks = 0; ticks < 600 && !isAnswered(); ++ticks) TestInstance::pump(0.1);
    return transcript();
  }

  const TemporaryFolder m_data;
  const std::filesystem::path m_library =
      m_data.path() / "Quibron/TestAutomation/qBTestAutomation.bundle/Contents/Linux/qBTestAutomation.so";

 private:
  template <typename Signature>
  Signature* driver(const char* name) {
    if (!m_handle) m_handle = dlopen(m_library.c_str(), RTLD_LAZY);
    return reinterpret_cast<Signature*>(dlsym(m_handle, name));
  }
  void* m_handle = nullptr;
};

}  // namespace

TEST_F(TestAutomationTest, IsOffUntilAPreferenceAsksForIt) {
  Util::ConfigFile(Util::kMakerDomain).SetBool("EnableTestAutomation", false);
  ConsoleUser user;
  EXPECT_FALSE(isLoaded());
}

TEST_F(TestAutomationTest, LoadsNoLibraryThatOthersMayWrite) {
  std::filesystem::permissions(m_library, std::filesystem::perms::others_write,
                               std::filesystem::perm_options::add);
  ConsoleUser user;
  EXPECT_FALSE(isLoaded());
  const Texts boxes = user.boxesOfOpening();
  ASSERT_EQ(boxes.size(), 1u);
  EXPECT_TRUE(boxes[0].starts_with("qBTestAutomation Error: \"")) << boxes[0];
  EXPECT_TRUE(boxes[0].ends_with("\" was not loaded, because others could have changed it.")) << boxes[0];
}

TEST_F(TestAutomationTest, RefusesOldLibraries) {
  setenv("TEST_DRIVER_VERSION", "3", 1);
  {
    ConsoleUser user;
    EXPECT_EQ(
        user.boxesOfOpening(),
        Texts{
            "qBTestAutomation Error: Unsupported qBTestAutomation DLL version: 3.  Requires 4 or higher\n"});
  }
  unsetenv("TEST_DRIVER_VERSION");
  EXPECT_FALSE(isLoaded());
}

TEST_F(TestAutomationTest, LooksForAFreePort) {
  setenv("TEST_DRIVER_FREE_PORT", "54323", 1);
  {
    ConsoleUser user;
    EXPECT_TRUE(transcript().starts_with(
        "start PLG:Tarvo 54321\nstart PLG:Tarvo 54322\nstart PLG:Tarvo 54323\nhandler appAutomationRequest\n"
        "handler windowAutomationRequest\nhandler pluginAutomationRequest\nhandler dualListBoxEnsureVis\n"
        "handler executeConsoleCommand\nhandler fileExplorerViewEnsureVis\nhandler getWidgetInfo\n"
        "handler getMenuBarInfo\nhandler getPluginInfo\nhandler getMetaDataTags\n"));
  }
  TestAutomation::Shutdown(1, 2, 3, 4, 5);
  EXPECT_TRUE(transcript().ends_with("shutdown 12345\n"));

  setenv("TEST_DRIVER_FREE_PORT", "1", 1);
  ConsoleUser user;
  unsetenv("TEST_DRIVER_FREE_PORT");
  EXPECT_EQ(transcript().find("handler"), std::string::npos);
}

TEST_F(TestAutomationTest, AnswersForThePlugin) {
  ConsoleUser user;
  const std::string info = ask("getPluginInfo");
  EXPECT_TRUE(info.starts_with("CodeModDate=20130823;CodeBranch=main;BuildNumber=")) << info;
  EXPECT_NE(info.find("ShortName=Tarvo;VersionNumber="), std::string::npos) << info;
  EXPECT_TRUE(info.ends_with("DSP seconds=0.000;UI seconds=0.000;")) << info;
  EXPECT_TRUE(ask("pluginAutomationRequest", "req=GetPluginInfo").ends_with("Handled=yes;"));
  EXPECT_EQ(ask("pluginAutomationRequest"), "Handled=no;");
  EXPECT_EQ(ask("appAutomationRequest", "req=x"), "ERROR No ApplicationMainWindow has been registered;");
  EXPECT_EQ(ask("getMetaDataTags"), "tags=none;");
  EXPECT_EQ(ask("getMenuBarInfo"), "");
  ask("executeConsoleCommand", "command=hotdraw cursor");
  EXPECT_EQ(UI::HotDrawMode, UI::kHotDrawCursor);
  UI::HotDrawMode = UI::kHotDrawOff;

  // Another instance's editor was here last, and is gone.
  {
    TestInstance other;
    PluginEditorRecord record{};
    record.operation = kPluginEditorOpen;
    record.parentView = reinterpret_cast<void*>(uintptr_t(user.desktop.createHostWindow({600, 0, 555, 385})));
    ASSERT_EQ(other.call(kPluginEditor, 1, &record), kPluginDone);
    TestInstance::pump(0.1);
  }
  EXPECT_EQ(ask("getPluginInfo"), "ERROR m_pCanvas is NULL;");
}

TEST_F(TestAutomationTest, FindsWidgets) {
  ConsoleUser user;
  UI::Frame* const frame = user.editor().getFrame();
  auto* const outer = new UI::Window(frame, nullptr, "outer");
  outer->setRect(30, 40, 300, 200);
  auto* const blind = new UI::Window(frame, outer, "a");
  new UI::Window(frame, blind, "c");
  auto* const between = new UI::Window(frame, outer, "between");
  auto* const a = new UI::Window(frame, between, "a");
  a->setRect(5, 6, 70, 80);
  auto* const text = new UI::Text(frame, a, "b", "Hello");
  text->setRect(1, 2, 10, 12);

  const std::string answer = ask("getWidgetInfo", "widget=outer|a|b");
  EXPECT_TRUE(answer.starts_with("hierarchy=b|a|between|outer[Frame];x=36;y=48;width=")) << answer;
  EXPECT_TRUE(answer.ends_with(";visible=yes;enabled=no;focus=no;classname=PN2UI4TextE;text=Hello;"))
      << answer;
  for (const char* path : {"widget=outer|b|a", "widget=", ""})
    EXPECT_EQ(ask("getWidgetInfo", path), "ERROR Widget not found;") << path;

  auto* const box = new UI::SimpleComboBox(frame, outer, "box", "Label");
  box->setItems({"one", "two"});
  EXPECT_NE(
      ask("getWidgetInfo", "widget=box")
          .find("classname=PN2UI8ComboBoxE;label=Label;item=one;item=two;caption=;selectedItem=<no item "
                "selected>;labelSpacing="),
      std::string::npos);
  new UI::SimpleEdit(frame, outer, "edit", "");
  EXPECT_NE(ask("getWidgetInfo", "widget=edit").find("classname=PN2UI4EditE;text=;"), std::string::npos);
  EXPECT_NE(ask("getWidgetInfo", "widget=outer").find("classname=PN2UI6WindowE;"), std::string::npos);
  // The faceplate's own.
  const std::string fader = ask("windowAutomationRequest", "widget=Wear Slider\nrequest=GetValue");
  EXPECT_NE(fader.find("fValue="), std::string::npos) << fader;
}

TEST_F(TestAutomationTest, BringsListItemsIntoView) {
  ConsoleUser user;
  const TemporaryFolder folder;
  for (int index = 10; index < 60; ++index) folder.write("sub/file" + std::to_string(index) + ".xml", "");
  UI::Frame* const frame = user.editor().getFrame();
  auto* const files = new UI::FileExplorerView(frame, nullptr, "files", nullptr, String(), String(), nullptr,
                                               nullptr, nullptr, nullptr, nullptr, nullptr, false);
  files->setRect(100, 50, 200, 10 * UI::FileExplorerView::kRowHeight);
  files->setRootPath(folder.path().c_str());
  // The row is at the top now, and its middle is answered.
  EXPECT_EQ(ask("fileExplorerViewEnsureVis", "widget=files\nitem=sub/file30.xml"),
            "hierarchy=files[Frame];x=200;y=59;");
  EXPECT_NE(ask("getWidgetInfo", "widget=files").find("selectedItem=;rootDir="), std::string::npos);
  const std::string selected = folder / "sub/file31.xml";
  files->addSelectedFile(String(selected));
  EXPECT_NE(ask("getWidgetInfo", "widget=files").find("selectedItem=" + selected + ";"), std::string::npos);
  EXPECT_NE(ask("fileExplorerViewEnsureVis", "widget=files\nitem=sub/none.xml").find("ERROR The selection '"),
            std::string::npos);

  auto* const list = new UI::ListBox(frame, nullptr, "list");
  list->setRect(100, 50, 200, 100);
  for (int index = 0; index < 50; ++index) list->addItem(String::Number(index));
  const std::string place = ask("fileExplorerViewEnsureVis", "widget=list\nitem=40");
  int x = 0, y = 0;
  ASSERT_EQ(sscanf(place.c_str(), "hierarchy=list[Frame];x=%d;y=%d;", &x, &y), 2) << place;
  EXPECT_TRUE(list->getFrameRect().contains({x, y})) << place;
  EXPECT_NE(ask("fileExplorerViewEnsureVis", "widget=list\nitem=50")
                .find("ERROR ListBox could not find ListItem '50';"),
            std::string::npos);
  EXPECT_TRUE(ask("fileExplorerViewEnsureVis", "widget=Faceplate\nitem=1")
                  .ends_with("ERROR fileExplorerViewEnsureVis could not find the right control;"));
}

TEST_F(TestAutomationTest, IsToldWhatHappens) {
  ConsoleUser user;
  transcript();
  user.desktop.moveMouse(201, 274);
  user.desktop.pressMouse();
  user.desktop.releaseMouse();
  user.desktop.settle();
  const std::string mouse = transcript();
  EXPECT_NE(mouse.find("event MouseEvent/LeftDown(201,275)/"), std::string::npos) << mouse;
  EXPECT_NE(mouse.find("event MouseEvent/LeftUp(201,275)/"), std::string::npos) << mouse;

  user.desktop.press(Platform::kKeyTab);
  user.desktop.settle();
  EXPECT_NE(transcript().find("event KeyboardEvent/KeyPress/9\n"), std::string::npos);

  user.type("help cv");
  const std::string box = transcript();
  EXPECT_NE(box.find("dialog Console Command Help for \"cv\"/Copies the plugin's version"), std::string::npos)
      << box;
  EXPECT_NE(box.find("/Buttons\n"), std::string::npos) << box;
  EXPECT_NE(box.find("event DLOG Dismissed/Copies the plugin's version"), std::string::npos) << box;

  user.type("parampanel");
  EXPECT_NE(transcript().find("window Param Panel/ParamPanel HostWindow/Show\n"), std::string::npos);
  user.type("parampanel");
  EXPECT_NE(transcript().find("window Param Panel/ParamPanel HostWindow/Destroy\n"), std::string::npos);
}
