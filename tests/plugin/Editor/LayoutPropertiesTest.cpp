#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <map>
#include <set>

#include "Canvas/UI/Brackle/BrackleProgressBar.h"
#include "Canvas/UI/Core/LayoutReader.h"
#include "Canvas/UI/Core/LayoutWriter.h"
#include "Canvas/UI/Core/ParamView.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/PNGCodec.h"
#include "Canvas/UI/Widgets/Buttons/Tab.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "Canvas/UI/Widgets/Text/Edit.h"
#include "Canvas/UI/Widgets/Values/Slider.h"
#include "plugin/Editor/ProductFonts.h"
#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"
#include "tests/plugin/Editor/WidgetExamples.h"

namespace {

/// The plain types, and what shows the properties that the other examples hide.
const Example kMoreExamples[] = {
    {"Bitmap", {62, 25}, {{"Image", "png/RadioButton_On.png"}}},
    {"CanvasSimpleSlider_Horizontal", {160, 21}, {}},
    {"MouseOverPixmapButton",
     {20, 20},
     {{"Image Button Not Pressed Without Mouse Over", "png/RadioButton_Off.png"}}},
    {"MouseOverPixmapButton",
     {20, 20},
     {{"Image Button Not Pressed Without Mouse Over", "png/RadioButton_Off.png"},
      {"Use Color Overlays For Button States", "true"},
      {"Color Overlay For Button Pressed Without Mouse Over", "FF8000"}}},
    {"MultiText", {62, 45}, {}},
    {"OnOffButton",
     {20, 20},
     {{"On Bits", "png/RadioButton_On.png"}, {"Off Bits", "png/RadioButton_Off.png"}}},
    {"PixmapButton", {20, 20}, {{"NormalImage", "png/RadioButton_On.png"}}},
    {"PushButton", {62, 25}, {{"Label Text", "Tin"}}},
    {"RadioButton", {62, 15}, {{"ButtonNumber", "1"}}},
    {"SimpleBannerBG", {62, 25}, {}},
    {"SimpleCheckBox", {62, 15}, {}},
    {"SimpleComboBox", {100, 25}, {{"Label Text", "Tin"}}},
    {"SimpleEdit", {62, 25}, {}},
    {"SimplePushButton", {62, 25}, {{"Label Text", "Tin"}}},
    {"SimpleSliderGroup Horizontal", {100, 21}, {{"Scale Type", "Ratio - Linear"}}},
    {"Text", {62, 25}, {}},
    {"Brackle ComboBox", {110, 21}, {{"Label Text", "Tin"}}},
    {"Brackle GradientOnOffButton",
     {60, 25},
     {{"Gradient Start Color Off", "E0954A"}, {"Gradient End Color Off", "A4540F"}}},
    {"Brackle MouseOverOnOffButton",
     {60, 21},
     {{"Image Base Name", "png/Link_"}, {"Title", "Wax"}, {"Subtitle", "Tin"}}},
    {"Brackle PushButton", {62, 25}, {{"Label Text", "Tin"}}},
    {"Brackle Slider",
     {160, 21},
     {{"Draw Style", "1"},
      {"Inner Slider Handle Image", "png/RadioButton_On.png"},
      {"Slider Track Image", "png/RadioButton_Off.png"}}},
    {"Brackle SmallPushButton", {62, 25}, {{"Label Text", "Tin"}}},
    {"Tamarel Scrub Text",
     {60, 14},
     {{"Units", "Hz"},
      {"Abbreviate Thousands", "true"},
      {"Fill Color Palette ID", "LabelBlueTextColor"},
      {"Palette Color For Units", "false"}}},
};

/// Texts that differ from what widgets start with, by the type of a property. Other named enumerations have
/// all their names.
const std::map<String, std::vector<const char*>> kValues{
    {"Bool", {"true", "false"}},
    {"Checked Color", {"3CB371"}},
    {"Checked Float", {"0.3"}},
    {"Color", {"3CB371"}},
    {"Default Font", {"DEFAULTFONT_LARGER_BOLD"}},
    {"Float", {"30"}},
    {"Font", {"DEFAULTFONT_LARGER_BOLD"}},
    {"Image", {"png/RadioButton_On.png", "png/RadioButton_Off.png"}},
    {"Int", {"7", "-5"}},
    {"Point", {"5, 3"}},
    {"String", {"Lac"}},
    {"UInt", {"1", "10"}},
};
/// Of texts that name something, and of numbers that do.
const std::map<String, std::vector<const char*>> kNames{
    {"ComboBox ControlBackground Base Image", {"png/PluginPanel"}},
    {"Draw Style", {"0", "1"}},
    {"Fill Color Palette ID", {"LabelBlueTextColor"}},
    {"Image Base Name", {"png/Link_"}},
    // No window shows them itself.
    {"ToolTip", {}},
    {"UndoPrefix", {}},
    {"UndoUnits", {}},
};

/// Properties whose look depends on what else was set, and when; behind the type of the widget or the name of
/// its part.
const std::set<std::string> kDependent{
    // The button colours its label.
    "GradientButton Label: Style",
    "GradientButton Label: Use Color Styles",
    // Keeps the colour that the label has.
    "Brackle Label: Use Color Styles",
    // The button's own "Title" comes later, and a text that grows keeps its middle or its end in place.
    "Title Text: HAlignment",
};

/// Those that the widget decides itself, whatever a layout says: by its style, by the palette, or by
/// properties of its own for its parts.
const std::set<std::string> kOwn{
    "Brackle Label: Color",
    "Brackle MouseOverButton: NormalImage",
    "Brackle MouseOverButton: PressedImage",
    "Brackle MultiText: Color",
    "GradientButton Label: Color",
    "Subtitle Text: Color",
    "Subtitle Text: Text",
    "Tamarel Scrub Text: Color",
    "Title Text: Color",
    "Title Text: Drop Shadow Color",
    "Title Text: Text",
    "Widget Slider: Custom Edit Box X Offset",
    "Widget Slider: Custom Edit Box Y Offset",
};

/// Those that no picture shows.
const std::set<std::string> kUnseen{
    // What keys, the mouse and the field for typing do.
    "Custom Edit Box X Offset", "Custom Edit Box Y Offset", "Fixed Key Adjust Delta", "Ignore Shift Click",
    "Inline Edit Decimal Precision", "Snap While Editing", "Wheel Delta Multiplier",
    // Only code gives widgets icons, a ruler or another picture.
    "Highlight Icon", "Icon On Left", "Ruler Border Color",
    "Auto-resize when \"Not Pressed Without Mouse Over\" image is changed.",
    // Kept for layouts that have them; no widget of today has such a look.
    "Draw Border", "Draw Fill", "Slider Background Color"};

class LayoutProperties : public WidgetExamples {
 protected:
  using Picture = std::vector<uint32_t>;
  /// The widget in each of its states.
  using Looks = std::vector<Picture>;

