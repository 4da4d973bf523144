#include "qBBase/Network/Url.h"

#include <gtest/gtest.h>

TEST(Url, EncodesTextForAnAddress) {
  const struct {
    const char* text;
    const char* space;
    const char* encoded;
  } cases[] = {
      {"a b-c", "%20", "a%20b%2Dc"},
      {"\x07", "+", "%07"},
      {"\xE9", "+", "%E9"},
      {"one\ntwo\t3", "+", "one+two+3"},
      {"a&b=100%", "+", "a%26b%3D100%25"},
      {"", "+", ""},
  };
  for (const auto& [text, space, encoded] : cases)
    EXPECT_STREQ(Network::UrlEncode(text, space).CStr(), encoded) << text;
}
