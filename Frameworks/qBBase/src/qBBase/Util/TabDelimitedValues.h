#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "qBBase/Util/Exception.h"
#include "qBBase/Util/String.h"

namespace Util {

namespace Exception {

/// A table whose text breaks off within a record.
class TabDelimitedValuesParse : public ::Exception::Base {
 public:
  using Base::Base;
  String GetDescription() const override { return Base::GetDescription() + "\nTabDelimitedValuesParse\n"; }
};

}  // namespace Exception

/// A table read from text: one record a line, its fields separated by tabs. The first line fixes the number
/// of fields; a line with fewer goes on in the next one. Nothing is quoted, escaped or trimmed.
class TabDelimitedValues {
 public:
  /// Throws `Exception::TabDelimitedValuesParse`.
  TabDelimitedValues(const void* bytes, uint32_t size);

  uint32_t GetRecordCount() const { return m_recordCount; }
  uint32_t GetFieldCount() const { return m_fieldCount; }
  /// The fields of a record; `index` must be below the record count.
  std::span<const String> GetRecord(uint32_t index) const {
    return {m_fields.data() + size_t(index) * m_fieldCount, m_fieldCount};
  }

 private:
  uint32_t m_recordCount = 0;
  uint32_t m_fieldCount = 0;
  std::vector<String> m_fields;
};

}  // namespace Util