  struct Property {
    /// Where the window with the property stands: the names from the widget down to it.
    std::vector<String> path;
    String name;
    String type;
    boost::any value;
    /// Layout files can change it.
    bool isOpen;
  };

  LayoutProperties() : ui(makeCanvas(1)) {
    UI::registerProductFonts(ui->canvas);
    ui->canvas.setValueForKey("level", static_cast<Controller::FloatParam*>(&m_level));
    ui->canvas.setValueForKey("lamp", static_cast<Controller::BoolParam*>(&m_lamp));
    ui->canvas.setValueForKey("speed", static_cast<Controller::EnumParam*>(&m_speed));
    ui->canvas.setValueForKey("other level", static_cast<Controller::FloatParam*>(&m_otherLevel));
    ui->canvas.setValueForKey("other lamp", static_cast<Controller::BoolParam*>(&m_otherLamp));
    ui->canvas.setValueForKey("other speed", static_cast<Controller::EnumParam*>(&m_otherSpeed));
  }

  std::unique_ptr<UI::Window> makeCell() {
    auto cell = std::make_unique<UI::Window>(&ui->frame, nullptr, "Cell");
    cell->setRect(0, 0, 360, 130);
    m_level.SetValue(1500);
    m_lamp.SetValue(false);
    m_speed.SetValue(0);
    m_otherLevel.SetValue(30);
    m_otherLamp.SetValue(true);
    m_otherSpeed.SetValue(1);
    return cell;
  }
  using Change = std::function<void(UI::Window&)>;
  /// `first` comes before the size.
  UI::Window& make(const Example& example, UI::Window* cell, const Change& first = {}) {
    UI::Window& window = *ui->canvas.getWindowFactory().create(example.type, &ui->frame, cell, "Widget");
    const auto set = [&](const char* property, const char* text) {
      if (!window.FindProperty(property)) return;
      setText(*ui, window, property, text);
      window.SetPersistent(property, true);
    };
    for (const char* const property : {"Caption", "Caption Text", "Text", "Label", "ButtonText"})
      set(property, "Wax");
    set("Controller Key Path", dynamic_cast<UI::ParamView<float>*>(&window)  ? "level"
                               : dynamic_cast<UI::ParamView<bool>*>(&window) ? "lamp"
                                                                             : "speed");
    for (const auto& [property, text] : example.properties) set(property, text);
    for (UI::Window* const part : window.getChildren())
      if (part->getLayoutSaveMode() == UI::Window::kSave && part->SetPropertyAnyByName("Text", String("Wax")))
        part->SetPersistent("Text", true);
    if (first) first(window);
    const UI::Rect rect = UI::Rect::fromSize(90, 30, example.size.width, example.size.height);
    window.setDefaultRect(rect);
    window.setRect(rect);
    fill(window);
    window.restyle();
    return window;
  }
  static void fill(UI::Window& window) {
    if (auto* const list = dynamic_cast<UI::ListBox*>(&window)) {
      for (const char* const item : {"Shellac", "Vinyl", "Acetate", "Wax", "Tin", "Zinc"})
        list->addItem(item);
      list->setItemSelected(1, true);
    }
    if (auto* const bar = dynamic_cast<UI::Brackle::ProgressBar*>(&window)) bar->setProgress(0.6f);
    auto* const slider = dynamic_cast<UI::Slider*>(&window);
    if (slider && !dynamic_cast<UI::ParamView<unsigned>*>(&window)) slider->setPosition(1000);
    if (auto* const edit = dynamic_cast<UI::Edit*>(&window); edit && !edit->FindProperty("Prompt Text"))
      edit->setText("Wax");
  }

