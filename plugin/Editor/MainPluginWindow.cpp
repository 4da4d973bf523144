#include "plugin/Editor/MainPluginWindow.h"

#include <cmath>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Basics/SimpleTimer.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Core/RPCServer.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Native/PlatformSupportFactoryCocoa.h"
#include "Canvas/UI/Widgets/Buttons/PulseOverlayTimer.h"
#include "DSP/Elements/DSPSetImpl.h"
#include "Services/Console/Manager.h"
#include "Services/Console/PerfCommand.h"
#include "plugin/Editor/DSPFrame.h"
#include "plugin/Editor/ParamPanel.h"
#include "plugin/EditorOwner.h"
#include "plugin/PluginDefinition.h"
#include "plugin/PluginRecords.h"
#include "qBBase/Util/Clock.h"
#include "qBBase/Util/System.h"

namespace UI {

namespace {

constexpr uint32_t kMeterMs = 33;

checked_value<int> limit(const checked_value<unsigned>& size) {
  return size ? checked_value<int>(static_cast<int>(*size)) : checked_value<int>();
}

Window* makeParamPanel(Frame* frame, DSP::DSPSetBase* dspSet, DSP::ParamSetBase* automatable,
                       Util::ConfigFile* preferences) {
  return new ParamPanel(frame, nullptr, dspSet, automatable, preferences);
}

}  // namespace

MainPluginWindowNativeState::MainPluginWindowNativeState() = default;
MainPluginWindowNativeState::~MainPluginWindowNativeState() = default;

MainPluginWindow::MainPluginWindow(Canvas* canvas, void* parentView, const Point& origin, EditorOwner& owner,
                                   std::shared_ptr<MainPluginWindowNativeState> nativeState)
    : Object("Main Window"),
      m_canvas(canvas),
      m_owner(owner),
      m_parentView(parentView),
      m_nativeState(std::move(nativeState)) {
  const PluginDefinition& product = m_owner.getProduct();
  const int width = static_cast<int>(product.GetDefaultEditorWidth());
  const int height = static_cast<int>(product.GetDefaultEditorHeight());
  m_frame = new DSPFrame(m_canvas, Point{0, 0}, m_owner, "MainPluginWindow Frame",
                         Rect::fromSize(0, 0, width, height));
  for (unsigned index = 0; index < m_frame->standardColors().size(); ++index)
    m_frame->standardColors()[index] = GetStandardColor(index);

  if (!m_nativeState || !m_nativeState->hostWindow) {
    m_nativeState = std::make_shared<MainPluginWindowNativeState>();
    m_nativeState->hostWindow.reset(
        Native::PlatformSupport::createHostWindow(m_canvas, "Main Window HostWindow", m_frame, nullptr));
    hostWindow()->create(nullptr, m_parentView, String("%1 HostWindow").Arg(product.GetProductName()),
                         Rect::fromSize(origin.x, origin.y, width, height), false, true, HostWindowStyle(),
                         false);
  } else {
    hostWindow()->setFrame(m_frame);
  }
  hostWindow()->idleCallback = [](void* window) { static_cast<MainPluginWindow*>(window)->idle(); };
  hostWindow()->idleContext = this;
  hostWindow()->keyPreHandler = this;
  hostWindow()->minWidth = limit(product.GetMinEditorWidth());
  hostWindow()->minHeight = limit(product.GetMinEditorHeight());
  hostWindow()->maxWidth = limit(product.GetMaxEditorWidth());
  hostWindow()->maxHeight = limit(product.GetMaxEditorHeight());

  m_canvas->setMainFrame(m_frame);
  m_canvas->setKeyFrame(m_frame);
  m_canvas->setValueForKey("dsp", static_cast<Controller::KeyValueCoding*>(&m_owner.getElements()));
  m_pulseTimer = new PulseOverlayTimer(m_frame, nullptr, "MainPluginWindow Pulse Overlay Timer");
  hostWindow()->setCustomEventHandler(
      [this](unsigned long code, unsigned long data) {
        onCustomEvent(static_cast<uint32_t>(code), data);
        return 0ul;
      },
      {kEditorEventId});
  m_owner.getElements().UpdateParamsFromDSP();
  TestAutomation::RegisterMainPluginWindow(this);
  m_console = std::make_unique<ConsoleCommand::Manager>(this);
  m_console->setParamPanelMaker({makeParamPanel, ParamPanel::kDefaultPlacement, ParamPanel::kMinimumSize});
  m_frame->setConsoleEntry([this] { openConsoleEntry(); });
}

MainPluginWindow::~MainPluginWindow() {
  TestAutomation::RegisterMainPluginWindow(nullptr);
  m_console.reset();
  hostWindow()->setCustomEventHandler({}, {});
  hostWindow()->idleCallback = nullptr;
  hostWindow()->idleContext = nullptr;
  hostWindow()->keyPreHandler = nullptr;
  destroyFrame();
  // The elements of the next editor may be others.
  m_canvas->removeValueForKey("dsp");
}

void MainPluginWindow::destroyFrame() {
  hostWindow()->setFrame(nullptr);
  m_frame = nullptr;
  m_pulseTimer = nullptr;
}

void MainPluginWindow::open() {
  buildEditor();
  editorBuilt();
  refresh();
  m_frame->setDrawingEnabled(true);
  hostWindow()->setTimerInterval(getIdleInterval());
}

// Ticks and events ----------------------------------------------------------------------------------------

void MainPluginWindow::idle() {
  if (m_owner.isEditorRecreationPending()) return;
  const uint32_t now = Util::GetMonotonicMs32();
  m_owner.getElements().RunUICommands();
  checkDropouts();
  if (now - m_lastMeterUpdate < kMeterMs) return;
  m_lastMeterUpdate = now;
  updateMeters();
}

void MainPluginWindow::onCustomEvent(uint32_t code, uint64_t data) {
  if (code == kEditorEventRefresh) {
    m_owner.clearEditorRefresh();
    refresh();
  } else if (code == kEditorEventHostIdle && data != 0) {
    hostIdle(data == 2, false);
  }
}

/// From the next turn of the run loop: inside the tick, an open box would stop all further ticks.
void MainPluginWindow::checkDropouts() {
  if (!DSP::BufferProfilerRegistry::Instance().GetDropoutAlerts() ||
      !ConsoleCommand::PerfCommand::HasPendingDropouts())
    return;
  m_dropoutCheck = std::make_unique<SimpleTimer>(
      [view = getNativeView()] { ConsoleCommand::PerfCommand::CheckDropouts(view); }, 0,
      SimpleTimer::kWaitForSection, m_canvas->getUICodeToken());
}

/// The widgets get every key.
bool MainPluginWindow::handleKeyMessage(unsigned, unsigned, unsigned, char, unsigned, bool, bool&) {
  return false;
}

// The native window ---------------------------------------------------------------------------------------

Frame* MainPluginWindow::getFrame() {
  return m_frame;
}
void* MainPluginWindow::getNativeView() const {
  return hostWindow()->getNativeView();
}
void MainPluginWindow::setNativeWindowValue(uint32_t value) {
  hostWindow()->setNativeWindowValue(value, false);
}
uint32_t MainPluginWindow::getNativeWindowValue() const {
  return hostWindow()->getNativeWindowValue();
}
Point MainPluginWindow::getFrameOrigin() const {
  return m_frame->getOrigin();
}
void MainPluginWindow::setFrameOrigin(const Point& origin) {
  m_frame->setOrigin(origin);
}

void MainPluginWindow::setEditorSize(const Size& size) {
  const Point position = hostWindow()->getScreenPosition();
  hostWindow()->setFrameRect(position.x, position.y, size.width, size.height);
  editorSizeChanged(size);
}

void MainPluginWindow::setOpacityPercent(float percent) {
  const float alpha = std::round(percent / 100 * 255);
  const uint8_t opacity = alpha >= 0 && alpha <= 255 ? static_cast<uint8_t>(alpha) : 255;
  if (opacity == m_lastOpacity) return;
  Native::setWindowOpacity(m_canvas->getMainNativeView(), opacity);
  m_lastOpacity = opacity;
}

void MainPluginWindow::setHelpTarget(uint32_t entryCount, const Util::HelpPage* table) {
  m_helpEntryCount = entryCount;
  m_helpTable = table;
}

void MainPluginWindow::showHelp(uint32_t topic) {
  if (m_helpEntryCount == 0 || !m_helpTable) return;
  if (!m_owner.openHelp(topic, m_helpEntryCount, m_helpTable)) helpUnavailable(String());
}

// The console ---------------------------------------------------------------------------------------------

/// While the user types, the host may close the editor.
void MainPluginWindow::openConsoleEntry() {
  constexpr Point kPlace{100, 10};
  constexpr int kWidth = 150;
  constexpr uint32_t kLeftAligned = 0;
  const std::weak_ptr<const void> alive = m_lifetime;
  String line;
  const bool committed =
      Native::PlatformSupport::runInlineTextEditor(m_frame, kPlace, line, kWidth, {}, true, kLeftAligned);
  if (!committed || alive.expired()) return;
  // Commands are in small letters, and designers have Caps Lock on.
  const unsigned end = line.Find(' ').value_or(line.Length());
  executeConsoleCommand(IsCapsLockOn() ? line.Left(end).ToLower() + line.Mid(end) : line);
}

void MainPluginWindow::executeConsoleCommand(const String& line) {
  m_console->executeCommand(line);
}

Util::ConfigFile* MainPluginWindow::getConfigFile() {
  return &m_owner.getPreferences();
}

void MainPluginWindow::showPaletteEditor() {
  m_canvas->showPaletteEditor(m_frame);
}

void MainPluginWindow::setResourceOverridePath(const checked_value<String>& path) {
  m_owner.overrideResources(path.value_or(String()));
}

DSP::DSPSetBase* MainPluginWindow::getDSPSet() {
  return &m_owner.getElements();
}

DSP::ParamSetBase* MainPluginWindow::getAutomatableParamSet() {
  return &m_owner.getAutomatableParams();
}

String MainPluginWindow::getVersionInfo() {
  const String product =
      String("%1 %2\n").Arg(m_owner.getProduct().GetProductName()).Arg(m_owner.getVersionLine());
  const String host = String("%1%2 %3\n")
                          .Arg(Util::GetHostApplicationName())
                          .Arg(m_owner.getFormatCode() == kPluginFormatSA ? " SA Hook" : "")
                          .Arg(Util::GetHostApplicationVersion());
  return product + host + String("%1\n").Arg(Util::GetOSVersionString());
}

void MainPluginWindow::addBugReportInfo(std::map<String, String>& fields) {
  fields["build"] = String::Number(m_owner.getProduct().GetBuildNumber());
  fields["format"] = m_owner.getFormatName();
  fields["host"] = Util::GetHostApplicationName();
  fields["version"] = m_owner.getProduct().GetVersionString();
}

// Test automation -----------------------------------------------------------------------------------------

bool MainPluginWindow::handleAutomationRequest(const String& request, Window*,
                                               TestAutomation::RPCResponse* response) {
  if (!(request == "GetPluginInfo")) return false;
  const PluginDefinition& product = m_owner.getProduct();
  response->setInt(static_cast<int>(product.GetBuildNumber()), "BuildNumber");
  response->setString(product.GetFullProductName().CStr(), "FullName");
  response->setString(product.GetProductName().CStr(), "ShortName");
  response->setInt(static_cast<int>(product.GetVersionNumber()), "VersionNumber");
  response->setFloat(m_owner.getProcessingSeconds(), "DSP seconds");
  response->setFloat(m_owner.getUISeconds(), "UI seconds");
  return true;
}

}  // namespace UI
