#include "Canvas/UI/Widgets/Files/FileExplorer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;
using UI::FileExplorer;

class FileExplorerTest : public testing::Test {
 protected:
  void open() { explorer.setRootPath(folder.path().c_str()); }
  String path(std::string_view name) const { return (folder / name).c_str(); }
  /// "+name" for an open folder, "-name" for a closed one, indented by the depth.
  std::vector<std::string> rows() const {
    std::vector<FileExplorer::Row> rows;
    explorer.buildRows(rows);
    std::vector<std::string> texts;
    for (const FileExplorer::Row& row : rows) {
      const char* const mark = !row.isFolder ? "" : row.expanded ? "+" : "-";
      texts.push_back(std::string(row.depth - 1, ' ') + mark + row.name.CStr());
    }
    return texts;
  }

  TemporaryFolder folder;
  FileExplorer explorer;
};

TEST_F(FileExplorerTest, ListsTheFilesOfTheWantedKind) {
  for (const char* name : {"b.xml", "A.xml", "c.txt", "a10.xml", "a9.xml", "D.XML", ".xml"})
    folder.write(name, "");
  open();
  EXPECT_THAT(rows(), ElementsAre("", "a9", "a10", "A", "b"));
  EXPECT_EQ(explorer.countFiles(), 5u);
  explorer.setFilters({});
  explorer.refresh(true);
  EXPECT_THAT(rows(), ElementsAre(".xml", "a9.xml", "a10.xml", "A.xml", "b.xml", "c.txt", "D.XML"));
}

TEST_F(FileExplorerTest, SortsNumbersByTheirValue) {
  // Each before the next.
  const std::vector<const char*> kOrder[] = {
      {"", "7", "007", "10", "Zeta", "alpha", "file9", "file10", "file10a"},
      {"1-2", "1-02", "1-10", "2"},
      {"\xC3\xA4", "Z", "z"},
      {"a9", "a.b"},
  };
  for (const auto& order : kOrder) {
    for (size_t i = 0; i < order.size(); ++i)
      for (size_t j = 0; j < order.size(); ++j)
        EXPECT_EQ(FileExplorer::naturalLess(order[i], order[j]), i < j) << order[i] << " " << order[j];
  }
}

TEST_F(FileExplorerTest, ShowsWhatIsOpen) {
  for (const char* name : {"b/deep/x.xml", "b/y.xml", "a/z.xml", "top.xml", "Zeta/none.txt"})
    folder.write(name, "");
  explorer.addPlace("Home", nullptr, nullptr);
  open();
  EXPECT_THAT(rows(), ElementsAre("Home", "-Zeta", "-a", "-b", "top"));
  EXPECT_TRUE(explorer.toggleExpanded(path("b")));
  EXPECT_FALSE(explorer.toggleExpanded(path("nothing")));
  EXPECT_THAT(rows(), ElementsAre("Home", "-Zeta", "-a", "+b", " -deep", " y", "top"));

  std::vector<String> changed;
  explorer.expandSubtree(path("b/"), false, changed);
  EXPECT_THAT(changed, ElementsAre(path("b/"), path("b/deep")));
  EXPECT_THAT(rows(), ElementsAre("Home", "-Zeta", "-a", "-b", "top"));

  explorer.expandToShow({path("b/deep/x.xml")});
  EXPECT_THAT(rows(), ElementsAre("Home", "-Zeta", "-a", "+b", " +deep", "  x", " y", "top"));
  std::vector<String> open;
  explorer.getExpandedPaths(open);
  EXPECT_THAT(open, ElementsAre(folder.path().c_str(), path("b"), path("b/deep")));
  explorer.refresh(false);
  EXPECT_THAT(rows(), ElementsAre("Home", "-Zeta", "-a", "-b", "top"));
  explorer.setExpandedPaths(open);
  EXPECT_THAT(rows(), ElementsAre("Home", "-Zeta", "-a", "+b", " +deep", "  x", " y", "top"));
}

TEST_F(FileExplorerTest, AnswersWhatThereIs) {
  for (const char* name : {"a/1.xml", "a/b/2.xml", "3.xml"}) folder.write(name, "");
  open();
  std::vector<String> texts{"old"};
  explorer.getTopFolderNames(texts);
  EXPECT_THAT(texts, ElementsAre("a"));
  explorer.getFileNamesInFolder("a", texts);
  EXPECT_THAT(texts, ElementsAre("1"));
  explorer.getFileNamesInFolder("b", texts);
  EXPECT_THAT(texts, IsEmpty());
  explorer.getFilePaths(texts, true);
  explorer.getFilePaths(texts, true);
  EXPECT_EQ(texts.size(), 6u);
  EXPECT_EQ(texts[0], path("a/b/2.xml"));
  explorer.getFilePaths(texts, false);
  EXPECT_THAT(texts, ElementsAre(path("3.xml")));

  // One folder is read again.
  folder.write("a/new.xml", "");
  folder.write("new.xml", "");
  explorer.refreshFiles(path("a/"));
  EXPECT_EQ(explorer.countFiles(), 4u);
  explorer.refreshFiles({});
  EXPECT_EQ(explorer.countFiles(), 5u);
}

