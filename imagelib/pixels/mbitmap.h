#pragma once

#include "platform/types.h"

// One picture in memory, or a view of a part of one. The record owns nothing by itself: the planes belong to whoever
// allocated them.
struct MBITMAP {
    uint32_t colorId;
    int32_t width;
    int32_t height;
    int32_t pitch[3];  // bytes from line to line
    uint8_t* plane[3];
};
static_assert(sizeof(MBITMAP) == (sizeof(void*) == 8 ? 48 : 36));
