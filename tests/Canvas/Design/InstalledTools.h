#pragma once

#include "Canvas/UI/Core/DesignTools.h"
#include "Canvas/UI/DefaultWidgets.h"
#include "Canvas/UI/Design/InstallDesignTools.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/MakerDomain.h"

/// While one exists, Canvases have design tools, which the preferences allow. It outlives the Canvases.
class InstalledTools {
 public:
  InstalledTools() {
    UI::installDefaultWidgets();
    UI::InstallDesignTools();
    preferences().SetBool("RuntimeDesignEnable", true);
  }
  ~InstalledTools() {
    UI::designTools() = {};
    for (const char* key :
         {"RuntimeDesignEnable", "PreventRuntimeDesign", "DesignAidVisible", "DesignSnapToGuides"})
      preferences().Remove(key);
  }
  static Util::ConfigFile& preferences() {
    static Util::ConfigFile file{Util::kMakerDomain};
    return file;
  }
};
