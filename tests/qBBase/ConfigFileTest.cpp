/*
 * Checks typed access to stored preferences: which stored types a getter accepts, how values are
 * written, and how paths and listings work. Where the stored form matters, the tests go to
 * Platform::Preferences directly, so that reading and writing are checked separately and not
 * merely against each other. Most of them share one domain and use different keys in it. A getter
 * answers with the caller's default when the stored value doesn't suit it.
 */
#include "qBBase/Util/ConfigFile.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "Platform/Preferences.h"
#include "qBBase/Util/ScopedNamedHandle.h"
#include "tests/Support/PrintString.h"

namespace {

namespace Store = Platform::Preferences;
using Store::Data;
using Util::ConfigFile;

constexpr char kDomain[] = "test.config";

TEST(ConfigFileTest, ReadsOnlyValuesOfTheRightType) {
  ConfigFile file(kDomain);
  // One stored value and what the getters must make of it.
  struct Case {
    Store::Value stored;
    // Whole numbers count even when stored as floating point: -3.0 gives -3, while 1.5 gives the
    // default. 2^40 is too large here but fits asInt64; 2^63 fits neither.
    int asInt;
    int64_t asInt64;
    // True is also the default, so the stored 0 is the row that shows a value being used.
    bool asBool;
    // Floats are stored as raw bytes, not as numbers: four zero bytes and a little-endian float,
    // or four big-endian bytes alone. 3F C0 00 00 is 1.5. Other lengths, a different start and
    // infinity (7F 80 00 00) give the default.
    float asFloat;
    // A text that isn't valid UTF-8 comes back empty, not as the default.
    const char* asString;
  };
  // The defaults are 7, 7, true, 7 and "default".
  for (const Case& c : {Case{true, 7, 7, true, 7, "default"},
                        {0, 0, 0, false, 7, "default"},
                        {2, 2, 2, true, 7, "default"},
                        {1.5, 7, 7, true, 7, "default"},
                        {-3.0, -3, -3, true, 7, "default"},
                        {int64_t{1} << 40, 7, int64_t{1} << 40, true, 7, "default"},
                        {9223372036854775808.0, 7, 7, true, 7, "default"},
                        {std::string("0"), 7, 7, true, 7, "0"},
                        {std::string("\xFF"), 7, 7, true, 7, ""},
                        {Data{0, 0, 0, 0, 0, 0, 0xC0, 0x3F}, 7, 7, true, 1.5f, "default"},
                        {Data{0x3F, 0xC0, 0, 0}, 7, 7, true, 1.5f, "default"},
                        {Data{1, 0, 0, 0, 0, 0, 0xC0, 0x3F}, 7, 7, true, 7, "default"},
                        {Data{0, 0, 0, 0, 0, 0, 0x80, 0x7F}, 7, 7, true, 7, "default"},
                        {Data{0, 0, 0xC0, 0x3F, 0}, 7, 7, true, 7, "default"}}) {
    Store::set(kDomain, "value", c.stored);
    SCOPED_TRACE(testing::Message() << "type " << c.stored.index() << ", wanted " << c.asInt << " "
                                    << c.asFloat);
    EXPECT_EQ(file.GetInt("value", 7), c.asInt);
    // The cast turns the expected -3 into 4294967293, the same bits read without a sign.
    EXPECT_EQ(file.GetUInt("value", 7), static_cast<unsigned>(c.asInt));
    EXPECT_EQ(file.GetInt64("value", 7), c.asInt64);
    EXPECT_EQ(file.GetBool("value", true), c.asBool);
    EXPECT_EQ(file.GetFloat("value", 7), c.asFloat);
    EXPECT_EQ(file.GetString("value", "default"), c.asString);
  }
}

TEST(ConfigFileTest, WritesWhatOthersRead) {
  ConfigFile writer(kDomain), reader(kDomain);
  writer.SetFloat("f", 1.5f);
  EXPECT_TRUE(Store::get(kDomain, "f") == Store::Value(Data{0, 0, 0, 0, 0, 0, 0xC0, 0x3F}));
  // NaN and infinity are not stored, so the 1.5 from before must remain.
  writer.SetFloat("f", std::nanf(""));
  writer.SetFloat("f", std::numeric_limits<float>::infinity());
  EXPECT_EQ(reader.GetFloat("f", 0), 1.5f);
  EXPECT_TRUE(writer.SetUInt("u", 4294967295u));
  EXPECT_EQ(reader.GetUInt("u", 0), 4294967295u);
  // 4294967295 has all 32 bits set, which is -1 for a signed reader.
  EXPECT_EQ(reader.GetInt("u", 0), -1);
  // Repeated slashes count as one, in writing, reading and removing.
  writer.SetString("a//b///c", "x");
  EXPECT_EQ(reader.GetString("a/b/c", ""), "x");
  writer.Remove("a/b/c");
  EXPECT_EQ(reader.GetString("a//b/c", "gone"), "gone");
  // A value for this user and host hides the general one; removing it below brings the old -1 back
  // into view.
  writer.SetIntForUserAndHost("u", 5);
  EXPECT_EQ(reader.GetInt("u", 0), 5);
  writer.RemoveForUserAndHost("u");
  EXPECT_EQ(reader.GetInt("u", 0), -1);
}

TEST(ConfigFileTest, LimitsRawData) {
  ConfigFile file(kDomain);
  std::vector<uint8_t> read;
  for (size_t size : {0, 1, 1'000'000, 1'000'001}) {
    // SetData takes all four sizes; the limit of 1 to 1,000,000 bytes applies on reading.
    const bool accepted = size >= 1 && size <= 1'000'000;
    EXPECT_TRUE(file.SetData("data", std::vector<uint8_t>(size, 9)));
    // Filled beforehand to show that a refused read empties the vector.
    read = {1, 2};
    EXPECT_EQ(file.GetData("data", read), accepted) << size;
    EXPECT_EQ(read, std::vector<uint8_t>(accepted ? size : 0, 9)) << size;
  }
  EXPECT_FALSE(file.SetData("data", nullptr, 4));
}

TEST(ConfigFileTest, ListsFoldersAndKeys) {
  ConfigFile file("test.listing");
  // "Win" and "win" differ in case on purpose: a path finds both, but the listing keeps the
  // spellings apart, hence "B" and "b".
  for (const char* key : {"Win/A/x", "Win/B/y", "win/b/z", "Win/c", "Top"}) file.SetInt(key, 1);
  using Names = std::vector<String>;
  struct Case {
    const char* path;
    Names folders;
    Names keys;
  };
  for (const Case& c : {Case{"Win", {"A", "B", "b"}, {"c"}},
                        {"win/b", {}, {"y", "z"}},
                        {"Win//A//", {}, {"x"}},
                        {"Wi", {}, {}},
                        {"", {"Win", "win"}, {"Top"}},
                        {"/", {"Win", "win"}, {"Top"}}}) {
    // The old entry must disappear, since a listing replaces what the vector held.
    Names names{"old"};
    file.GetSubKeys(c.path, names);
    EXPECT_EQ(names, c.folders) << c.path;
    file.GetKeys(c.path, names);
    EXPECT_EQ(names, c.keys) << c.path;
  }
}

TEST(ConfigFileTest, CopiesFromAnotherDomain) {
  ConfigFile source("test.source"), target("test.target");
  source.SetData("key", {1, 2});
  target.CopyKeyFrom("key", source);
  // Copying a missing key must not create one; the count below stays at 1.
  target.CopyKeyFrom("missing", source);
  EXPECT_TRUE(Store::get("test.target", "key") == Store::Value(Data{1, 2}));
  EXPECT_EQ(Store::keys("test.target", Store::Scope::kAnyHost).size(), 1u);
}

TEST(ConfigFileTest, AHandleWritesItsValueBack) {
  ConfigFile file(kDomain);
  {
    Util::ScopedNamedHandle<String> folder(&file, "folder", "default");
    EXPECT_EQ(folder.Get(), "default");
    folder = "/new";
    // Still empty, because a handle writes its value when it is destroyed and not on assignment.
    EXPECT_EQ(file.GetString("folder", ""), "");
    Util::ScopedNamedHandle<float> level;
    level = 2;
    // The unbound handle takes over the other's file, key and value, so 0.5 replaces the 2 and is
    // written at the end of the block.
    level = Util::ScopedNamedHandle<float>(&file, "level", 0.5f);
    EXPECT_EQ(level.Get(), 0.5f);
  }
  EXPECT_EQ(file.GetString("folder", ""), "/new");
  EXPECT_EQ(file.GetFloat("level", 0), 0.5f);
}

}  // namespace
