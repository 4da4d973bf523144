#include "Canvas/UI/Core/LayoutFiles.h"

#include <algorithm>
#include <vector>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/LayoutReader.h"
#include "Canvas/UI/Core/LayoutWriter.h"
#include "qBBase/Util/Dir.h"
#include "qBBase/Util/Exception.h"
#include "qBBase/Util/Path.h"
#include "qBBase/Util/ResourceManager.h"

namespace UI::LayoutFiles {

namespace {

/// An override folder that was just chosen is still empty.
bool makeFolderOf(const String& file) {
  Util::Dir folder(Util::Path::GetParentFolder(file));
  try {
    if (!folder.Exists()) folder.Create(true);
    return true;
  } catch (const Util::Exception::FileIO&) {
    return false;
  }
}

}  // namespace

bool save(const String& key, Frame* frame, Window* window, bool withRootGeometry) {
  const String folder = ResourceManager::Instance().GetOverrideFolder().value_or(String());
  if (key.IsEmpty() || leadsOut(key) || folder.IsEmpty() || !Util::Dir(folder).Exists()) return false;
  const String name = frame->getCanvas()->getLayoutFileName(key);
  return makeFolderOf(folder + name) &&
         LayoutWriter::WriteWindow(folder, name, frame, window, withRootGeometry);
}

bool load(const String& key, Frame* frame, Window* window) {
  if (key.IsEmpty() || leadsOut(key)) return false;
  const String folder = ResourceManager::Instance().GetOverrideFolder().value_or(String());
  return LayoutReader::LoadLayout(folder, frame->getCanvas()->getLayoutFileName(key), frame, window);
}

bool canLoad(const String& key, Frame* frame) {
  if (key.IsEmpty() || leadsOut(key)) return false;
  const String folder = ResourceManager::Instance().GetOverrideFolder().value_or(String());
  return LayoutReader::CanLoad(folder, frame->getCanvas()->getLayoutFileName(key));
}

bool leadsOut(const String& key) {
  std::vector<String> parts;
  key.Replace('\\', '/').Split('/', parts);
  return std::find(parts.begin(), parts.end(), String("..")) != parts.end();
}

}  // namespace UI::LayoutFiles
