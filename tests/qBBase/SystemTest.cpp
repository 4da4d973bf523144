#include "qBBase/Util/System.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "Platform/Bundle.h"
#include "qBBase/Util/Clipboard.h"
#include "qBBase/Util/DynamicLibrary.h"
#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

namespace fs = std::filesystem;

/// Puts a program in the place of the desktop's opener that writes down what it was asked for.
class OpenTest : public testing::Test {
 protected:
  void SetUp() override {
    m_path = getenv("PATH");
    const std::string program =
        m_folder.write("xdg-open", "#!/bin/sh\nprintf '%s' \"$1\" > \"$0.new\"\nmv \"$0.new\" \"$0.log\"\n");
    chmod(program.c_str(), 0755);
    setenv("PATH", (m_folder.path().string() + ":" + m_path).c_str(), 1);
  }
  void TearDown() override { setenv("PATH", m_path.c_str(), 1); }

  std::string opened() const {
    for (int i = 0; i < 1000 && !fs::exists(m_folder / "xdg-open.log"); ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    const std::string address = m_folder.read("xdg-open.log");
    fs::remove(m_folder / "xdg-open.log");
    return address;
  }

  TemporaryFolder m_folder;
  std::string m_path;
};

TEST_F(OpenTest, OpensAddressesAndFiles) {
  EXPECT_TRUE(Util::OpenURL("https://x.test/a b c?q=%;$(id)", false));
  EXPECT_EQ(opened(), "https://x.test/a%20b%20c?q=%;$(id)");
  EXPECT_TRUE(Util::OpenURL("~/a b#c/", true));
  EXPECT_EQ(opened(), std::string(getenv("HOME")) + "/a b#c");
  EXPECT_FALSE(Util::OpenURL("", false));
  setenv("PATH", "/nowhere", 1);
  EXPECT_FALSE(Util::OpenURL("https://x.test", false));
}

TEST_F(OpenTest, OpensThePageOfTheTable) {
  const Util::HelpPage table[] = {{1, "Input Level.html"}, {2, "#Output"}, {1, "second"}};
  struct Case {
    checked_value<unsigned> id;
    std::string expected;
  };
  for (const Case& c : {Case{1u, "file:///My%20%23%25Help?page=pages/input%20level.html"},
                        {2u, "file:///My%20%23%25Help#output"},
                        {3u, "file:///My%20%23%25Help"},
                        {{}, "file:///My%20%23%25Help"}}) {
    EXPECT_TRUE(Util::OpenHelpPage(nullptr, "/My #%Help", c.id, 3, table));
    EXPECT_EQ(opened(), c.expected);
  }
}

TEST(SystemTest, KnowsItsSurroundings) {
  // No bundle holds the test program, so the answer is its folder.
  const String program = fs::read_symlink("/proc/self/exe").c_str();
  EXPECT_EQ(Util::GetPluginBundlePath(true) + "tests_qBBase", program);
  EXPECT_EQ(Util::GetHostApplicationName(), "tests_qBBase");
  EXPECT_TRUE(Util::GetOSVersionString().StartsWith("Linux "));
  EXPECT_GE(Util::GetProcessorCount(), 1);
  const String data = (std::string(getenv("XDG_DATA_HOME")) + "/").c_str();
  EXPECT_EQ(Util::GetUserApplicationSupportFolder(), data);
  EXPECT_EQ(Util::GetFontFolders(),
            (std::vector<String>{"/usr/local/share/fonts/", "/usr/share/fonts/", data + "fonts/"}));
}

TEST(SystemTest, FindsPackages) {
  TemporaryFolder folder;
  folder.write("x.bundle/Contents/Resources/r", "");
  const std::string library = folder.write("x.bundle/Contents/Linux/x.so", "");
  EXPECT_EQ(Platform::enclosingPackage(library), folder / "x.bundle");
  EXPECT_EQ(Platform::enclosingPackage(folder / "other/x.so"), "");
  EXPECT_EQ(Platform::packageLibrary(folder / "x.bundle"), library);
  folder.write("x.bundle/Contents/Linux/y.so", "");
  EXPECT_EQ(Platform::packageLibrary(folder / "x.bundle"), "");
}

TEST(DynamicLibraryTest, FindsFunctions) {
  using Util::DynamicLibrary;
  EXPECT_FALSE(DynamicLibrary("", DynamicLibrary::Form::kPlain).Load());
  EXPECT_FALSE(DynamicLibrary("", DynamicLibrary::Form::kBundle).Load());
  TemporaryFolder folder;
  fs::create_symlink(Platform::imagePath(reinterpret_cast<const void*>(&Platform::imagePath)),
                     folder / "only.so");
  for (const auto& [path, form] : {std::pair(folder / "only.so", DynamicLibrary::Form::kPlain),
                                   {folder.path().string(), DynamicLibrary::Form::kBundle}}) {
    DynamicLibrary library(path.c_str(), form);
    EXPECT_EQ(library.GetFunction("PlatformRunMainLoop"), nullptr);
    EXPECT_TRUE(library.Load());
    EXPECT_NE(library.GetFunction("PlatformRunMainLoop"), nullptr);
    EXPECT_EQ(library.GetFunction("noSuchFunction"), nullptr);
    library.Unload();
    EXPECT_FALSE(library.IsLoaded());
  }
}

TEST(ClipboardTest, HoldsValueAndText) {
  using Util::Clipboard;
  const uint32_t format = Clipboard::RegisterFormat("Value", 0x71424153);
  const std::vector<uint8_t> value = {0, 0, 0, 63};
  std::vector<uint8_t> read = {9};
  Clipboard::SetData(nullptr, format, value, "0.50000");
  Clipboard::SetData(nullptr, {}, value, "");
  Clipboard::SetData(nullptr, format, {}, "");
  EXPECT_TRUE(Clipboard::HasData(format));
  EXPECT_EQ(Clipboard::GetText(nullptr, 3), "0.50000");
  Clipboard::GetData(nullptr, format, read, 3);
  EXPECT_EQ(read, std::vector<uint8_t>{9});
  Clipboard::GetData(nullptr, format, read, 4);
  EXPECT_EQ(read, value);
  Clipboard::SetData(nullptr, {}, {}, "text");
  EXPECT_FALSE(Clipboard::HasData(format));
  EXPECT_EQ(Clipboard::GetText(nullptr, 0), "text");
}

}  // namespace
