#pragma once

#include "testing/exact_bitmap.h"

// A picture of one colour: the bytes of a pixel as they lie in memory.
inline void paint(const MBITMAP& bitmap, std::initializer_list<uint8_t> pixel, int32_t left, int32_t right) {
    for (int32_t y = 0; y < bitmap.height; ++y) {
        uint8_t* at = bitmap.plane[0] + ptrdiff_t{bitmap.pitch[0]} * y + left * pixel.size();
        for (int32_t x = left; x < right; ++x) at = std::copy(pixel.begin(), pixel.end(), at);
    }
}

class FlatPicture : public ExactBitmap {
public:
    FlatPicture(uint32_t colorId, int32_t width, int32_t height, std::initializer_list<uint8_t> pixel)
        : ExactBitmap(colorId, width, height) {
        paint(bitmap, pixel, 0, width);
    }
};

// Two halves, one grey each: as packed pixels, or as luma.
inline void paintHalves(const MBITMAP& bitmap, uint8_t left, uint8_t right) {
    const int32_t middle = bitmap.width / 2;
    if (bitmap.colorId == kColorBgr24) {
        paint(bitmap, {left, left, left}, 0, middle);
        paint(bitmap, {right, right, right}, middle, bitmap.width);
    } else {
        paint(bitmap, {left}, 0, middle);
        paint(bitmap, {right}, middle, bitmap.width);
    }
}
