#include "Canvas/UI/Widgets/Containers/SimpleBannerBG.h"

#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/EmbeddedImages.h"

namespace UI {

SimpleBannerBG::SimpleBannerBG(Frame* frame, Window* parent, const String& name,
                               const checked_value<uint32_t>& color, const checked_value<String>& image)
    : Window(frame, parent, name) {
  setLayoutSaveMode(kSaveChildrenOnly);
  if (color) SetPropertyValue<uint32_t>("Color", *color);
  AddStyledProperty<String>("Image", Util::PropertyType::kImage, "", [this] { imagePropertyChanged(); });
  if (image) SetPropertyAnyByName("Image", *image);
}

void SimpleBannerBG::imagePropertyChanged() {
  const String name = GetProperty<String>("Image").value_or(String());
  m_image = name.IsEmpty() ? nullptr : getEmbeddedImage(name, false);
  invalidate();
}

void SimpleBannerBG::draw(DrawContext& context) {
  context.fillRect(Rect::fromSize(0, 0, getRect().width(), getRect().height()), DrawContext::kFill,
                   getColorProperty(), getEffectiveAlpha());
  if (m_image) context.drawDIBits(m_image, m_image->getRect(), {0, 0}, getEffectiveAlpha());
  Window::draw(context);
}

}  // namespace UI
