#pragma once

#include <span>

#include "imagelib/effects/test_runs.h"

// FNV-1a over the samples.
inline uint32_t checksum(const PaddedBitmap& picture, uint32_t sum = 2166136261u) {
    for (int p = 0; p < picture.layout.planes; ++p)
        for (int32_t y = 0; y < picture.layout.lines(p, picture.bitmap.height); ++y) {
            const uint8_t* line = picture.bitmap.plane[p] + static_cast<ptrdiff_t>(y) * picture.bitmap.pitch[p];
            if (picture.layout.isSemiPlanar() && p == 1) line -= 1;  // pairs begin with V
            for (int64_t i = 0; i < picture.layout.lineBytes(p, picture.bitmap.width); ++i)
                sum = (sum ^ line[i]) * 16777619u;
        }
    return sum;
}

// Noise that is weak in the upper half.
inline PaddedBitmap noiseOfBothKinds(uint32_t color, effects::Size size) {
    PaddedBitmap picture(color, size.width, size.height);
    for (int32_t y = 0; y < size.height / 2; ++y) {
        uint8_t* const line = planesAt(picture, 0, y).plane[0];
        for (int64_t i = 0; i < picture.layout.lineBytes(0, size.width); ++i)
            line[i] = static_cast<uint8_t>(96 + line[i] / 8);
    }
    return picture;
}

// What an effect makes of such pictures on all layouts that it takes, by a second program that has no line in common
// with ours.
struct KnownChecksum {
    SampleRecord record;
    uint32_t sum;
};
inline void expectChecksums(std::span<const KnownChecksum> cases) {
    constexpr effects::Size kSize = {61, 47};
    for (const auto& [record, expected] : cases) {
        uint32_t sum = 0;
        for (const uint32_t color : {kColorRgb24, kColorBgr24, kColorRgba32, kColorBgr565, kColorGray8, kColorNv21,
                                     kColorYuvPlanar22, kColorYuvPlanar21, kColorYuvPlanar11}) {
            MIPHandle handle = nullptr;
            if (create(record, color, kSize, &handle)) continue;
            const bool isSeenIn24Bits = handle->first.stage.layout.colorId != handle->layout.colorId;
            MIPDestroy(handle);
            if (isSeenIn24Bits) continue;
            sum = checksum(changedBy(record, noiseOfBothKinds(color, kSize)), sum);
        }
        EXPECT_EQ(sum, expected) << std::hex << record.effect;
    }
}
