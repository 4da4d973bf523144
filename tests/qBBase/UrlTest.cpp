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

TEST(Url, SplitsAnAddress) {
  const struct {
    const char* url;
    const char* scheme;
    const char* host;
    const char* path;
  } cases[] = {
      {"https://www.example.com/a/b?c=d://e", "https", "www.example.com", "/a/b?c=d://e"},
      {"http://127.0.0.1:8080", "http", "127.0.0.1:8080", ""},
      {"example.com/page", "", "example.com", "/page"},
      {"example.com", "", "example.com", ""},
      {"file:///etc", "file", "", "/etc"},
      {"", "", "", ""},
  };
  for (const auto& [url, scheme, host, path] : cases) {
    EXPECT_STREQ(Network::GetUrlScheme(url).CStr(), scheme) << url;
    EXPECT_STREQ(Network::GetUrlHost(url).CStr(), host) << url;
    EXPECT_STREQ(Network::GetUrlPath(url).CStr(), path) << url;
  }
}
