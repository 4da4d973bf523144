#include "host/Parameters.h"

#include <cmath>
#include <cstdio>
#include <optional>

#include "host/ParseNumber.h"
#include "host/UserError.h"

namespace {

std::string toLower(std::string text) {
  for (char& c : text) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
  return text;
}

std::vector<std::string> split(std::string const& text, char separator) {
  std::vector<std::string> parts;
  for (size_t start = 0; start <= text.size();) {
    size_t const end = std::min(text.find(separator, start), text.size());
    parts.push_back(text.substr(start, end - start));
    start = end + 1;
  }
  return parts;
}

/// Empty when the plug-in doesn't name them.
std::vector<std::string> choices(PluginAutomatableParamInfo const& parameter) {
  return parameter.valueNames[0] == '\0' ? std::vector<std::string>() : split(parameter.valueNames, '\t');
}

std::string formatNumber(float value) {
  char text[32];
  std::snprintf(text, sizeof text, "%.6g", static_cast<double>(value));
  return text;
}

std::optional<float> parseChoice(PluginAutomatableParamInfo const& parameter, std::string const& text) {
  std::vector<std::string> const names = choices(parameter);
  for (size_t i = 0; i < names.size(); ++i) {
    if (toLower(names[i]) == toLower(text)) return parameter.minimum + static_cast<float>(i);
  }
  std::optional<double> const index = parseNumber(text);
  if (!index || *index != std::floor(*index)) return {};
  return static_cast<float>(*index);
}

std::optional<float> parseSwitch(std::string const& text) {
  std::string const lower = toLower(text);
  if (lower == "on" || lower == "true" || lower == "yes" || lower == "1") return 1.0f;
  if (lower == "off" || lower == "false" || lower == "no" || lower == "0") return 0.0f;
  return {};
}

std::optional<float> parseFloat(std::string const& text) {
  std::optional<double> const number = parseNumber(text);
  if (!number) return {};
  return static_cast<float>(*number);
}

}  // namespace

unsigned findParameter(std::vector<PluginAutomatableParamInfo> const& parameters, std::string const& name) {
  std::string const wanted = toLower(name);
  for (unsigned index = 0; index < parameters.size(); ++index) {
    std::string const full = toLower(parameters[index].name);
    size_t const colon = full.find(": ");
    if (full == wanted || (colon != full.npos && full.substr(colon + 2) == wanted)) return index;
  }
  throw UserError("There is no parameter \"" + name + "\"; --list shows them.");
}

float parseValue(PluginAutomatableParamInfo const& parameter, std::string const& text) {
  std::optional<float> value;
  switch (parameter.kind) {
    case kPluginParamBool:
      value = parseSwitch(text);
      break;
    case kPluginParamEnum:
      value = parseChoice(parameter, text);
      break;
    default:
      value = parseFloat(text);
  }
  if (!value || *value < parameter.minimum || *value > parameter.maximum) {
    throw UserError("\"" + std::string(parameter.name) + "\" takes " + formatRange(parameter) + ", not \"" +
                    text + "\".");
  }
  return *value;
}

std::string formatValue(PluginAutomatableParamInfo const& parameter, float value) {
  if (parameter.kind == kPluginParamBool) return value >= 0.5f ? "on" : "off";
  if (parameter.kind == kPluginParamEnum) {
    std::vector<std::string> const names = choices(parameter);
    auto const index = static_cast<size_t>(std::lround(value - parameter.minimum));
    if (index < names.size()) return names[index];
  }
  return formatNumber(value);
}

std::string formatRange(PluginAutomatableParamInfo const& parameter) {
  if (parameter.kind == kPluginParamBool) return "on or off";
  std::string range;
  if (parameter.kind == kPluginParamEnum) {
    for (std::string const& name : choices(parameter)) range += (range.empty() ? "" : ", ") + name;
  }
  if (range.empty()) range = formatNumber(parameter.minimum) + " to " + formatNumber(parameter.maximum);
  return parameter.units[0] == '\0' ? range : range + " " + parameter.units;
}
