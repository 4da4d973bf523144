#pragma once

#include "qBBase/Util/String.h"

/// Operations on paths, which travel as texts. Both '/' and '\' separate; the normal form has '/' alone and
/// always ends with one, for files too. Nothing here looks at the file system, except for the home folder and
/// the current folder. Comparisons ignore the case of ASCII letters. May be used on any thread.
namespace Util::Path {

/// The normal form: ".." and repeated separators folded. The empty path gives "/".
String Normalize(const String& path);
inline String Normalized(const String& path) {
  return Normalize(path);
}

/// Replaces a leading "~" by the home folder and puts the current folder before a relative path; the rest
/// stays as it is. Empty for a blank path.
String ExpandHome(const String& path);
/// The same with a separator at the end.
String WithTrailingSeparator(const String& path);

/// What the operating system takes: the normal form without the separator at its end.
String ToNative(const String& path);
String RemoveTrailingSeparator(const String& path);

/// The folder that holds the path, with a separator at its end.
String GetParentFolder(const String& path);
/// The same, but empty for a root.
String GetContainingFolder(const String& path);
/// The last component, of a folder too.
String GetFileName(const String& path);
/// The text behind the last '.' of the file name; empty without one.
String GetExtension(const String& path);
String GetFileNameWithoutExtension(const String& path);
String GetExpandedFileNameWithoutExtension(const String& path);
/// The path up to the last '.' of its file name, without separators at its end.
String RemoveExtension(const String& path);
/// What to show a user for the path.
String GetDisplayName(const String& path);

/// The empty path and the current folder count as roots too.
bool IsRoot(const String& path);
bool IsRelative(const String& path);
bool IsSame(const String& a, const String& b);
bool Less(const String& a, const String& b);
bool LessOrEqual(const String& a, const String& b);

/// Joins the two as they are and expands the result: `folder` must end with a separator.
String Concat(const String& folder, const String& name);
String ConcatFolder(const String& folder, const String& name);

/// The path as an address for a browser.
String ToURLString(const String& path);

}  // namespace Util::Path
