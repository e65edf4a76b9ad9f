/*
 * Shrinks a picture to half its width and height by averaging blocks of 2 x 2 pixels. Colours with
 * an alpha of their own are premultiplied first, one band at a time in a small buffer, while other
 * formats are averaged straight from the source. The target is allocated on the way and lies at
 * half the source's coordinates.
 */
#include "render/pixels/halve.h"

namespace DozezUveraEngine {
namespace {

template <int Bytes>
void halveRows(uint8_t* __restrict out, const uint8_t* upper, const uint8_t* lower, int32_t width) {
    for (int32_t x = 0; x < width / 2; ++x, out += Bytes, upper += 2 * Bytes, lower += 2 * Bytes)
        for (int c = 0; c < Bytes; ++c)
            out[c] = static_cast<uint8_t>((upper[c] + upper[c + Bytes] + lower[c] + lower[c + Bytes] + 2) / 4);
    if (width % 2)
        for (int c = 0; c < Bytes; ++c) out[c] = static_cast<uint8_t>((upper[c] + lower[c] + 1) / 2);
}

void halveBand(const Patch& to, const Patch& from) {
    const int32_t bytes = bytesPerPixel(to.colorId);
    const auto halveTwo = bytes == 1 ? halveRows<1> : bytes == 3 ? halveRows<3> : halveRows<4>;
    // Pairs are counted from the band's top, which must be even. A last row without a partner is
    // averaged with itself: of rows 0 to 4, row 4 alone makes row 2.
    for (int32_t y = from.place.top; y < from.place.bottom; y += 2)
        halveTwo(to.row(y / 2), from.row(y), from.row(std::min(y + 1, from.place.bottom - 1)), from.width());
}

}  // namespace

int halvingsWithin(__tag_size size, double leastWidth, double leastHeight) {
    int times = 0;
    for (; halved(size, times) != __tag_size{1, 1}; ++times) {
        const __tag_size next = halved(size, times + 1);
        // Negated, so that a NaN limit stops the loop too. A picture of 100 x 60 with limits of 30
        // x 10 passes at 50 x 30 and stops before 25 x 15, which answers 1.
        if (!(next.cx >= leastWidth && next.cy >= leastHeight)) break;
    }
    return times;
}

Result halve(OwnedPatch& to, const Patch& from) {
    const bool isPlain = from.colorId == kColorRgba32;
    const __tag_rect& place = from.place;
    ZEL_TRY(to.allocate(isPlain ? kColorPremultiplied : from.colorId,
                        {place.left / 2, place.top / 2, (place.right + 1) / 2, (place.bottom + 1) / 2}));
    if (!isPlain) {
        halveBand(to, from);
        return kOk;
    }
    OwnedPatch premultiplied;
    ZEL_TRY(premultiplied.allocateBand(kColorPremultiplied, place));
    // Bands have 32 rows, so each one starts at an even row again and no pair is split.
    return forEachBand(place, [&](const __tag_rect& band) {
        convert(premultiplied.over(band), from);
        halveBand(to, premultiplied.over(band));
        return kOk;
    });
}

}  // namespace DozezUveraEngine
