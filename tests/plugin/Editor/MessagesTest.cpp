/// What the editor tells its user in boxes of the desktop.

#include <gtest/gtest.h>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Platform/Folders.h"
#include "TestEditor.h"
#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

/// Reads the boxes, and closes each with the Return key.
class Reader {
 public:
  explicit Reader(TestEditor& editor) {
    s_screen = &editor.screen;
    s_texts.clear();
    UI::testAutomationHooks().dialogOpened = [](const String& caption, const String& message) {
      s_texts.push_back(std::string(caption.CStr()) + ": " + message.CStr());
      s_screen->press(Platform::kKeyReturn);
    };
  }
  ~Reader() { UI::testAutomationHooks().dialogOpened = nullptr; }

  const std::vector<std::string>& texts() const { return s_texts; }

 private:
  static inline Platform::HeadlessBackend* s_screen = nullptr;
  static inline std::vector<std::string> s_texts;
};

using Texts = std::vector<std::string>;

}  // namespace

TEST(Messages, TellOfAnOverriddenResourceFolderOnce) {
  // A name that a template would fill.
  const TemporaryFolder folder;
  const std::string path = folder / "100%1";
  TestEditor editor;
  const Reader reader(editor);
  UI::diagnosticSink = nullptr;  // the folder has no layouts
  editor.instance.plugin().SetResourceOverridePath(path.c_str());
  ASSERT_TRUE(editor.open());
  EXPECT_EQ(
      reader.texts(),
      Texts{"Resource Directory: The resource directory is overridden, so resources will be loaded from "
            "\"" +
            path +
            "\" rather than from the resource bundle. To clear this, type \"resourcedir\" "
            "with no additional arguments into the plugin console, and press enter."});
  editor.close();
  ASSERT_TRUE(editor.open());
  EXPECT_EQ(reader.texts().size(), 1u);
  editor.instance.plugin().SetResourceOverridePath("");
}

TEST(Messages, TellOfMissingHelpWhileTheEditorIsOpen) {
  const TemporaryFolder folder;
  Platform::replaceFolder(Platform::Folder::kSystemData, folder.path());
  TestEditor editor;
  const Reader reader(editor);
  EXPECT_FALSE(editor.instance.plugin().OpenHelp({}, 0, nullptr));
  EXPECT_EQ(reader.texts(), Texts{});
  ASSERT_TRUE(editor.open());
  EXPECT_FALSE(editor.instance.plugin().OpenHelp({}, 0, nullptr));
  EXPECT_EQ(reader.texts(),
            Texts{"Help Not Found: The help file (" + (folder / "Quibron/Tarvo/Help/en_mac/index.html") +
                  ") was not found. Please reinstall Tarvo in order to access its help file."});
  Platform::replaceFolder(Platform::Folder::kSystemData, "");
}
