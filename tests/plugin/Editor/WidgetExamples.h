#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <utility>
#include <vector>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Brackle/BrackleWindowTypes.h"
#include "Canvas/UI/DefaultWidgets.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Properties/PropertySerializer.h"
#include "plugin/Editor/TarvoPalette.h"
#include "qBBase/Util/ResourceManager.h"
#include "tests/Canvas/Core/TestCanvas.h"

inline constexpr uint32_t kWood = 0xFF2E241D;

/// A skinned widget, with the texts of some properties, and its states: normal, under the mouse ('h'),
/// pressed and disabled. Capitals are those of a widget that is on. Each state has a look of its own.
struct Example {
  const char* type;
  UI::Size size;
  std::vector<std::pair<const char*, const char*>> properties;
  const char* states = "";
  /// What stands beside the widget.
  int margin = 0;
};

inline const Example kExamples[] = {
    {"Brackle BackgroundTexture", {90, 60}, {}, "n"},
    {"Brackle CheckBox", {70, 20}, {}, "ndND"},
    {"Brackle CheckBox", {70, 20}, {{"White Style", "true"}}, "ndND"},
    {"Brackle Group CheckBox", {20, 20}, {}, "n"},
    {"Brackle ComboBox", {110, 21}, {}, "nhd"},
    {"Brackle ComboBox", {110, 21}, {{"Style", "Gear"}}, "nhd"},
    {"Brackle ComboBox", {110, 21}, {{"Style", "SpinButtons"}}, "nhd"},
    {"Brackle ComboBox", {110, 18}, {{"Style", "Popover"}}, "npd"},
    {"Brackle ComboBox", {110, 32}, {{"Style", "Fade"}}, "nhd"},
    {"Brackle ControlBackground", {90, 40}, {}, "n"},
    {"Brackle DialogButtonGroup", {90, 25}, {}, ""},
    {"Brackle EditBox", {100, 20}, {}, "nhd"},
    {"Brackle ExportFormatOnOffButton", {30, 20}, {{"Image Base Name", "png/RadioButton"}}, "nN"},
    {"Brackle GradientBackground", {90, 40}, {}, "n"},
    {"Brackle GradientOnOffButton",
     {60, 25},
     {{"Gradient Start Color On", "E0954A"}, {"Gradient End Color On", "A4540F"}},
     "nN"},
    {"Brackle Label", {60, 14}, {}, "nd"},
    {"Brackle Label", {60, 14}, {{"Style", "Blue"}}, "nd"},
    {"Brackle LinkButton", {20, 8}, {}, "nhNH"},
    {"Brackle ListBox", {110, 80}, {}, "n"},
    {"Brackle MouseOverButton", {21, 21}, {}, "nhp"},
    {"Brackle MultiText", {60, 30}, {}, "nd"},
    {"Brackle MouseOverOnOffButton", {60, 21}, {{"Image Base Name", "png/Link_"}}, "nN"},
    {"Brackle OnOffPushButton", {62, 25}, {}, "npdND"},
    {"Brackle PopoverBackground", {90, 60}, {}, "n"},
    {"Brackle PopoverBackground", {90, 60}, {{"Arrow", "Left"}, {"Arrow Offset", "20"}}, "n"},
    {"Brackle PopoverBackground", {90, 60}, {{"Arrow", "Right"}, {"Arrow Offset", "20"}}, "n"},
    {"Brackle PopoverBackground", {90, 60}, {{"Arrow", "Bottom"}, {"Arrow Offset", "30"}}, "n"},
    {"Brackle PopoverBackground", {90, 60}, {{"Arrow", "Bottom Right"}, {"Arrow Offset", "70"}}, "n"},
    {"Brackle ProgressBar", {120, 14}, {{"Color", "E0954A"}}, "n"},
    {"Brackle PushButton", {62, 25}, {}, "npd"},
    {"Brackle PushButton", {62, 25}, {{"Style", "Dark"}}, "npd"},
    {"Brackle PushButton", {62, 18}, {{"Style", "Popover"}}, "npd"},
    {"Brackle RadioButton", {60, 15}, {{"ButtonNumber", "1"}}, "nN"},
    {"Brackle SearchEditBox", {110, 18}, {{"Prompt Color", "8A8078"}}, "n"},
    {"Brackle SimpleOverlay", {40, 20}, {}, "n"},
    {"Brackle Slider", {160, 21}, {}, "nd", 100},
    {"Brackle SnapSlider", {160, 21}, {}, "nd", 20},
    {"Brackle SliderGroup",
     {160, 21},
     {{"Show Label For Units", "true"}, {"Label X Offset", "-40"}},
     "nd",
     150},
    {"Brackle SliderGroup", {41, 90}, {{"Orientation", "Vertical"}, {"Label X Offset", "-25"}}, "nd", 40},
    {"Brackle SliderGroup",
     {160, 21},
     {{"Draw Min/Max Value Labels", "true"}, {"Min/Max Label Color", "E0954A"}, {"Label X Offset", "-40"}},
     "nd",
     120},
    {"Brackle SmallOnOffButton", {30, 17}, {}, "npdN"},
    {"Brackle SmallPushButton", {50, 17}, {}, "npd"},
    {"Brackle Tab", {75, 25}, {}, "nN"},
    {"Brackle Tab", {75, 25}, {{"Style", "Popover"}}, "nN"},
    {"Brackle Tab", {105, 36}, {{"Style", "File"}}, "nN"},
    {"Brackle TabView", {120, 50}, {}, "n"},
    {"Brackle XYMeterBackground", {100, 70}, {}, "n"},
    {"Window", {10, 10}, {}, ""},
    {"Window Stack", {10, 10}, {}, ""},
    {"Tamarel Scrub Text",
     {60, 14},
     {{"Units", "Hz"}, {"LabelColor", "8A8078"}, {"Label X Offset", "-30"}},
     "nd",
     80},
};

