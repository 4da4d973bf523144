#pragma once

#include "qBBase/Util/String.h"

class TiXmlElement;

namespace UI {
class Frame;
class Window;
}  // namespace UI

/// Writes the layout of a window tree as `LayoutReader` reads it. The windows' layout save modes say what of
/// them is written. Main thread only.
class LayoutWriter {
 public:
  /// Writes `root` and what is in it, or the Frame's top-level windows when it is null, to the file `name`
  /// ("UI/Layout/<layout key>.layout") in the folder `directory`, which ends with a separator. Subtrees with
  /// a layout key go to files of their own beside it. `withRootGeometry` also writes the place and the
  /// properties of the root itself.
  ///
  /// False when a file could not be written in full; it then is as it was before. An empty directory is none.
  static bool WriteWindow(const String& directory, const String& name, UI::Frame* frame, UI::Window* root,
                          bool withRootGeometry);

  /// The name of the root element, with the version of the format.
  static String DocumentTypeName();

 private:
  static void WriteGeometry(const UI::Window& window, TiXmlElement& element);
  static void WriteProperties(const UI::Window& window, TiXmlElement& element);
  static bool WriteChild(const String& directory, UI::Window& window, TiXmlElement& parent, bool firstLevel);
  static bool WriteChildren(const String& directory, UI::Window& window, TiXmlElement& element);
};
