/*
 * Pins the rules by which the path helpers rewrite, expand, split and compare paths, mostly as
 * tables of input and expected text. The fixture points HOME at a fixed folder and remembers the
 * current one, because expansion depends on both. Both belong to the whole process, so they are
 * put back for the tests that follow.
 */
#include "qBBase/Util/Path.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>

#include "tests/Support/PrintString.h"

namespace {

namespace Path = Util::Path;

struct Case {
  const char* path;
  String expected;
};

class PathTest : public testing::Test {
 protected:
  void SetUp() override {
    // Copied into a string at once, since the setenv below may invalidate the memory getenv
    // returned.
    m_home = getenv("HOME");
    setenv("HOME", "/home/u", 1);
  }
  void TearDown() override { setenv("HOME", m_home.c_str(), 1); }

  // Taken when the fixture is built, before a test body can change the current folder.
  String m_here = String(std::filesystem::current_path().string());

 private:
  std::string m_home;
};

TEST_F(PathTest, Normalizes) {
  // A ".." removes the name before it, stops at the root, and piles up at the start of a relative
  // path: "a/../../b" becomes "../b/". A "." stays, yet ".." reaches past it, so "/a/./../b" loses
  // both "." and "a".
  for (const Case& c : {Case{"", "/"},
                        {"a\\b\\", "a/b/"},
                        {"//server//share/", "//server/share/"},
                        {"/a/./b/../c", "/a/./c/"},
                        {"../x", "../x/"},
                        {"x/..", "/"},
                        {"///", "/"},
                        {".", "./"},
                        {"a//b", "a/b/"},
                        {"/a/b/c/../../d", "/a/d/"},
                        {"/../x", "/x/"},
                        {"../../x", "../../x/"},
                        {"/a/./../b", "/b/"},
                        {"a/../../b", "../b/"}}) {
    EXPECT_EQ(Path::Normalize(c.path), c.expected) << c.path;
  }
}

TEST_F(PathTest, MakesNativePaths) {
  // The native form drops the closing separator, except for the root, which would otherwise become
  // empty.
  for (const Case& c : {Case{"/a/b/", "/a/b"}, {"/", "/"}, {"", "/"}, {"a\\b", "a/b"}}) {
    EXPECT_EQ(Path::ToNative(c.path), c.expected) << c.path;
  }
}

TEST_F(PathTest, Expands) {
  // Only "~" alone or before a separator means the home folder; "~x" is an ordinary relative name.
  // Double separators survive, as expansion doesn't normalize, and blank text becomes empty.
  for (const Case& c : {Case{"~", "/home/u/"},
                        {"~/a//b", "/home/u/a//b"},
                        {"~\\a", "/home/u/a"},
                        {"   ", ""},
                        {"/x", "/x"},
                        {"\\x", "\\x"},
                        {"~x", m_here + "/~x"}}) {
    EXPECT_EQ(Path::ExpandHome(c.path), c.expected) << c.path;
  }
  EXPECT_EQ(String::ExpandedPath("~/a"), "/home/u/a");
  // A drive letter doesn't make a path absolute here, and the closing backslash already counts as
  // a separator.
  EXPECT_EQ(Path::WithTrailingSeparator("C:\\dir\\"), m_here + "/C:\\dir\\");
  EXPECT_EQ(Path::WithTrailingSeparator("/a"), "/a/");
  EXPECT_EQ(Path::WithTrailingSeparator(" "), "");
  EXPECT_EQ(Path::Concat("/a", "b"), "/ab");
  EXPECT_EQ(Path::ConcatFolder("~/", "b"), "/home/u/b/");

  // A home folder that is itself "/" must not lead to "//a"; the same goes for the current folder
  // below.
  setenv("HOME", "/", 1);
  EXPECT_EQ(Path::ExpandHome("~/a"), "/a");
  std::filesystem::current_path("/");
  EXPECT_EQ(Path::ExpandHome("a"), "/a");
  std::filesystem::current_path(m_here.CStr());
}

TEST_F(PathTest, FindsTheParent) {
  // The parent is found in the text alone: "/a/b/../c" keeps its "..".
  for (const Case& c : {Case{"", ""},
                        {"/", "/"},
                        {"/a", "/"},
                        {"/a/b/", "/a/"},
                        {"/a/b/../c", "/a/b/../"},
                        {"~/x", "/home/u/"},
                        {"x", m_here + "/./"},
                        {"C:/x", m_here + "/C:/"}}) {
    EXPECT_EQ(Path::GetParentFolder(c.path), c.expected) << c.path;
  }
  // Unlike GetParentFolder, this gives nothing for the root and adds no "./" for a bare name.
  EXPECT_EQ(Path::GetContainingFolder("/"), "");
  EXPECT_EQ(Path::GetContainingFolder("x"), m_here + "/");
}

TEST_F(PathTest, TakesNamesApart) {
  // The last dot of the last component splits off the extension. So the dot in "/a.b/c/" doesn't
  // count, and ".profile" is all extension with an empty stem.
  struct {
    const char* path;
    const char* name;
    const char* stem;
    const char* extension;
    const char* withoutExtension;
  } cases[] = {{"/a/b.tar.gz", "b.tar.gz", "b.tar", "gz", "/a/b.tar"},
               {"/a.b/c/", "c", "c", "", "/a.b/c"},
               {"name.", "name.", "name", "", "name"},
               {".profile", ".profile", "", "profile", ""},
               {"C:x.txt", "x.txt", "x", "txt", "C:x"},
               {"a\\b.c", "b.c", "b", "c", "a\\b"},
               {"/", "", "", "", ""}};
  for (const auto& c : cases) {
    EXPECT_EQ(Path::GetFileName(c.path), c.name);
    EXPECT_EQ(Path::GetFileNameWithoutExtension(c.path), c.stem);
    EXPECT_EQ(Path::GetExtension(c.path), c.extension);
    EXPECT_EQ(Path::RemoveExtension(c.path), c.withoutExtension);
  }
  EXPECT_EQ(Path::GetDisplayName("//"), "/");
  EXPECT_EQ(Path::GetDisplayName("."), "");
  EXPECT_EQ(Path::GetDisplayName("/a/b/"), "b");
  EXPECT_EQ(Path::ToURLString("/a b/\xC3\xA9#?.html"), "file:///a%20b/%C3%A9%23%3F.html");
}

TEST_F(PathTest, Compares) {
  for (const char* root : {"", ".", "./", "/", "//", "\\"}) EXPECT_TRUE(Path::IsRoot(root)) << root;
  EXPECT_FALSE(Path::IsRoot("/."));
  // Empty text counts as the root, hence not as relative, whereas "~/a" is judged before any
  // expansion.
  EXPECT_FALSE(Path::IsRelative(""));
  EXPECT_FALSE(Path::IsRelative("\\a"));
  EXPECT_TRUE(Path::IsRelative("~/a"));
  // Comparison ignores case and a closing separator, so "/A" and "/a" are equal and neither is
  // less.
  EXPECT_TRUE(Path::IsSame("/A/b/", "/a/B"));
  EXPECT_TRUE(Path::Less("/a", "/B"));
  EXPECT_FALSE(Path::Less("/A", "/a"));
  EXPECT_TRUE(Path::LessOrEqual("/A", "/a"));
}

}  // namespace
