#include "qBBase/Util/String.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "Platform/Text/TextEncoding.h"

namespace {

constexpr unsigned kMaxUnicodeUnits = 100000;

char lowered(char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
}

char raised(char c) {
  return c >= 'a' && c <= 'z' ? static_cast<char>(c - ('a' - 'A')) : c;
}

bool isSame(std::string_view a, std::string_view b, bool caseSensitive) {
  if (caseSensitive) return a == b;
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return lowered(x) == lowered(y); });
}

/// The units before the terminating 0, or nothing when there are too many of them.
template <typename Char, typename Unit>
std::optional<std::basic_string<Char>> boundedText(const Unit* units) {
  const Unit* end = std::find(units, units + kMaxUnicodeUnits, Unit(0));
  if (end == units + kMaxUnicodeUnits) return std::nullopt;
  return std::basic_string<Char>(units, end);
}

/// Removes a UTF-8 character at the end of the text that misses some of its bytes.
void dropIncompleteCharacter(std::string& text) {
  if (text.empty() || static_cast<unsigned char>(text.back()) < 0x80) return;
  size_t lead = text.size();
  while (lead > 0 && static_cast<unsigned char>(text[lead - 1]) < 0xC0) --lead;
  if (lead == 0) return;
  --lead;
  unsigned announced = 0;
  for (unsigned bit = 0x40; bit > 0 && (static_cast<unsigned char>(text[lead]) & bit) && announced < 6;
       bit >>= 1)
    ++announced;
  if (text.size() - lead - 1 < announced) text.resize(lead);
}

}  // namespace

String::String(const char* text) {
  if (text) m_text = std::make_shared<std::string>(text);
}

String::String(const char* text, unsigned maxCount) {
  if (text) m_text = std::make_shared<std::string>(text, strnlen(text, maxCount));
}

String::String(const uint16_t* units, unsigned encoding) {
  if (!units) return;
  auto text = boundedText<char16_t>(units);
  if (!text) return;
  auto bytes = encoding == kMacRoman ? Platform::utf16ToMacRoman(*text) : Platform::utf16ToUtf8(*text);
  if (bytes) m_text = std::make_shared<std::string>(std::move(*bytes));
}

String::String(const wchar_t* units) {
  static_assert(sizeof(wchar_t) == sizeof(char32_t));
  if (!units) return;
  auto text = boundedText<char32_t>(units);
  if (!text) return;
  if (auto bytes = Platform::utf32ToUtf8(*text)) m_text = std::make_shared<std::string>(std::move(*bytes));
}

String::String(std::string bytes) : m_text(std::make_shared<std::string>(std::move(bytes))) {}

String String::NewLine() {
  return String("\n");
}

boost::shared_array<uint16_t> String::Unicode(unsigned encoding) const {
  auto units = encoding == kMacRoman ? Platform::macRomanToUtf16(CStr()) : Platform::utf8ToUtf16(CStr());
  if (!units || units->size() > kMaxUnicodeUnits) return {};
  boost::shared_array<uint16_t> result(new uint16_t[units->size() + 1]);
  std::copy(units->begin(), units->end(), result.get());
  result[units->size()] = 0;
  return result;
}

unsigned String::UnicodeLength(const uint16_t* units) {
  unsigned length = 0;
  while (units && units[length]) ++length;
  return length;
}

String String::Left(unsigned count) const {
  return m_text ? String(std::string(view().substr(0, count))) : String();
}

String String::Right(unsigned count) const {
  return m_text ? String(std::string(view().substr(Length() - std::min(count, Length())))) : String();
}

String String::Mid(unsigned start, checked_value<unsigned> count) const {
  if (start >= Length()) return {};
  return String(std::string(view().substr(start, count ? *count : std::string_view::npos)));
}

checked_value<unsigned> String::Find(char c, unsigned start, bool caseSensitive) const {
  for (unsigned i = start; i < Length(); ++i) {
    char byte = (*m_text)[i];
    if (byte == c || (!caseSensitive && lowered(byte) == lowered(c))) return i;
  }
  return {};
}

checked_value<unsigned> String::Find(const char* needle, unsigned start, bool caseSensitive) const {
  if (!needle || start >= Length()) return {};
  if (!caseSensitive) return ToLower().Find(String(needle).ToLower().CStr(), start);
  size_t found = m_text->find(needle, start);
  if (found == std::string::npos) return {};
  return static_cast<unsigned>(found);
}

checked_value<unsigned> String::ReverseFind(char c, checked_value<unsigned> start, bool caseSensitive) const {
  if (IsEmpty() || (start && *start >= Length())) return {};
  for (unsigned i = start.value_or(Length() - 1) + 1; i-- > 0;) {
    char byte = (*m_text)[i];
    if (byte == c || (!caseSensitive && lowered(byte) == lowered(c))) return i;
  }
  return {};
}

bool String::StartsWith(const String& prefix, bool caseSensitive) const {
  return Length() >= prefix.Length() &&
         isSame(view().substr(0, prefix.Length()), prefix.view(), caseSensitive);
}