TEST_F(FileExplorerTest, KnowsItsRoot) {
  EXPECT_EQ(explorer.getRootPath(), "");
  explorer.setRootPath("");
  EXPECT_THAT(rows(), IsEmpty());
  folder.write("Foo/a.xml", "");
  folder.write("foo/b.xml", "");
  explorer.setRootPath(path("Foo"));
  EXPECT_EQ(explorer.getRootPath(), path("Foo/"));
  folder.write("Foo/new.xml", "");
  explorer.setRootPath(path("Foo/"));
  explorer.setRootPath(path("FOO"));
  EXPECT_THAT(rows(), ElementsAre("a"));
  explorer.setRootPath(path("foo"));
  EXPECT_THAT(rows(), ElementsAre("b"));

  folder.write("foo/sub/c.xml", "");
  explorer.refresh(false);
  explorer.skipSubfolders = true;
  explorer.setRootPath(path("Foo"));
  EXPECT_THAT(rows(), ElementsAre("a", "new"));
  explorer.setRootPath("/");
  EXPECT_EQ(explorer.getRootPath(), "/");
  explorer.skipSubfolders = false;
  explorer.foldersOnly = true;
  explorer.setRootPath(folder.path().c_str());
  EXPECT_THAT(rows(), ElementsAre("-Foo", "-foo"));
}

TEST_F(FileExplorerTest, TakesNamesAsTheyAre) {
  for (const char* name :
       {"line\nbreak.xml", "\xFF\xFE.xml", " .xml", "a|b.xml", "%1.xml", "c:d.xml", "~.xml"})
    folder.write(name, "");
  folder.write("back\\slash.xml", "");
  folder.write("back\\slash folder/a.xml", "");
  open();
  std::vector<std::string> found = rows();
  std::sort(found.begin(), found.end());
  EXPECT_THAT(found, ElementsAre(" ", "%1", "a|b", "c:d", "line\nbreak", "~", "\xFF\xFE"));
}

TEST_F(FileExplorerTest, OutlivesWhatCantBeRead) {
  folder.write("gone/a.xml", "");
  folder.write("b.xml", "");
  fs::create_symlink("nowhere", folder / "broken");
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  open();
  fs::remove_all(folder / "gone");
  EXPECT_TRUE(explorer.toggleExpanded(path("gone")));
  EXPECT_TRUE(explorer.toggleExpanded(path("pipe")));
  EXPECT_THAT(rows(), ElementsAre("+gone", " a", "+pipe", "b"));
  fs::remove_all(folder.path());
  explorer.refresh(false);
  EXPECT_THAT(rows(), IsEmpty());
}

/// Links that lead back up would go on for ever.
TEST_F(FileExplorerTest, EndsInLoopsOfLinks) {
  folder.write("a.xml", "");
  fs::create_directory_symlink(".", folder / "loop");
  open();
  std::vector<String> changed;
  explorer.expandSubtree(path("loop"), true, changed);
  EXPECT_EQ(changed.size(), 9u);
  EXPECT_EQ(explorer.countFiles(), 10u);

  for (char name = 'b'; name < 'm'; ++name) fs::create_directory_symlink(".", folder / std::string(1, name));
  explorer.refresh(false);
  explorer.expandSubtree(path(""), true, changed);
  // No folder is added to more than 3000 rows.
  EXPECT_GT(rows().size(), 3000u);
  EXPECT_LT(rows().size(), 3010u);
}

TEST_F(FileExplorerTest, EndsAfterTenThousandNames) {
  folder.write("a/1.xml", "");
  for (int i = 0; i < 10'000; ++i) folder.write("b/" + std::to_string(i) + ".xml", "");
  folder.write("top.xml", "");
  open();
  std::vector<String> names;
  explorer.getFileNamesInFolder("a", names);
  EXPECT_EQ(names.size(), 1u);
  // Two folders and a file came before.
  explorer.getFileNamesInFolder("b", names);
  EXPECT_EQ(names.size(), 9'996u);
  EXPECT_THAT(rows(), ElementsAre("-a", "-b"));
}

TEST_F(FileExplorerTest, MakesFoldersWithNamesOfTheirOwn) {
  const auto create = [&](const checked_value<String>& name) {
    const checked_value<String> created = explorer.createFolder(folder.path().c_str(), name);
    EXPECT_TRUE(!created || fs::is_directory(created->CStr()));
    return created ? fs::path(created->CStr()).lexically_relative(folder.path()).string() : "none";
  };
  EXPECT_EQ(create({}), "New Folder");
  folder.write("New Folder 2", "a file");
  fs::create_symlink("nowhere", folder / "New Folder 3");
  EXPECT_EQ(create({}), "New Folder 4");
  EXPECT_EQ(create("own"), "own");
  for (const char* name : {"", ".", "..", "../up", "a/b", "a\\b"}) EXPECT_EQ(create(name), "none") << name;
  EXPECT_FALSE(explorer.createFolder(path("missing"), {}));
  EXPECT_FALSE(explorer.createFolder("", {}));
  EXPECT_EQ(folder.read("New Folder 2"), "a file");
  EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 5);
}

TEST_F(FileExplorerTest, FindsFreePathsForFiles) {
  const auto find = [&] { return explorer.makeUniqueFilePath(folder.path().c_str(), "New"); };
  EXPECT_EQ(find(), path("New.xml"));
  folder.write("New.xml", "");
  EXPECT_EQ(find(), path("New 2.xml"));
  explorer.setFilters({});
  EXPECT_EQ(find(), path("New"));
}

}  // namespace
