#include "Canvas/UI/Properties/PropertySerializer.h"

#include <gmock/gmock.h>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Properties/PropertyText.h"

namespace {

using testing::ElementsAre;
using Util::PropertyHolder;
using Util::PropertySerializer;

enum class Fruit : uint32_t { kApple, kBlackCherry };
array_ref<const char* const> ValueNames(Fruit) {
  static constexpr const char* kNames[] = {"Apple", "Black Cherry"};
  return kNames;
}

class PropertySerializerTest : public testing::Test {
 protected:
  PropertySerializerTest() { UI::PropertyText::registerBasicTypes(m_types); }

  PropertySerializer m_types;
  PropertyHolder m_holder;
};

TEST_F(PropertySerializerTest, KeepsTheFirstTypeOfAName) {
  EXPECT_FALSE(m_types.RegisterType<int>(
      "Int", [](int) { return String("x"); }, [](const String&) { return checked_value<int>(1); }));
  EXPECT_EQ(*m_types.Serialize("Int", 5), "5");
  EXPECT_FALSE(m_types.Serialize("Int", 5u));
  EXPECT_FALSE(m_types.Serialize("Int", boost::any()));
  EXPECT_FALSE(m_types.Serialize("FilePaths", 5));
  EXPECT_EQ(m_types.GetValueNames("Int"), nullptr);
}

TEST_F(PropertySerializerTest, WritesPersistentBaseValues) {
  m_holder.AddProperty<int>("a", "Int", 5);
  m_holder.SetPropertyValue<int>("a", 7);
  String name, type, value;
  EXPECT_FALSE(m_types.SerializeProperty(*m_holder.FindPropertyEntry("a"), name, type, value));
  EXPECT_EQ(value, "5");
  m_holder.SetPersistent("a", true);
  EXPECT_TRUE(m_types.SerializeProperty(*m_holder.FindPropertyEntry("a"), name, type, value));

  m_holder.AddProperty<int>("wrong", "UInt", 1);
  m_holder.SetPersistent("wrong", true);
  m_holder.AddProperty<int>("passing", "Int", 1);
  EXPECT_FALSE(m_types.SerializeProperty(*m_holder.FindPropertyEntry("wrong"), name, type, value));
  EXPECT_EQ(name, "a");

  std::vector<PropertySerializer::SerializedProperty> list;
  EXPECT_TRUE(m_types.SerializeProperties(m_holder, list));
  ASSERT_EQ(list.size(), 1u);
  EXPECT_EQ(list[0].name, "a");
  EXPECT_EQ(list[0].typeName, "Int");
  EXPECT_EQ(list[0].value, "5");
}

TEST_F(PropertySerializerTest, ReadsAPropertyAndHoldsItsSignalBack) {
  int changes = 0;
  m_holder.AddProperty<bool>("first", "Bool", false);
  m_holder.AddStyledProperty<unsigned>("a", "UInt", 1, [&] { ++changes; });
  const auto current = [&] { return *m_holder.GetProperty<unsigned>("a"); };

  const struct {
    const char* name;
    const char* typeName;
    const char* text;
  } refused[] = {{"a", "Color", "FF0000"}, {"a", "UInt", "-1"}, {"a", "FilePaths", "x"}, {"b", "UInt", "1"}};
  for (const auto& test : refused) {
    EXPECT_FALSE(m_types.DeserializeProperty(m_holder, test.name, test.typeName, test.text).isValid());
  }
  EXPECT_EQ(current(), 1u);
  EXPECT_FALSE(m_holder.FindProperty("a")->persistent);

  {
    const auto pending = m_types.DeserializeProperty(m_holder, "a", "UInt", "12");
    EXPECT_TRUE(pending.isValid());
    EXPECT_TRUE(m_types.DeserializeProperty(m_holder, "first", "Bool", "true") < pending);
    EXPECT_EQ(current(), 12u);
    EXPECT_TRUE(m_holder.FindProperty("a")->persistent);
    EXPECT_EQ(changes, 0);
  }
  EXPECT_EQ(changes, 1);

  // The widget has set it itself: the base value changes alone, and is announced all the same.
  m_holder.SetPropertyValue<unsigned>("a", 3);
  m_types.DeserializeProperty(m_holder, "a", "UInt", "4");
  EXPECT_EQ(current(), 3u);
  EXPECT_EQ(changes, 3);
}

TEST_F(PropertySerializerTest, TellsDevelopersWhyAPropertyIsRefused) {
  static std::vector<String> messages;
  messages.clear();
  const UI::DiagnosticSink before = UI::diagnosticSink;
  UI::diagnosticSink = [](const String& message) { messages.push_back(message); };
  m_holder.AddProperty<unsigned>("a", "UInt", 1);
  m_types.DeserializeProperty(m_holder, "a", "FilePaths", "x");
  m_types.DeserializeProperty(m_holder, "b", "UInt", "1");
  m_types.DeserializeProperty(m_holder, "a", "Int", "1");
  UI::diagnosticSink = before;
  EXPECT_THAT(
      messages,
      ElementsAre("Could not find deserialization function for property of type \"FilePaths\"",
                  "Deserializing property \"a\" of type \"FilePaths\" and value \"x\" failed.",
                  "Could not find property \"b\" to serialize",
                  "Deserializing property \"a\" failed because type \"UInt\" does not match specified type "
                  "\"Int\" ."));
}

TEST_F(PropertySerializerTest, ReadsNamedValuesInEitherCase) {
  ASSERT_TRUE(m_types.RegisterNamedEnumType<UI::Justification>("MultiTextJustification",
                                                               ValueNames(UI::Justification())));
  const auto read = [&](const char* text) { return m_types.Deserialize("MultiTextJustification", text); };
  for (const char* text : {"center", "CENTER", "Center"}) {
    EXPECT_EQ(boost::any_cast<UI::Justification>(read(text)), UI::Justification::kCenter);
  }
  for (const char* text : {" Center", "1", "", "Cent\xC3\xA9r"}) EXPECT_TRUE(read(text).empty()) << text;

  EXPECT_EQ(*m_types.Serialize("MultiTextJustification", UI::Justification::kRight), "Right");
  EXPECT_FALSE(m_types.Serialize("MultiTextJustification", UI::Justification(3)));
  EXPECT_FALSE(m_types.Serialize("MultiTextJustification", 2u));

  EXPECT_FALSE(m_types.RegisterNamedEnumType<Fruit>("MultiTextJustification", ValueNames(Fruit())));
  EXPECT_THAT(*m_types.GetValueNames("MultiTextJustification"), ElementsAre("Left", "Center", "Right"));
}

TEST_F(PropertySerializerTest, NamesTheLastValueOfEachEnumeration) {
  const auto lastNameOf = [](auto value) { return String(ValueNames(value)[static_cast<uint32_t>(value)]); };
  EXPECT_EQ(lastNameOf(UI::BorderStyle::kRoundedRectShadowBottomRight), "Rounded Rect Shadow Bottom Right");
  EXPECT_EQ(lastNameOf(UI::DEFAULTFONT_MONOSPACE), "DEFAULTFONT_MONOSPACE");
  EXPECT_EQ(lastNameOf(UI::SliderScaleType::kMirroredLog), "Mirrored Log");
  EXPECT_EQ(lastNameOf(UI::ButtonMode::MODE_TOGGLEONMOUSERELEASE), "MODE_TOGGLEONMOUSERELEASE");
}

TEST_F(PropertySerializerTest, DeclaresANamedPropertyAndRunsItsHandler) {
  Fruit shown = Fruit::kApple;
  const auto changed = [&] { shown = *m_holder.GetProperty<Fruit>("Fruit"); };
  m_types.AddNamedEnumProperty<Fruit>(m_holder, "Fruit", "Fruit", Fruit::kBlackCherry, changed);
  EXPECT_EQ(shown, Fruit::kBlackCherry);
  m_types.DeserializeProperty(m_holder, "Fruit", "Fruit", "apple").fire();
  EXPECT_EQ(shown, Fruit::kApple);

  PropertyHolder second;
  m_types.AddNamedEnumProperty<Fruit>(second, "Fruit", "Fruit", Fruit::kApple, [] {});
  EXPECT_THAT(*m_types.GetValueNames("Fruit"), ElementsAre("Apple", "Black Cherry"));
}

}  // namespace
