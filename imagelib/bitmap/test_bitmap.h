/*
 * Gives bitmap tests a bitmap that can allocate its own pixels, a test class that holds a
 * component manager, and helpers that turn files and pixels into comparable values. Pixels are
 * read through samplesOf, so results in different packed colour ids can be compared as plain RGB.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "imagelib/bitmap/owned.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "testing/compare.h"
#include "testing/fixture.h"
#include "testing/stream.h"

// What the tests of this folder share.

class TestBitmap : public OwnedBitmap {
public:
    explicit TestBitmap(uint32_t color, int32_t w = 0, int32_t h = 0) {
        colorId = color;
        width = w;
        height = h;
        // A width of 0 leaves the record without pixels. A failed allocation marks the test as
        // failed but doesn't stop it.
        if (w && MdBitmapAlloc(this) != kOk) ADD_FAILURE() << "no bitmap of " << std::hex << color;
    }

    uint8_t* at(int32_t x, int32_t y) const {
        int32_t bits = 8;
        MdUtilsFormatColorID(colorId, nullptr, nullptr, &bits, nullptr);
        // Multiplying by the bits before dividing keeps small pixels right: at 1 bit, x = 9 lies
        // in byte 1.
        return plane[0] + ptrdiff_t{y} * pitch[0] + ptrdiff_t{x} * bits / 8;
    }
    bool isEmpty() const { return !colorId && !width && !height && !pitch[0] && !plane[0] && !plane[1] && !plane[2]; }
};

class BitmapTest : public testing::Test {
protected:
    BitmapTest() : manager(MdUtils_CreateZMCM()) {}
    ~BitmapTest() override { MdUtils_DestroyZMCM(); }
    const ZMCMHandle manager;
};

inline std::string fixture(const std::string& name) {
    const std::vector<uint8_t> bytes = readFixture(name);
    return {bytes.begin(), bytes.end()};
}

// Opaque pixels of any packed colour id, as RGB.
inline std::vector<Picture> coloursOf(const MBITMAP& bitmap) {
    std::vector<Picture> samples = samplesOf(bitmap);
    const Picture& all = samples.at(0);
    Picture colours(all.width, all.height);
    // A fourth sample, the alpha, is left behind.
    for (int y = 0; y < all.height; ++y)
        for (int x = 0; x < all.width; ++x) std::copy_n(all.at(x, y), 3, colours.at(x, y));
    return {colours};
}
