#pragma once

#include "qBBase/Util/String.h"

/// Texts as parts of web addresses. May be used on any thread.
namespace Network {

/// ASCII letters and digits stay, white space becomes `space` ("+" or "%20"), and every other byte a '%' with
/// two hexadecimal digits.
String UrlEncode(const String& text, const String& space);

/// The three pieces of an address such as "https://www.example.com/page?x=1": what stands before "://", what
/// follows up to the next '/', and the rest from there on. A missing piece is empty.
String GetUrlScheme(const String& url);
String GetUrlHost(const String& url);
String GetUrlPath(const String& url);

}  // namespace Network
