#include "host/Options.h"

#include <gtest/gtest.h>

#include "host/Parameters.h"
#include "host/UserError.h"

namespace {

TEST(Options, ReadsFilesAndSettings) {
  const Options options = parseOptions(
      {"in.wav", "--set", "Tarvo: Wear=0.5", "--block", "64", "--set", "RPM=78@1.25", "out.flac", "--list"});
  EXPECT_EQ(options.input, "in.wav");
  EXPECT_EQ(options.output, "out.flac");
  EXPECT_EQ(options.blockSize, 64u);
  EXPECT_TRUE(options.list);
  ASSERT_EQ(options.changes.size(), 2u);
  EXPECT_EQ(options.changes[0].name, "Tarvo: Wear");
  EXPECT_EQ(options.changes[0].value, "0.5");
  EXPECT_FALSE(options.changes[0].seconds);
  EXPECT_EQ(options.changes[1].value, "78");
  EXPECT_EQ(options.changes[1].seconds, 1.25);
  EXPECT_EQ(parseOptions({"--", "-in.wav", "--out.wav"}).output, "--out.wav");

  const ParameterChange change = parseOptions({"--set", " Warp Model = Inv. Sin @ 2 "}).changes.at(0);
  EXPECT_EQ(change.name, "Warp Model");
  EXPECT_EQ(change.value, "Inv. Sin");
  EXPECT_EQ(change.seconds, 2);
}

TEST(Options, ReadsWhatConcernsTheFaceplate) {
  EXPECT_TRUE(parseOptions({"--editor"}).editor);
  const Options editor = parseOptions({"--editor", "in.wav", "--list"});
  EXPECT_EQ(editor.input, "in.wav");
  EXPECT_EQ(editor.output, "");
  const Options picture = parseOptions({"--picture", "plate.png", "--scale", "2"});
  EXPECT_EQ(picture.picture, "plate.png");
  EXPECT_EQ(picture.scale, 2);
}

TEST(Options, RefusesWhatItCannotMean) {
  const std::vector<std::string> cases[] = {
      {"in.wav"},
      {"in.wav", "out.wav", "more.wav"},
      {"in.wav", ""},
      {"--set"},
      {"--set", ""},
      {"--set", "Wear"},
      {"--set", " =1"},
      {"--set", "Wear="},
      {"--set", "Wear=1@"},
      {"--set", "Wear= @1"},
      {"--set", "Wear=1@-1"},
      {"--set", "Wear=1@nan"},
      {"--set", "Wear=1@1s"},
      {"--block", "0"},
      {"--block", "1.5"},
      {"--block", "65537"},
      {"--block", "-1"},
      {"--editor", "in.wav", "out.wav"},
      {"--editor", "--picture", "plate.png"},
      {"--picture", "plate.png", "in.wav"},
      {"--picture"},
      {"--scale", "3"},
      {"--load-state"},
      {"--wear", "1"},
  };
  for (const auto& arguments : cases) {
    EXPECT_THROW(parseOptions(arguments), UserError) << testing::PrintToString(arguments);
  }
}

PluginAutomatableParamInfo makeParam(const char* name, PluginParamKind kind, float minimum, float maximum,
                                     const std::string& valueNames = "") {
  PluginAutomatableParamInfo info{};
  strcpy(info.name, name);
  strcpy(info.valueNames, valueNames.c_str());
  info.kind = kind;
  info.minimum = minimum;
  info.maximum = maximum;
  return info;
}

TEST(Parameters, FindsThemByTheirHostNames) {
  const std::vector<PluginAutomatableParamInfo> params = {makeParam("Tarvo: Wear", kPluginParamFloat, 0, 1),
                                                          makeParam("Tarvo: Warp", kPluginParamFloat, 0, 1)};
  EXPECT_EQ(findParameter(params, "Tarvo: Warp"), 1u);
  EXPECT_EQ(findParameter(params, "warp"), 1u);
  for (const char* name : {"", "Tarvo", "War", "Tarvo: ", "Tarvo:Warp"}) {
    EXPECT_THROW(findParameter(params, name), UserError) << name;
  }
}

TEST(Parameters, ReadsValuesAsUsersWriteThem) {
  const auto number = makeParam("Gain", kPluginParamFloat, -12, 12);
  const auto choice = makeParam("RPM", kPluginParamEnum, 0, 2, "33\t45\t78");
  const auto decade = makeParam("Mode", kPluginParamEnum, 0, 1, "Slow\tFast");
  const auto toggle = makeParam("Warp", kPluginParamBool, 0, 1);
  struct {
    const PluginAutomatableParamInfo& param;
    const char* text;
    std::optional<float> value;
  } const cases[] = {
      {number, "-3.5", -3.5f}, {number, "+12", 12.0f}, {number, "12.1", {}},   {number, "nan", {}},
      {number, "inf", {}},     {number, "1,5", {}},    {number, "3 dB", {}},   {number, "1e999", {}},
      {choice, "78", 2.0f},    {choice, "1", 1.0f},    {choice, "3", {}},      {choice, "1.5", {}},
      {choice, "-1", {}},      {decade, "fast", 1.0f}, {decade, "faster", {}}, {toggle, "on", 1.0f},
      {toggle, "OFF", 0.0f},   {toggle, "1", 1.0f},    {toggle, "0.5", {}},    {toggle, "", {}},
  };
  for (const auto& c : cases) {
    if (c.value) {
      EXPECT_EQ(parseValue(c.param, c.text), *c.value) << c.param.name << "=" << c.text;
    } else {
      EXPECT_THROW(parseValue(c.param, c.text), UserError) << c.param.name << "=" << c.text;
    }
  }
  EXPECT_EQ(formatValue(choice, 2), "78");
  EXPECT_EQ(formatValue(toggle, 1), "on");
  EXPECT_EQ(formatRange(choice), "33, 45, 78");
  EXPECT_EQ(formatRange(number), "-12 to 12");
}

}  // namespace
