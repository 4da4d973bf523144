#include "Services/TestAutomation/TestAutomationCore.h"

#include <vector>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Core/ApplicationMainWindow.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/RPCServer.h"
#include "Canvas/UI/Native/MessageBox.h"
#include "Canvas/UI/Widgets/Buttons/OnOffButton.h"
#include "Canvas/UI/Widgets/Buttons/PushButton.h"
#include "Canvas/UI/Widgets/Containers/ScrollBar.h"
#include "Canvas/UI/Widgets/Containers/ScrollView.h"
#include "Canvas/UI/Widgets/Files/FileExplorerView.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "Canvas/UI/Widgets/Text/Edit.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "Canvas/UI/Widgets/Values/Knob.h"
#include "Services/TestAutomation/Reports.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/Dir.h"
#include "qBBase/Util/DynamicLibrary.h"
#include "qBBase/Util/MakerDomain.h"
#include "qBBase/Util/System.h"
#include "qBBase/Util/TextUtil.h"

namespace TestAutomation {

namespace {

std::shared_ptr<TestAutomationCore> s_core;

struct RegisteredWindows {
  UI::Canvas* canvas = nullptr;
  UI::ApplicationMainWindow* application = nullptr;
  MainWindow* plugin = nullptr;
};
RegisteredWindows s_registered;

// Finding widgets -----------------------------------------------------------------------------------------

/// The descendant that a chain of names leads to. Windows in between may have any names.
UI::Window* MatchWidgetPath(const std::vector<String>& names, size_t next, UI::Window* window) {
  if (window->GetName() == names[next] && ++next == names.size()) return window;
  for (UI::Window* child : window->getChildren())
    if (UI::Window* const found = MatchWidgetPath(names, next, child)) return found;
  return nullptr;
}

UI::Window* MatchWidgetPath(const std::vector<String>& names) {
  if (names.empty()) return nullptr;
  for (const UI::Frame* frame : s_registered.canvas->getFrames())
    for (UI::Window* window : frame->getWindows())
      if (UI::Window* const found = MatchWidgetPath(names, 0, window)) return found;
  return nullptr;
}

/// The widget of a path such as "Panel|List", with its place in the tree as part of the answer.
UI::Window* FindWidget(RPCRequest& request, RPCResponse& response) {
  UI::Window* const widget = MatchWidgetPath(Util::SplitString('|', request.getString("widget")));
  if (!widget) {
    response.setError("Widget not found");
    return nullptr;
  }
  String hierarchy = widget->GetName();
  for (const UI::Window* parent = widget->getParent(); parent; parent = parent->getParent())
    hierarchy += "|" + parent->GetName();
  hierarchy += "[" + widget->getFrame()->GetName() + "]";
  response.setString(hierarchy.CStr(), "hierarchy");
  return widget;
}

UI::Point screenPosition(const UI::Window& window) {
  const UI::Point origin = window.getFrame()->getScreenOrigin();
  return {origin.x + window.getFramePosition().x, origin.y + window.getFramePosition().y};
}

void setPoint(RPCResponse& response, const UI::Point& point) {
  response.setInt(point.x, "x");
  response.setInt(point.y, "y");
}

// Requests ------------------------------------------------------------------------------------------------

/// The plug-in's window is asked first.
bool ForwardToMainWindow(const String& request, UI::Window* widget, RPCResponse& response) {
  if (s_registered.plugin && s_registered.plugin->handleAutomationRequest(request, widget, &response))
    return true;
  return s_registered.application &&
         s_registered.application->handleConfigFileRequest(request, widget, &response);
}

/// The same, but only one of the two is asked.
void forwardToOnlyMainWindow(const char* request, RPCResponse& response) {
  if (s_registered.plugin)
    s_registered.plugin->handleAutomationRequest(request, nullptr, &response);
  else
    s_registered.application->handleConfigFileRequest(request, nullptr, &response);
}

void appAutomationRequest(RPCRequest& request, RPCResponse& response) {
  if (!s_registered.application) {
    response.setError("No ApplicationMainWindow has been registered");
    return;
  }
  const bool handled =
      s_registered.application->handleConfigFileRequest(request.getString("req"), nullptr, &response);
  response.setBool(handled, "Handled");
}

void windowAutomationRequest(RPCRequest& request, RPCResponse& response) {
  if (UI::Window* const widget = FindWidget(request, response))
    widget->handleAutomationRequest(request.getString("request"), &request, &response);
}

void pluginAutomationRequest(RPCRequest& request, RPCResponse& response) {
  if (!s_registered.plugin) {
    response.setError("No MainPluginWindow has been registered");
    return;
  }
  const bool handled =
      s_registered.plugin->handleAutomationRequest(request.getString("req"), nullptr, &response);
  response.setBool(handled, "Handled");
}

void dualListBoxEnsureVis(RPCRequest& request, RPCResponse& response) {
  UI::Window* const widget = FindWidget(request, response);
  if (!widget) return;
  const char* const side = request.getBool("leftSide") ? "L:" : "R:";
  ForwardToMainWindow(String("EnsureVisible:") + side + request.getString("item"), widget, response);
}

void executeConsoleCommand(RPCRequest& request, RPCResponse&) {
  const String line = request.getString("command");
  if (s_registered.plugin)
    s_registered.plugin->executeConsoleCommand(line);
  else
    s_registered.application->executeConsoleCommand(line);
}

/// Brings the row to the top, as far as the scroll bar goes, and answers the middle of it.
void ensureRowVisible(UI::FileExplorerView& view, const String& item, RPCResponse& response) {
  constexpr unsigned kRowHeight = UI::FileExplorerView::kRowHeight;
  const String path = view.getRootPath() + item;
  view.getModel().expandToShow({path});
  view.refresh();
  view.scrollToPath(path);
  const checked_value<unsigned> row = view.findRowByPath(path);
  if (!row) {
    response.setError(String("The selection '%1' was not found").Arg(path).CStr());
    return;
  }
  if (UI::ScrollBar* const bar = view.getScrollBar()) bar->setPosition(static_cast<int>(*row * kRowHeight));
  view.refresh();
  // A row above the first one wraps to a great number.
  const unsigned line = *row - view.getFirstVisibleRow();
  if (line > view.getVisibleRowCount()) {
    response.setError(String("Selection row for '%1' could not be made visible").Arg(path).CStr());
    return;
  }
  const UI::Point position = screenPosition(view);
  setPoint(response, {position.x + static_cast<int>(view.getWidth()) / 2,
                      position.y + static_cast<int>(line * kRowHeight + kRowHeight / 2)});
}

void ensureItemVisible(UI::ListBox& list, const String& text, RPCResponse& response) {
  bool found = false;
  for (unsigned index = 0; index < list.getItemCount(); ++index) {
    if (!(list.getItemText(index) == text)) continue;
    found = true;
    list.scrollToItem(index);
    list.invalidate();
    const UI::ListBoxItem& item = *list.getItem(index);
    const UI::Point position = screenPosition(item);
    setPoint(response, {position.x + static_cast<int>(item.getWidth()) / 2, position.y + 2});
  }
  if (!found) response.setError(String("ListBox could not find ListItem '%1'").Arg(text).CStr());
}

void fileExplorerViewEnsureVis(RPCRequest& request, RPCResponse& response) {
  UI::Window* const widget = FindWidget(request, response);
  const String item = request.getString("item");
  if (auto* const view = dynamic_cast<UI::FileExplorerView*>(widget))
    ensureRowVisible(*view, item, response);
  else if (auto* const list = dynamic_cast<UI::ListBox*>(widget))
    ensureItemVisible(*list, item, response);
  else
    response.setError("fileExplorerViewEnsureVis could not find the right control");
}

void addKnobInfo(const UI::Knob& knob, RPCResponse& response) {
  const value_range<float> range =
      knob.getCustomRange() ? *knob.getCustomRange() : knob.getParamConst()->GetRange();
  response.setFloat(knob.getParamConst()->GetValue(), "value");
  response.setFloat(range.min, "min");
  response.setFloat(range.max, "max");
}

void addComboBoxInfo(const UI::ComboBox& box, RPCResponse& response) {
  response.setString(box.getLabelText().CStr(), "label");
  for (unsigned index = 0; index < box.getItemCount(); ++index)
    response.setString(box.getItemText(index).CStr(), "item");
  response.setString(box.getSelectedText().CStr(), "caption");
  const checked_value<unsigned>& selected = box.getSelectedIndex();
  response.setString(selected ? box.getItemText(*selected).CStr() : "<no item selected>", "selectedItem");
  response.setInt(static_cast<int>(box.getLabelGap()), "labelSpacing");
}

void addFileExplorerInfo(UI::FileExplorerView& view, RPCResponse& response) {
  response.setString(view.getLastSelectedFile().value_or(String()).CStr(), "selectedItem");
  response.setString(view.getRootPath().CStr(), "rootDir");
}

/// The class names are those that the driver knows.
void AddWidgetClassInfo(UI::Window* widget, RPCResponse& response) {
  const auto setClass = [&](const char* name) { response.setString(name, "classname"); };
  if (const auto* const knob = dynamic_cast<UI::Knob*>(widget)) {
    setClass("PN2UI4KnobE");
    addKnobInfo(*knob, response);
  } else if (const auto* const onOff = dynamic_cast<UI::OnOffButton*>(widget)) {
    setClass("PN2UI11OnOffButtonE");
    response.setBool(onOff->isOn(), "isOn");
    ForwardToMainWindow("GetInfo", widget, response);
  } else if (const auto* const push = dynamic_cast<UI::PushButton*>(widget)) {
    setClass("PN2UI10PushButtonE");
    response.setBool(push->isPressed(), "isPressed");
    ForwardToMainWindow("GetInfo", widget, response);
  } else if (const auto* const text = dynamic_cast<UI::Text*>(widget)) {
    setClass("PN2UI4TextE");
    response.setString(text->getText().CStr(), "text");
  } else if (const auto* const edit = dynamic_cast<UI::Edit*>(widget)) {
    setClass("PN2UI4EditE");
    response.setString(edit->getText().CStr(), "text");
  } else if (const auto* const box = dynamic_cast<UI::ComboBox*>(widget)) {
    setClass("PN2UI8ComboBoxE");
    addComboBoxInfo(*box, response);
  } else if (auto* const explorer = dynamic_cast<UI::FileExplorerView*>(widget)) {
    setClass("PN2UI16FileExplorerViewE");
    addFileExplorerInfo(*explorer, response);
  } else if (dynamic_cast<UI::ScrollView*>(widget)) {
    setClass("ScrollView");
    ForwardToMainWindow("GetInfo", widget, response);
  } else {
    setClass("PN2UI6WindowE");
  }
}

void getWidgetInfo(RPCRequest& request, RPCResponse& response) {
  UI::Window* const widget = FindWidget(request, response);
  if (!widget) return;
  setPoint(response, screenPosition(*widget));
  response.setInt(static_cast<int>(widget->getWidth()), "width");
  response.setInt(static_cast<int>(widget->getHeight()), "height");
  response.setBool(widget->isVisible(), "visible");
  response.setBool(widget->isEnabled(), "enabled");
  response.setBool(widget->hasFocus(), "focus");
  AddWidgetClassInfo(widget, response);
}

/// Editors have no menu bar.
void getMenuBarInfo(RPCRequest&, RPCResponse&) {}

void getPluginInfo(RPCRequest&, RPCResponse& response) {
  constexpr int kInterfaceDate = 20130823;
  constexpr char kBranch[] = "main";
  response.setInt(kInterfaceDate, "CodeModDate");
  response.setString(kBranch, "CodeBranch");
  forwardToOnlyMainWindow("GetPluginInfo", response);
}

void getMetaDataTags(RPCRequest&, RPCResponse& response) {
  response.setString("none", "tags");
  forwardToOnlyMainWindow("GetMetaDataTags", response);
}

/// There must be something to ask about.
bool checkRegistration(RPCResponse& response) {
  if (!s_registered.canvas)
    response.setError("m_pCanvas is NULL");
  else if (!s_registered.application && !s_registered.plugin)
    response.setError("m_pAppMainWin is NULL");
  return !response.hasError();
}

template <void (*Answer)(RPCRequest&, RPCResponse&)>
void handle(RPCRequest* request, uint64_t, RPCResponse* response) {
  if (checkRegistration(*response)) Answer(*request, *response);
}

constexpr struct {
  const char* name;
  RPCRequestHandler handler;
} kRequests[] = {
    {"appAutomationRequest", handle<appAutomationRequest>},
    {"windowAutomationRequest", handle<windowAutomationRequest>},
    {"pluginAutomationRequest", handle<pluginAutomationRequest>},
    {"dualListBoxEnsureVis", handle<dualListBoxEnsureVis>},
    {"executeConsoleCommand", handle<executeConsoleCommand>},
    {"fileExplorerViewEnsureVis", handle<fileExplorerViewEnsureVis>},
    {"getWidgetInfo", handle<getWidgetInfo>},
    {"getMenuBarInfo", handle<getMenuBarInfo>},
    {"getPluginInfo", handle<getPluginInfo>},
    {"getMetaDataTags", handle<getMetaDataTags>},
};

void inform(const char* title, const String& text) {
  UI::Native::showMessageBox(title, text, UI::Native::kInformationStyle);
}

}  // namespace

// Loading -------------------------------------------------------------------------------------------------

TestAutomationCore::TestAutomationCore() = default;

TestAutomationCore::~TestAutomationCore() {
  if (m_server) SetReportServer(nullptr);
}

void TestAutomationCore::Destroy::operator()(RPCServer* server) const {
  server->destroy();
}

bool TestAutomationCore::LoadServer(const String& name) {
  constexpr char kErrorTitle[] = "qBTestAutomation Error";
  constexpr unsigned kLeastVersion = 4;
  constexpr int kFirstPort = 54321, kLastPort = 54325;
  if (!Util::ConfigFile(Util::kMakerDomain).GetBool("EnableTestAutomation", false)) return false;
  const String path =
      Util::GetSystemApplicationSupportFolder() + "Quibron/TestAutomation/qBTestAutomation.bundle/";
  if (!Util::Dir(path).Exists()) return false;
  const String bundle = Util::FindTrustedBundle(path);
  if (bundle.IsEmpty()) {
    inform(kErrorTitle, String("\"%1\" was not loaded, because others could have changed it.").Arg(path));
    return false;
  }
  m_library = std::make_unique<Util::DynamicLibrary>(bundle, Util::DynamicLibrary::Form::kBundle);
  if (!m_library->Load()) return false;

  const auto getVersion = reinterpret_cast<uint32_t (*)()>(m_library->GetFunction("RPCServer_Version"));
  const uint32_t version = getVersion ? getVersion() : 0;
  if (version < kLeastVersion) {
    inform(kErrorTitle, String("Unsupported qBTestAutomation DLL version: %1.  Requires %2 or higher\n")
                            .Arg(version)
                            .Arg(kLeastVersion));
    return false;
  }
  const auto create = reinterpret_cast<RPCServer* (*)()>(m_library->GetFunction("RPCServer_Create"));
  m_server.reset(create ? create() : nullptr);
  if (!m_server) return false;

  int port = kFirstPort;
  while (port <= kLastPort && m_server->start(name.CStr(), port) != 0) ++port;
  if (port > kLastPort) {
    inform("qBTestAutomation Message", "Failed to start server!");
    return true;
  }
  for (const auto& [request, handler] : kRequests) m_server->addHandler(request, handler);
  return true;
}

void Start(const String& name) {
  if (s_core) return;
  s_core = std::make_shared<TestAutomationCore>();
  if (!s_core->LoadServer(name)) {
    s_registered = {};
    s_core.reset();
    return;
  }
  SetReportServer(s_core->getServer());
  UI::TestAutomationHooks& hooks = UI::testAutomationHooks();
  hooks.canvasChanged = [](void* canvas) { RegisterCanvas(static_cast<UI::Canvas*>(canvas)); };
  hooks.applicationMainWindowChanged = [](void* window) {
    RegisterApplicationMainWindow(static_cast<UI::ApplicationMainWindow*>(window));
  };
  hooks.poll = Poll;
}

void Poll() {
  if (s_core) s_core->getServer()->poll();
}

void RegisterCanvas(UI::Canvas* canvas) {
  if (s_core) s_registered.canvas = canvas;
}

void RegisterApplicationMainWindow(UI::ApplicationMainWindow* window) {
  if (s_core) s_registered.application = window;
}

void RegisterMainPluginWindow(MainWindow* window) {
  if (s_core) s_registered.plugin = window;
}

void Shutdown(uint64_t word0, uint64_t word1, uint64_t word2, uint64_t word3, uint64_t word4) {
  if (!s_core) return;
  s_core->getServer()->shutdown(word0, word1, word2, word3, word4);
  s_registered = {};
  s_core.reset();
}

}  // namespace TestAutomation
