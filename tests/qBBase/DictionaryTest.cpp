/*
 * Checks how dictionaries are written as JSON text, read back as a series of calls, and converted
 * as whole trees. An entry is an object with "Type" and "Value", and nested dictionaries may be
 * given a receiver of their own. The reader tests pass text through read(), where Log turns the
 * calls into lines that can be compared, including their order. Damaged text must lead to no call
 * at all, and numbers must not depend on the global locale, which CommaLocale changes for a while.
 */
#include "qBBase/Util/Dictionary.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <locale>
#include <memory>
#include <string>

#include "qBBase/Util/DictionaryReaderJSON.h"
#include "qBBase/Util/JSONDictionaryWriter.h"
#include "qBBase/Util/JSONText.h"

namespace {

/// Writes down every call. Hands out a receiver of its own for dictionaries whose key begins with "child".
class Log : public Util::DictionaryActions, public std::enable_shared_from_this<Log> {
 public:
  explicit Log(std::string& out, std::string name = "") : m_out(out), m_name(std::move(name)) {}

  void OnFloat(const String& key, float value) override { note("float", key, Util::StyledJSON(value)); }
  void OnBool(const String& key, bool value) override { note("bool", key, value ? "true" : "false"); }
  void OnUInt(const String& key, unsigned value) override { note("uint", key, std::to_string(value)); }
  void OnInt(const String& key, int value) override { note("int", key, std::to_string(value)); }
  void OnString(const String& key, String text) override { note("string", key, text.CStr()); }
  void OnBase64(const String& key, const std::vector<uint8_t>& bytes) override {
    note("bytes", key, std::string(bytes.begin(), bytes.end()));
  }
  // With null, the entries of the nested dictionary come to this receiver, so their lines carry no
  // prefix.
  std::shared_ptr<DictionaryActions> BeginDictionary(const String& key) override {
    note("begin", key, "");
    if (!key.StartsWith("child")) return nullptr;
    return std::make_shared<Log>(m_out, m_name + key.CStr() + "/");
  }
  void EndDictionary(const String& key) override { note("end", key, ""); }
  void ChildFinished(std::shared_ptr<DictionaryActions> child) override {
    // The cast holds because BeginDictionary hands out nothing but Log objects.
    note("finished", std::static_pointer_cast<Log>(child)->m_name.c_str(), "");
  }

 private:
  // Drops the line break that StyledJSON appends, and leaves out "=" for an empty value.
  void note(const char* what, const String& key, std::string value) {
    while (!value.empty() && value.back() == '\n') value.pop_back();
    m_out += m_name + what + " " + key.CStr() + (value.empty() ? "" : "=" + value) + "\n";
  }
  // Children write to the same string as their parent, which keeps the calls in the order they
  // came.
  std::string& m_out;
  std::string m_name;
};

struct ReadResult {
  bool good;
  std::string calls;
};

ReadResult read(const std::string& text) {
  ReadResult result;
  Util::DictionaryReaderJSON reader;
  result.good =
      reader.Read(std::make_shared<Log>(result.calls), std::vector<uint8_t>(text.begin(), text.end()));
  return result;
}

// Inserts the value as raw JSON, so it can be malformed. The valid "first" entry ahead of it
// reveals whether a reader makes calls before it has checked everything.
std::string entry(const std::string& type, const std::string& value) {
  return R"({"first": {"Type": "Bool", "Value": true}, "x": {"Type": ")" + type + R"(", "Value": )" + value +
         "}}\n";
}

// Makes a locale global in which 1234567.5 reads 1.234.567,5, and restores the former one at the
// end. The std::locale object owns the facet made with `new`.
class CommaLocale {
 public:
  CommaLocale() : m_old(std::locale::global(std::locale(std::locale::classic(), new Comma))) {}
  ~CommaLocale() { std::locale::global(m_old); }

