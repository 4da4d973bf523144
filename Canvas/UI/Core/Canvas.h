#pragma once

#include <boost/any.hpp>
#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"
#include "Canvas/UI/Core/DefaultWidgetCreators.h"
#include "Canvas/UI/Core/WindowFactory.h"
#include "Canvas/UI/Fonts/FontEnvironment.h"
#include "Controller/KeyValueCoding.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

namespace Command {
class CommandInvocation;
class CommandManager;
}  // namespace Command
namespace Language {
class Translator;
}
namespace Util {
class ConfigFile;
class PropertySerializer;
class StyleSheet;
}  // namespace Util

namespace UI {

class CanvasUICodeToken;
class DesignAid;
class Font;
struct FontDescription;
class Frame;
class FreeTypeFontFaceCache;
class Palette;
class StringWidthCache;
class TextBitmapCache;
class ToolTip;
class ToolTipTracker;
class Window;
namespace Native {
class HostWindow;
}

/// The root of one editor's user interface: what all its Frames and windows share. Fonts, palette, style
/// sheet, translations, commands, named values and the one tool tip.
///
/// Its owner makes it before the first Frame and destroys it after the last. Main thread only, inside the
/// user-interface code token.
class Canvas : public Controller::KeyValueCoding, public FontEnvironment, public noncopyable {
 public:
  struct Options {
    /// Keep measured text widths, in a file when there is a folder.
    bool useStringWidthCache = false;
    checked_value<String> stringCacheFolder;
  };

  /// `name` is part of the preference "ResourceOverridePath.<name>". `resourceRoot` is the folder that the
  /// design tools make file paths relative to, `layoutFolder` the resource folder of the layout files.
  Canvas(const String& name, uint32_t version, uint32_t secondNumber, const String& resourceRoot,
         const String& layoutFolder, const Options& options);
  virtual ~Canvas();

  /// Called by the timer of every host window, so several times a period.
  void tick();

  const String& getName() const { return m_name; }
  uint32_t getVersion() const { return m_version; }
  uint32_t getSecondNumber() const { return m_secondNumber; }
  const String& getResourceRoot() const { return m_resourceRoot; }
  const String& getLayoutFolder() const { return m_layoutFolder; }
  /// The layout file of a layout key, by its name in the resource store.
  String getLayoutFileName(const String& layoutKey) const {
    return m_layoutFolder + "/" + layoutKey + ".layout";
  }

  // Fonts -----------------------------------------------------------------------------------------------

  /// Ids are those of `UI::DefaultFont` or the caller's own; none means 0. An unknown id gives null when
  /// `strict`, else the font 0. Null when there is none.
  Font* getFont(const checked_value<unsigned>& id = {}, bool strict = false) const;
  void setFont(unsigned id, const FontDescription& description);
  void setFont(unsigned id, std::shared_ptr<Font> font);

  // What fonts need of their surroundings.
  Font* getFallbackFont(const checked_value<unsigned>& index) override;
  bool hasTextFilter() const override { return static_cast<bool>(m_textFilter); }
  String filterText(const String& text) const override;
  StringWidthCache* getStringWidthCache() override { return m_stringWidthCache.get(); }
  FreeTypeFontFaceCache* getFontFaceCache() override;
  TextBitmapCache* getDialogTextCache() override;
  Window* getDialogOfDrawingWindow() override;

  /// An empty function removes the filter.
  void setTextFilter(std::function<String(const String&)> filter);

  // Palette ---------------------------------------------------------------------------------------------

  void setPalette(std::unique_ptr<Palette> palette);
  Palette* getPalette() const { return m_palette.get(); }
  /// Without a palette these answer nothing and change nothing.
  void setPaletteColor(const String& key, uint32_t color);
  void setPaletteAlpha(const String& key, uint8_t alpha);
  void setPaletteBool(const String& key, const checked_value<bool>& value);
  void setPaletteInt(const String& key, const checked_value<int>& value);
  bool hasPaletteColor(const String& key) const;
  bool hasPaletteAlpha(const String& key) const;
  bool hasPaletteBool(const String& key) const;
  bool hasPaletteInt(const String& key) const;
  checked_value<uint32_t> getPaletteColor(const String& key) const;
  checked_value<uint8_t> getPaletteAlpha(const String& key) const;
  checked_value<bool> getPaletteBool(const String& key) const;
  checked_value<int> getPaletteInt(const String& key) const;
  /// These append to the list.
  void getPaletteColorKeys(std::vector<String>& keys) const;
  void getPaletteAlphaKeys(std::vector<String>& keys) const;
  void getPaletteBoolKeys(std::vector<String>& keys) const;
  void getPaletteIntKeys(std::vector<String>& keys) const;
  bool getPaletteFlag() const;
  void setPaletteFlag(bool flag);

  // Services --------------------------------------------------------------------------------------------

  Util::PropertySerializer& getPropertyTypes() { return *m_propertyTypes; }
  const std::shared_ptr<Util::StyleSheet>& getStyleSheet() const { return m_styleSheet; }
  WindowFactory& getWindowFactory() { return m_windowFactory; }
  DefaultWidgetCreators& getWidgetCreators() { return m_creators; }
  Command::CommandManager& getCommandManager() { return *m_commandManager; }
  bool performCommand(const Command::CommandInvocation& command);
  bool performCommand(const String& commandId, Window* sender);

  /// Never null: an empty one is made when none was set.
  std::shared_ptr<Language::Translator> getTranslator();
  void setTranslator(std::shared_ptr<Language::Translator> translator);
  std::shared_ptr<CanvasUICodeToken> getUICodeToken() const { return m_codeToken; }
  void setUICodeToken(std::shared_ptr<CanvasUICodeToken> token) { m_codeToken = std::move(token); }
  /// The preferences of the maker's whole family of products.
  Util::ConfigFile* getConfigFile() const { return m_makerPreferences.get(); }

