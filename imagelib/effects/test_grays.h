#pragma once

#include "imagelib/effects/test_runs.h"

// --- Pictures whose pixels have one number each: the same in all bytes of the first plane.
using Grays = std::vector<std::vector<int32_t>>;  // rows

inline PaddedBitmap pictureOf(const Grays& rows, uint32_t color = kColorGray8) {
    PaddedBitmap picture(color, static_cast<int32_t>(rows[0].size()), static_cast<int32_t>(rows.size()));
    for (int32_t y = 0; y < picture.bitmap.height; ++y)
        for (int32_t x = 0; x < picture.bitmap.width; ++x)
            std::memset(planesAt(picture, x, y).plane[0], rows[static_cast<size_t>(y)][static_cast<size_t>(x)],
                        static_cast<size_t>(picture.layout.lineBytes(0, 1)));
    return picture;
}

inline Grays graysOf(const PaddedBitmap& picture) {
    Grays rows(static_cast<size_t>(picture.bitmap.height));
    for (size_t y = 0; y < rows.size(); ++y)
        for (int32_t x = 0; x < picture.bitmap.width; ++x)
            rows[y].push_back(planesAt(picture, x, static_cast<int64_t>(y)).plane[0][0]);
    return rows;
}

// What an effect makes of a picture.
inline Grays changedBy(const SampleRecord& record, const Grays& rows, uint32_t color = kColorGray8) {
    return graysOf(changedBy(record, pictureOf(rows, color)));
}

// The first three bytes of a pixel, as they lie in memory.
using Color = std::array<int, 3>;

inline PaddedBitmap flatPicture(uint32_t color, const Color& bytes) {
    PaddedBitmap picture(color, 4, 4);
    const int64_t count = std::min<int64_t>(picture.layout.lineBytes(0, 1), 3);
    for (int32_t y = 0; y < 4; ++y)
        for (int32_t x = 0; x < 4; ++x)
            for (int64_t k = 0; k < count; ++k)
                planesAt(picture, x, y).plane[0][k] = static_cast<uint8_t>(bytes[static_cast<size_t>(k)]);
    return picture;
}
inline Color colorAt(const PaddedBitmap& picture, int32_t x, int32_t y) {
    const uint8_t* const pixel = planesAt(picture, x, y).plane[0];
    return {pixel[0], pixel[1], pixel[2]};
}
