#pragma once

#include <cstdint>

namespace Platform {

/// The operations of the system's libEGL that we use. It is looked for at run time, since many machines do
/// without it; hence its few types and numbers are declared here.
struct OpenGLLibrary {
  using Handle = void*;
  using Boolean = unsigned;
  using Enum = unsigned;

  enum : Enum { kOpenGLApi = 0x30A2, kPlatformXcb = 0x31DC };
  enum Attribute : int32_t {
    kDepthSize = 0x3025,
    kNativeVisualId = 0x302E,
    kSamples = 0x3031,
    kSampleBuffers = 0x3032,
    kSurfaceType = 0x3033,
    kWindowBit = 0x0004,
    kNone = 0x3038,
    kRenderableType = 0x3040,
    kOpenGLBit = 0x0008,
    kExtensions = 0x3055,
  };

  /// Null when the machine has none that can draw into windows of an XCB connection.
  static const OpenGLLibrary* get();

  const char* (*eglQueryString)(Handle display, int32_t name);
  void* (*eglGetProcAddress)(const char* name);
  Boolean (*eglInitialize)(Handle display, int32_t* major, int32_t* minor);
  Boolean (*eglTerminate)(Handle display);
  Boolean (*eglBindAPI)(Enum api);
  Enum (*eglQueryAPI)();
  Boolean (*eglChooseConfig)(Handle display, const int32_t* attributes, Handle* configs, int32_t size,
                             int32_t* count);
  Boolean (*eglGetConfigAttrib)(Handle display, Handle config, int32_t attribute, int32_t* value);
  Handle (*eglCreateContext)(Handle display, Handle config, Handle shared, const int32_t* attributes);
  Boolean (*eglDestroyContext)(Handle display, Handle context);
  Boolean (*eglDestroySurface)(Handle display, Handle surface);
  Boolean (*eglMakeCurrent)(Handle display, Handle draw, Handle read, Handle context);
  Handle (*eglGetCurrentContext)();
  Handle (*eglGetCurrentDisplay)();
  Boolean (*eglSwapInterval)(Handle display, int32_t interval);
  Boolean (*eglSwapBuffers)(Handle display, Handle surface);
  // Of the extension for platforms:
  Handle (*eglGetPlatformDisplayEXT)(Enum platform, void* native, const int32_t* attributes);
  Handle (*eglCreatePlatformWindowSurfaceEXT)(Handle display, Handle config, void* window,
                                              const int32_t* attributes);
};

}  // namespace Platform
