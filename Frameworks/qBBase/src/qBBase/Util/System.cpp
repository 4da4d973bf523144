#include "qBBase/Util/System.h"

#include <sys/utsname.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <string>
#include <thread>

#include "Platform/Bundle.h"
#include "Platform/Desktop/DisplayBackend.h"
#include "Platform/Desktop/OpenAddress.h"
#include "Platform/Folders.h"
#include "Platform/Text/PercentEncoding.h"
#include "qBBase/Util/Path.h"

namespace Util {
namespace {

std::atomic<uint64_t> guardWord = 0;

/// Asked for while this code is being loaded: the host may have named it by a path that is relative to a
/// folder it leaves later.
const std::string ownImage = Platform::imagePath(&guardWord);

String folder(Platform::Folder folder) {
  return Path::WithTrailingSeparator(Platform::folderPath(folder).c_str());
}

String findPage(checked_value<unsigned int> id, uint32_t count, const HelpPage* table) {
  if (!table || !id) return {};
  const HelpPage* end = table + count;
  const HelpPage* found = std::find_if(table, end, [&](const HelpPage& entry) { return entry.id == *id; });
  return found != end ? String(found->page).ToLower() : String();
}

}  // namespace

String GetPluginBundlePath(bool includePackage) {
  if (ownImage.empty()) return "~";
  const std::string package = Platform::enclosingPackage(ownImage);
  if (package.empty()) return Path::Normalize(Path::GetParentFolder(ownImage.c_str()));
  return Path::Normalize(includePackage ? String(package.c_str()) : Path::GetParentFolder(package.c_str()));
}

String GetProcessName() {
  return Path::GetFileName(Platform::executablePath().c_str());
}

String GetHostApplicationName() {
  return GetProcessName();
}

String GetHostApplicationVersion() {
  return {};
}

int GetProcessorCount() {
  return static_cast<int>(std::max(1u, std::thread::hardware_concurrency()));
}

bool HasWindowServerSession() {
  return Platform::canOpenDisplay();
}

bool HasVectorUnit() {
  return true;
}

int GetStackTrace(unsigned /*request*/, unsigned& frameCount, unsigned /*skip*/) {
  frameCount = 0;
  return 0;
}

uint64_t GetGuardWord() {
  return guardWord;
}

void SetGuardWord(uint64_t word) {
  guardWord = word;
}

int GetMacOSVersion() {
  return 0;
}

String GetOSVersionString() {
  utsname system;
  unsigned major = 0, minor = 0, fix = 0;
  if (uname(&system) != 0 || std::sscanf(system.release, "%u.%u.%u", &major, &minor, &fix) < 2) return {};
  return String("Linux %1.%2.%3").Arg(major).Arg(minor).Arg(fix);
}

String GetTempFolder() {
  return folder(Platform::Folder::kTemporary);
}

String GetUserApplicationSupportFolder() {
  return folder(Platform::Folder::kUserData);
}

String GetSystemApplicationSupportFolder() {
  return folder(Platform::Folder::kSystemData);
}

String GetFontFolder(FontDomain domain) {
  switch (domain) {
    case FontDomain::kLocal:
      return folder(Platform::Folder::kLocalFonts);
    case FontDomain::kSystem:
      return folder(Platform::Folder::kSystemFonts);
    case FontDomain::kUser:
      break;
  }
  return folder(Platform::Folder::kUserFonts);
}

std::vector<String> GetFontFolders() {
  return {GetFontFolder(FontDomain::kLocal), GetFontFolder(FontDomain::kSystem),
          GetFontFolder(FontDomain::kUser)};
}

bool OpenURL(const String& url, bool isFilePath) {
  const String address = isFilePath ? Path::ToNative(Path::ExpandHome(url)) : url.Replace(" ", "%20");
  return !url.IsEmpty() && Platform::openAddress(address.CStr());
}

bool OpenHelpPage(void* /*owner*/, const String& helpFile, checked_value<unsigned int> pageId,
                  uint32_t entryCount, const HelpPage* table) {
  const String page = findPage(pageId, entryCount, table);
  String address =
      "file://" + String(Platform::percentEncode(Path::ToNative(helpFile).CStr(), Platform::isPlainInPath));
  // A page with an anchor of its own follows the file directly.
  if (!page.IsEmpty()) address += page.Find('#') ? page : "?page=pages/" + page;
  return OpenURL(address, false);
}

}  // namespace Util
