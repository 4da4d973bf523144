#include <algorithm>
#include <iterator>

#include "Canvas/UI/Basics/Translator.h"
#include "Canvas/UI/Native/MessageBox.h"
#include "Platform/Locale.h"
#include "plugin/Plugin.h"
#include "plugin/PluginDefinition.h"
#include "qBBase/Util/Dir.h"
#include "qBBase/Util/Exception.h"
#include "qBBase/Util/File.h"
#include "qBBase/Util/Path.h"

namespace {

/// The language that the user prefers for all programs, if the product knows it.
String GetSystemLanguageCode() {
  constexpr const char* kSystemLanguages[] = {"en", "de", "es", "fr", "it", "ja"};
  const std::vector<std::string> preferred = Platform::preferredLanguages();
  if (preferred.empty()) return "en";
  const String favourite = preferred.front().c_str();
  const auto end = std::end(kSystemLanguages);
  const bool known = std::find(std::begin(kSystemLanguages), end, favourite) != end;
  return known ? favourite : "en";
}

}  // namespace

// Paths are joined piece by piece: they may hold a '%' that a template would fill.

String Plugin::GetProductDataFolder() const {
  const String path = Util::Path::Normalize(Util::GetUserApplicationSupportFolder()) +
                      GetDefinition().GetMakerShortName() + "/" + GetDefinition().GetProductName() + "/";
  try {
    Util::Dir folder(path);
    if (!folder.Exists()) folder.Create(true);
  } catch (const Util::Exception::FileIO&) {
    // Whoever writes there finds out.
  }
  return path;
}

String Plugin::GetLanguage() const {
  const String language = m_preferences.GetString("Lang", GetSystemLanguageCode());
  return Language::findLanguage(language) ? language : "en";
}

String Plugin::GetHelpFilePath() const {
  constexpr const char* kFullPath = "%FULLPATH%";
  const String explicitPath = GetDefinition().GetExplicitHelpFilePath();
  if (!explicitPath.IsEmpty()) return Util::Path::ExpandHome(explicitPath);
  const String page = GetDefinition().GetHelpPagePath().Replace(String("%LANGUAGE"), GetLanguage());
  if (page.IsEmpty()) return {};
  if (page.StartsWith(kFullPath)) return Util::Path::ExpandHome(page.Replace(String(kFullPath), String()));
  const String folder = Util::Path::Normalize(Util::GetSystemApplicationSupportFolder()) +
                        GetDefinition().GetMakerShortName() + "/";
  return Util::Path::Concat(folder, page);
}

bool Plugin::OpenHelp(checked_value<uint32_t> pageId, uint32_t entryCount,
                      const Util::HelpPage* table) const {
  const String path = GetHelpFilePath();
  if (Util::File(path).Exists()) return Util::OpenHelpPage(m_editorView, path, pageId, entryCount, table);
  if (IsEditorOpen()) {
    UI::Native::showMessageBox(
        "Help Not Found",
        "The help file (" + Util::Path::ToNative(path) + ") was not found. Please reinstall " +
            GetDefinition().GetPluginDisplayName() + " in order to access its help file.",
        UI::Native::kCriticalStyle);
  }
  return false;
}
