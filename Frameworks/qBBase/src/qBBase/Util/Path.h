#pragma once

#include "qBBase/Util/String.h"

/// Operations on paths, which travel as texts. Both '/' and '\' separate; the normal form has '/' alone and
/// always ends with one, for files too. Nothing here looks at the file system, except for the home folder and
/// the current folder. Comparisons ignore the case of ASCII letters. May be used on any thread.
namespace Util::Path {

/// The normal form: ".." and repeated separators folded. The empty path gives "/".
String Normalize(String const& path);
inline String Normalized(String const& path) {
  return Normalize(path);
}

/// Replaces a leading "~" by the home folder and puts the current folder before a relative path; the rest
/// stays as it is. Empty for a blank path.
String ExpandHome(String const& path);
/// The same with a separator at the end.
String WithTrailingSeparator(String const& path);

/// What the operating system takes: the normal form without the separator at its end.
String ToNative(String const& path);
String RemoveTrailingSeparator(String const& path);

/// The folder that holds the path, with a separator at its end.
String GetParentFolder(String const& path);
/// The same, but empty for a root.
String GetContainingFolder(String const& path);
/// The last component, of a folder too.
String GetFileName(String const& path);
/// The text behind the last '.' of the file name; empty without one.
String GetExtension(String const& path);
String GetFileNameWithoutExtension(String const& path);
String GetExpandedFileNameWithoutExtension(String const& path);
/// The path up to the last '.' of its file name, without separators at its end.
String RemoveExtension(String const& path);
/// What to show a user for the path.
String GetDisplayName(String const& path);

/// The empty path and the current folder count as roots too.
bool IsRoot(String const& path);
bool IsRelative(String const& path);
bool IsSame(String const& a, String const& b);
bool Less(String const& a, String const& b);
bool LessOrEqual(String const& a, String const& b);

/// Joins the two as they are and expands the result: `folder` must end with a separator.
String Concat(String const& folder, String const& name);
String ConcatFolder(String const& folder, String const& name);

/// The path as an address for a browser.
String ToURLString(String const& path);

}  // namespace Util::Path
