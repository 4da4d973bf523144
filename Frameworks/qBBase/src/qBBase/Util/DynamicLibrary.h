#pragma once

#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace Util {

/// The bundle at a path as a folder, with links followed. Empty when it is missing, and when others than root
/// and the user could have put their own code there.
String FindTrustedBundle(const String& path);

/// Another library that is loaded while the program runs: a plain file, or a bundle, which is a folder that
/// holds one library. An object belongs to one thread at a time.
class DynamicLibrary : public noncopyable {
 public:
  enum class Form {
    kPlain,         ///< a file; its path is brought into the system's form
    kPlainAsGiven,  ///< the same, but the loader gets the text as it is and may search for a name without '/'
    kBundle
  };

  DynamicLibrary(const String& path, Form form);
  /// Unloads the library.
  ~DynamicLibrary() { Unload(); }

  bool IsLoaded() const { return m_handle != nullptr; }
  /// True when the library is loaded afterwards.
  bool Load();
  /// Null when there is no such function, or no library.
  void* GetFunction(const String& name) const;
  void Unload();

 private:
  const String m_path;
  const bool m_isBundle;
  void* m_handle = nullptr;
};

}  // namespace Util
