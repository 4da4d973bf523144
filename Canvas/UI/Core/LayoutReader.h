#pragma once

#include <vector>

#include "Canvas/UI/Properties/PropertyHolder.h"
#include "qBBase/Util/String.h"

class TiXmlDocument;
class TiXmlElement;

namespace UI {
class Frame;
class Window;
}  // namespace UI

/// Applies layout files to windows: places and hides the children that code has made, creates those that only
/// the layout knows, and sets their properties. What a document doesn't mention stays as it is, and what it
/// asks for in vain is skipped.
///
/// `name` is the document's path in the resource store, "UI/Layout/<layout key>.layout". `window` is the one
/// that the root element stands for; null stands for the Frame itself, whose top-level windows are then the
/// children. After success the window's `restyle` is called. Main thread only.
class LayoutReader {
 public:
  /// Looks in `directory` first, unless it is empty, and then in the resource store. False when no sound
  /// document was found; nothing has changed then.
  static bool LoadLayout(const String& directory, const String& name, UI::Frame* frame, UI::Window* window);
  /// Whether `LoadLayout` would find a sound document.
  static bool CanLoad(const String& directory, const String& name);
  /// Reads the file at `path`. The layouts that it includes come from the resource store.
  static bool LoadFileInto(const String& path, UI::Frame* frame, UI::Window* window);

 private:
  using PendingSignal = Util::PropertyHolder::PendingSignal;

  bool LoadFile(const String& path, UI::Frame* frame, UI::Window* window);
  bool LoadMedia(const String& directory, const String& name, UI::Frame* frame, UI::Window* window);
  bool LoadResource(const String& directory, const String& name, UI::Frame* frame, UI::Window* window);
  bool ReadDocument(const String& directory, const TiXmlDocument& document, UI::Frame* frame,
                    UI::Window* window);
  void ReadLayoutInclude(const String& directory, UI::Window* window, const TiXmlElement& element);
  void ReadChildren(const String& directory, UI::Frame* frame, UI::Window* parent,
                    const TiXmlElement& element);
  static void ReadMetrics(UI::Window* window, const TiXmlElement& element);
  static void ReadGeometry(UI::Window* window, const TiXmlElement& element);
  static PendingSignal ReadProperty(UI::Window* window, const TiXmlElement& element);

  /// Names of the documents that are being read, the innermost last: one that includes itself is skipped.
  std::vector<String> m_reading;
  unsigned m_documentCount = 0;
};
