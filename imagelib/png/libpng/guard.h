#pragma once

#include <png.h>

#include <csetjmp>

// Errors inside libpng jump here. Neither `work` nor what it calls may own anything that a destructor frees.
template <class Work>
bool pngSucceeds(png_structp png, Work work) {
    if (setjmp(png_jmpbuf(png))) return false;
    work();
    return true;
}

[[noreturn]] inline void pngFail(png_structp png, png_const_charp) { png_longjmp(png, 1); }
inline void pngIgnore(png_structp, png_const_charp) {}
