#include "plugin/DSP/TaggedImport.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "DSP/Elements/ElementState.h"

namespace DSP::Tarvo {
namespace {

/// How a value stands in the block.
enum Kind : std::uint32_t { kFloat = 0, kEnum = 1, kBool = 2 };

struct SourceRow {
  const char* section;
  const char* hostName;
  Kind kind;
};

struct TargetRow {
  const char* element;
  const char* paramID;
  Kind kind;
};

/// The block's values in their order, by the names under which hosts knew them.
constexpr SourceRow kSources[] = {
    {"LevelMeter", "Level Meter Enable", kBool},
    {"LevelMeter", "Level Meter Show Peak Hold", kBool},
    {"LevelMeter", "Level Meter Type", kEnum},
    {"LevelMeter", "Level Meter RMS Time", kEnum},
    {"LevelMeter", "Level Meter Peak Hold Time", kEnum},
    {"LevelMeter", "Level Meter Readout Type", kEnum},
    {"Gain Input", "Tarvo: Input Gain", kFloat},
    {"Gain Output", "Tarvo: Output Gain", kFloat},
    {"Tarvo", "Tarvo: Mechanical Noise", kFloat},
    {"Tarvo", "Tarvo: Wear", kFloat},
    {"Tarvo", "Tarvo: Electrical Noise", kFloat},
    {"Tarvo", "Tarvo: Dust Gain", kFloat},
    {"Tarvo", "Tarvo: Dust Amount", kFloat},
    {"Tarvo", "Tarvo: Scratch Gain", kFloat},
    {"Tarvo", "Tarvo: Scratch Amount", kFloat},
    {"Tarvo", "Tarvo: Warp Amount", kFloat},
    {"Tarvo", "Tarvo: Channels", kBool},
    {"Tarvo", "Tarvo: Warp Model", kEnum},
    {"Tarvo", "Tarvo: Year", kEnum},
    {"Tarvo", "Tarvo: RPM", kEnum},
};

/// Where each of them lands.
constexpr TargetRow kTargets[] = {
    {"InputLevel", "Enable", kBool},
    {"InputLevel", "Show Peak Hold", kBool},
    {"InputLevel", "Enable RMS", kBool},
    {"InputLevel", "RMS Time", kEnum},
    {"InputLevel", "Peak Hold Time", kEnum},
    {"InputLevel", "Readout Type", kEnum},
    {"Gain", "Gain Input Locked", kFloat},
    {"Gain", "Gain Output Locked", kFloat},
    {"Tarvo", "Mechanical Noise Gain", kFloat},
    {"Tarvo", "Wear Percent", kFloat},
    {"Tarvo", "Electrical Noise Gain", kFloat},
    {"Tarvo", "Dust Gain", kFloat},
    {"Tarvo", "Dust Percent", kFloat},
    {"Tarvo", "Scratch Gain", kFloat},
    {"Tarvo", "Scratch Percent", kFloat},
    {"Tarvo", "Warp Percent", kFloat},
    {"Tarvo", "Mix to Mono", kBool},
    {"Tarvo", "Warp Model", kEnum},
    {"Tarvo", "Year", kEnum},
    {"Tarvo", "RPM Type", kEnum},
};
static_assert(std::size(kSources) == std::size(kTargets));

constexpr std::size_t kPayloadHeader = 8;
constexpr std::size_t kSectionHeader = 4;

std::size_t sizeOf(Kind kind) {
  return kind == kBool ? 1 : 4;
}

template <typename T>
T readAt(std::span<const std::uint8_t> payload, std::size_t offset) {
  T value;
  std::memcpy(&value, payload.data() + offset, sizeof value);
  return value;
}

void store(ElementParamData& record, const SourceRow& source, const TargetRow& target,
           std::span<const std::uint8_t> payload, std::size_t offset) {
  if (source.kind == kFloat) {
    record.SetFloat(target.paramID, readAt<float>(payload, offset));
  } else if (source.kind == kBool) {
    record.SetBool(target.paramID, payload[offset] != 0);
  } else if (target.kind == kBool) {
    // The meter's type became a switch: type 0 showed RMS levels.
    record.SetBool(target.paramID, readAt<std::uint32_t>(payload, offset) == 0);
  } else {
    record.SetUInt(target.paramID, readAt<std::uint32_t>(payload, offset));
  }
}

ElementParamData& recordFor(std::vector<ElementParamData>& records, const char* element) {
  const auto found = std::find_if(records.begin(), records.end(),
                                  [element](const auto& record) { return record.elementName == element; });
  return found != records.end() ? *found : records.emplace_back(element, 0u);
}

/// As a saved state is applied, and the meters' settings too: today these are remembered in the preferences,
/// but the block brings them along.
void apply(Element& element, ElementParamData record) {
  ApplyElementState(element, record);
  for (const auto& [id, value] : record.GetValues()) {
    if (element.GetParamInfo(id).GetSerialization() == ParamSerialization::Remembered) {
      element.SetParamValueByID(kUIThread, id, value);
    }
  }
}

}  // namespace

bool ApplyTaggedParameters(DSPSetBase& dspSet, std::span<const std::uint8_t> payload) {
  std::vector<ElementParamData> records;
  std::size_t offset = kPayloadHeader;
  String section;
  for (std::size_t row = 0; row < std::size(kSources); ++row) {
    const SourceRow& source = kSources[row];
    const TargetRow& target = kTargets[row];
    if (!(section == source.section)) {
      if (!section.IsEmpty()) offset += kSectionHeader;
      section = source.section;
    }
    const auto element = dspSet.FindElement(target.element);
    if (!element) continue;
    ElementParamData& record = recordFor(records, target.element);
    if (!element->GetParams().count(target.paramID)) continue;
    if (payload.size() < offset + sizeOf(source.kind)) return false;
    store(record, source, target, payload, offset);
    offset += sizeOf(source.kind);
  }
  for (const ElementParamData& record : records) apply(*dspSet.FindElement(record.elementName), record);
  return true;
}

}  // namespace DSP::Tarvo
