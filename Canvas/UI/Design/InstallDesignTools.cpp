#include "Canvas/UI/Design/InstallDesignTools.h"

#include "Canvas/UI/Core/DesignTools.h"
#include "Canvas/UI/Design/Design.h"
#include "Canvas/UI/Design/DesignAid.h"
#include "Canvas/UI/Design/PaletteEditor.h"

namespace UI {

void InstallDesignTools() {
  DesignTools& tools = designTools();
  tools.createDesign = [](Frame* frame) { return new Design(frame); };
  tools.destroyDesign = [](Design* design) { delete design; };
  tools.updateDesign = [](Design* design) { design->update(); };
  tools.isDesignActive = [](const Design* design) { return design->isActive(); };
  tools.readDesignSettings = [](Design* design) { design->readSettings(); };
  tools.handleMouse = [](Design* design, unsigned kind, const Point& point, unsigned flags, int delta) {
    return design->handleMouse(kind, point, flags, delta);
  };
  tools.handleKey = [](Design* design, unsigned kind, unsigned key, char character, unsigned flags,
                       bool repeat) { return design->keyEvent(kind, key, character, flags, repeat); };
  tools.drawOverlay = [](Design* design, DrawContext& context) { design->drawOverlay(context); };
  tools.windowRemoved = [](Design* design, Window* window, bool gone) {
    design->windowRemoved(window, gone);
  };
  installDesignAid(tools);
  installPaletteEditor(tools);
}

}  // namespace UI
