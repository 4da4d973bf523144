#include "qBBase/Util/Path.h"

#include <unistd.h>

#include <cstdlib>
#include <memory>

#include "Platform/Text/PercentEncoding.h"
#include "Platform/Text/TextEncoding.h"
#include "qBBase/Util/TextUtil.h"

namespace Util::Path {
namespace {

bool isSeparator(char c) {
  return c == '/' || c == '\\';
}

/// The path without the separators at its end; the root becomes empty.
String withoutTrailingSeparators(const String& path) {
  unsigned length = path.Length();
  while (length > 0 && isSeparator(path.CStr()[length - 1])) --length;
  return path.Left(length);
}

checked_value<unsigned> findLastSeparator(const String& path) {
  for (unsigned i = path.Length(); i-- > 0;) {
    if (isSeparator(path.CStr()[i])) return i;
  }
  return {};
}

bool hasDrivePrefix(const String& path) {
  return path.Length() >= 2 && path.CStr()[1] == ':';
}

/// Where the file name begins in a path without separators at its end.
unsigned fileNameStart(const String& path) {
  if (checked_value<unsigned> separator = findLastSeparator(path)) return *separator + 1;
  return hasDrivePrefix(path) ? 2 : 0;
}

String currentFolder() {
  std::unique_ptr<char, decltype(&std::free)> folder(getcwd(nullptr, 0), &std::free);
  return folder.get();
}

/// The root ends with a separator already; a second one would name a server.
String below(const String& folder, const String& path) {
  return (folder.EndsWith("/") ? folder : folder + "/") + path;
}

/// Takes the piece that ".." leads out of from `pieces`. What leads out of the root is the root itself.
void leaveFolder(std::vector<String>& pieces, bool isAbsolute) {
  while (!pieces.empty() && pieces.back() == ".") pieces.pop_back();
  if (pieces.empty() && isAbsolute) return;
  if (pieces.empty() || pieces.back() == "..") {
    pieces.push_back("..");
  } else {
    pieces.pop_back();
  }
}

String withoutExtension(const String& name) {
  checked_value<unsigned> dot = name.ReverseFind('.');
  return dot ? name.Left(*dot) : name;
}

}  // namespace

String Normalize(const String& path) {
  String text = withoutTrailingSeparators(path.Replace('\\', '/'));
  // Two separators at the start name a server.
  String root = text.StartsWith("//") ? "//" : text.StartsWith("/") ? "/" : "";
  std::vector<String> pieces;
  for (const String& piece : Util::SplitString('/', text)) {
    if (piece == "..") {
      leaveFolder(pieces, !root.IsEmpty());
    } else if (!piece.IsEmpty()) {
      pieces.push_back(piece);
    }
  }
  if (pieces.empty()) return "/";
  return root + String::Join("/", pieces) + "/";
}

String ExpandHome(const String& path) {
  if (path.Trimmed().IsEmpty()) return {};
  if (path == "~" || path.StartsWith("~/") || path.StartsWith("~\\")) {
    return below(std::getenv("HOME"), path.Mid(2));
  }
  if (isSeparator(path.CStr()[0])) return path;
  return below(currentFolder(), path);
}

String WithTrailingSeparator(const String& path) {
  String expanded = ExpandHome(path);
  if (expanded.IsEmpty() || isSeparator(expanded.CStr()[expanded.Length() - 1])) return expanded;
  return expanded + "/";
}

String ToNative(const String& path) {
  String normal = Normalize(path);
  return normal == "/" ? normal : normal.Left(normal.Length() - 1);
}

String RemoveTrailingSeparator(const String& path) {
  return ToNative(path);
}

String GetParentFolder(const String& path) {
  if (path.IsEmpty()) return {};
  String text = withoutTrailingSeparators(path);
  if (text.IsEmpty()) return "/";
  checked_value<unsigned> separator = findLastSeparator(text);
  if (!separator) return WithTrailingSeparator(hasDrivePrefix(text) ? text.Left(2) + "/" : ".");
  if (*separator == 2 && hasDrivePrefix(text)) return WithTrailingSeparator(text.Left(3));
  return *separator == 0 ? "/" : WithTrailingSeparator(text.Left(*separator));
}

String GetContainingFolder(const String& path) {
  return IsRoot(path) ? String() : GetParentFolder(ExpandHome(path));
}

String GetFileName(const String& path) {
  String text = withoutTrailingSeparators(path);
  return text.Mid(fileNameStart(text));
}

String GetExtension(const String& path) {
  String name = GetFileName(path);
  checked_value<unsigned> dot = name.ReverseFind('.');
  return dot ? name.Mid(*dot + 1) : String();
}

String GetFileNameWithoutExtension(const String& path) {
  return withoutExtension(GetFileName(path));
}

String GetExpandedFileNameWithoutExtension(const String& path) {
  return GetFileNameWithoutExtension(ExpandHome(path));
}

String RemoveExtension(const String& path) {
  String text = withoutTrailingSeparators(path);
  unsigned start = fileNameStart(text);
  return text.Left(start) + withoutExtension(text.Mid(start));
}

String GetDisplayName(const String& path) {
  if (path.IsEmpty()) return {};
  if (IsRoot(path)) return isSeparator(path.CStr()[0]) ? "/" : "";
  return GetFileName(ExpandHome(path));
}

bool IsRoot(const String& path) {
  String normal = Normalize(path);
  return normal == "/" || normal == "./";
}

bool IsRelative(const String& path) {
  return !path.IsEmpty() && !isSeparator(path.CStr()[0]);
}

bool IsSame(const String& a, const String& b) {
  return Normalize(a).ToLower() == Normalize(b).ToLower();
}

bool Less(const String& a, const String& b) {
  return Normalize(a).ToLower() < Normalize(b).ToLower();
}

bool LessOrEqual(const String& a, const String& b) {
  return Normalize(a).ToLower() <= Normalize(b).ToLower();
}

String Concat(const String& folder, const String& name) {
  return ExpandHome(folder + name);
}

String ConcatFolder(const String& folder, const String& name) {
  return WithTrailingSeparator(folder + name);
}

String ToURLString(const String& path) {
  if (path.IsEmpty() || !Platform::utf8ToUtf16(path.CStr())) return {};
  const std::string address = Platform::percentEncode(path.CStr(), Platform::isPlainInPath);
  return String((address[0] == '/' ? "file://" : "") + address);
}

}  // namespace Util::Path

String String::ExpandedPath(const char* path) {
  return Util::Path::ExpandHome(path);
}
