#pragma once

#include "imagelib/pixels/color_id.h"

// 24- and 32-bit pixels of the two usual byte orders, which all pages are made of.
struct RgbLayout {
    int32_t bytes = 0;  // 0 for all others
    bool redFirst = false;
};

inline RgbLayout rgbLayoutOf(uint32_t colorId) {
    switch (colorId) {
        case kColorBgr24:
        case kColorRgb24:
            return {3, colorId == kColorRgb24};
        case kColorBgra32:
        case kColorRgba32:
            return {4, colorId == kColorRgba32};
        default:
            return {};
    }
}
