#pragma once

#include <memory>

#include "Canvas/UI/Accessibility/AccessibilityServerRootCocoa.h"
#include "Platform/Desktop/AccessibleElement.h"
#include "qBBase/Util/Trackable.h"

namespace UI::Native {

/// The native view of a Frame, as screen readers see it: a window with the Frame's nodes in it. It exists for
/// as long as the Frame has that view.
class QBAccessibleFrameView : public Platform::AccessibleElement,
                              public Trackable,
                              public std::enable_shared_from_this<QBAccessibleFrameView> {
 public:
  /// Makes the element of a Frame that has got a view, or ends that of one that has lost it.
  static void viewChanged(Frame* frame, bool hasView);
  /// Null while the Frame has no view.
  static std::shared_ptr<QBAccessibleFrameView> find(const Frame* frame);

  explicit QBAccessibleFrameView(Frame* frame) : m_frame(frame) {}

  std::shared_ptr<const void> accessibilityHold() override;
  std::vector<std::string_view> accessibilityAttributeNames() override;
  Platform::AccessibleValue accessibilityAttributeValue(std::string_view attribute) override;
  bool accessibilityIsAttributeSettable(std::string_view) override { return false; }
  void accessibilitySetValue(const Platform::AccessibleValue&, std::string_view) override {}
  std::vector<std::string_view> accessibilityActionNames() override { return {}; }
  void accessibilityPerformAction(std::string_view) override {}
  /// While it is hidden, and when its host window doesn't want to be seen.
  bool accessibilityIsIgnored() override;
  std::shared_ptr<Platform::AccessibleElement> accessibilityHitTest(Platform::Point point) override;
  /// The open text field, or else the node that has the keyboard; null when none has.
  std::shared_ptr<Platform::AccessibleElement> accessibilityFocusedUIElement() override;

 private:
  AccessibilityServerRootCocoa* root() const;
  /// That in which the user types; null when none is open.
  std::shared_ptr<Platform::AccessibleElement> textField() const;
  void followHostWindow();

  /// Null once the view has gone.
  Frame* m_frame;
};

}  // namespace UI::Native
