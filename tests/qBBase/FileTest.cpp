#include "qBBase/Util/File.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <filesystem>
#include <functional>
#include <string>

#include "Platform/Folders.h"
#include "qBBase/Util/Dir.h"
#include "qBBase/Util/Exception.h"
#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

namespace fs = std::filesystem;
using Util::Dir;
using Util::File;
using Util::Exception::FileIO;

void expectFailure(uint32_t code, const String& message, const std::function<void()>& action) {
  try {
    action();
    ADD_FAILURE() << "no exception; expected " << message.CStr();
  } catch (const FileIO& error) {
    EXPECT_EQ(error.GetErrorCode(), code);
    EXPECT_EQ(error.GetMessage(), message);
  }
}

class FileTest : public testing::Test {
 protected:
  File file(std::string_view name) const { return File((m_folder / name).c_str()); }

  TemporaryFolder m_folder;
};

TEST_F(FileTest, OpensInTheWantedMode) {
  struct Case {
    uint32_t flags;
    const char* afterwards;  // the file held "old"; "N" is written if that is possible
  };
  for (const Case& c : {Case{0, "old"},
                        {File::kRead, "old"},
                        {File::kWrite, "N"},
                        {File::kWrite | File::kAppend, "oldN"},
                        {File::kAppend, "oldN"},
                        {File::kRead | File::kWrite, "Nld"},
                        {File::kRead | File::kReadWrite | File::kText, "Nld"},
                        {File::kRead | File::kAppend, "oldN"},
                        {File::kRead | File::kWrite | File::kTruncate, "N"},
                        {File::kReadWrite, "N"}}) {
    File f(m_folder.write("modes", "old").c_str());
    f.Open(c.flags);
    if (c.flags & ~File::kRead) f.Write("N", 1);
    f.Close();
    EXPECT_EQ(m_folder.read("modes"), c.afterwards) << "flags " << c.flags;
  }
  expectFailure(1, "Error opening file", [&] { file("missing").Open(File::kRead); });
  expectFailure(1, "Error opening file", [&] { file("modes").Open(File::kWrite | File::kCreateNew); });
}

TEST_F(FileTest, ReportsReadsPastTheEnd) {
  File f(m_folder.write("ten", "0123456789").c_str());
  char buffer[10] = {};
  f.Read(buffer, 0);
  EXPECT_FALSE(f.GetBytesRemaining());
  expectFailure(2, "Attempt to read 3 bytes when not open", [&] { f.Read(buffer, 3); });
  for (uint32_t text : {0u, File::kText}) {
    f.Open(File::kRead | text);
    f.Seek(6);
    EXPECT_EQ(*f.GetBytesRemaining(), 4u);
    expectFailure(2, "Attempt to read 10 bytes, only read 4 bytes", [&] { f.Read(buffer, 10); });
    EXPECT_TRUE(f.AtEnd());
    EXPECT_EQ(std::string(buffer, 4), "6789");
    f.Seek(20);
    EXPECT_EQ(*f.GetBytesRemaining(), 0u);
    EXPECT_TRUE(f.ReadRemaining().empty());
    f.Close();
  }
}

TEST_F(FileTest, ReportsAFullDisk) {
  File full("/dev/full");
  full.Open(File::kRead | File::kWrite);
  full.Write("x", 1);
  expectFailure(4, "Close failed", [&] { full.Close(); });
  EXPECT_FALSE(full.IsOpen());
}

TEST_F(FileTest, MovesItsState) {
  File f(m_folder.write("a", "text").c_str());
  f.Open(File::kRead);
  File g(std::move(f));
  EXPECT_TRUE(!f.IsOpen() && f.GetPath().IsEmpty());
  EXPECT_EQ(g.ReadRemaining().size(), 4u);
  EXPECT_FALSE(File("").Exists());
}

TEST_F(FileTest, RenamesAndReplaces) {
  m_folder.write("new", "new");
  m_folder.write("old", "old");
  expectFailure(6, "Rename failed", [&] { file("new").RenameNoReplace((m_folder / "old").c_str()); });
  EXPECT_EQ(m_folder.read("old"), "old");
  file("new").Rename((m_folder / "old").c_str());
  EXPECT_EQ(m_folder.read("old"), "new");
  EXPECT_FALSE(file("new").Exists());
  file("old").Rename((m_folder / "old").c_str());
  EXPECT_EQ(m_folder.read("old"), "new");
  file("old").RenameNoReplace((m_folder / "free").c_str());
  EXPECT_EQ(m_folder.read("free"), "new");
  expectFailure(6, "Rename failed", [&] { file("old").Rename((m_folder / "x").c_str()); });

  m_folder.write("folder/inside", "kept");
  file("folder").Rename((m_folder / "moved").c_str());
  EXPECT_EQ(m_folder.read("moved/inside"), "kept");
}

