#pragma once

#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Widgets/Containers/OwnedWindow.h"

namespace UI {

class BracketSetWindow;
class Text;

/// A pair of square brackets around a group of windows, in the window's "Color", and a caption in the middle
/// of the upper edge, in a window of its own beside this one. Dialogs let both come and go.
class BracketSet : public Window {
 public:
  BracketSet(Frame* frame, Window* parent, const String& name, const String& caption);
  ~BracketSet() override;

  String getCaptionText() const;
  void setCaptionText(const String& text);
  void setCaptionFont(unsigned fontId);

  /// The brackets grow out of the middle, or go back into it. For the tag and for `waitFor`, the id of an
  /// animation that must end first, see `AnimationManager`.
  void animateShow(const checked_value<unsigned>& tag, unsigned durationMs,
                   const checked_value<unsigned>& waitFor);
  void animateHide(const checked_value<unsigned>& tag, unsigned durationMs,
                   const checked_value<unsigned>& waitFor);
  void animateCaptionShow(const checked_value<unsigned>& tag, unsigned durationMs,
                          const checked_value<unsigned>& waitFor);
  void animateCaptionHide(const checked_value<unsigned>& tag, unsigned durationMs,
                          const checked_value<unsigned>& waitFor);

  void draw(DrawContext& context) override;
  void shown() override;
  void hidden() override;
  void layout() override;
  void colorChanged() override;
  void alphaChanged() override;

 private:
  /// Both brackets together, and the line in the middle from which they grow.
  Rect openRect() const;
  Rect closedRect() const;

  /// Says by its rectangle and its opacity how the brackets are drawn. Always hidden.
  BracketSetWindow* m_brackets = nullptr;
  OwnedWindow<Text> m_caption{this};
};

}  // namespace UI
