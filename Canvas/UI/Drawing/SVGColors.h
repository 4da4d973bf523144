#pragma once

#include <agg_color_rgba.h>

#include <optional>
#include <string_view>

namespace agg::svg {

/// The colour of an SVG keyword such as "steelblue", in lower case.
std::optional<rgba8> find_color(std::string_view name);

}  // namespace agg::svg
