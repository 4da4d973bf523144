#pragma once

#include <memory>

#include "Canvas/UI/Widgets/Buttons/Button.h"
#include "Canvas/UI/Widgets/Containers/OwnedWindow.h"

namespace UI {

class DIBits;
class MultiText;

/// A plain button: a framed rectangle with a caption and, if wanted, a picture in its middle. A label can
/// stand above it, in a window of its own beside the button.
///
/// Its properties are "Caption Text", "Label Text", "Caption Offset", "Label Offset", "Enable Pre-rendered
/// Caption Text", "Fill Color", "Caption Color", "Label Color" and "Border Color". What is drawn starts with
/// the colours given here and follows the properties from their first change on.
class PushButton : public Button {
 public:
  /// Without colours it is black with a white border.
  PushButton(Frame* frame, Window* parent, const String& name, const checked_value<String>& caption = {},
             const checked_value<String>& label = {}, const checked_value<uint32_t>& borderColor = {},
             const checked_value<uint32_t>& fillColor = {});
  ~PushButton() override;

  String getCaptionText() const;
  void setCaptionText(const String& text);
  String getLabelText() const;
  Point getCaptionOffset() const;
  Point getLabelOffset() const;
  bool isPreRenderedCaptionEnabled() const;

  /// The caption's font, an id of the Canvas. Unknown ones are ignored.
  void setFont(unsigned fontId);
  /// In the caption's font.
  int getCaptionWidth() const;

  /// The picture for a button that isn't pressed.
  void setImage(std::shared_ptr<DIBits> image);
  /// The offsets count from the middle of the button. Doesn't repaint.
  void setImages(std::shared_ptr<DIBits> normal, std::shared_ptr<DIBits> pressed, const Point& normalOffset,
                 const Point& pressedOffset);
  void setImageOffset(const Point& offset);

  void setLabelJustification(Justification justification);
  void setLabelFont(unsigned fontId);
  /// 0 without a label.
  unsigned getLabelWidth() const;

  // What looks override -----------------------------------------------------------------------------------

  virtual void fillColorChanged();
  virtual void captionColorChanged();
  virtual void labelColorChanged();
  virtual void borderColorChanged();
  virtual void drawCaption(DrawContext& context);
  virtual void drawImage(DrawContext& context);
  virtual uint8_t getDrawAlpha() { return getEffectiveAlpha(); }
  virtual uint32_t getCaptionColor() { return m_captionColor; }
  virtual uint32_t getFillColor() { return m_fillColor; }
  virtual uint32_t getBorderColor() { return m_borderColor; }
  virtual uint32_t getLabelColor() { return m_labelColor; }
  /// The value in the keyboard message that follows a release.
  virtual String getUndoValueText() { return String(); }

  void draw(DrawContext& context) override;
  String getClassName() override { return "PushButton"; }
  bool hasAccessibleChildren() override { return false; }
  void shown() override;
  void hidden() override;
  void enabledChanged() override;
  void alphaChanged() override;
  void layout() override;
  void paletteChanged() override;
  void scaleFactorChanged() override;

 protected:
  /// Makes the bitmap of the caption that looks may draw in place of the text, when it is wanted and missing.
  void renderCaption();
  void dropRenderedCaption() { m_renderedCaption.reset(); }
  /// The letters in the caption's colour on a transparent ground, or null.
  const std::shared_ptr<DIBits>& getRenderedCaption() const { return m_renderedCaption; }
  unsigned getCaptionFont() const { return m_captionFont; }

  const std::shared_ptr<DIBits>& getNormalImage() const { return m_normalImage; }
  const std::shared_ptr<DIBits>& getPressedImage() const { return m_pressedImage; }
  const Point& getNormalImageOffset() const { return m_normalImageOffset; }
  const Point& getPressedImageOffset() const { return m_pressedImageOffset; }

  /// Null while there is no label.
  MultiText* getLabel() const { return m_label.get(); }

 private:
  void addProperties(const String& caption, const String& label);
  void createLabel(const String& text);
  void labelTextChanged();
  void fitLabel();
  void captionChanged();
  bool updateColor(const char* property, uint32_t& color);
  void sendReleaseMessage();

  uint32_t m_captionColor = 0xFFFFFFFF;
  uint32_t m_labelColor = 0xFFFFFFFF;
  std::shared_ptr<DIBits> m_renderedCaption;
  std::shared_ptr<DIBits> m_normalImage;
  std::shared_ptr<DIBits> m_pressedImage;
  unsigned m_captionFont = DEFAULTFONT_NORMAL;
  Point m_normalImageOffset{0, 0};
  Point m_pressedImageOffset{0, 0};
  OwnedWindow<MultiText> m_label{this};
  Justification m_labelJustification = Justification::kLeft;
  uint32_t m_borderColor;
  uint32_t m_fillColor;
};

}  // namespace UI
