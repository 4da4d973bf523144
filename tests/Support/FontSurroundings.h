#pragma once

#include <functional>
#include <memory>

#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Fonts/FontEnvironment.h"
#include "Canvas/UI/Fonts/FreeTypeFaces.h"
#include "Canvas/UI/Fonts/StringWidthCache.h"
#include "Canvas/UI/Fonts/TextBitmapCache.h"

/// What fonts need of a canvas, without one. Set the members before drawing.
class FontSurroundings : public UI::FontEnvironment {
 public:
  UI::Font* getFallbackFont(const checked_value<unsigned>& index) override {
    return *index == 0 ? fallback.get() : nullptr;
  }
  bool hasTextFilter() const override { return static_cast<bool>(filter); }
  String filterText(const String& text) const override { return filter ? filter(text) : text; }
  UI::StringWidthCache* getStringWidthCache() override { return widths.get(); }
  UI::FreeTypeFontFaceCache* getFontFaceCache() override { return &faces; }
  UI::Window* getDialogOfDrawingWindow() override { return dialog; }
  UI::TextBitmapCache* getDialogTextCache() override { return &dialogTexts; }

  UI::FreeTypeFontFaceCache faces;
  UI::TextBitmapCache dialogTexts;
  std::function<String(const String&)> filter;
  std::shared_ptr<UI::StringWidthCache> widths;
  std::unique_ptr<UI::Font> fallback;
  UI::Window* dialog = nullptr;
};
