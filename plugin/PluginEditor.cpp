/// The operations on the instance's editor. There is none yet: opening it fails, and all others find it
/// closed.

#include "plugin/Plugin.h"

bool Plugin::IsEditorOpen() const {
  return false;
}

bool Plugin::instantiateUI(void*, int32_t, int32_t, uint32_t, uint32_t, bool,
                           std::shared_ptr<UI::MainPluginWindowNativeState>, bool) {
  return false;
}

void Plugin::closeEditor(bool) {}

void Plugin::editorSubCommand2() {}

void Plugin::editorSubCommand3() {}

void Plugin::syncEditorGeometry() {}

bool Plugin::getEditorState() {
  return true;
}

uint64_t Plugin::getEditorValue() {
  return 0;
}

void Plugin::setEditorOrigin(int32_t, int32_t) {}

void Plugin::resizeEditor(uint32_t, uint32_t) {}

uint32_t Plugin::editorEvent(PluginKeyEventRecord& record) {
  record.handled = 0;
  return kPluginDone;
}

uint32_t Plugin::editorEvent2(PluginMouseEventRecord& record) {
  record.handled = 0;
  return kPluginDone;
}

void Plugin::editorWindowQuery(PluginEditorWindowQueryRecord& record) {
  record.result = 0;
}
