#include "qBBase/Util/TabDelimitedValues.h"

#include <gtest/gtest.h>

#include "tests/Support/PrintString.h"

namespace {

using Table = std::vector<std::vector<String>>;

Table parsed(const std::string& text) {
  Util::TabDelimitedValues values(text.data(), static_cast<uint32_t>(text.size()));
  Table table;
  for (uint32_t i = 0; i < values.GetRecordCount(); ++i) {
    auto record = values.GetRecord(i);
    table.emplace_back(record.begin(), record.end());
  }
  return table;
}

TEST(TabDelimitedValuesTest, ReadsTables) {
  struct {
    const char* text;
    Table expected;
  } cases[] = {{"a\tb\nc\td\n", {{"a", "b"}, {"c", "d"}}},
               {"a\tb\r\n\rc\td", {{"a", "b"}, {"c", "d"}}},
               {"a\t\tc", {{"a", "", "c"}}},
               {"a\tb\nc\nd\te", {{"a", "b"}, {"c\nd", "e"}}},
               {"", {}},
               {"one\n two ", {{"one"}, {" two "}}},
               {"a\tb\nc\t\n", {{"a", "b"}, {"c", ""}}}};
  for (const auto& c : cases) EXPECT_EQ(parsed(c.text), c.expected) << c.text;
}

TEST(TabDelimitedValuesTest, ReportsBrokenTables) {
  struct {
    const char* text;
    const char* message;
  } cases[] = {{"a\tb\nc\n", "Expected tab, hit end of data"},
               {"a\tb\nc\t", "Last record did not contain the right amount of fields"}};
  for (const auto& c : cases) {
    try {
      parsed(c.text);
      ADD_FAILURE() << c.text;
    } catch (const Util::Exception::TabDelimitedValuesParse& e) {
      EXPECT_EQ(e.GetMessage(), c.message);
      EXPECT_TRUE(e.GetDescription().EndsWith(" 0\n\nTabDelimitedValuesParse\n"));
    }
  }
}

}  // namespace
