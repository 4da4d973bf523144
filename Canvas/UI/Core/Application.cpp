#include "Canvas/UI/Core/Application.h"

#include <errno.h>
#include <libxml/parser.h>

#include <algorithm>
#include <fstream>
#include <string>
#include <utility>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Platform/Bundle.h"
#include "Platform/RunLoop.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/Path.h"
#include "qBBase/Util/ResourceManager.h"

namespace {

String defaultDomain(const String& makerName, const String& productName) {
  return String("com.%1.%2").Arg(makerName.ToLower()).Arg(productName.ToLower());
}

std::vector<String> readArguments() {
  std::vector<String> arguments;
  std::ifstream file("/proc/self/cmdline", std::ios::binary);
  for (std::string argument; std::getline(file, argument, '\0');) arguments.emplace_back(argument.c_str());
  return arguments;
}

/// Development tools add this one, with a value behind it, to every program they start.
void removeDebugArgument(std::vector<String>& arguments) {
  const auto found = std::find(arguments.begin(), arguments.end(), String("-NSDocumentRevisionsDebugMode"));
  arguments.erase(found, found + std::min<ptrdiff_t>(2, arguments.end() - found));
}

}  // namespace

Application::Application()
    : Object("Application"),
      m_codeToken(std::make_shared<ApplicationUICodeToken>()),
      m_arguments(readArguments()) {
  removeDebugArgument(m_arguments);
  const std::string bundle = Platform::enclosingPackage(Platform::executablePath());
  if (!bundle.empty()) ResourceManager::Instance().Load(Util::Path::WithTrailingSeparator(bundle.c_str()));
  if (createApplicationDelegate) m_delegate = createApplicationDelegate();
  buildMenu();
  xmlInitParser();
  s_instance = this;
}

Application::Application(const String& makerName, const String& productName,
                         const checked_value<String>& preferencesDomain)
    : Application() {
  m_preferences = std::make_shared<Util::ConfigFile>(
      preferencesDomain ? *preferencesDomain : defaultDomain(makerName, productName));
}

Application::Application(Settings settings) : Application() {
  m_settings = std::move(settings);
  m_wantsCrashReporter = true;
}

Application::~Application() {
  m_canvas.reset();
  m_preferences.reset();
  xmlCleanupParser();
  s_instance = nullptr;
}

// Running -----------------------------------------------------------------------------------------------

int Application::run() {
  m_stopped = false;
  Platform::RunLoop::main().post([this] { initialise(); });
  Platform::RunLoop::main().runUntil([this] { return m_stopped; });
  return 0;
}

bool Application::canQuit() {
  m_quitVetoed = false;
  QuitRequested();
  return !m_quitVetoed;
}

void Application::quit() {
  if (canQuit()) stop();
}

void Application::initialise() {
  if (m_initialised) return;
  if (m_settings) {
    const Settings& settings = *m_settings;
    if (!m_crashReporter && m_wantsCrashReporter && m_makeCrashReporter) {
      const String build = settings.buildNumber ? String::Number(*settings.buildNumber) : String("?");
      m_crashReporter =
          m_makeCrashReporter(settings.productName, settings.version, build, settings.productDisplayName);
    }
    if (!m_preferences) {
      m_preferences =
          std::make_shared<Util::ConfigFile>(defaultDomain(settings.makerName, settings.productName));
    }
    m_canvas = std::make_unique<UI::Canvas>(settings.productName, settings.version.ToUInt().value_or(0),
                                            *settings.canvasNumber, settings.resourceRoot,
                                            settings.layoutFolder, UI::Canvas::Options());
  }
  onInitialized();
  m_initialised = true;
}

void Application::setConfigFile(std::shared_ptr<Util::ConfigFile> preferences) {
  if (!m_initialised) m_preferences = std::move(preferences);
}

// Menu --------------------------------------------------------------------------------------------------

/// Other programs are out of reach here, so two of the usual items can't be chosen.
void Application::buildMenu() {
  const String name = program_invocation_short_name;
  const ApplicationMenuItem separator{.title = {}, .isSeparator = true};
  m_mainMenu = {.title = name,
                .items = {
                    {.title = "Services"},
                    separator,
                    {.title = "Hide Application", .key = 'h', .action = [this] { hideHostWindows(); }},
                    {.title = "Hide Others"},
                    {.title = "Show All", .action = [this] { showHiddenHostWindows(); }},
                    separator,
                    {.title = "Quit " + name, .key = 'q', .action = [this] { quit(); }},
                }};
}

void Application::hideHostWindows() {
  if (!m_canvas) return;
  for (UI::Frame* frame : m_canvas->getFrames()) {
    UI::Native::HostWindow* const hostWindow = frame->getHostWindow();
    if (!hostWindow || !hostWindow->isVisible()) continue;
    hostWindow->hide();
    m_hiddenFrames.push_back(frame);
  }
}

void Application::showHiddenHostWindows() {
  for (UI::Frame* frame : std::exchange(m_hiddenFrames, {})) {
    if (m_canvas->hasFrame(frame)) frame->getHostWindow()->show(true);
  }
}
