#pragma once

// What tests with a GL context share. They need the build machine: test for ZEL_SCREEN.

#include <GLES2/gl2.h>

#include <string>

#include "java/host/surface.h"
#include "testing/photo_file.h"
#include "testing/picture.h"

// What the surface shows.
inline Picture shown(const Surface& surface) {
    Picture picture(surface.width(), surface.height());
    uint8_t* to = picture.samples.data();
    for (const uint32_t pixel : surface.pixels())
        for (const int shift : {16, 8, 0}) *to++ = static_cast<uint8_t>(pixel >> shift);
    return picture;
}
