#pragma once

#include "Canvas/UI/Brackle/BrackleNinePartImage.h"

namespace UI::Brackle {

/// The frame behind edit boxes, combo boxes, lists, check boxes and sliders. It lights up under the mouse and
/// while its control is held, if it has the highlight look.
///
/// The property "Ruler Border Color" is that of the outline in the mode `kRulerBorder`.
class ControlBackground : public NinePartImage {
 public:
  enum class Look : uint32_t { kStandard, kHighlight, kIndented, kPluginPanel };
  enum class DrawMode : uint32_t {
    kDefault,
    /// The standard pictures, whatever the look.
    kStandardImages,
    /// An outline over everything.
    kRulerBorder,
    /// Nothing until it lights up, and then all but its border.
    kHoverOnly,
  };

  ControlBackground(Frame* frame, Window* parent, const String& name, Look look, DrawMode mode);

  /// The pictures that the highlight look changes between: the second set's names continue with "Highlight".
  /// Other looks keep theirs.
  void setBaseImage(const String& base);
  /// The control is held, or its popup is open.
  void setPressedLook(bool pressed);
  void refreshImages();

  void draw(DrawContext& context) override;
  void mouseEnter() override;
  void mouseLeave() override;

 private:
  bool isLit() const { return m_hovered || m_pressed; }

  const bool m_highlightEnabled;
  const bool m_alwaysDrawn;
  const bool m_rulerBorder;
  bool m_hovered = false;
  bool m_pressed = false;
  String m_baseName;
};

}  // namespace UI::Brackle
