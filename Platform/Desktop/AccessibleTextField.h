#pragma once

#include <memory>
#include <string>

#include "Platform/Desktop/AccessibleElement.h"

namespace Platform {

class DesktopView;
class LineEditor;

/// What screen readers see of a text field while it is open. They may keep it for longer: it then answers
/// nothing and changes nothing. Main thread only.
class AccessibleTextField : public AccessibleElement,
                            public std::enable_shared_from_this<AccessibleTextField> {
 public:
  /// `view` is the field's own, `parent` what it lies in.
  AccessibleTextField(LineEditor& editor, DesktopView& view, std::weak_ptr<AccessibleElement> parent);

  // What readers are told of.

  void opened();
  /// The user has typed, or only moved.
  void edited();
  /// The editor and the view are about to go.
  void close();

  std::shared_ptr<const void> accessibilityHold() override;
  std::vector<std::string_view> accessibilityAttributeNames() override;
  AccessibleValue accessibilityAttributeValue(std::string_view attribute) override;
  bool accessibilityIsAttributeSettable(std::string_view attribute) override;
  void accessibilitySetValue(const AccessibleValue& value, std::string_view attribute) override;
  std::vector<std::string_view> accessibilityActionNames() override { return {}; }
  void accessibilityPerformAction(std::string_view) override {}
  bool accessibilityIsIgnored() override { return !m_editor; }
  std::shared_ptr<AccessibleElement> accessibilityHitTest(Point) override { return shared_from_this(); }
  std::shared_ptr<AccessibleElement> accessibilityFocusedUIElement() override { return shared_from_this(); }

 private:
  /// Both null once it is closed.
  LineEditor* m_editor;
  DesktopView* m_view;
  const std::weak_ptr<AccessibleElement> m_parent;
  /// As readers know it.
  std::string m_text;
};

}  // namespace Platform
