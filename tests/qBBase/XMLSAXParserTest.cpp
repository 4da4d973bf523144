#include "qBBase/Util/XMLSAXParser.h"

#include <gtest/gtest.h>

#include <chrono>

#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

/// Writes the events down: <name attribute=value> for a start, text in brackets, </name> for an end.
struct Recorder : Util::XMLSAXParserHandler {
  void StartElement(const char* name, Util::XMLSAXParser& attributes) override {
    if (std::string(name) == "refused") throw Util::Exception::XMLReader("no %2 here", attributes);
    log.append("<").append(name);
    for (const String& attribute : attributes.GetAttributeNames()) {
      EXPECT_TRUE(attributes.HasAttribute(attribute.CStr()));
      log.append(" ")
          .append(attribute.CStr())
          .append("=")
          .append(attributes.GetAttribute(attribute.CStr()).CStr());
    }
    EXPECT_EQ(attributes.GetAttributeCount(), static_cast<int>(attributes.GetAttributeNames().size()));
    EXPECT_FALSE(attributes.HasAttribute("absent"));
    EXPECT_TRUE(attributes.GetAttribute("absent").IsEmpty());
    log += ">";
  }
  void EndElement(const char* name) override { log.append("</").append(name).append(">"); }
  void Text(const char* value) override { log.append("[").append(value).append("]"); }

  std::string log;
};

TEST(XMLSAXParserTest, ReportsEventsInOrder) {
  struct {
    const char* text;
    bool sound;
    const char* events;
  } cases[] = {
      {"<a>text<b x='1' y='&lt;2'/></a>", true, "<a>[text]<b x=1 y=<2></b></a>"},
      {"<?xml version='1.0'?>\n<a>\n <!-- no --> <b></b>\n</a>", true, "<a><b></b></a>"},
      {"<s:a xmlns:s='u'>&amp;\xC3\xA9</s:a>", true, "<s:a xmlns:s=u>[&\xC3\xA9]</s:a>"},
      {"<a undeclared:x='1'/>", true, "<a undeclared:x=1></a>"},
      {"<a><b>half</b><c", false, "<a><b>[half]</b>"},
      {"<a><b></a>", false, "<a><b>"},
      {"", false, ""},
      // Neither files nor expanding entities get in.
      {"<!DOCTYPE a [<!ENTITY e SYSTEM 'file:///etc/passwd'>]><a>&e;</a>", true, "<a></a>"},
  };
  for (const auto& c : cases) {
    Recorder recorder;
    Util::XMLSAXParser parser(&recorder);
    testing::internal::CaptureStderr();
    EXPECT_EQ(parser.ParseString(c.text, ""), c.sound) << c.text;
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    EXPECT_EQ(recorder.log, c.events) << c.text;
    EXPECT_EQ(Util::XMLSAXParser().ParseString(String(c.text), String()), c.sound);
  }
}

TEST(XMLSAXParserTest, ManyClosingBracketsTakeNoTime) {
  const std::string brackets(200000, '>');
  const std::string document = "<a x='" + brackets + "'><!--" + brackets + "-->" + brackets + "</a>";
  const auto start = std::chrono::steady_clock::now();
  Recorder recorder;
  EXPECT_TRUE(Util::XMLSAXParser(&recorder).ParseString(document.c_str(), ""));
  EXPECT_EQ(recorder.log, "<a x=" + brackets + ">[" + brackets + "]</a>");
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
}

TEST(XMLSAXParserTest, ReadsFilesWithAnyName) {
  TemporaryFolder folder;
  std::string path = folder.write("100%25 sound.xml", "<a>" + std::string(100000, 'x') + "</a>");
  Recorder recorder;
  Util::XMLSAXParser parser(&recorder);
  EXPECT_TRUE(parser.ParseFile(String(path)));
  EXPECT_EQ(recorder.log.size(), 100000u + 9u);
  EXPECT_FALSE(parser.ParseFile(String(path + ".missing")));
  EXPECT_FALSE(parser.ParseFile(String(folder.path().string())));
}

TEST(XMLSAXParserTest, HandlersErrorReachesTheCaller) {
  Recorder recorder;
  Util::XMLSAXParser parser(&recorder);
  try {
    parser.ParseString("<a>\n<refused/></a>", "");
    FAIL();
  } catch (const Util::Exception::XMLReader& e) {
    EXPECT_TRUE(e.GetMessage().StartsWith("xml parse error: no %2 here at 2:")) << e.GetMessage().CStr();
    EXPECT_TRUE(e.GetDescription().EndsWith("GetLastError(): 0\n"));
  }
}

}  // namespace