  static void collect(UI::Window& window, std::vector<String> path, std::vector<Property>& properties) {
    for (const auto* const entry : window.GetPropertyEntries())
      properties.push_back({path, entry->first, entry->second.typeName.value(), entry->second.value,
                            entry->second.followsBase});
    for (const auto& [name, child] : window.getNamedChildren()) {
      if (child->getLayoutSaveMode() != UI::Window::kSave) continue;
      path.push_back(name);
      collect(*child, path, properties);
      path.pop_back();
    }
  }
  static UI::Window& find(UI::Window& widget, const Property& property) {
    UI::Window* window = &widget;
    for (const String& name : property.path) window = window->findChild(name);
    return *window;
  }
  std::vector<String> valuesOf(const Property& property) const {
    if (property.type == Util::PropertyType::kKeyPath)
      return {"other " + boost::any_cast<String>(property.value)};
    const Util::PropertySerializer& types = ui->canvas.getPropertyTypes();
    const std::vector<String>* const names = types.GetValueNames(property.type);
    std::vector<String> values = names ? *names : std::vector<String>();
    if (const auto type = kValues.find(property.type); type != kValues.end())
      values.assign(type->second.begin(), type->second.end());
    if (const auto name = kNames.find(property.name); name != kNames.end())
      values.assign(name->second.begin(), name->second.end());
    std::erase(values, types.Serialize(property.type, property.value).value_or(String()));
    return values;
  }

