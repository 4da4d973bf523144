#include "Platform/Files/TrustedPath.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "tests/Support/TemporaryFolder.h"

namespace {

namespace fs = std::filesystem;

TEST(TrustedPathTest, RefusesWhatOthersCanChange) {
  const TemporaryFolder folder;
  const std::string file = folder.write("outer/inner/library.so", "");
  struct {
    const char* name;
    unsigned permissions;
    bool trusted;
  } cases[] = {
      {"outer/inner/library.so", 0755, true},
      {"outer/inner/library.so", 0775, false},
      {"outer/inner/library.so", 0757, false},
      {"outer/inner", 0777, false},
      {"outer", 0770, false},
      {"outer", 01777, true},
  };
  for (const auto& c : cases) {
    for (const char* name : {"outer", "outer/inner", "outer/inner/library.so"}) {
      fs::permissions(folder / name, fs::perms(0755));
    }
    fs::permissions(folder / c.name, fs::perms(c.permissions));
    EXPECT_EQ(Platform::trustedPath(file), c.trusted ? fs::canonical(file).string() : "")
        << c.name << ' ' << std::oct << c.permissions;
  }
  EXPECT_EQ(Platform::trustedPath(folder / "missing"), "");
  EXPECT_EQ(Platform::trustedPath(""), "");
}

TEST(TrustedPathTest, JudgesWhereALinkLeads) {
  const TemporaryFolder folder;
  const std::string file = folder.write("open/library.so", "");
  fs::create_symlink(file, folder / "link.so");
  fs::permissions(file, fs::perms(0755));
  fs::permissions(folder / "open", fs::perms(0755));
  EXPECT_EQ(Platform::trustedPath(folder / "link.so"), fs::canonical(file));
  fs::permissions(folder / "open", fs::perms(0777));
  EXPECT_EQ(Platform::trustedPath(folder / "link.so"), "");
}

TEST(TrustedPathTest, RefusesFilesOfOtherUsers) {
  if (geteuid() != 0) GTEST_SKIP() << "Only root can give a file away.";
  const TemporaryFolder folder;
  const std::string file = folder.write("library.so", "");
  ASSERT_EQ(chown(file.c_str(), 12345, 0), 0);
  EXPECT_EQ(Platform::trustedPath(file), "");
}

}  // namespace
