#include "qBBase/Util/TabDelimitedValues.h"

#include <algorithm>

namespace Util {
namespace {

bool isLineEnd(char c) {
  return c == '\n' || c == '\r';
}

}  // namespace

TabDelimitedValues::TabDelimitedValues(const void* bytes, uint32_t size) {
  if (size == 0) return;
  const char* at = static_cast<const char*>(bytes);
  const char* const end = at + size;
  m_fieldCount = 1 + static_cast<uint32_t>(std::count(at, std::find_if(at, end, isLineEnd), '\t'));

  auto addField = [&](const char* fieldEnd) {
    m_fields.emplace_back(at, static_cast<unsigned>(fieldEnd - at));
    at = fieldEnd;
  };
  while (at != end) {
    for (uint32_t field = 1; field < m_fieldCount; ++field) {
      const char* tab = std::find(at, end, '\t');
      if (tab == end) QB_THROW(Exception::TabDelimitedValuesParse("Expected tab, hit end of data"));
      addField(tab);
      if (++at == end) {
        QB_THROW(
            Exception::TabDelimitedValuesParse("Last record did not contain the right amount of fields"));
      }
    }
    addField(std::find_if(at, end, isLineEnd));
    at = std::find_if_not(at, end, isLineEnd);
    ++m_recordCount;
  }
}

}  // namespace Util