/// Makes widgets with the product's pictures and colours.
class WidgetExamples : public testing::Test {
 protected:
  WidgetExamples() {
    ResourceManager::Instance().SetOverrideFolder(String(TARVO_SOURCE_DIR "/resources/"));
    UI::installDefaultWidgets();
    // Some show pictures of others, which have not all of their states.
    UI::diagnosticSink = nullptr;
  }
  ~WidgetExamples() override { ResourceManager::Instance().SetOverrideFolder({}); }

  static std::unique_ptr<TestCanvas> makeCanvas(float scale) {
    auto ui = std::make_unique<TestCanvas>(UI::Size{360, 130}, scale);
    ui->canvas.setPalette(std::make_unique<UI::TarvoPalette>());
    ui->canvas.getWindowFactory().registerBuiltInTypes();
    UI::Brackle::registerWindowTypes(ui->canvas.getWindowFactory());
    for (unsigned index = 0; index < ui->frame.standardColors().size(); ++index)
      ui->frame.standardColors()[index] = UI::GetStandardColor(index);
    ui->frame.setBackgroundColor(kWood);
    ui->frame.mouseEntered();
    return ui;
  }

  static void setText(TestCanvas& ui, UI::Window& window, const char* property, const char* text) {
    const auto* const record = window.FindProperty(property);
    ASSERT_NE(record, nullptr) << property;
    const boost::any value = ui.canvas.getPropertyTypes().Deserialize(record->typeName.value(), text);
    ASSERT_FALSE(value.empty()) << property << "=" << text;
    window.SetPropertyAnyByName(property, value);
  }
};

inline std::vector<uint32_t> pixelsOf(const UI::Native::DIBSection& bitmap) {
  return {bitmap.getPixels(), bitmap.getPixels() + bitmap.getStride() * bitmap.getHeight()};
}
