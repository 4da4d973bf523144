#include "Canvas/UI/Properties/StyleSheet.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>

#include "Canvas/UI/Properties/PropertySerializer.h"
#include "Canvas/UI/Properties/PropertyText.h"

namespace {

using Util::StyleSheet;

class StyleSheetTest : public testing::Test {
 protected:
  StyleSheetTest() { UI::PropertyText::registerBasicTypes(m_types); }

  Util::PropertySerializer m_types;
  StyleSheet m_sheet;
};

TEST_F(StyleSheetTest, FindsValuesByClassPropertyAndType) {
  m_sheet.SetProperty("Window", "Color", "UInt", 1u);
  m_sheet.SetProperty("Window", "Color", "Color", 0xFFFF0000u);
  EXPECT_EQ(m_sheet.GetProperty<unsigned>("Window", "Color"), checked_value<unsigned>(0xFFFF0000u));
  EXPECT_EQ(m_sheet.FindEntry("Window", "Color")->typeName, "Color");
  EXPECT_FALSE(m_sheet.GetProperty<float>("Window", "Color"));
  EXPECT_FALSE(m_sheet.GetProperty<unsigned>("Slider", "Color"));
}

/// A list of one class "A" with one property for each value, all of the type "Color".
std::string colours(std::initializer_list<const char*> values) {
  std::string properties;
  for (const char* value : values) {
    properties += properties.empty() ? "" : ",";
    properties += R"({"PropertyName":"P","PropertyType":"Color","Value":)" + std::string(value) + "}";
  }
  return R"({"Classes":[{"ClassName":"A","Properties":[)" + properties + "]}]}\n";
}

TEST_F(StyleSheetTest, ReadsAndWritesJSON) {
  const std::string text = colours({R"("00FF00")", R"("FF0000")"});
  EXPECT_TRUE(m_sheet.ReadJSON(text.c_str(), m_types));
  EXPECT_EQ(m_sheet.GetProperty<unsigned>("A", "P"), checked_value<unsigned>(0xFFFF0000u));
  EXPECT_EQ(*m_sheet.WriteJSON(m_types), colours({R"("FF0000")"}).c_str());

  m_sheet.SetProperty("B", "P", "FilePaths", 1);
  EXPECT_FALSE(m_sheet.WriteJSON(m_types));
  EXPECT_EQ(*StyleSheet().WriteJSON(m_types), "{\"Classes\":[]}\n");
}

TEST_F(StyleSheetTest, TakesNumbersAndBooleansAsText) {
  EXPECT_TRUE(m_sheet.ReadJSON(R"({"Classes":[{"ClassName":7,"Properties":[
      {"PropertyName":"a","PropertyType":"Int","Value":-3},
      {"PropertyName":"b","PropertyType":"Bool","Value":true}]}]})",
                               m_types));
  EXPECT_EQ(m_sheet.GetProperty<int>("7", "a"), checked_value<int>(-3));
  EXPECT_EQ(m_sheet.GetProperty<bool>("7", "b"), checked_value<bool>(true));
}

TEST_F(StyleSheetTest, KeepsWhatStandsBeforeAFault) {
  for (const char* fault : {"null", "[]", "{}", R"("red")"}) {
    StyleSheet sheet;
    EXPECT_FALSE(sheet.ReadJSON(colours({R"("FF0000")", fault, R"("0000FF")"}).c_str(), m_types)) << fault;
    EXPECT_EQ(sheet.GetProperty<unsigned>("A", "P"), checked_value<unsigned>(0xFFFF0000u)) << fault;
  }
}

// An entry that can't be read would silently end the reading in the product.
TEST_F(StyleSheetTest, ReadsTheProductsStyleSheetToItsEnd) {
  std::ifstream file(TARVO_SOURCE_DIR "/resources/UI/StyleSheet.json");
  const std::string text{std::istreambuf_iterator<char>(file), {}};
  EXPECT_TRUE(m_sheet.ReadJSON(text.c_str(), m_types));
}

TEST_F(StyleSheetTest, SurvivesEveryShapeOfJSON) {
  const std::string deep(100000, '[');
  const std::string recursive = R"({"Classes":)" + std::string(900, '[') + std::string(900, ']') + "}";
  const char* const refused[] = {
      "",
      "style",
      "5",
      "[]",
      "{}",
      deep.c_str(),
      recursive.c_str(),
      R"({"Classes":5})",
      R"({"Classes":[1]})",
      R"({"Classes":[{"ClassName":"A"}]})",
      R"({"Classes":[{"ClassName":null,"Properties":[]}]})",
      R"({"Classes":[{"ClassName":{},"Properties":[]}]})",
      R"({"Classes":[{"ClassName":"A","Properties":"x"}]})",
      R"({"Classes":[{"ClassName":"A","Properties":[1]}]})",
      R"({"Classes":[{"ClassName":"A","Properties":[{"PropertyType":"Int","Value":"1"}]}]})",
      R"({"Classes":[{"ClassName":"A","Properties":[
          {"PropertyName":"P","PropertyType":"FilePaths","Value":"1"}]}]})",
  };
  for (const char* text : refused)
    EXPECT_FALSE(m_sheet.ReadJSON(text, m_types)) << std::string(text).substr(0, 99);
  EXPECT_EQ(*m_sheet.WriteJSON(m_types), "{\"Classes\":[]}\n");
  EXPECT_TRUE(m_sheet.ReadJSON(R"({"Classes":[]})", m_types));
}

}  // namespace
