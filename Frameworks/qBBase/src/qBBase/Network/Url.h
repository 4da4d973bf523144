#pragma once

#include "qBBase/Util/String.h"

/// Texts as parts of web addresses. May be used on any thread.
namespace Network {

/// ASCII letters and digits stay, white space becomes `space` ("+" or "%20"), and every other byte a '%' with
/// two hexadecimal digits.
String UrlEncode(const String& text, const String& space);

}  // namespace Network
