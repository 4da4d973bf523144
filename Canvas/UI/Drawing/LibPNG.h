#pragma once

#include <png.h>

/// What libpng is told to call. An error jumps to where `setjmp` was called last, so between that and the
/// error no function may have objects that need a destructor.
namespace UI::PNG {

[[noreturn]] inline void leaveLibrary(png_structp png, png_const_charp) {
  png_longjmp(png, 1);
}

inline void ignoreWarning(png_structp, png_const_charp) {}

}  // namespace UI::PNG