  Looks look(UI::Window& window) {
    Looks looks;
    const auto add = [&] { looks.push_back(pixelsOf(ui->paint())); };
    const auto touch = [&] {
      const UI::Rect rect = window.getFrameRect();
      const UI::Point middle{rect.left + rect.width() / 3, rect.top + rect.height() / 2};
      add();
      ui->move(middle);
      add();
      if (!dynamic_cast<UI::ComboBox*>(&window)) {
        ui->press(middle);
        add();
        ui->release({0, 0});
      }
      ui->move({0, 0});
      window.setEnabled(false);
      add();
      window.setEnabled(true);
    };
    touch();
    if (auto* const view = dynamic_cast<UI::ParamView<bool>*>(&window))
      view->getParam()->SetValue(true);
    else if (auto* const tab = dynamic_cast<UI::Tab*>(&window))
      tab->setSelected(true);
    else if (auto* const choice = dynamic_cast<UI::ParamView<unsigned>*>(&window))
      choice->getParam()->SetValue(1);
    else
      return looks;
    touch();
    return looks;
  }

  /// The contrast of letters depends on what lies behind the part that is painted.
  static bool areAlike(uint32_t a, uint32_t b) {
    constexpr int kContrast = 48;
    for (int shift = 0; shift < 24; shift += 8)
      if (std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)) > kContrast) return false;
    return true;
  }
  static bool areAlike(const Picture& a, const Picture& b) {
    return a == b || std::equal(a.begin(), a.end(), b.begin(), b.end(),
                                [](uint32_t x, uint32_t y) { return areAlike(x, y); });
  }
  static bool areAlike(const Looks& a, const Looks& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](const Picture& x, const Picture& y) { return areAlike(x, y); });
  }

  /// Otherwise it leaves a picture in the build folder: the first two that differ, above each other, and
  /// where they do.
  void expectAlike(const Looks& a, const Looks& b, const std::string& message) {
    if (areAlike(a, b)) return;
    const std::string path = std::string(TARVO_BUILD_DIR "/") + "differing looks.png";
    ADD_FAILURE() << message << ": see " << path;
    for (size_t state = 0; state < std::min(a.size(), b.size()); ++state) {
      const Picture &first = a[state], &second = b[state];
      if (areAlike(first, second)) continue;
      const UI::Native::DIBSection& size = ui->paint();
      UI::DIBits bits({int(size.getStride()), 3 * size.getHeight()}, 0xFF000000);
      std::copy(second.begin(), second.end(), std::copy(first.begin(), first.end(), bits.getPixels()));
      for (size_t index = 0; index < first.size(); ++index)
        if (first[index] != second[index]) bits.getPixels()[2 * first.size() + index] = 0xFFFFFFFF;
      UI::PNG::saveDIBits(std::make_shared<UI::DIBits>(bits), path.c_str(), {}, nullptr, false);
      return;
    }
  }

  static std::vector<Example> allExamples() {
    std::vector<Example> examples(std::begin(kExamples), std::end(kExamples));
    examples.insert(examples.end(), std::begin(kMoreExamples), std::end(kMoreExamples));
    return examples;
  }

  std::unique_ptr<TestCanvas> ui;

 private:
  Controller::FloatParamMemory m_level{"Hz", 1000, {20, 2000}}, m_otherLevel{"dB", 30, {0, 200}};
  Controller::BoolParamMemory m_lamp{false}, m_otherLamp{true};
  Controller::EnumParamMemory m_speed{0, {"78 RPM", "45 RPM"}}, m_otherSpeed{1, {"33 RPM", "16 RPM"}};
};

}  // namespace

