/*
 * Sends one pixel through the public calls, create, process and destroy, and gives back what
 * became of it. The pixel's three bytes are source and destination at once, so effects are run in
 * place. Tables of cases go through expectChanges, which compares the results one by one.
 */
#pragma once

#include <gtest/gtest.h>

#include "imagelib/effects/test_effects.h"

using Color = std::array<uint8_t, 3>;

// Where a pixel lies, and in how large a picture.
struct PixelPlace {
    int32_t x = 0, y = 0, width = 1, height = 1;
};

// What a list of effects makes of one pixel: red, green and blue, or Y, U and V.
inline Color changedBy(std::vector<SampleRecord> records, Color pixel, uint32_t color = kColorRgb24,
                       const PixelPlace& place = {}) {
    std::vector<MIPEffect> effects;
    for (SampleRecord& record : records) effects.push_back(record.given());
    const MIPEffectList list = {effects.data(), static_cast<uint32_t>(effects.size()), 0};
    const MBITMAP bitmap = {color, place.width, place.height, {}, {}};
    MIPHandle handle = nullptr;
    // ASSERT_EQ can't be used in a function that returns a value, so a failure here is noted and
    // the run goes on.
    EXPECT_EQ(MIPCreate(&bitmap, &bitmap, &list, &handle), kOk);
    MIPPlanes planes = {{pixel.data()}, {3}};
    if (color != kColorRgb24) planes = {{pixel.data(), pixel.data() + 1, pixel.data() + 2}, {1, 1, 1}};
    // NV21 stores V before U. The bytes become Y, V, U, and the pointers cross over to match; the
    // swap is undone after the run.
    if (color == kColorNv21) std::swap(pixel[1], pixel[2]);
    if (color == kColorNv21) planes = {{pixel.data(), pixel.data() + 2, pixel.data() + 1}, {1, 2, 2}};
    // The planes point at the pixel itself and not at the picture's corner, as there are only
    // three bytes whatever the place.
    __tag_rect rect = {place.x, place.y, place.x + 1, place.y + 1};
    EXPECT_EQ(MIPProcess(handle, &planes, &planes, &rect), kOk);
    MIPDestroy(handle);
    if (color == kColorNv21) std::swap(pixel[1], pixel[2]);
    return pixel;
}

struct PixelCase {
    const char* why;
    SampleRecord record;
    Color from, to;
    uint32_t color = kColorRgb24;
    PixelPlace place = {};
};
inline void expectChanges(std::initializer_list<PixelCase> cases) {
    for (const PixelCase& c : cases) EXPECT_EQ(changedBy({c.record}, c.from, c.color, c.place), c.to) << c.why;
}
