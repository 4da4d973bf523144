/*
 * Checks how ResourceManager reads a bundle's resource file, refuses damaged ones, and lets files
 * of an override folder take precedence. The helpers build such files byte by byte: entries of
 * name, zero byte, offset and size, closed by an empty name, then the data. Offsets count from the
 * start of the file, so a test must know the directory's length.
 */
#include "qBBase/Util/ResourceManager.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;

// Copies the number's bytes in the machine's own order.
std::string number(uint32_t value) {
  return {reinterpret_cast<const char*>(&value), sizeof(value)};
}

// Takes the length of the name plus 9 bytes: the zero byte and two numbers of 4.
std::string entry(const std::string& name, uint32_t offset, uint32_t size) {
  return name + '\0' + number(offset) + number(size);
}

std::string text(std::pair<const uint8_t*, uint32_t> resource) {
  return {reinterpret_cast<const char*>(resource.first), resource.second};
}

class ResourceManagerTest : public testing::Test {
 protected:
  bool load(const std::string& content) {
    m_bundle.write("Contents/Resources/resources.resembed", content);
    return m_store.Load(folder(m_bundle));
  }
  static String folder(const TemporaryFolder& folder) { return folder.path().c_str(); }

  TemporaryFolder m_bundle;
  ResourceManager m_store;
};

TEST_F(ResourceManagerTest, ServesWhatIsSound) {
  // Two entries of one name, of which the later one counts, and three that reach past the end of the file.
  const std::string directory = entry("a", 0, 1) + entry("UI/b", 72, 2) + entry("a", 74, 3) +
                                entry("past", 74, 4) + entry("far", 0xFFFFFFFF, 2) +
                                entry("wrap", 4, 0xFFFFFFFF) + '\0';
  ASSERT_EQ(directory.size(), 72u);
  EXPECT_EQ(m_store.GetResourceData("a").first, nullptr);
  ASSERT_TRUE(load(directory + "BBAAA"));
  EXPECT_EQ(text(m_store.GetResourceData("a")), "AAA");
  EXPECT_EQ(text(m_store.GetResourceData("UI/b")), "BB");
  for (const char* name : {"", "A", "past", "far", "wrap"}) {
    EXPECT_EQ(m_store.GetResourceData(name), (std::pair<const uint8_t*, uint32_t>())) << name;
  }
  const auto entries = m_store.GetDirectory();
  ASSERT_EQ(entries.size(), 2u);
  EXPECT_EQ(entries[0].name, "UI/b");
  EXPECT_EQ(entries[1].offset, 74u);

  // The file is never read again.
  const uint8_t* data = m_store.GetResourceData("a").first;
  fs::remove_all(m_bundle.path());
  // After a successful load, further calls succeed without looking at the folder, and pointers
  // handed out earlier stay the same.
  EXPECT_TRUE(m_store.Load("/elsewhere/"));
  EXPECT_EQ(m_store.GetResourceData("a").first, data);
}

TEST_F(ResourceManagerTest, RefusesDamagedFiles) {
  EXPECT_FALSE(m_store.Load(folder(m_bundle)));
  // In turn: an empty file, a name without its zero byte, an entry without numbers, a missing
  // terminator, an unfinished second name, and a number cut short by one byte.
  for (const std::string& content : {""s, "name"s, "name\0"s, entry("name", 0, 1), entry("name", 0, 1) + "x",
                                     entry("n", 0, 1).substr(0, 9)}) {
    EXPECT_FALSE(load(content)) << testing::PrintToString(content);
    EXPECT_EQ(m_store.GetResourceData("name").first, nullptr);
  }
  m_bundle.write("Contents/Resources/resources.resembed", "");
  // One byte above the accepted size. Growing the file fills it with zeros, so at exactly
  // 100,000,000 bytes it reads as a directory that ends at once.
  fs::resize_file(m_bundle / "Contents/Resources/resources.resembed", 100'000'001);
  EXPECT_FALSE(m_store.Load(folder(m_bundle)));
  fs::resize_file(m_bundle / "Contents/Resources/resources.resembed", 100'000'000);
  // This place is tried before Contents/Resources, and an unreadable entry there fails the load
  // instead of falling back.
  fs::create_directories(m_bundle / "Resources/resources.resembed");  // exists, but can't be read
  EXPECT_FALSE(m_store.Load(folder(m_bundle)));
  fs::remove_all(m_bundle / "Resources");
  EXPECT_TRUE(m_store.Load(folder(m_bundle)));
  EXPECT_TRUE(m_store.GetDirectory().empty());
}