bool String::EndsWith(const String& suffix, bool caseSensitive) const {
  return Length() >= suffix.Length() &&
         isSame(view().substr(Length() - suffix.Length()), suffix.view(), caseSensitive);
}

bool String::operator==(const String& other) const {
  return m_text == other.m_text || std::strcmp(CStr(), other.CStr()) == 0;
}

bool String::operator==(const char* other) const {
  return other && std::strcmp(CStr(), other) == 0;
}

bool String::operator<(const String& other) const {
  if (!m_text || !other.m_text) return !m_text && other.m_text;
  return view() < other.view();
}

bool String::operator<=(const String& other) const {
  return std::strcmp(CStr(), other.CStr()) <= 0;
}

bool String::operator<(const char* other) const {
  return other && std::strcmp(CStr(), other) < 0;
}

bool String::operator<=(const char* other) const {
  return other && std::strcmp(CStr(), other) <= 0;
}

String String::ToLower() const {
  if (!m_text) return {};
  std::string result = *m_text;
  std::transform(result.begin(), result.end(), result.begin(), lowered);
  return String(std::move(result));
}

String String::ToUpper() const {
  if (IsEmpty()) return *this;
  std::string result = *m_text;
  std::transform(result.begin(), result.end(), result.begin(), raised);
  return String(std::move(result));
}

String String::Replace(char from, char to) const {
  std::string result(view());
  std::replace(result.begin(), result.end(), from, to);
  return String(std::move(result));
}

String String::Replace(const String& pattern, const String& replacement) const {
  if (IsEmpty()) return m_text ? String("") : String();
  if (pattern.IsEmpty()) return *this;
  std::string result;
  size_t from = 0;
  for (size_t at; (at = view().find(pattern.view(), from)) != std::string_view::npos;
       from = at + pattern.Length()) {
    result += view().substr(from, at - from);
    result += replacement.view();
  }
  result += view().substr(from);
  return result.empty() ? String() : String(std::move(result));
}

String String::Trimmed() const {
  if (IsEmpty() || (!isSpace(m_text->front()) && !isSpace(m_text->back()))) return *this;
  auto begin = std::find_if_not(m_text->begin(), m_text->end(), isSpace);
  auto end = std::find_if_not(m_text->rbegin(), std::make_reverse_iterator(begin), isSpace).base();
  return String(std::string(begin, end));
}

String String::Simplified() const {
  if (IsEmpty()) return *this;
  std::string result;
  bool pendingBlank = false;
  for (char c : *m_text) {
    if (isSpace(c)) {
      pendingBlank = !result.empty();
      continue;
    }
    if (pendingBlank) result += ' ';
    pendingBlank = false;
    result += c;
  }
  if (pendingBlank) dropIncompleteCharacter(result);
  return String(std::move(result));
}

void String::Split(char separator, std::vector<String>& out) const {
  std::vector<String> pieces;
  checked_value<unsigned> at = Find(separator);
  if (!at) {
    pieces.push_back(*this);
  } else {
    pieces.push_back(Left(*at));
    unsigned start = *at + 1;
    for (; (at = Find(separator, start)); start = *at + 1) pieces.push_back(Mid(start, *at - start));
    pieces.push_back(Mid(start));
  }
  out = std::move(pieces);
}

String String::Join(const String& separator, const std::vector<String>& parts) {
  if (parts.size() == 1 && !parts.front().IsEmpty()) return parts.front();
  size_t length = 0;
  for (const String& part : parts) length += part.Length() + separator.Length();
  std::string result;
  result.reserve(length);
  for (const String& part : parts) {
    if (&part != &parts.front()) result += separator.view();
    result += part.view();
  }
  return result.empty() ? String() : String(std::move(result));
}

String& String::operator+=(const String& other) {
  if (other.IsEmpty()) return *this;
  if (IsEmpty()) return *this = other;
  std::string result;
  result.reserve(m_text->size() + other.m_text->size());
  result += *m_text;
  result += *other.m_text;
  return *this = String(std::move(result));
}

void String::Insert(unsigned index, const String& text) {
  *this = Left(index) + text + Mid(index);
}

void String::Remove(unsigned index, checked_value<unsigned> count) {
  if (index >= Length() || (count && *count == 0)) return;
  unsigned rest = Length() - index;
  unsigned removed = std::min(count.value_or(rest), rest);
  std::string result(view().substr(0, index));
  result += view().substr(index + removed);
  *this = String(std::move(result));
}

void String::Truncate(unsigned count) {
  if (Length() <= count) return;
  std::string result(view().substr(0, count));
  dropIncompleteCharacter(result);
  *this = String(std::move(result));
}

char& String::MakeWritable(unsigned index) {
  if (!m_text || !isSoleOwner()) m_text = std::make_shared<std::string>(view());
  if (index >= m_text->size()) m_text->resize(size_t(index) + 1);
  return (*m_text)[index];
}

bool String::isSoleOwner() const {
  // Giving up a second share orders this thread behind the reader that gave up its share last; a glance at
  // the count alone would not.
  std::shared_ptr<std::string> second = m_text;
  bool sole = second.use_count() == 2;
  second.reset();
  return sole;
}
