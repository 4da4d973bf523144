#include "Platform/Desktop/OpenGLLibrary.h"

#include <dlfcn.h>

#include <optional>
#include <string_view>
#include <type_traits>

namespace Platform {
namespace {

std::optional<OpenGLLibrary> load() {
  // It stays loaded: its drivers have threads of their own.
  void* const library = dlopen("libEGL.so.1", RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
  if (!library) return {};
  OpenGLLibrary egl{};
  bool isWhole = true;
  const auto find = [&](auto& function, const char* name) {
    function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(library, name));
    isWhole &= function != nullptr;
  };
  find(egl.eglQueryString, "eglQueryString");
  find(egl.eglGetProcAddress, "eglGetProcAddress");
  find(egl.eglInitialize, "eglInitialize");
  find(egl.eglTerminate, "eglTerminate");
  find(egl.eglBindAPI, "eglBindAPI");
  find(egl.eglQueryAPI, "eglQueryAPI");
  find(egl.eglChooseConfig, "eglChooseConfig");
  find(egl.eglGetConfigAttrib, "eglGetConfigAttrib");
  find(egl.eglCreateContext, "eglCreateContext");
  find(egl.eglDestroyContext, "eglDestroyContext");
  find(egl.eglDestroySurface, "eglDestroySurface");
  find(egl.eglMakeCurrent, "eglMakeCurrent");
  find(egl.eglGetCurrentContext, "eglGetCurrentContext");
  find(egl.eglGetCurrentDisplay, "eglGetCurrentDisplay");
  find(egl.eglSwapInterval, "eglSwapInterval");
  find(egl.eglSwapBuffers, "eglSwapBuffers");
  if (!isWhole) return {};

  const char* const extensions = egl.eglQueryString(nullptr, OpenGLLibrary::kExtensions);
  if (!extensions || std::string_view(extensions).find("_platform_xcb") == std::string_view::npos) return {};
  const auto findExtension = [&](auto& function, const char* name) {
    function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(egl.eglGetProcAddress(name));
    isWhole &= function != nullptr;
  };
  findExtension(egl.eglGetPlatformDisplayEXT, "eglGetPlatformDisplayEXT");
  findExtension(egl.eglCreatePlatformWindowSurfaceEXT, "eglCreatePlatformWindowSurfaceEXT");
  if (!isWhole) return {};
  return egl;
}

}  // namespace

const OpenGLLibrary* OpenGLLibrary::get() {
  static const std::optional<OpenGLLibrary> library = load();
  return library ? &*library : nullptr;
}

}  // namespace Platform
