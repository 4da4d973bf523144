#include "Canvas/UI/Design/PropertyEditor.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "Canvas/UI/Widgets/Values/ColorPicker.h"
#include "Controller/Param.h"
#include "Platform/RunLoop.h"
#include "qBBase/Util/ResourceManager.h"
#include "tests/Canvas/Design/TestOptionsMenu.h"
#include "tests/Canvas/Design/ToolDriver.h"
#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace UI {

using testing::HasSubstr;

class PropertyEditorTest : public testing::Test {
 protected:
  PropertyEditorTest() {
    title->setRect(20, 20, 60, 20);
    title->SetPropertyAnyByName("Color", uint32_t{0xFF0000FF});
    panel.showPropertyEditor();
    editor = std::make_unique<ToolDriver>(ui, panel.getPropertyEditor());
    editor->host().setFrameRect(0, 0, 600, 1600);
  }
  ~PropertyEditorTest() override {
    ResourceManager::Instance().SetOverrideFolder({});
    for (const char* key : {"ResourceOverridePath.Test", "DesignAidPropertyEditorVisible"})
      DesignedCanvas::preferences().Remove(key);
  }

  /// The number in the names of the widgets that show a property; none when it isn't listed.
  std::string row(const std::string& property) const {
    for (int index = 0; index < 64; ++index) {
      const std::string number = std::to_string(index);
      if (editor->text("Property Edit Label " + number).starts_with(property + " (")) return number;
    }
    return "none";
  }
  std::string value(const std::string& property) const { return editor->text("Property Edit " + row(property)); }
  void type(const std::string& property, const char* text) const {
    editor->type("Property Edit " + row(property), text);
  }
  bool isShown(const std::string& name) const { return editor->find(name)->isVisible(); }
  std::string toolTip(const std::string& name) const { return editor->find(name)->getToolTipText().CStr(); }
  ColorPicker& picker() const {
    for (TestHostWindow* host : TestHostWindow::all())
      if (host->getTitle() == "Choose Color") return dynamic_cast<ColorPicker&>(*host->getFrame()->getMainWindow());
    throw std::runtime_error("There is no colour picker");
  }

  DesignedCanvas ui;
  DesignAid& panel = *ui.canvas.getDesignAid();
  Text* title = new Text(&ui.frame, nullptr, "Title", "MMMM");
  std::unique_ptr<ToolDriver> editor;
};

TEST_F(PropertyEditorTest, DumpPicture) {
  auto* const button = new SimplePushButton(&ui.frame, nullptr, "Play", String("Play"));
  button->setRect(20, 60, 100, 20);
  ui.design().selectWindow(std::getenv("PE_TEXT") ? static_cast<Window*>(title) : button);
  const int w = std::atoi(std::getenv("PE_W"));
  editor->host().setFrameRect(0, 0, w, std::atoi(std::getenv("PE_H")));
  Frame& frame = *panel.getPropertyEditor()->getFrame();
  frame.invalidateRect(frame.getViewRect(), true);
  frame.paint();
  const auto bits = grabFrameBits(frame, frame.getViewRect());
  FILE* out = fopen("/tmp/pe.ppm", "wb");
  fprintf(out, "P6 %d %d 255\n", bits->getWidth(), bits->getHeight());
  for (int y = 0; y < bits->getHeight(); ++y)
    for (int x = 0; x < bits->getWidth(); ++x) {
      const uint32_t p = bits->getPixels()[y * bits->getStride() + x];
      fputc(p >> 16 & 255, out), fputc(p >> 8 & 255, out), fputc(p & 255, out);
    }
  fclose(out);
}

}  // namespace UI
