#pragma once

#include <gtest/gtest.h>

#include <utility>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/codec/colorid.h"
#include "imagelib/codec/manager.h"

// What the tests of this folder share.

// A bitmap of its own memory.
class TestBitmap : public MBITMAP {
public:
    explicit TestBitmap(uint32_t colorId, int32_t width = 0, int32_t height = 0)
        : MBITMAP{colorId, width, height, {}, {}} {
        if (width && MdBitmapAlloc(this) != kOk) ADD_FAILURE() << "no bitmap of " << std::hex << colorId;
    }
    ~TestBitmap() { MdBitmapFree(this); }
    TestBitmap(const TestBitmap&) = delete;
    TestBitmap& operator=(const TestBitmap&) = delete;

    uint8_t* at(int32_t x, int32_t y) const {
        int32_t bits = 8;
        MdUtilsFormatColorID(colorId, nullptr, nullptr, &bits, nullptr);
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
