#include "Canvas/UI/Core/Canvas.h"

#include <algorithm>

#include "Canvas/UI/Basics/CanvasUICodeToken.h"
#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Basics/Translator.h"
#include "Canvas/UI/Core/Application.h"
#include "Canvas/UI/Core/CommandManager.h"
#include "Canvas/UI/Core/DesignTools.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Core/Palette.h"
#include "Canvas/UI/Core/ToolTipTracker.h"
#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Fonts/FontDescription.h"
#include "Canvas/UI/Fonts/FreeTypeFaces.h"
#include "Canvas/UI/Fonts/StringWidthCache.h"
#include "Canvas/UI/Fonts/TextBitmapCache.h"
#include "Canvas/UI/Properties/PropertySerializer.h"
#include "Canvas/UI/Properties/PropertyText.h"
#include "Canvas/UI/Properties/StyleSheet.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/MakerDomain.h"
#include "qBBase/Util/Path.h"
#include "qBBase/Util/ResourceManager.h"

namespace UI {

namespace {

/// The fonts for characters that others lack, in the order in which they are asked.
struct FallbackFont {
  const char* family;
  const char* fallbackFamily;
};
constexpr FallbackFont kFallbackFonts[] = {
    {"Arial Unicode MS", "Arial"},
    {"New Gulim", "Arial"},
    {"Microsoft JhengHei", "Arial"},
};
constexpr float kFallbackFontSize = 11.0f;

std::shared_ptr<StringWidthCache> makeStringWidthCache(const Canvas::Options& options) {
  const bool systemDrawsText = Util::ConfigFile(Util::kMakerDomain).GetBool("ForceSystemFontRenderer", false);
  if (systemDrawsText || !options.useStringWidthCache) return nullptr;
  return options.stringCacheFolder ? StringWidthCache::create(*options.stringCacheFolder)
                                   : StringWidthCache::create();
}

Font* findFont(const std::map<unsigned, std::shared_ptr<Font>>& fonts, const checked_value<unsigned>& id,
               bool strict) {
  auto found = fonts.find(id.value_or(0));
  if (found == fonts.end() && !strict) found = fonts.find(0);
  return found == fonts.end() ? nullptr : found->second.get();
}

}  // namespace

Canvas::Canvas(const String& name, uint32_t version, uint32_t secondNumber, const String& resourceRoot,
               const String& layoutFolder, const Options& options)
    : m_name(name),
      m_version(version),
      m_secondNumber(secondNumber),
      m_resourceRoot(resourceRoot),
      m_layoutFolder(layoutFolder),
      m_propertyTypes(std::make_unique<Util::PropertySerializer>()),
      m_creators(DefaultWidgetCreators::getDefault()),
      m_commandManager(std::make_unique<Command::CommandManager>()),
      m_toolTips(std::make_unique<ToolTipTracker>(*this)),
      m_palette(std::make_unique<Palette>()),
      m_stringWidthCache(makeStringWidthCache(options)),
      m_makerPreferences(std::make_shared<Util::ConfigFile>(Util::kMakerDomain)),
      m_styleSheet(std::make_shared<Util::StyleSheet>()) {
  if (Application::instance()) m_codeToken = Application::instance()->getUICodeToken();
  applyResourceOverride();
  PropertyText::registerBasicTypes(*m_propertyTypes);
  loadStyleSheet();
  if (const auto report = testAutomationHooks().canvasChanged) report(this);
}

/// Frames take their leave from their Canvas, so its own host windows go while all of it still stands.
Canvas::~Canvas() {
  if (const auto report = testAutomationHooks().canvasChanged) report(nullptr);
  m_designAid.reset();
  m_paletteEditorHostWindow.reset();
  m_designAidHostWindow.reset();
  m_toolTips.reset();
}

/// The canvas may have an override folder of its own. Without one, that of the product stays.
void Canvas::applyResourceOverride() {
  const String folder = m_makerPreferences->GetString(getResourceOverrideKey(), String());
  if (folder.IsEmpty()) return;
  ResourceManager::Instance().SetOverrideFolder(Util::Path::WithTrailingSeparator(folder));
}

void Canvas::loadStyleSheet() {
  const auto [data, size] = ResourceManager::Instance().GetResourceData("UI/StyleSheet.json");
  if (size != 0) m_styleSheet->ReadJSON(String(reinterpret_cast<const char*>(data), size), *m_propertyTypes);
}

void Canvas::tick() {
  const std::weak_ptr<const void> alive = m_lifetime;
  // Whoever is called here may close windows with their Frames, and the editor itself.
  for (Frame* frame : std::list<Frame*>(m_frames)) {
    if (hasFrame(frame)) frame->tick();
    if (alive.expired()) return;
  }
  updateHover();
  if (alive.expired()) return;
  if (const auto poll = testAutomationHooks().poll) poll();
}

// Fonts -------------------------------------------------------------------------------------------------

Font* Canvas::getFont(const checked_value<unsigned>& id, bool strict) const {
  return findFont(m_fonts, id, strict);
}

void Canvas::setFont(unsigned id, const FontDescription& description) {
  FontDescription completed = description;
  setFont(id, std::make_shared<Font>(*this, completed));
}

void Canvas::setFont(unsigned id, std::shared_ptr<Font> font) {
  m_fonts[id] = std::move(font);
}

Font* Canvas::getFallbackFont(const checked_value<unsigned>& index) {
  const unsigned number = *index;
  if (number < std::size(kFallbackFonts) && !m_fallbackBuilt[number]) {
    m_fallbackBuilt[number] = true;
    FontDescription description{.family = kFallbackFonts[number].family,
                                .fallbackFamily = kFallbackFonts[number].fallbackFamily,
                                .size = kFallbackFontSize,
                                .antialias = 1};
    m_fallbackFonts[number] = std::make_shared<Font>(*this, description);
  }
  return findFont(m_fallbackFonts, index, false);
}

void Canvas::setTextFilter(std::function<String(const String&)> filter) {
  m_textFilter = std::move(filter);
}

String Canvas::filterText(const String& text) const {
  return m_textFilter ? m_textFilter(text) : text;
}

FreeTypeFontFaceCache* Canvas::getFontFaceCache() {
  if (!m_faceCache) m_faceCache = std::make_unique<FreeTypeFontFaceCache>();
  return m_faceCache.get();
}

TextBitmapCache* Canvas::getDialogTextCache() {
  if (!m_dialogTextCache) m_dialogTextCache = std::make_unique<TextBitmapCache>();
  return m_dialogTextCache.get();
}

Window* Canvas::getDialogOfDrawingWindow() {
  Window* dialog = nullptr;
  if (!m_drawingStack.empty()) findModalDialogOf(m_drawingStack.back(), dialog);
  return dialog;
}

// Palette -----------------------------------------------------------------------------------------------

void Canvas::setPalette(std::unique_ptr<Palette> palette) {
  m_palette = std::move(palette);
}

void Canvas::setPaletteColor(const String& key, uint32_t color) {
  if (m_palette) m_palette->SetColor(key, color);
}
void Canvas::setPaletteAlpha(const String& key, uint8_t alpha) {
  if (m_palette) m_palette->SetAlpha(key, alpha);
}
void Canvas::setPaletteBool(const String& key, const checked_value<bool>& value) {
  if (m_palette) m_palette->SetBool(key, value);
}
void Canvas::setPaletteInt(const String& key, const checked_value<int>& value) {
  if (m_palette) m_palette->SetInt(key, value);
}

bool Canvas::hasPaletteColor(const String& key) const {
  return m_palette && m_palette->HasColor(key);
}
bool Canvas::hasPaletteAlpha(const String& key) const {
  return m_palette && m_palette->HasAlpha(key);
}
bool Canvas::hasPaletteBool(const String& key) const {
  return m_palette && m_palette->HasBool(key);
}
bool Canvas::hasPaletteInt(const String& key) const {
  return m_palette && m_palette->HasInt(key);
}

checked_value<uint32_t> Canvas::getPaletteColor(const String& key) const {
  return m_palette ? m_palette->GetColor(key) : checked_value<uint32_t>();
}
checked_value<uint8_t> Canvas::getPaletteAlpha(const String& key) const {
  return m_palette ? m_palette->GetAlpha(key) : checked_value<uint8_t>();
}
checked_value<bool> Canvas::getPaletteBool(const String& key) const {
  return m_palette ? m_palette->GetBool(key) : checked_value<bool>();
}
checked_value<int> Canvas::getPaletteInt(const String& key) const {
  return m_palette ? m_palette->GetInt(key) : checked_value<int>();
}

void Canvas::getPaletteColorKeys(std::vector<String>& keys) const {
  if (m_palette) m_palette->GetColorKeys(keys);
}
void Canvas::getPaletteAlphaKeys(std::vector<String>& keys) const {
  if (m_palette) m_palette->GetAlphaKeys(keys);
}
void Canvas::getPaletteBoolKeys(std::vector<String>& keys) const {
  if (m_palette) m_palette->GetBoolKeys(keys);
}
void Canvas::getPaletteIntKeys(std::vector<String>& keys) const {
  if (m_palette) m_palette->GetIntKeys(keys);
}

bool Canvas::getPaletteFlag() const {
  return m_palette && m_palette->GetFlag();
}
void Canvas::setPaletteFlag(bool flag) {
  if (m_palette) m_palette->SetFlag(flag);
}

// Services ----------------------------------------------------------------------------------------------

bool Canvas::performCommand(const Command::CommandInvocation& command) {
  return m_commandManager->performCommand(command);
}

bool Canvas::performCommand(const String& commandId, Window* sender) {
  return m_commandManager->performCommand(commandId, sender);
}

std::shared_ptr<Language::Translator> Canvas::getTranslator() {
  if (!m_translator) m_translator = std::make_shared<Language::Translator>();
  return m_translator;
}

void Canvas::setTranslator(std::shared_ptr<Language::Translator> translator) {
  m_translator = std::move(translator);
}

// Named values ------------------------------------------------------------------------------------------

boost::any Canvas::valueForKey(const String& key) {
  const auto found = m_values.find(key);
  return found == m_values.end() ? boost::any() : found->second;
}

std::set<String> Canvas::allKeys() {
  std::set<String> keys;
  for (const auto& [key, value] : m_values) keys.insert(key);
  return keys;
}

void Canvas::setValueForKey(const String& key, const boost::any& value) {
  m_values.emplace(key, value);
}

void Canvas::removeValueForKey(const String& key) {
  m_values.erase(key);
}

// Frames and dialogs ------------------------------------------------------------------------------------

void Canvas::addFrame(Frame* frame) {
  m_frames.push_back(frame);
}

void Canvas::removeFrame(Frame* frame) {
  m_frames.remove(frame);
  if (m_mainFrame == frame) m_mainFrame = nullptr;
  if (m_keyFrame == frame) m_keyFrame = nullptr;
}

bool Canvas::hasFrame(const Frame* frame) const {
  return std::find(m_frames.begin(), m_frames.end(), frame) != m_frames.end();
}

void* Canvas::getMainNativeView() const {
  void* const mainView = Native::PlatformSupport::getMainWindowContentView();
  const bool isOurs = mainView && std::any_of(m_frames.begin(), m_frames.end(), [&](const Frame* frame) {
                        return frame->getNativeView() == mainView;
                      });
  if (isOurs) return mainView;
  const Native::HostWindow* const hostWindow = m_mainFrame ? m_mainFrame->getHostWindow() : nullptr;
  return hostWindow ? hostWindow->getNativeView() : nullptr;
}

void* Canvas::getNativeWindowAt(const Point& screenPoint) const {
  return Native::PlatformSupport::getWindowUnderScreenPoint(screenPoint);
}

void Canvas::setModalDialog(Window* dialog, bool open) {
  const auto found = std::find(m_modalDialogs.begin(), m_modalDialogs.end(), dialog);
  if (open == (found != m_modalDialogs.end())) return;
  if (open) {
    m_modalDialogs.push_back(dialog);
  } else {
    m_modalDialogs.erase(found);
  }
  getDialogTextCache()->setDialog(dialog, open);
}

bool Canvas::findModalDialogOf(const Window* window, Window*& dialog) const {
  for (Window* candidate : m_modalDialogs) {
    if (!candidate->isAncestorOf(window, true)) continue;
    dialog = candidate;
    return true;
  }
  return false;
}

void Canvas::popDrawingWindow(Window* window) {
  if (!m_drawingStack.empty() && m_drawingStack.back() == window) m_drawingStack.pop_back();
}

Canvas::FrameInputBlocker::FrameInputBlocker(Canvas& canvas, Frame* except) : m_canvas(canvas) {
  for (Frame* frame : canvas.m_frames) {
    if (frame == except || !frame->getNativeView()) continue;
    frame->setInputBlockCount(frame->getInputBlockCount() + 1);
    m_frames.push_back(frame);
  }
}

Canvas::FrameInputBlocker::~FrameInputBlocker() {
  for (Frame* frame : m_frames) {
    if (m_canvas.hasFrame(frame) && frame->getInputBlockCount() > 0) {
      frame->setInputBlockCount(frame->getInputBlockCount() - 1);
    }
  }
}

void Canvas::windowRemoved(Window* window) {
  std::erase(m_drawingStack, window);
  setModalDialog(window, false);
  if (m_toolTips) m_toolTips->windowRemoved(window);
}

// Tool tips ---------------------------------------------------------------------------------------------

Frame* Canvas::getToolTipHostFrame() {
  return m_toolTips->getHostFrame();
}
void Canvas::setToolTip(ToolTip* toolTip) {
  m_toolTips->setToolTip(toolTip);
}
void Canvas::trackMouseEvent(Frame* frame, unsigned kind, const Point& framePoint) {
  m_toolTips->trackMouseEvent(frame, kind, framePoint);
}
void Canvas::updateHover() {
  m_toolTips->update();
}
void Canvas::hideToolTip() {
  m_toolTips->hide();
}
void Canvas::cancelToolTip() {
  m_toolTips->cancel();
}
void Canvas::getToolTipDelays(unsigned& showDelayMs, unsigned& quickReshowMs) const {
  m_toolTips->getDelays(showDelayMs, quickReshowMs);
}
void Canvas::setToolTipDelays(unsigned showDelayMs, unsigned quickReshowMs) {
  m_toolTips->setDelays(showDelayMs, quickReshowMs);
}
bool Canvas::findToolTipWindowInFrame(Frame* frame, const Point& framePoint, Window*& window) const {
  window = m_toolTips->findWindow(*frame, framePoint);
  return window != nullptr;
}
bool Canvas::windowHasToolTip(const Window* window) {
  const Window* const source = window->getToolTipSource() ? window->getToolTipSource() : window;
  const checked_value<String> text = source->GetProperty<String>("ToolTip");
  return !text.value().IsEmpty() || source->alwaysHasToolTip();
}

// Design tools ------------------------------------------------------------------------------------------

void Canvas::refreshRuntimeDesign() {
  const auto readSettings = designTools().readDesignSettings;
  if (!readSettings) return;
  for (Frame* frame : m_frames) {
    if (!frame->isRuntimeDesignPrevented()) readSettings(frame->getDesign());
  }
}

void Canvas::showDesignAid() {
  const DesignTools& tools = designTools();
  if (m_designAid || !tools.createDesignAid) return;
  m_designAidHostWindow.reset(Native::PlatformSupport::createHostWindow(this, "Design Aid Host Window",
                                                                        nullptr, m_makerPreferences.get()));
  m_designAid.reset(tools.createDesignAid(m_designAidHostWindow->getFrame()), tools.destroyDesignAid);
}

void Canvas::notifyDesignAidChanged() {
  if (m_designAid) designTools().notifyDesignAidChanged(m_designAid.get());
}

void Canvas::showPaletteEditor(Frame* frame) {
  const auto createEditor = designTools().createPaletteEditor;
  if (!createEditor) return;
  std::unique_ptr<Native::HostWindow>& hostWindow = m_paletteEditorHostWindow;
  if (hostWindow && hostWindow->getNativeView()) {
    hostWindow->show(true);
    return;
  }
  hostWindow.reset(Native::PlatformSupport::createHostWindow(this, "PaletteEditor Host Window", nullptr,
                                                             m_makerPreferences.get()));
  Frame* const editorFrame = hostWindow->getFrame();
  Window* const editor = createEditor(editorFrame);
  hostWindow->restoreGeometry(frame->getNativeView(), nullptr, "Palette Editor", Rect{100, 509, 100, 499},
                              false, false, HostWindowStyle{.utility = true}, false, true);
  editorFrame->setMainWindow(editor);
  editorFrame->setDrawingEnabled(true);
  editorFrame->setRuntimeDesignPrevented(true);
  hostWindow->minWidth = 410;
  hostWindow->minHeight = 250;
  hostWindow->show(true);
}

}  // namespace UI
