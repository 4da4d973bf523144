#include "DSP/Elements/ParamSet.h"

#include <gtest/gtest.h>

#include "DSP/Elements/PresetMetadata.h"
#include "tests/DSP/Elements/TestHost.h"
#include "tests/Support/PrintString.h"

namespace {

/// A set whose preset metadata a test may leave out.
class DescribedSet : public TestSet {
 public:
  using TestSet::TestSet;
  Preset::PresetMetadataBase* GetPresetMetadata() override { return metadata; }
  Preset::PresetMetadataBase* metadata = nullptr;
};

class ParamSet : public testing::Test {
 protected:
  /// "host name=Element/ID" for each entry.
  std::vector<std::string> load(const std::string& text) {
    params.LoadFromResource(set, std::vector<std::uint8_t>(text.begin(), text.end()));
    std::vector<std::string> entries;
    for (const auto& entry : params.GetEntries()) {
      std::visit(
          [&](const auto& handle) {
            entries.push_back(std::string(entry.hostName.CStr()) + "=" +
                              handle.GetElement()->GetName().CStr() + "/" + handle.GetID().CStr());
          },
          entry.handle);
    }
    return entries;
  }

  TestHost host;
  DescribedSet set{&host};
  DSP::ParamSetImpl params;
};

using Entries = std::vector<std::string>;

TEST_F(ParamSet, ReadsTheListThatHostsSee) {
  struct Case {
    const char* what;
    const char* text;
    Entries entries;
  };
  const Case cases[] = {
      {"file order", "Two\tBeta\tMode\nOne\tAlpha\tLevel\n", {"Two=Beta/Mode", "One=Alpha/Level"}},
      {"unknown names and blanks at an end",
       "A\tAlpha \tLevel\nB\tAlpha\tLevel \n\tAlpha\tLevel\nC\tGamma\tLevel\nD\tAlpha\tLevel\n",
       {"D=Alpha/Level"}},
      {"four columns", "A\tAlpha\tLevel\tx\n", {}},
      {"a line of another length", "A\tAlpha\tLevel\nB\tAlpha\n", {}},
      {"nothing", "", {}},
  };
  for (const Case& c : cases) EXPECT_EQ(load(c.text), c.entries) << c.what;
}

TEST_F(ParamSet, TheLongFormAlsoSaysWhereParametersAreSaved) {
  Preset::PresetMetadataBase metadata;
  for (auto* store : {static_cast<Preset::PresetMetadataBase*>(nullptr), &metadata}) {
    set.metadata = store;
    EXPECT_EQ(load("Alpha\tLevel\tFloat\t0\t5\tFive\t\n"
                   "Alpha\tMode\tEnum\t0\t2\tLost\t\n"
                   "Beta\tMode\tEnum\t0\t2\tTwo\tSound\n"
                   "Beta\tLevel\tFloat\t1\tx\tNo number\t\n"
                   "Alpha\tShown\tFloat\t2\t\t\t\n"
                   "Beta\tShown\tFloat\t7\t\t\t\n"
                   "Beta\tBypass\tBool\tx\t9\tNine\t\n"
                   "Beta\t\tExtraBytes\t0\t1\tNot a parameter\tBytes\n"
                   "Gamma\tLevel\tFloat\t0\t1\tUnknown\t\n"),
              (Entries{"Two=Beta/Mode", "Five=Alpha/Level", "Nine=Beta/Bypass"}));
  }
  EXPECT_EQ(set.Get("Alpha").GetParamInfo("Shown").GetSerialization(), DSP::ParamSerialization::NotSaved);
  EXPECT_EQ(set.Get("Beta").GetParamInfo("Shown").GetSerialization(), DSP::ParamSerialization::State);
  EXPECT_EQ(set.Get("Beta").GetParamInfo("Level").GetSerialization(), DSP::ParamSerialization::State);
  EXPECT_EQ(metadata.Get("Beta", "Mode"), checked_value<String>("Sound"));
  EXPECT_EQ(metadata.Get("Beta"), checked_value<String>("Bytes"));
  EXPECT_TRUE(metadata.Has("Alpha", "Level"));
  EXPECT_FALSE(metadata.Get("Alpha", "Level").has_value());
}

TEST_F(ParamSet, ADumpIsAListOfAllSavedParameters) {
  const auto dump = DSP::DumpAutomatableParams(set);
  EXPECT_EQ(load(std::string(dump.begin(), dump.end())),
            (Entries{"Alpha: Bypass=Alpha/Bypass", "Alpha: Level=Alpha/Level", "Alpha: Mode=Alpha/Mode",
                     "Beta: Bypass=Beta/Bypass", "Beta: Level=Beta/Level", "Beta: Mode=Beta/Mode"}));
  EXPECT_EQ(params.FindParamIndex(&set.Get("Beta"), "Level"), checked_value<std::uint32_t>(4u));
  EXPECT_FALSE(params.FindParamIndex(&set.Get("Beta"), "Shown").has_value());
  params.Clear();
}

TEST(PresetMetadata, DescribesAnElementByItsSavedParameters) {
  TestHost host;
  TestElement element(&host);
  Preset::PresetMetadataBase metadata;
  metadata.SetForElement(nullptr, "Test", "Text");
  EXPECT_FALSE(metadata.Has("Test"));
  metadata.SetForElement(&element, "Test", "Text");
  EXPECT_EQ(metadata.Get("Test", "Level"), checked_value<String>("Text"));
  EXPECT_FALSE(metadata.Has("Test", "Shown"));
  metadata.RemoveForElement(&element, "Test");
  EXPECT_FALSE(metadata.Has("Test", "Level"));
  EXPECT_FALSE(metadata.Has("Test"));
  EXPECT_TRUE(metadata.AddName("Name").second);
  EXPECT_FALSE(metadata.AddName("Name").second);
}

}  // namespace
