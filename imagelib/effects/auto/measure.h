#pragma once

#include <array>

#include "imagelib/effects/auto/corrected_photo.h"
#include "imagelib/effects/colour/luma.h"

// What the measurements share: the pixels of a bitmap one by one, and what a histogram tells.
namespace effects {

// --- Packed RGB

template <int Bytes, int RedAt>
struct BytePixels {
    static constexpr int kBytes = Bytes;
    Pixel read(const uint8_t* at) const { return {{at[RedAt], at[1], at[2 - RedAt]}}; }
    void write(uint8_t* at, const Pixel& pixel) const {
        at[RedAt] = static_cast<uint8_t>(pixel.c[0]);
        at[1] = static_cast<uint8_t>(pixel.c[1]);
        at[2 - RedAt] = static_cast<uint8_t>(pixel.c[2]);
    }
};

template <int Bytes>
struct FieldPixels {
    static constexpr int kBytes = Bytes;
    explicit FieldPixels(const PixelLayout& layout) : fields(layout) {}
    Pixel read(const uint8_t* at) const { return fields.unpack(fields.load(at)); }
    void write(uint8_t* at, const Pixel& pixel) const { fields.store(at, fields.pack(pixel, fields.load(at))); }

    PackedPixels<Bytes> fields;
};

// The layout must be RGB. The usual ones get readers that know where the bytes are.
template <class Use>
void withRgbPixels(const PixelLayout& layout, const Use& use) {
    switch (layout.colorId) {
        case kColorBgr24:
            return use(BytePixels<3, 2>());
        case kColorRgb24:
            return use(BytePixels<3, 0>());
        case kColorBgra32:
            return use(BytePixels<4, 2>());
        case kColorRgba32:
            return use(BytePixels<4, 0>());
    }
    switch (layout.sampleBytes[0]) {
        case 2:
            return use(FieldPixels<2>(layout));
        case 3:
            return use(FieldPixels<3>(layout));
        default:
            return use(FieldPixels<4>(layout));
    }
}

inline bool hasPixels(const MBITMAP& image) { return image.width > 0 && image.height > 0; }

// Nothing can be measured without this: a picture, and memory for its first plane if it has any pixels.
inline bool isReadable(const MBITMAP* image) { return image && (image->plane[0] || !hasPixels(*image)); }

inline uint8_t* rowOf(const MBITMAP& image, int plane, int32_t y) {
    return image.plane[plane] + ptrdiff_t{image.pitch[plane]} * y;
}

// Equal neighbours would wait for each other's count, so counters come in pairs and are used in turn.
template <class Visit>
void forEachInTurn(int32_t width, const Visit& visit) {
    int32_t x = 0;
    for (; x + 1 < width; x += 2) {
        visit(x, 0);
        visit(x + 1, 1);
    }
    if (x < width) visit(x, 0);
}

// Calls visit(pixel, turn) for every pixel.
template <class Visit>
void forEachRgb(const PixelLayout& layout, const MBITMAP& image, const Visit& visit) {
    if (!hasPixels(image)) return;
    withRgbPixels(layout, [&](const auto& pixels) {
        for (int32_t y = 0; y < image.height; ++y) {
            const uint8_t* const row = rowOf(image, 0, y);
            forEachInTurn(image.width, [&](int32_t x, int turn) {
                visit(pixels.read(row + static_cast<size_t>(x) * pixels.kBytes), turn);
            });
        }
    });
}

// The six RGB layouts that auto-fix knows.
constexpr bool isFixableRgb(uint32_t colorId) {
    return colorId == kColorBgr24 || colorId == kColorRgb24 || colorId == kColorBgra32 || colorId == kColorRgba32 ||
           colorId == kColorRgb565 || colorId == kColorBgr565;
}

// And the two YUV layouts, whose values are taken for full range.
constexpr bool isFixableYuv(uint32_t colorId) {
    return isNv21(colorId) || (colorId & ~kYuvRangeMask) == kColorYuvPlanar22;
}

// Calls visit(row) with the pieces of a line, corrected. The photo's colour id is one that auto-fix knows.
template <class Visit>
void visitLine(const PixelLayout& layout, const Photo& photo, int32_t y, const Visit& visit) {
    PixelRow row;
    row.y = y;
    for (row.x = 0; row.x < photo.bitmap.width; row.x += row.count) {
        row.count = std::min(photo.bitmap.width - row.x, PixelRow::kMost);
        splitPixels(
            layout, row,
            rowOf(photo.bitmap, 0, y) + static_cast<size_t>(row.x) * static_cast<size_t>(layout.sampleBytes[0]));
        photo.corrections(row);
        visit(row);
    }
}
// Of a photo with another colour id nothing is seen.
template <class Visit>
void forEachRow(const Photo& photo, const Visit& visit) {
    PixelLayout layout;
    if (!isFixableRgb(photo.bitmap.colorId) || mbf_GetPixInfo(photo.bitmap.colorId, &layout)) return;
    for (int32_t y = 0; y < photo.bitmap.height; ++y) visitLine(layout, photo, y, visit);
}
void lumaOf(const PixelRow& row, uint8_t* luma);

// Corrects red, green and blue of every pixel, in place. Colour ids that auto-fix doesn't know stay as they are.
template <class Correct>
void correctRgb(const MBITMAP& image, const Correct& correct) {
    PixelLayout layout;
    if (!hasPixels(image) || !isFixableRgb(image.colorId) || mbf_GetPixInfo(image.colorId, &layout)) return;
    withRgbPixels(layout, [&](const auto& pixels) {
        for (int32_t y = 0; y < image.height; ++y) {
            uint8_t* at = rowOf(image, 0, y);
            for (int32_t x = 0; x < image.width; ++x, at += pixels.kBytes) pixels.write(at, correct(pixels.read(at)));
        }
    });
}
inline void lookUpRgb(const MBITMAP& image, const ChannelTables& tables) {
    correctRgb(image, [&](const Pixel& rgb) {
        return Pixel{{tables[0][rgb.c[0]], tables[1][rgb.c[1]], tables[2][rgb.c[2]]}};
    });
}

// A step works on a copy that lies like the image's first plane.
inline MBITMAP withPlane(MBITMAP image, const uint8_t* plane) {
    image.plane[0] = const_cast<uint8_t*>(plane);
    return image;
}

// --- 4:2:0

// The steps for 4:2:0 don't ask for a colour id, so they take the planes as they are; but none that an id says are too
// small. Semi-planar pictures have a chroma step of 2.
bool isReadableLuma(const MBITMAP* image);
bool areYuvPlanes(const MBITMAP* image, uint8_t* const* planes, int32_t chromaStep);

// Calls visit(pixel) for every pixel.
template <class Visit>
void forEachYuv(const MBITMAP& image, int32_t chromaStep, const Visit& visit) {
    for (int32_t y = 0; image.width > 0 && y < image.height; ++y) {
        const uint8_t *const luma = rowOf(image, 0, y), *const u = rowOf(image, 1, y / 2),
                             *const v = rowOf(image, 2, y / 2);
        for (int32_t x = 0; x < image.width; ++x) {
            const int32_t column = x / 2 * chromaStep;
            visit(Pixel{{luma[x], u[column], v[column]}});
        }
    }
}

inline Pixel yuvToRgb(const Pixel& yuv) { return toRgb(yuv.c[0], Yuv8::terms(yuv.c[1], yuv.c[2])); }

// Corrects Y, U and V of every pixel. Pixels share their chroma: all read the old one, and the last of them
// decides about the new one, so it makes no difference whether the planes are the image's own.
template <class Correct>
void correctYuv(const MBITMAP& image, uint8_t* const* planes, int32_t chromaStep, const Correct& correct) {
    for (int32_t top = 0; top < image.height; top += 2)
        for (int32_t left = 0; left < image.width; left += 2) {
            ptrdiff_t at[3] = {};
            for (int p = 1; p < 3; ++p) at[p] = ptrdiff_t{image.pitch[p]} * (top / 2) + left / 2 * chromaStep;
            const int32_t u = image.plane[1][at[1]], v = image.plane[2][at[2]];
            Pixel last = {};
            for (int32_t y = top; y < std::min(top + 2, image.height); ++y)
                for (int32_t x = left; x < std::min(left + 2, image.width); ++x) {
                    at[0] = ptrdiff_t{image.pitch[0]} * y + x;
                    last = correct(Pixel{{image.plane[0][at[0]], u, v}});
                    planes[0][at[0]] = static_cast<uint8_t>(last.c[0]);
                }
            for (int p = 1; p < 3; ++p) planes[p][at[p]] = static_cast<uint8_t>(last.c[p]);
        }
}

// --- Histograms

using Bins = std::array<uint32_t, 256>;

// The luma of a layout that auto-fix knows; of all others nothing is counted.
Bins countLuma(const Photo& photo);
// The first plane's bytes.
Bins countBytes(const MBITMAP& image);

// Red, green and blue of any RGB layout; of all others nothing is counted.
using RgbCounts = std::array<Bins, 3>;
struct RgbCounters {
    RgbCounts turns[2] = {};
    void count(const Pixel& pixel, int turn) {
        for (int c = 0; c < 3; ++c) ++turns[turn][c][pixel.c[c]];
    }
    RgbCounts joined() const;
};
RgbCounts countRgb(const MBITMAP& image);
// A card with a few words, or the sky at night: behind all else lies one colour, which stretched levels would lose.
bool isPlain(const RgbCounts& counts);

int64_t countOf(const Bins& bins);
int64_t sumOf(const Bins& bins);  // of all counted values
// The squares of the distances to a value.
int64_t squaresAround(const Bins& bins, int64_t value);

// Where so many of the darkest and brightest pixels are cut off, one bin nearer the middle than the bin that reaches
// the share. A share of 0 cuts nothing. Low can come out above high.
struct Levels {
    int32_t high, low;
};
Levels getLimLevel(const Bins& bins, double highShare, double lowShare);
// The brightest and the darkest value, but for one in 10,000: it may be noise.
Levels endsOf(const Bins& bins);
Levels endsOf(const RgbCounts& counts);  // of all channels

// How much of the range from black to white a photo uses. Colours can be as bright as they can be and have little luma.
struct LightRange {
    LightRange(const Bins& counted) : luma(counted), ends(endsOf(luma)) {}
    explicit LightRange(const Photo& photo);

    Bins luma;
    Levels ends;
};
// As much of a stretch as a photo with these ends needs: one that uses the range from black to white was meant to look
// as it does.
Levels easeIn(Levels levels, Levels ends);

// Levels of red, green and blue, as far as they may lie apart without changing the colour of things: black is the same
// for all, and white is what the light makes of it. Levels that cross stay.
using RgbLevels = std::array<Levels, 3>;
void keepColors(const MBITMAP& photo, RgbLevels& levels);
// The same for the histogram block of kEffectStretchChannels: it counts one more pixel at these levels.
void keepColors(const MBITMAP& photo, uint32_t* bins);

// Moves the levels to 0 and 255: (offset + value * gain) / 1024. Equal levels can't be moved apart and stay.
struct Stretch {
    int32_t gain = 1024, offset = 0;
};
Stretch stretchOf(Levels levels);
std::array<uint8_t, 256> tableOf(const Stretch& stretch);
// U and V move away from the centre by the stretch's gain.
inline int32_t stretchChroma(int64_t gain, int32_t sample) {
    return static_cast<int32_t>(std::clamp<int64_t>(((gain * (sample - 127) + 512) >> 10) + 127, 0, 255));
}

}  // namespace effects
