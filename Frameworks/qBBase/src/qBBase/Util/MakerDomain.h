#pragma once

namespace Util {

/// The maker's domain in reverse. It names the preferences that all products of the maker share, and begins
/// the names of every other preference domain and of the pasteboard types.
inline constexpr char kMakerDomain[] = "com.quibron";

}  // namespace Util
