/// The commands that list, set and compare parameters.

#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

#include "ConsoleUser.h"

namespace {

/// A report as a spreadsheet would show it.
class Report {
 public:
  explicit Report(const std::string& text) {
    std::istringstream lines(text);
    std::getline(lines, title);
    for (std::string line; std::getline(lines, line);) {
      rows.emplace_back();
      std::istringstream cells(line);
      for (std::string cell; std::getline(cells, cell, '\t');) rows.back().push_back(cell);
    }
    if (rows.empty()) return;
    columns = rows.front();
    rows.erase(rows.begin());
  }

  const std::string& cell(size_t row, const std::string& column) const {
    const auto found = std::find(columns.begin(), columns.end(), column);
    return rows.at(row).at(static_cast<size_t>(found - columns.begin()));
  }
  double number(size_t row, const std::string& column) const { return std::stod(cell(row, column)); }
  size_t count(const std::string& column, const std::string& value) const {
    size_t found = 0;
    for (size_t row = 0; row < rows.size(); ++row) found += cell(row, column) == value;
    return found;
  }

  std::string title;
  Texts columns;
  std::vector<Texts> rows;
};

}  // namespace

TEST(ConsoleParameters, ListsThoseThatAProjectSaves) {
  ConsoleUser user;
  EXPECT_EQ(user.type("dumpparams now"),
            Texts{"Params Dumped!: WooHa, it worked! Paste your params list into Excel."});
  const std::string list = user.clipboard();
  EXPECT_NE(list.find("Tarvo: Year\tTarvo\tYear\n"), std::string::npos) << list;
}

TEST(ConsoleParameters, ScramblesAndComparesBySeed) {
  ConsoleUser user;
  EXPECT_EQ(user.type("scramble 12345"),
            Texts{"Param Scramble: Scrambled params successfully. Paste into Excel for details."});
  const Report scrambled(user.clipboard());
  EXPECT_EQ(scrambled.title, "Param snapshot\tFilter = session\tRandom seed = 12345");
  ASSERT_GT(scrambled.rows.size(), 30u);
  EXPECT_EQ(scrambled.count("Serialization Type", "param"), scrambled.rows.size());
  EXPECT_EQ(scrambled.count("Match Seed?", "1"), scrambled.rows.size());
  // One draw for each row.
  const int draws[] = {7584, 19164, 25795, 22125};
  for (size_t row = 0; row < std::size(draws); ++row) {
    const double min = scrambled.number(row, "Min Value"), max = scrambled.number(row, "Max Value");
    const double value = min + (max - min) * draws[row] / 32767;
    const bool isFloat = scrambled.cell(row, "Param Type") == "Float";
    EXPECT_NEAR(scrambled.number(row, "New Value"), isFloat ? value : std::round(value), 1e-4) << row;
  }

  const std::string count = std::to_string(scrambled.rows.size());
  EXPECT_EQ(user.type("comptoseed 12345"),
            Texts{"Param Comp To Seed: " + count + " of " + count +
                  " params match random values for the given seed (0 have a range that only allows a single "
                  "value, so they'll always match). Paste into Excel for details."});
  const Texts other = user.type("comptoseed 7");
  ASSERT_EQ(other.size(), 1u);
  EXPECT_NE(other[0].find("First mismatch: Element Gain float param Bypass Gain value -2.454300 seed "),
            std::string::npos)
      << other[0];
  EXPECT_EQ(Report(user.clipboard()).count("Change?", "1"), 0u) << "comparing changes nothing";

  EXPECT_EQ(
      user.type("default"),
      Texts{"Param Set Defaults: Set params to default values successfully. Paste into Excel for details."});
  EXPECT_EQ(
      user.type("comptodefault"),
      Texts{"Param Comp To Defaults: " + count + " of " + count +
            " params match their default values (0 have a range that only allow the default value). Paste "
            "into Excel for details."});
}

TEST(ConsoleParameters, KnowsTheirKinds) {
  ConsoleUser user;
  EXPECT_EQ(user.type("snapshot ALL"),
            Texts{"Param Snapshot: Paste into Excel to see a snapshot of params."});
  const Report all(user.clipboard());
  user.type("snapshot config");
  const Report config(user.clipboard());
  user.type("snapshot config all session nondefault word");
  const Report session(user.clipboard());
  EXPECT_EQ(config.count("Serialization Type", "config"), config.rows.size());
  EXPECT_GT(config.rows.size(), 0u);
  EXPECT_EQ(all.rows.size(), config.rows.size() + session.rows.size());

  // Every value differs from its default, and each filter leaves the other kind alone.
  user.type("scramble all NonDefault 7");
  EXPECT_EQ(Report(user.clipboard()).count("Equal Default?", "1"), 0u);
  user.type("default config");
  user.type("snapshot all");
  EXPECT_EQ(Report(user.clipboard()).count("Equal Default?", "1"), config.rows.size());
  user.type("default all");
}

TEST(ConsoleParameters, RefusesOptionsThatDontGoTogether) {
  ConsoleUser user;
  user.type("scramble nondefault 3");
  const std::string before = user.clipboard();
  EXPECT_EQ(
      user.type("comptoseed"),
      Texts{"Error: When comparing to a seed, a random seed must be given. We have a seed need that you "
            "need to feed, agreed?"});
  EXPECT_EQ(
      user.type("scramble 3x 99"),
      Texts{"Error: When scrambling params with more than one repetition, don't provide a seed. Your seed "
            "greed cannot proceed!"});
  EXPECT_EQ(user.type("scramble 0x"), Texts{});
  EXPECT_EQ(user.type("scramble -2X"), Texts{});
  EXPECT_EQ(user.clipboard(), before);
  user.type("comptoseed nondefault 3");
  const Report report(user.clipboard());
  EXPECT_EQ(report.count("Match Seed?", "1"), report.rows.size());
  EXPECT_EQ(
      user.type("scramble 3X nondefault"),
      Texts{"Param Scramble: Scrambled params to non-default values 3 times successfully. Paste into Excel "
            "for details."});
}
