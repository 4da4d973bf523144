#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>

#include "Platform/Folders.h"
#include "plugin/FileChangeChecker.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/ResourceManager.h"
#include "tests/Support/TemporaryFolder.h"
#include "tests/plugin/TestEngine.h"
#include "tests/plugin/TestInstance.h"

namespace {

using Notices = std::vector<std::string>;
namespace fs = std::filesystem;

TEST(PluginFiles, LieInTheUsersFolder) {
  TestEngineScope engine;
  TemporaryFolder data;
  Platform::replaceFolder(Platform::Folder::kUserData, data / "100%1");
  TestInstance instance;
  const std::string folder = data / "100%1/Quibron/Tarvo/";
  EXPECT_STREQ(instance.plugin().GetProductDataFolder().CStr(), folder.c_str());
  EXPECT_TRUE(fs::is_directory(folder));
  EXPECT_STREQ(instance.plugin().GetHistoryFilePath().CStr(), (folder + "qBTarvo.hst").c_str());

  fs::remove_all(data / "100%1");
  data.write("100%1", "in the way");
  EXPECT_STREQ(instance.plugin().GetProductDataFolder().CStr(), folder.c_str());
  Platform::replaceFolder(Platform::Folder::kUserData, "");
}

TEST(PluginFiles, HelpAndItsLanguage) {
  TestEngineScope engine;
  TemporaryFolder data;
  Platform::replaceFolder(Platform::Folder::kSystemData, data.path());
  TestInstance instance;
  const std::string help = data / "Quibron/Tarvo/Help/en_mac/index.html";
  EXPECT_STREQ(instance.plugin().GetHelpFilePath().CStr(), help.c_str());
  EXPECT_FALSE(instance.plugin().OpenHelp({}, 0, nullptr));
  Platform::replaceFolder(Platform::Folder::kSystemData, "");

  Util::ConfigFile preferences("com.quibron.audioplugins.Tarvo");
  for (const auto& [system, stored, expected] :
       {std::array{"fr_CA.UTF-8", "", "fr"}, {"ko", "", "en"}, {"fr", "DE", "DE"}, {"fr", "pt", "en"}}) {
    setenv("LANGUAGE", system, 1);
    if (*stored != '\0') preferences.SetString("Lang", stored);
    EXPECT_STREQ(instance.plugin().GetLanguage().CStr(), expected) << system << ", " << stored;
    preferences.Remove("Lang");
  }
  unsetenv("LANGUAGE");
}

TEST(PluginFiles, AChangedResourceAsksTheHostForANewInstance) {
  TestEngineScope engine;
  TemporaryFolder folder;
  folder.write("reinstantiate.txt", "UI/a.txt\r\n\r\n\nUI/b.txt\n");
  const std::string watched = folder.write("UI/b.txt", "old");
  auto instance = std::make_unique<TestInstance>();
  TestInstance second, third;
  instance->plugin().SetResourceOverridePath(folder.path().c_str());
  EXPECT_STREQ(ResourceManager::Instance().GetOverrideFolder()->CStr(), (folder / "").c_str());

  TestInstance::pump(0.15);
  EXPECT_EQ(instance->notices, Notices{});
  fs::last_write_time(watched, fs::last_write_time(watched) + std::chrono::seconds(5));
  instance->onNotice = [&] { instance->destroy(); };  // such a host begins with the old one
  TestInstance::pump(0.25);
  EXPECT_EQ(instance->notices, Notices{"property 800523BB"});

  // An instance that still knows the old setting doesn't write it back.
  third.destroy();
  Util::ConfigFile preferences("com.quibron.audioplugins.Tarvo");
  EXPECT_STREQ(preferences.GetString("ResourceOverridePath", "").CStr(), folder.path().c_str());
  second.plugin().SetResourceOverridePath("");
  EXPECT_FALSE(ResourceManager::Instance().GetOverrideFolder());
  second.destroy();
  EXPECT_STREQ(preferences.GetString("ResourceOverridePath", "").CStr(), "");
}

TEST(PluginFiles, CheckerReportsEachChangeOnce) {
  TemporaryFolder folder;
  const std::string file = folder.write("a.txt", "old");
  auto checker = std::make_unique<UI::FileChangeChecker>(
      10, std::vector<String>{file.c_str(), (folder / "missing.txt").c_str()});
  int changes = 0;
  checker->fileChanged.connect([&](const String& path) {
    EXPECT_STREQ(path.CStr(), file.c_str());
    if (++changes == 3) checker.reset();
  });
  const auto expectAfter = [&](int expected) {
    TestInstance::pump(0.05);
    EXPECT_EQ(changes, expected);
  };
  folder.write("missing.txt", "too late");
  expectAfter(0);
  fs::last_write_time(file, fs::last_write_time(file) + std::chrono::seconds(5));
  expectAfter(1);
  fs::remove(file);
  expectAfter(2);
  folder.write("a.txt", "new");
  expectAfter(3);
}

TEST(PluginFiles, VersionText) {
  TestEngineScope engine;
  EXPECT_STREQ(TestInstance(44100, 1, 9).plugin().GetVersionString(false).CStr(),
               "v1.80.10.Linux64.Intel.AU");
  EXPECT_STREQ(TestInstance(44100, 1, 12).plugin().GetVersionString(true).CStr(),
               "v1.80.10\nLinux64.Intel.?");
}

}  // namespace
