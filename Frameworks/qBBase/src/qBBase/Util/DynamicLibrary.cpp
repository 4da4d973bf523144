#include "qBBase/Util/DynamicLibrary.h"

#include <dlfcn.h>

#include <string>
#include <utility>

#include "Platform/Bundle.h"
#include "Platform/Files/TrustedPath.h"
#include "qBBase/Util/Path.h"

namespace Util {
namespace {

String preparePath(const String& path, DynamicLibrary::Form form) {
  if (path.IsEmpty() || form == DynamicLibrary::Form::kPlainAsGiven) return path;
  return form == DynamicLibrary::Form::kBundle ? Path::Normalize(path) : Path::ToNative(path);
}

}  // namespace

String FindTrustedBundle(const String& path) {
  const std::string bundle = Platform::trustedPath(path.CStr());
  if (bundle.empty() || Platform::trustedPath(Platform::packageLibrary(bundle)).empty()) return {};
  return Path::WithTrailingSeparator(bundle.c_str());
}

DynamicLibrary::DynamicLibrary(const String& path, Form form)
    : m_path(preparePath(path, form)), m_isBundle(form == Form::kBundle) {}

bool DynamicLibrary::Load() {
  if (m_handle) return true;
  const std::string file =
      m_isBundle && !m_path.IsEmpty() ? Platform::packageLibrary(m_path.CStr()) : m_path.CStr();
  if (!file.empty()) m_handle = dlopen(file.c_str(), RTLD_LAZY | RTLD_LOCAL);
  return m_handle != nullptr;
}

void* DynamicLibrary::GetFunction(const String& name) const {
  return m_handle ? dlsym(m_handle, name.CStr()) : nullptr;
}

void DynamicLibrary::Unload() {
  if (m_handle) dlclose(std::exchange(m_handle, nullptr));
}

}  // namespace Util