TEST_F(ResourceManagerTest, AFileOfTheOverrideFolderComesFirst) {
  // The entry takes 10 bytes and the terminator one, so the data starts at 11.
  ASSERT_TRUE(load(entry("a", 11, 8) + '\0' + "embedded"));
  TemporaryFolder first, second;
  // Sets the file's times explicitly, because two quick writes might otherwise carry the same time
  // and the change would go unseen.
  auto writeAt = [](const TemporaryFolder& folder, const char* content, time_t time, long nanoseconds = 0) {
    const std::string file = folder.write("a", content);
    const timespec times[2] = {{time, nanoseconds}, {time, nanoseconds}};
    ASSERT_EQ(utimensat(AT_FDCWD, file.c_str(), times, 0), 0);
  };
  m_store.SetOverrideFolder(folder(first));
  EXPECT_EQ(text(m_store.GetResourceData("a")), "embedded");
  writeAt(first, "one", 1000);
  const auto old = m_store.GetResourceData("a");
  EXPECT_EQ(text(old), "one");
  // An unchanged file is served from the copy already in memory.
  EXPECT_EQ(m_store.GetResourceData("a").first, old.first);
  writeAt(first, "changed", 2000);
  EXPECT_EQ(text(m_store.GetResourceData("a")), "changed");
  // Only 4 ms later, within the same second, so comparing whole seconds would miss the change.
  writeAt(first, "changed soon", 2000, 4'000'000);
  EXPECT_EQ(text(m_store.GetResourceData("a")), "changed soon");
  // Data handed out earlier stays readable after a newer version has replaced it.
  EXPECT_EQ(text(old), "one");

  // This file is 4 ms older than the last one served, so looking only for newer files would not be
  // enough.
  writeAt(second, "two", 2000);
  m_store.SetOverrideFolder(folder(second));
  EXPECT_EQ(text(m_store.GetResourceData("a")), "two");
  // An empty override file doesn't hide the embedded resource.
  writeAt(second, "", 3000);
  EXPECT_EQ(text(m_store.GetResourceData("a")), "embedded");
  fs::remove(second / "a");
  EXPECT_EQ(text(m_store.GetResourceData("a")), "embedded");

  m_store.SetOverrideFolder(String(""));
  EXPECT_FALSE(m_store.GetOverrideFolder());
  EXPECT_EQ(text(m_store.GetResourceData("a")), "embedded");
}

TEST_F(ResourceManagerTest, ThreadsReadWhileTheOverrideChanges) {
  ASSERT_TRUE(load(entry("a", 11, 1) + '\0' + "x"));
  TemporaryFolder replacement;
  replacement.write("a", "yy");
  std::vector<std::thread> readers;
  for (int t = 0; t < 3; ++t) {
    readers.emplace_back([&] {
      for (int i = 0; i < 300; ++i) {
        // The bytes are copied while the main thread switches folders, so they must stay valid
        // after the lookup and be wholly old or wholly new.
        const std::string found = text(m_store.GetResourceData("a"));
        EXPECT_TRUE(found == "x" || found == "yy") << found;
      }
    });
  }
  // Even rounds set the folder and odd ones clear it, so readers meet both states.
  for (int i = 0; i < 300; ++i)
    m_store.SetOverrideFolder(i % 2 ? checked_value<String>() : folder(replacement));
  // The threads use locals of this test by reference, and destroying a thread that wasn't joined
  // ends the program.
  for (std::thread& reader : readers) reader.join();
}

}  // namespace
