#pragma once

namespace UI {

class Window;

/// What a Frame knows of the dialog that is open in it. The dialog is a `Window` too.
class ModalDialog {
 public:
  enum State : unsigned { kHidden = 0, kOpening = 1, kFullyVisible = 2, kClosing = 3 };

  virtual Window* getDialogWindow() = 0;
  virtual State getState() const = 0;
  /// Mouse events reach nothing but the dialog while it is open.
  virtual bool confinesInput() const = 0;
  virtual void hide(bool animated) = 0;
  /// Offered before the focus window gets the key.
  virtual bool handleKey(unsigned key, unsigned flags, bool repeat) = 0;
  virtual bool handleKeyUp(unsigned key, unsigned flags) = 0;

 protected:
  ~ModalDialog() = default;
};

}  // namespace UI