 private:
  struct Comma : std::numpunct<char> {
    char do_decimal_point() const override { return ','; }
    char do_thousands_sep() const override { return '.'; }
    std::string do_grouping() const override { return "\3"; }
  };
  std::locale m_old;
};

TEST(JSONDictionaryWriter, WritesTheTextOfSavedStates) {
  CommaLocale locale;
  Util::JSONDictionaryWriter writer;
  // Nothing written yet gives "null", not an empty object.
  EXPECT_EQ(writer.GetText(), "null\n");
  writer.BeginDictionary("stale");
  writer.WriteInt("gone", 1);
  // Closes the innermost dictionary although the name differs; otherwise the later entries would
  // land inside "stale".
  writer.EndDictionary("another name");
  // Beginning the same key anew discards its content, so "gone" is missing from the text.
  writer.BeginDictionary("stale");
  writer.EndDictionary("stale");
  // The keys are written from "f" down to "" and come out sorted. 0.1f appears with the digits of
  // its value as a double.
  writer.WriteFloat("f", 0.1f);
  writer.WriteFloat("e", 1234567.0f);
  // JSON has no infinity, so it becomes null.
  writer.WriteFloat("d", std::numeric_limits<float>::infinity());
  writer.WriteString("c", "say \"\xC3\xA9\"\n\x01");
  const uint8_t bytes[] = {'a', 'b'};
  writer.WriteBase64("b", bytes, 2);
  writer.WriteBool("a", false);
  writer.WriteUInt("", 4294967295u);
  EXPECT_EQ(writer.GetText(), R"({
   "" : {
      "Type" : "UInt",
      "Value" : 4294967295
   },
   "a" : {
      "Type" : "Bool",
      "Value" : false
   },
   "b" : {
      "Type" : "Base64",
      "Value" : "YWI="
   },
   "c" : {
      "Type" : "String",
      "Value" : "say \")"
                              "\xC3\xA9"
                              R"(\"\n\u0001"
   },
   "d" : {
      "Type" : "Float",
      "Value" : null
   },
   "e" : {
      "Type" : "Float",
      "Value" : 1234567
   },
   "f" : {
      "Type" : "Float",
      "Value" : 0.10000000149011612
   },
   "stale" : {
      "Type" : "Dictionary",
      "Value" : {}
   }
}
)");
}

TEST(DictionaryReaderJSON, HandsEveryEntryToTheReceiverInCharge) {
  Util::JSONDictionaryWriter writer;
  writer.BeginDictionary("plain");
  // The lone \xFF isn't valid UTF-8 but must come through unchanged.
  writer.WriteString("text", "caf\xC3\xA9 \xFF \\");
  writer.BeginDictionary("child 1");
  // Written as a difference because 2147483648 doesn't fit into an int.
  writer.WriteInt("i", -2147483647 - 1);
  writer.WriteBase64("empty", nullptr, 0);
  writer.EndDictionary("child 1");
  writer.WriteUInt("u", 7);
  writer.EndDictionary("plain");
  writer.WriteBool("b", true);
  const ReadResult result = read(writer.GetText());
  EXPECT_TRUE(result.good);
  // The calls follow the sorted keys, so "b" precedes "plain". "plain" has no receiver of its own
  // and reports without a prefix; the child gets its end first, then its parent hears that it has
  // finished.
  EXPECT_EQ(result.calls,
            "bool b=true\n"
            "begin plain\n"
            "begin child 1\n"
            "child 1/bytes empty\n"
            "child 1/int i=-2147483648\n"
            "child 1/end child 1\n"
            "finished child 1/\n"
            "string text=caf\xC3\xA9 \xFF \\\n"
            "uint u=7\n"
            "end plain\n");
}

TEST(DictionaryReaderJSON, FloatsComeBackBitForBitUnderAnyLocale) {
  class Catcher : public Log {
   public:
    using Log::Log;
    void OnFloat(const String&, float value) override { caught = value; }
    float caught = 0;
  };
  CommaLocale locale;
  Util::JSONDictionaryWriter writer;
  Util::DictionaryReaderJSON reader;
  std::string ignored;
  // One receiver serves all rounds; `caught` holds the value of the latest read.
  const auto catcher = std::make_shared<Catcher>(ignored);
  using Limits = std::numeric_limits<float>;
  for (const float value : {0.5f, 2.25f, -0.0f, 0.1f, 1e10f, 3e17f, -1234.5678f, Limits::max(),
                            Limits::lowest(), Limits::min(), Limits::denorm_min()}) {
    // Writing the same key again replaces the former value, so the text has a single entry.
    writer.WriteFloat("x", value);
    const std::string text = writer.GetText();
    ASSERT_TRUE(reader.Read(catcher, std::vector<uint8_t>(text.begin(), text.end())));
    EXPECT_EQ(catcher->caught, value) << text;
    // -0.0 equals 0.0 in the comparison above, so the sign needs a check of its own.
    EXPECT_EQ(std::signbit(catcher->caught), std::signbit(value)) << text;
  }
}

