#pragma once

namespace UI {

/// Asked by the native view about every key, before and after the Frame: see
/// `Native::HostWindow::keyPreHandler`.
class KeyboardMessageHandler {
 public:
  enum Stage : unsigned { kBeforeFrame = 0, kAfterFrame = 1 };

  /// `kind` is a `KeyEventKind`. True means handled; `swallow` keeps the key from everybody else even so.
  virtual bool handleKeyMessage(unsigned stage, unsigned kind, unsigned key, char character, unsigned flags,
                                bool repeat, bool& swallow) = 0;

 protected:
  ~KeyboardMessageHandler() = default;
};

}  // namespace UI