  /// Whether Frames may make their native window the one that gets keys.
  bool allowsHostWindowActivation() const { return m_allowHostWindowActivation; }
  void setAllowHostWindowActivation(bool allow) { m_allowHostWindowActivation = allow; }

  // Named values, the start of every key path -----------------------------------------------------------

  boost::any valueForKey(const String& key) override;
  std::set<String> allKeys() override;
  /// A key that exists keeps its value.
  void setValueForKey(const String& key, const boost::any& value);
  void removeValueForKey(const String& key);

  // Frames and dialogs ----------------------------------------------------------------------------------

  /// Called by Frames.
  void addFrame(Frame* frame);
  void removeFrame(Frame* frame);
  const std::list<Frame*>& getFrames() const { return m_frames; }
  bool hasFrame(const Frame* frame) const;
  /// The Frame of the main window, and the one that gets the keys which another Frame left over.
  Frame* getMainFrame() const { return m_mainFrame; }
  void setMainFrame(Frame* frame) { m_mainFrame = frame; }
  Frame* getKeyFrame() const { return m_keyFrame; }
  void setKeyFrame(Frame* frame) { m_keyFrame = frame; }
  /// The native view of the editor's main window, or null.
  void* getMainNativeView() const;
  void* getNativeWindowAt(const Point& screenPoint) const;

  void setModalDialog(Window* dialog, bool open);
  /// The open dialog that holds the window.
  bool findModalDialogOf(const Window* window, Window*& dialog) const;
  const std::list<Window*>& getModalDialogs() const { return m_modalDialogs; }

  /// The windows that are drawing, innermost last.
  void pushDrawingWindow(Window* window) { m_drawingStack.push_back(window); }
  void popDrawingWindow(Window* window);

  /// Blocks the input of all Frames but one for as long as it lives.
  class FrameInputBlocker : public noncopyable {
   public:
    FrameInputBlocker(Canvas& canvas, Frame* except);
    ~FrameInputBlocker();

   private:
    Canvas& m_canvas;
    std::vector<Frame*> m_frames;
  };

  // Tool tips -------------------------------------------------------------------------------------------

  /// The Frame that the tool tip must be made in; its host window is made when first asked for.
  Frame* getToolTipHostFrame();
  void setToolTip(ToolTip* toolTip);
  void trackMouseEvent(Frame* frame, unsigned kind, const Point& framePoint);
  void updateHover();
  void hideToolTip();
  void cancelToolTip();
  /// A window is going away.
  void windowRemoved(Window* window);
  void getToolTipDelays(unsigned& showDelayMs, unsigned& quickReshowMs) const;
  void setToolTipDelays(unsigned showDelayMs, unsigned quickReshowMs);
  bool findToolTipWindowInFrame(Frame* frame, const Point& framePoint, Window*& window) const;
  static bool windowHasToolTip(const Window* window);

  // Design tools ----------------------------------------------------------------------------------------

  bool isDesignEnabled() const { return m_designEnabled; }
  void setDesignEnabled(bool enabled) { m_designEnabled = enabled; }
  void refreshRuntimeDesign();
  void showDesignAid();
  /// The preference with the folder whose files stand in for the resources of this Canvas.
  String getResourceOverrideKey() const { return "ResourceOverridePath." + m_name; }
  DesignAid* getDesignAid() const { return m_designAid.get(); }
  void notifyDesignAidChanged();
  /// Stays above the native window of the given Frame.
  void showPaletteEditor(Frame* frame);

 private:
  void applyResourceOverride();
  void loadStyleSheet();

  String m_name;
  uint32_t m_version;
  uint32_t m_secondNumber;
  String m_resourceRoot;
  String m_layoutFolder;
  bool m_designEnabled = true;
  std::unique_ptr<Util::PropertySerializer> m_propertyTypes;
  WindowFactory m_windowFactory;
  DefaultWidgetCreators m_creators;
  std::unique_ptr<Command::CommandManager> m_commandManager;
  std::map<String, boost::any> m_values;
  std::list<Frame*> m_frames;
  Frame* m_mainFrame = nullptr;
  Frame* m_keyFrame = nullptr;
  std::vector<Window*> m_drawingStack;
  std::unique_ptr<FreeTypeFontFaceCache> m_faceCache;
  std::map<unsigned, std::shared_ptr<Font>> m_fonts;
  std::map<unsigned, std::shared_ptr<Font>> m_fallbackFonts;
  bool m_fallbackBuilt[3] = {};
  std::unique_ptr<TextBitmapCache> m_dialogTextCache;
  std::list<Window*> m_modalDialogs;
  bool m_allowHostWindowActivation = true;
  std::unique_ptr<ToolTipTracker> m_toolTips;
  std::unique_ptr<Palette> m_palette;
  std::shared_ptr<Language::Translator> m_translator;
  std::shared_ptr<CanvasUICodeToken> m_codeToken;
  std::shared_ptr<StringWidthCache> m_stringWidthCache;
  std::function<String(const String&)> m_textFilter;
  std::shared_ptr<Util::ConfigFile> m_makerPreferences;
  std::shared_ptr<Native::HostWindow> m_designAidHostWindow;
  std::shared_ptr<DesignAid> m_designAid;
  std::unique_ptr<Native::HostWindow> m_paletteEditorHostWindow;
  std::shared_ptr<Util::StyleSheet> m_styleSheet;
  /// Tells a tick whether a handler has closed the whole editor.
  std::shared_ptr<const void> m_lifetime = std::make_shared<char>();
};

}  // namespace UI