TEST(DictionaryReaderJSON, DamageAnywhereMeansNoCallAtAll) {
  // 100000 nested arrays under a key that would be passed over anyway: the reader must refuse them
  // and not exhaust the stack.
  const std::string deep = std::string(100000, '[') + std::string(100000, ']');
  // Numbers just out of range (4294967296 for UInt, 2147483648 for Int, 1e39 for Float), values of
  // the wrong type, half a surrogate pair, and text that is cut off or goes on after its end.
  for (const std::string& text :
       {entry("Float", "1e39"), entry("Float", "1e+9999"), entry("Float", "\"loud\""), entry("Float", "0,5"),
        entry("UInt", "-1"), entry("UInt", "4294967296"), entry("Int", "2147483648"), entry("Int", "{}"),
        entry("Bool", "\"true\""), entry("String", "{}"), entry("String", "\"\\uD800\""),
        entry("Dictionary", "5"), "{\"passed over\": " + deep + "}\n", entry("Float", "1") + "}\n",
        entry("Float", "1") + std::string(20, '\0'), std::string("[]\n"), std::string("{"),
        std::string("{\n")}) {
    const ReadResult result = read(text);
    EXPECT_FALSE(result.good) << text.substr(0, 100);
    EXPECT_EQ(result.calls, "") << text.substr(0, 100);
  }

  const std::string whole = entry("String", "\"\\u00e9 \\uD83D\\uDE00 \\/\"");
  EXPECT_EQ(read(whole).calls, "bool first=true\nstring x=\xC3\xA9 \xF0\x9F\x98\x80 /\n");
  // Cuts the text at every length, down to the missing final line break. It starts at 1 because an
  // empty text is accepted.
  for (size_t length = 1; length < whole.size(); ++length) {
    const ReadResult result = read(whole.substr(0, length));
    EXPECT_FALSE(result.good) << length;
    EXPECT_EQ(result.calls, "") << length;
  }
}

TEST(DictionaryReaderJSON, RefusesAnAbsurdLength) {
  // Blanks bring the text to exactly kLongestText; one more must be refused.
  const std::string blanks(Util::DictionaryReader::kLongestText - entry("Int", "1").size(), ' ');
  EXPECT_TRUE(read(blanks + entry("Int", "1")).good);
  EXPECT_FALSE(read(blanks + " " + entry("Int", "1")).good);
}

TEST(DictionaryReaderJSON, PassesOverWhatItDoesNotKnow) {
  // Entries that aren't objects or lack "Type" or "Value" are skipped without making the text bad.
  for (const char* text : {"", "null\n", "{}\n",
                           R"({"a": 5, "b": {"Type": "Int"}, "c": {"Value": 1}})"
                           "\n"}) {
    const ReadResult result = read(text);
    EXPECT_TRUE(result.good) << text;
    EXPECT_EQ(result.calls, "") << text;
  }
  // Type names are case-sensitive; an unknown one is skipped while its neighbour still arrives.
  EXPECT_EQ(read(entry("float", "1")).calls, "bool first=true\n");
  EXPECT_EQ(read(entry("Base64", "5")).calls, "bool first=true\n");
  // Null is what the writer makes of infinity, so such a float comes back as 0.
  EXPECT_EQ(read(entry("Float", "null")).calls, "bool first=true\nfloat x=0\n");
  // Comments are accepted. The line break in the value ends the second one, which would otherwise
  // swallow the closing braces.
  EXPECT_EQ(read(entry("Int", "/* two */ 2 // and no more\n")).calls, "bool first=true\nint x=2\n");
}

TEST(JSONText, ComesBackAsItWas) {
  // Already in the writer's own layout, with the short array on one line, so the result must match
  // character for character.
  const std::string text = "{\n   \"a\" : [ 1, [], [ -2.5, \"x\" ], {} ],\n   \"b\" : null\n}\n";
  Json::Value value;
  ASSERT_TRUE(Util::ParseJSON(text, value));
  EXPECT_EQ(Util::StyledJSON(value), text);
}

TEST(Dictionary, TreesConvertToTextAndBack) {
  Util::Dictionary inner;
  inner["bytes"] = std::vector<uint8_t>{1, 2, 3};
  inner["text"] = String("t");
  Util::Dictionary outer;
  outer["inner"] = inner;
  outer["f"] = 0.1f;
  outer["i"] = -3;
  outer["u"] = 3u;
  outer["b"] = true;
  const std::string text = Util::DictionaryToJSONText(outer);
  const auto* data = reinterpret_cast<const uint8_t*>(text.data());
  const checked_value<Util::Dictionary> back = Util::ParseJSONDictionary(data, text.size());
  ASSERT_TRUE(back);
  // Equality covers the types too: -3 and 3u must return as Int and UInt.
  EXPECT_TRUE(*back == outer);

  // No data at all is a valid, empty input, while a text short of its last byte is not.
  EXPECT_TRUE(Util::ParseJSONDictionary(nullptr, 0));
  EXPECT_FALSE(Util::ParseJSONDictionary(data, text.size() - 1));
  Json::Value incomplete;
  // A "Type" without a "Value" fails here, whereas DictionaryReaderJSON passes over such an entry.
  incomplete["x"]["Type"] = "Int";
  EXPECT_FALSE(Util::JSONToDictionary(incomplete));
}

}  // namespace
