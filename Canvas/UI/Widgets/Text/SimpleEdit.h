#pragma once

#include <memory>

#include "Canvas/UI/Widgets/Text/Edit.h"

namespace UI {

class Borders;

/// The text field in its default look: one line on a white ground with a black outline.
class SimpleEdit : public Edit {
 public:
  SimpleEdit(Frame* frame, Window* parent, const String& name, const String& text);
  ~SimpleEdit() override;

  /// None removes the border.
  void setBorderColor(const checked_value<uint32_t>& color);
  void setTextColor(uint32_t color);
  void setTextBackgroundColor(uint32_t color);
  void setBorderType(BorderStyle style);

  /// Nothing while the native text field lies over it.
  void draw(DrawContext& context) override;
  void onBorderColorChanged() override;
  void onBackgroundColorChanged() override;
  void onBorderTypeChanged() override;

 private:
  BorderStyle borderStyle() const;
  void updateInset();

  std::unique_ptr<Borders> m_borders;
  /// The text keeps so far away from the edges, for the sake of a border's shadow.
  unsigned m_inset = 0;
};

}  // namespace UI