/// Layout files give a window its size first and its properties then, design tools change them while it is
/// shown, and code sets them before: it always looks the same, and no later event changes that.
TEST_F(LayoutProperties, ShowAtOnceAndForGood) {
  // More than a thousand files, each of which a disk would have to confirm.
  const TemporaryFolder folder("/dev/shm");
  const String directory((folder.path().string() + "/").c_str());
  std::filesystem::create_directories(folder.path() / "UI/Layout");
  const String file = ui->canvas.getLayoutFileName("Widget");
  std::map<std::string, bool> shown;
  std::set<std::string> closed;
  const std::vector<Example> examples = allExamples();
  for (const String& type : ui->canvas.getWindowFactory().getTypeNames())
    EXPECT_TRUE(std::any_of(examples.begin(), examples.end(), [&](const Example& example) {
      return type == example.type;
    })) << type.CStr();
  for (const Example& example : examples) {
    const auto looksAfter = [&](const Change& change) {
      const auto cell = makeCell();
      UI::Window& widget = make(example, cell.get());
      ui->paint();
      change(widget);
      return look(widget);
    };
    const Looks plain = looksAfter([](UI::Window&) {});
    std::vector<Property> properties;
    {
      const auto cell = makeCell();
      collect(make(example, cell.get()), {}, properties);
    }
    for (const Property& property : properties) {
      const String owner = property.path.empty() ? String(example.type) : property.path.back();
      const std::string name = (owner + ": " + property.name).CStr();
      if (kDependent.count(name)) continue;
      if (!property.isOpen) closed.insert(name);
      for (const String& value : valuesOf(property)) {
        const auto set = [&](UI::Window& widget) {
          UI::Window& window = find(widget, property);
          setText(*ui, window, property.name.CStr(), value.CStr());
          window.SetPersistent(property.name, true);
        };
        UI::Rect rect;
        const Looks atOnce = looksAfter([&](UI::Window& widget) {
          set(widget);
          rect = widget.getRect();
          ASSERT_TRUE(LayoutWriter::WriteWindow(directory, file, &ui->frame, widget.getParent(), false));
        });
        shown[property.name.CStr()] |= atOnce != plain;
        const auto compare = [&](const char* when, const Looks& looks) {
          expectAlike(
              atOnce, looks,
              std::string(example.type) + ", " + name + " = " + value.CStr() + ", looks otherwise " + when);
        };

        {
          const auto cell = makeCell();
          UI::Window& widget = make(example, cell.get(), set);
          widget.setRect(rect);
          compare("when it is set before the size", look(widget));
        }
        {
          const auto cell = makeCell();
          ASSERT_TRUE(LayoutReader::LoadLayout(directory, file, &ui->frame, cell.get()));
          UI::Window& widget = *cell->findChild("Widget");
          fill(widget);
          widget.setRect(rect);
          compare("when a layout file makes it", look(widget));
        }
        compare(
            "after later events", looksAfter([&](UI::Window& widget) {
              set(widget);
              widget.setRect(UI::Rect::fromSize(rect.left, rect.top, rect.width() + 10, rect.height() + 10));
              ui->paint();
              widget.setRect(rect);
              widget.hide();
              widget.show();
              widget.setEnabled(false);
              widget.setEnabled(true);
            }));
        // Colours that show may give way to those of the palette.
        if (atOnce == plain)
          compare("after a change of the palette", looksAfter([&](UI::Window& widget) {
                    set(widget);
                    widget.notifyPaletteChanged(true);
                  }));
      }
    }
  }
  std::set<std::string> unseen;
  for (const auto& [name, isShown] : shown)
    if (!isShown) unseen.insert(name);
  EXPECT_EQ(unseen, kUnseen);
  EXPECT_EQ(closed, kOwn);
}

/// A widget follows the palette: it looks like one that is made afterwards.
TEST_F(LayoutProperties, GiveWayToANewPalette) {
  std::vector<String> keys;
  ui->canvas.getPaletteColorKeys(keys);
  for (const Example& example : allExamples()) {
    Looks looks[2];
    {
      const auto cell = makeCell();
      UI::Window& widget = make(example, cell.get());
      ui->paint();
      for (const String& key : keys)
        ui->canvas.setPaletteColor(key, *ui->canvas.getPaletteColor(key) ^ 0x00FFFFFF);
      cell->notifyPaletteChanged(true);
      looks[0] = look(widget);
    }
    const auto cell = makeCell();
    looks[1] = look(make(example, cell.get()));
    expectAlike(looks[0], looks[1], example.type);
  }
}
