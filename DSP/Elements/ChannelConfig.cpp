#include "DSP/Elements/ChannelConfig.h"

#include <map>
#include <span>

namespace DSP {
namespace {

using P = ChannelPosition;

constexpr P kMono[] = {P::Mono};
constexpr P kStereo[] = {P::Left, P::Right};
constexpr P kMidSide[] = {P::Mid, P::Side};
constexpr P kLRC[] = {P::Left, P::Right, P::Centre};
constexpr P kQuad[] = {P::Left, P::Right, P::LeftRearSurround, P::RightRearSurround};
constexpr P k50[] = {P::Left, P::Right, P::Centre, P::LeftSurround, P::RightSurround};
constexpr P k51[] = {P::Left, P::Right, P::Centre, P::LFE, P::LeftSurround, P::RightSurround};
constexpr P k70[] = {P::Left,
                     P::Right,
                     P::Centre,
                     P::LeftSurround,
                     P::RightSurround,
                     P::LeftRearSurround,
                     P::RightRearSurround};
constexpr P k70SDDS[] = {P::Left,  P::LeftCentre,   P::Centre,       P::RightCentre,
                         P::Right, P::LeftSurround, P::RightSurround};
constexpr P k71[] = {P::Left,         P::Right,         P::Centre,           P::LFE,
                     P::LeftSurround, P::RightSurround, P::LeftRearSurround, P::RightRearSurround};
constexpr P k71SDDS[] = {P::Left,  P::LeftCentre,   P::Centre,        P::RightCentre,
                         P::Right, P::LeftSurround, P::RightSurround, P::LFE};
constexpr P kLCR[] = {P::Left, P::Centre, P::Right};
constexpr P k51LCR[] = {P::Left, P::Centre, P::Right, P::LFE, P::LeftSurround, P::RightSurround};
constexpr P k51DTS[] = {P::Left, P::Right, P::LeftSurround, P::RightSurround, P::Centre, P::LFE};
constexpr P k51Film[] = {P::Left, P::Centre, P::Right, P::LeftSurround, P::RightSurround, P::LFE};
constexpr P k71DTS[] = {P::Left,
                        P::Centre,
                        P::Right,
                        P::LeftSurround,
                        P::LeftRearSurround,
                        P::RightSurround,
                        P::RightRearSurround,
                        P::LFE};

struct Layout {
  const char* name;
  std::span<const P> positions;
};

/// The layouts with speakers that stand before the discrete ones, by value.
constexpr Layout kLayouts[] = {
    {"Mono", kMono},       {"Stereo", kStereo}, {"Mid-Side", kMidSide}, {"LRC", kLRC},
    {"Quad", kQuad},       {"5.0", k50},        {"5.1", k51},           {"7.0", k70},
    {"7.0 SDDS", k70SDDS}, {"7.1", k71},        {"7.1 SDDS", k71SDDS},
};

/// Those behind them, from `LCR` on.
constexpr Layout kLaterLayouts[] = {
    {"LCR", kLCR}, {"5.1", k51LCR}, {"5.1 DTS", k51DTS}, {"5.1 FILM", k51Film}, {"7.1 DTS", k71DTS},
};

/// Null for a layout without speakers.
const Layout* findLayout(ChannelConfig config) {
  const int value = static_cast<int>(config);
  const int later = value - static_cast<int>(ChannelConfig::LCR);
  if (value >= 0 && value < static_cast<int>(std::size(kLayouts))) return &kLayouts[value];
  if (later >= 0 && later < static_cast<int>(std::size(kLaterLayouts))) return &kLaterLayouts[later];
  return nullptr;
}

/// What `ChannelConfigFromName` accepts: the names of the layouts up to the discrete ones, and the channel
/// counts that only one of them has.
std::map<String, ChannelConfig> makeNameTable() {
  std::map<String, ChannelConfig> names;
  std::map<std::uint32_t, std::vector<ChannelConfig>> byCount;
  for (int value = 0; value <= static_cast<int>(ChannelConfig::Discrete24); ++value) {
    const auto config = static_cast<ChannelConfig>(value);
    names[GetChannelConfigName(config).ToLower()] = config;
    byCount[GetChannelCount(config)].push_back(config);
  }
  for (const auto& [count, configs] : byCount) {
    if (configs.size() == 1) names[String("%1").Arg(count)] = configs.front();
  }
  return names;
}

}  // namespace

String GetChannelConfigName(ChannelConfig config) {
  if (IsDiscreteChannelConfig(config)) {
    const std::uint32_t count = GetChannelCount(config);
    return String("%1->%1").Arg(count).Arg(count);
  }
  const Layout* layout = findLayout(config);
  return layout ? layout->name : "?";
}

ChannelConfig ChannelConfigFromChannelCount(std::uint32_t count) {
  constexpr ChannelConfig kUsual[] = {
      ChannelConfig::None,       ChannelConfig::Mono,       ChannelConfig::Stereo,
      ChannelConfig::LRC,        ChannelConfig::Quad,       ChannelConfig::Surround50,
      ChannelConfig::Surround51, ChannelConfig::Surround70, ChannelConfig::Surround71};
  if (count < std::size(kUsual)) return kUsual[count];
  return count <= 24 ? static_cast<ChannelConfig>(count + 8) : ChannelConfig::None;
}

checked_value<ChannelConfig> ChannelConfigFromName(const String& text) {
  static const std::map<String, ChannelConfig> names = makeNameTable();
  const auto found = names.find(text.ToLower());
  if (found == names.end()) return {};
  return found->second;
}

ChannelPosition GetChannelPosition(ChannelConfig config, std::uint32_t channel) {
  if (channel >= GetChannelCount(config)) return ChannelPosition::None;
  const Layout* layout = findLayout(config);
  return layout ? layout->positions[channel] : ChannelPosition::Mono;
}

checked_value<unsigned int> FindChannelWithPosition(ChannelConfig config, ChannelPosition position) {
  for (std::uint32_t channel = 0; channel < GetChannelCount(config); ++channel) {
    if (GetChannelPosition(config, channel) == position) return channel;
  }
  return {};
}

bool MapChannels(ChannelConfig from, float* const* fromChannels, ChannelConfig to, float** toChannels) {
  const std::uint32_t count = GetChannelCount(to);
  if (GetChannelCount(from) != count) return false;
  for (std::uint32_t channel = 0; channel < count; ++channel) {
    if (from == to) {
      toChannels[channel] = fromChannels[channel];
      continue;
    }
    const auto source = FindChannelWithPosition(from, GetChannelPosition(to, channel));
    if (!source) return false;
    toChannels[channel] = fromChannels[*source];
  }
  return true;
}

bool IsChannelPositionInMask(ChannelPosition position) {
  return GetChannelPositionGroup(position) == ChannelGroup::Front;
}

ChannelGroup GetChannelPositionGroup(ChannelPosition position) {
  switch (position) {
    case P::Mono:
    case P::Left:
    case P::Right:
    case P::Centre:
    case P::LeftCentre:
    case P::RightCentre:
      return ChannelGroup::Front;
    case P::LeftSurround:
    case P::RightSurround:
      return ChannelGroup::Surround;
    case P::LeftRearSurround:
    case P::RightRearSurround:
      return ChannelGroup::RearSurround;
    case P::LFE:
      return ChannelGroup::LFE;
    default:
      return ChannelGroup::Other;
  }
}

std::vector<unsigned int> GetChannelsInGroup(ChannelConfig config, ChannelGroup group) {
  std::vector<unsigned int> channels;
  for (std::uint32_t channel = 0; channel < GetChannelCount(config); ++channel) {
    if (GetChannelPositionGroup(GetChannelPosition(config, channel)) == group) channels.push_back(channel);
  }
  return channels;
}

}  // namespace DSP
