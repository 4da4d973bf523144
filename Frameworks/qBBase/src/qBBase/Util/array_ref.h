#pragma once

#include <span>

/// A read-only view of a table: its first element and their number.
template <typename T>
using array_ref = std::span<T>;
