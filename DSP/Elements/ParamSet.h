#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "DSP/Elements/ElementParam.h"

namespace DSP {

class DSPSetBase;

/// One parameter as the host sees it. Its position in the set is the index that hosts store.
struct ParamSetEntry {
  String hostName;
  ElementParamVariant handle;
  checked_value<std::uint32_t> value;
};

/// The flat list of parameters that a host can automate.
class ParamSetBase {
 public:
  virtual ~ParamSetBase() = default;
  virtual const std::vector<ParamSetEntry>& GetEntries() const = 0;
  virtual std::vector<ParamSetEntry>& GetEntries() = 0;
  /// The first entry that drives this parameter.
  virtual checked_value<std::uint32_t> FindParamIndex(const Element* element, const String& id) const;
  virtual void Clear() = 0;
};

/// A row of the list file.
struct AutomatableParamRow {
  String hostName;
  String elementName;
  String paramID;
};

class ParamSetImpl : public ParamSetBase {
 public:
  const std::vector<ParamSetEntry>& GetEntries() const override { return m_entries; }
  std::vector<ParamSetEntry>& GetEntries() override { return m_entries; }
  void Clear() override { m_entries.clear(); }

  /// Replaces the entries by those of the list file's text. Clear the set before its elements are destroyed.
  void LoadFromResource(DSPSetBase& dspSet, std::span<const std::uint8_t> text);
  void BuildFromList(DSPSetBase& dspSet, const std::vector<AutomatableParamRow>& rows);

 private:
  std::vector<ParamSetEntry> m_entries;
};

/// Reads a list file in either layout. The one with seven columns also sets where parameters are saved, and
/// their preset categories in the set's metadata. A malformed text gives no rows.
std::vector<AutomatableParamRow> ParseAutomatableParamList(DSPSetBase& dspSet,
                                                           std::span<const std::uint8_t> text);

/// A list file with every saved parameter of the set.
std::vector<std::uint8_t> DumpAutomatableParams(DSPSetBase& dspSet);

}  // namespace DSP
