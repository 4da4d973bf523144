#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Native/FilePanels.h"
#include "Canvas/UI/Native/MessageBox.h"
#include "Canvas/UI/Widgets/Lists/SimpleComboBox.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"
#include "plugin/Editor/ParamPanel.h"
#include "qBBase/Util/AtomicFile.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/File.h"
#include "qBBase/Util/Path.h"

namespace UI {

namespace {

constexpr char kExtension[] = ".paramsettings";

/// Empty when the user calls it off.
String askForFile(const String& folder, void* parentView) {
  const String pattern = String("*%1").Arg(kExtension);
  const String chosen =
      Native::showFileDialog(Util::Path::WithTrailingSeparator(folder), "", pattern, pattern, 0,
                             "Select an output file", parentView, nullptr, nullptr, nullptr);
  if (chosen.IsEmpty()) return chosen;  // as a path that would be the root folder
  const String path = Util::Path::ToNative(chosen);
  if (path.EndsWith(kExtension)) return chosen;

  // The panel has asked about the name without the extension.
  const String complete = Util::Path::ExpandHome(path + kExtension);
  const bool agreed =
      !Util::File(complete).Exists() ||
      Native::askQuestion("Confirm Overwrite",
                          String("The file %1 already exists, are you sure you want to overwrite it?")
                              .Arg(Util::Path::RemoveTrailingSeparator(complete)),
                          true, Native::kQuestionStyle);
  return agreed ? complete : String();
}

bool writeFile(const String& path, const String& text) {
  Util::AtomicFile file(path);
  return file && file.Write({reinterpret_cast<const uint8_t*>(text.CStr()), text.Length()}) && file.Commit();
}

}  // namespace

String ParamPanel::exportText() const {
  String text;
  for (const ParamRow& row : m_rows) {
    const unsigned serialization = serializationOf(row);
    const bool saved = serialization == kSaved;
    const bool automated = saved && !row.isExtraBytes() && !row.name->getText().IsEmpty();
    const bool hasCategory = saved && row.category->getSelectedIndex() != emptyCategoryIndex();
    text += row.elementID->getText() + "\t";
    text += (row.isExtraBytes() ? String() : row.paramID->getText()) + "\t";
    text += row.type->getText() + "\t";
    text += String::Number(serialization) + "\t";
    text += (automated ? row.order->getText() : String()) + "\t";
    text += (automated ? row.name->getText() : String()) + "\t";
    text += (hasCategory ? row.category->getSelectedText() : String()) + "\n";
  }
  return text;
}

void ParamPanel::exportToFile() {
  // The editor may be closed while the user is being asked.
  const WindowGuard self(this);
  const String folder = m_preferences ? m_preferences->GetString("LastFolder", "") : String();
  const String path = askForFile(folder, getFrame()->getNativeView());
  if (path.IsEmpty() || !self.isAlive() || writeFile(path, exportText())) return;
  Native::showMessageBox("Export", String("The file %1 can't be written.").Arg(path), Native::kCriticalStyle);
}

}  // namespace UI