TEST_F(FileTest, Copies) {
  const std::string source = m_folder.write("source", "data");
  chmod(source.c_str(), 0640);
  const bool hasAttributes = setxattr(source.c_str(), "user.note", "x", 1, 0) == 0;
  m_folder.write("target", "old");
  file("source").Copy(file("target"), 2);
  EXPECT_EQ(m_folder.read("target"), "old");
  expectFailure(6, "CopyFile failed", [&] { file("source").Copy(file("target"), 1); });
  EXPECT_EQ(m_folder.read("target"), "old");
  file("source").Copy(file("target"), 0);
  file("source").Copy(file("second"), 1);
  file("source").Copy(file("source"), 0);
  for (const char* name : {"source", "target", "second"}) {
    EXPECT_EQ(m_folder.read(name), "data") << name;
    struct stat status;
    ASSERT_EQ(stat((m_folder / name).c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0640u) << name;
    char value;
    const ssize_t size = getxattr((m_folder / name).c_str(), "user.note", &value, 1);
    EXPECT_EQ(size == 1, hasAttributes) << name;
  }
  expectFailure(6, "CopyFile failed", [&] { file("missing").Copy(file("target"), 0); });
  EXPECT_EQ(std::distance(fs::directory_iterator(m_folder.path()), {}), 3);
}

TEST_F(FileTest, Removes) {
  file("missing").Remove(false);
  expectFailure(5, "Remove failed", [&] { file("missing").Remove(true); });
  m_folder.write("there", "");
  file("there").Remove(true);
  EXPECT_FALSE(file("there").Exists());
}

TEST_F(FileTest, MovesToTheTrash) {
  TemporaryFolder home;
  Platform::replaceFolder(Platform::Folder::kUserData, home.path());
  for (const char* content : {"first", "second"}) {
    m_folder.write("50% off.txt", content);
    file("50% off.txt").MoveToTrash();
    EXPECT_FALSE(file("50% off.txt").Exists());
  }
  m_folder.write("folder/inside", "x");
  file("folder/").MoveToTrash();
  expectFailure(5, "Moving to the trash failed: No such file or directory",
                [&] { file("gone").MoveToTrash(); });
  EXPECT_THROW(File("").MoveToTrash(), FileIO);
  Platform::replaceFolder(Platform::Folder::kUserData, "");

  EXPECT_EQ(home.read("Trash/files/50% off.txt"), "first");
  EXPECT_EQ(home.read("Trash/files/50% off 2.txt"), "second");
  EXPECT_EQ(home.read("Trash/files/folder/inside"), "x");
  const std::string info = home.read("Trash/info/50% off 2.txt.trashinfo");
  const std::string path = fs::canonical(m_folder.path()).string() + "/50%25%20off.txt";
  EXPECT_EQ(info.substr(0, info.find("DeletionDate=")), "[Trash Info]\nPath=" + path + "\n");
  EXPECT_EQ(std::distance(fs::directory_iterator(home / "Trash/info"), {}), 3);
}

/// Names may have 255 bytes, and the information about an item needs ten of them.
TEST_F(FileTest, LongNamesAndALinkedTrashWork) {
  TemporaryFolder home;
  fs::create_directory(home / "elsewhere");
  fs::create_symlink("elsewhere", home / "Trash");
  Platform::replaceFolder(Platform::Folder::kUserData, home.path());
  std::string name;
  for (int i = 0; i < 83; ++i) name += "音";
  for (const std::string extension : {".txt", ".txt", "..音"}) {
    m_folder.write(name + extension, extension);
    file((name + extension).c_str()).MoveToTrash();
  }
  Platform::replaceFolder(Platform::Folder::kUserData, "");

  const auto characters = [&](int count) { return name.substr(0, 3 * count); };
  EXPECT_EQ(home.read("elsewhere/files/" + characters(80) + ".txt"), ".txt");
  EXPECT_EQ(home.read("elsewhere/files/" + characters(79) + " 2.txt"), ".txt");
  EXPECT_EQ(home.read("elsewhere/files/" + characters(80) + ".音"), "..音");
  const std::string info = home.read("elsewhere/info/" + characters(80) + ".txt.trashinfo");
  EXPECT_NE(info.find("%9F%B3.txt\nDeletionDate="), info.npos);
}

TEST_F(FileTest, AnotherVolumeHasItsOwnTrash) {
  const auto volumeOf = [](const char* path) {
    struct stat status = {};
    stat(path, &status);
    return status.st_dev;
  };
  const bool isVolume = volumeOf("/dev/shm") != volumeOf("/dev");
  if (!isVolume || access("/dev/shm", W_OK) != 0 ||
      volumeOf("/dev/shm") == volumeOf(m_folder.path().c_str())) {
    GTEST_SKIP() << "there is no other volume to write to";
  }
  TemporaryFolder other("/dev/shm");
  const std::string name = other.path().filename().string() + ".txt";
  File(other.write(name, "x").c_str()).MoveToTrash();
  const fs::path trash = "/dev/shm/.Trash-" + std::to_string(getuid());
  EXPECT_TRUE(fs::remove(trash / "files" / name));
  std::string info;
  std::ifstream stream(trash / "info" / (name + ".trashinfo"));
  std::getline(stream, info);
  std::getline(stream, info);
  EXPECT_EQ(info, "Path=" + other.path().filename().string() + "/" + name);
  fs::remove(trash / "info" / (name + ".trashinfo"));
  std::error_code notEmpty;
  for (const char* part : {"files", "info", ""}) fs::remove(trash / part, notEmpty);
}

using DirTest = FileTest;

TEST_F(DirTest, Exists) {
  const std::string name = m_folder.write("file", "");
  EXPECT_FALSE(Dir("").Exists());
  EXPECT_FALSE(Dir(name.c_str()).Exists());
  EXPECT_TRUE(Dir("/").Exists());
  EXPECT_TRUE(Dir("/tmp").Exists());
  EXPECT_TRUE(Dir("/tmp/").Exists());
}

TEST_F(DirTest, CreatesRenamesAndRemoves) {
  const String top = (m_folder / "a").c_str();
  Dir deep(top + "/b/c/");
  expectFailure(3, "mkdir() failed with -1/2", [&] { deep.Create(false); });
  EXPECT_TRUE(deep.Create(true));
  EXPECT_TRUE(deep.Create(true));
  EXPECT_FALSE(deep.Create(false));
  expectFailure(3, "Create() called on invalid path", [] { Dir("relative/x").Create(true); });
  m_folder.write("file", "");
  expectFailure(3, "mkdir() failed with -1/20", [&] { Dir((m_folder / "file/x/y").c_str()).Create(true); });
  expectFailure(5, "rmdir() failed", [&] { Dir(top).Remove(); });
  deep.Rename(top + "/b/d");
  EXPECT_EQ(deep.GetPath(), top + "/b/d");
  EXPECT_TRUE(deep.Exists());
  deep.Remove();
  deep.Remove();
  EXPECT_FALSE(deep.Exists());
  expectFailure(6, "rename() failed", [&] { deep.Rename(top + "/x"); });

  EXPECT_TRUE(Dir("~/made/here").Create(true));
  EXPECT_TRUE(fs::is_directory(std::string(getenv("HOME")) + "/made/here"));
}

TEST_F(DirTest, Lists) {
  for (const char* name : {"a.wav", "B.Wav", ".hidden", "abc", "xb*"}) m_folder.write(name, "");
  m_folder.write("Sub.wav/x", "");
  m_folder.write("Sub.wav\\x", "");  // no path reaches this one
  fs::create_symlink("nowhere", m_folder / "dangling");
  const String path = (m_folder.path().string() + "/").c_str();
  using Names = std::vector<String>;
  struct Case {
    const char* pattern;
    Names files;
    Names all;
  };
  for (const Case& c : {Case{"*.WAV", {"B.Wav", "a.wav"}, {"B.Wav", "Sub.wav", "a.wav"}},
                        {"ab", {"abc"}, {"abc"}},
                        {"x*b*", {"xb*"}, {"xb*"}},
                        {"",
                         {".hidden", "B.Wav", "a.wav", "abc", "xb*"},
                         {".hidden", "B.Wav", "Sub.wav", "a.wav", "abc", "xb*"}}}) {
    Names names{"old"};
    Dir(path).ListFiles(names, c.pattern, false, false);
    EXPECT_EQ(names, c.files) << c.pattern;
    Dir::ListFiles(path, names, c.pattern, false, true);
    EXPECT_EQ(names, c.all) << c.pattern;
  }
  Names names{"b", "Z"};
  Dir(path).ListFolders(names, "", true);
  EXPECT_EQ(names, (Names{"Sub.wav", "Z", "b"}));
  Dir(path + "none/").ListFolders(names, "", false);
  EXPECT_TRUE(names.empty());
}

}  // namespace
