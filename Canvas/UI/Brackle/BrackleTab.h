#pragma once

#include "Canvas/UI/Brackle/BrackleGammaHandler.h"
#include "Canvas/UI/Drawing/ImageStrip.h"
#include "Canvas/UI/Properties/NamedEnums.h"
#include "Canvas/UI/Widgets/Buttons/Tab.h"

namespace UI::Brackle {

/// The skinned tab. Its property "Style" chooses the pictures; those of the file style are higher and have
/// room for an icon before the caption.
class Tab : public UI::Tab {
 public:
  enum class Style : uint32_t { kNormal, kPopover, kFile };

  Tab(Frame* frame, Window* parent, const String& name, const String& caption, Style style);

  void draw(DrawContext& context) override;
  void enabledChanged() override;
  /// The caption keeps its colour until the tab is selected or deselected.
  void alphaChanged() override {}
  void layout() override { captionChanged(); }
  void paletteChanged() override { applyStateColors(); }
  /// Places the caption.
  void captionChanged() override;
  void applyStateColors() override;

 private:
  void reloadImages();
  Style getStyle() const { return GetProperty<Style>("Style").value_or(Style::kNormal); }

  ImageStrip m_active;
  ImageStrip m_inactive;
  const std::shared_ptr<GammaHandler> m_gammaHandler;
};

inline array_ref<const char* const> ValueNames(Tab::Style) {
  static constexpr const char* kNames[] = {"Normal", "Popover", "File"};
  return kNames;
}

}  // namespace UI::Brackle
