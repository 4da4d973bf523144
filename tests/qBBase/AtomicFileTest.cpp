/*
 * Checks that a file is replaced as a whole on Commit and otherwise keeps its old content. The
 * tests write in a temporary folder, then compare the content, the permissions and the list of
 * names, which would reveal leftover temporary files.
 */
#include "qBBase/Util/AtomicFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <string_view>
#include <vector>

#include "tests/Support/FullDisk.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

using testing::UnorderedElementsAre;
namespace fs = std::filesystem;

std::vector<uint8_t> bytes(std::string_view text) {
  return {text.begin(), text.end()};
}

std::vector<std::string> namesIn(const TemporaryFolder& folder) {
  std::vector<std::string> names;
  // The order of directory entries is unspecified, so callers compare the names without regard to
  // it.
  for (const auto& entry : fs::directory_iterator(folder.path())) names.push_back(entry.path().filename());
  return names;
}

TEST(AtomicFileTest, ReplacesTheFileOnlyWhenCommitted) {
  const TemporaryFolder folder;
  const std::string path = folder.write("old.txt", "old");
  // A recognisable set of rights, which the replaced file must still have at the end.
  fs::permissions(path, fs::perms::owner_read | fs::perms::owner_write | fs::perms::group_read);
  fs::create_symlink("old.txt", folder / "link.txt");
  {
    // Goes out of scope without Commit, so its text must vanish.
    Util::AtomicFile dropped(path.c_str());
    ASSERT_TRUE(dropped && dropped.Write(bytes("dropped")));
  }
  EXPECT_EQ(folder.read("old.txt"), "old");

  // Writing through the link has to replace the file it points to and leave the link a link.
  Util::AtomicFile file((folder / "link.txt").c_str());
  ASSERT_TRUE(file && file.Write(bytes("new ")) && file.Write(bytes("text")));
  EXPECT_EQ(folder.read("old.txt"), "old");
  EXPECT_TRUE(file.Commit());
  EXPECT_EQ(folder.read("old.txt"), "new text");
  EXPECT_TRUE(fs::is_symlink(folder / "link.txt"));
  EXPECT_EQ(fs::status(path).permissions(),
            fs::perms::owner_read | fs::perms::owner_write | fs::perms::group_read);
  EXPECT_THAT(namesIn(folder), UnorderedElementsAre("old.txt", "link.txt"));
}

TEST(AtomicFileTest, AFailedWriteLeavesTheOldFile) {
  const TemporaryFolder folder;
  const std::string path = folder.write("old.txt", "old");
  {
    // Declared before the file and so destroyed after it: the cleanup also runs while the disk is
    // full.
    const FullDisk disk;
    Util::AtomicFile file(path.c_str());
    EXPECT_FALSE(file.Write(std::vector<uint8_t>(2000)));
  }
  EXPECT_EQ(folder.read("old.txt"), "old");
  EXPECT_THAT(namesIn(folder), UnorderedElementsAre("old.txt"));
}

TEST(AtomicFileTest, SaysWhereNoFileCanBeWritten) {
  const TemporaryFolder folder;
  // An empty path, an existing folder, and a file in a folder that doesn't exist.
  for (const std::string& path : {std::string(), folder.path().string(), folder / "missing/file.txt"}) {
    EXPECT_FALSE(Util::AtomicFile(path.c_str())) << path;
  }
}

}  // namespace
