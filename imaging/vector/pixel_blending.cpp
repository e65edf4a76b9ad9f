/*
 * Lays a premultiplied image over a background and writes the result to a destination, pixel by
 * pixel. The three images have positions in one common plane, and work is done just where all of
 * them overlap. yglCombineOffScr picks one function for the background's format before the loops
 * start, and that function reads and writes single pixels.
 */
#include <algorithm>
#include <cstring>

#include "imaging/vector/ygl.h"
#include "platform/rect.h"
#include "platform/types.h"

namespace {

bool OffScrIntersect(const _GOFFSCR& a, const _GOFFSCR& b, const _GOFFSCR& c, __tag_rect& out) {
    // Added in 64 bits and capped, so an image near the end of the range can't wrap round:
    // 2147483000 + 1000 gives 2147483647.
    const auto end = [](int32_t at, int32_t size) { return std::min<int64_t>(int64_t{at} + size, INT32_MAX); };
    out.left = std::max({a.x, b.x, c.x});
    out.top = std::max({a.y, b.y, c.y});
    out.right = static_cast<int32_t>(std::min({end(a.x, a.width), end(b.x, b.width), end(c.x, c.width)}));
    out.bottom = static_cast<int32_t>(std::min({end(a.y, a.height), end(b.y, b.height), end(c.y, c.height)}));
    return !isEmpty(out);
}

// The source is premultiplied, in the order blue, green, red, alpha. Each function writes one pixel.

uint8_t over(uint8_t source, uint8_t back, int clear) { return static_cast<uint8_t>(source + (clear * back >> 8)); }

// A source channel must not exceed its alpha, or the sum could wrap in its byte. Source 100 with
// alpha 128 over 200 gives 100 + (127 * 200 >> 8) = 199.
void combinePremultiplied32(const uint8_t* source, const uint8_t* back, uint8_t* out) {
    for (int i = 0; i < 4; ++i) out[i] = over(source[i], back[i], 255 - source[3]);
}
void combine32(const uint8_t* source, const uint8_t* back, uint8_t* out) {
    for (int i = 0; i < 3; ++i) out[i] = over(source[i], back[i], 255 - source[3]);
    out[3] = 255;
}
void combine24(const uint8_t* source, const uint8_t* back, uint8_t* out) {
    for (int i = 0; i < 3; ++i) out[i] = over(source[i], back[i], 255 - source[3]);
}

// The channels of a word are spread so far apart that all can be weighted at once.
template <int Red, int Green, int Blue>
void combine16(const uint8_t* source, const uint8_t* back, uint8_t* out) {
    // The product with `clear` needs kSteps spare bits above each channel. Green is therefore
    // moved up, out from between red and blue: for 5-6-5 the mask becomes 0x07E0F81F.
    constexpr int kSteps = Blue == 4 ? 4 : 5, kShift = Blue == 4 ? 12 : 16;
    constexpr uint32_t kLow = Blue == 4 ? 0x0F0F : (((1u << Red) - 1) << (Green + Blue)) | ((1u << Blue) - 1);
    constexpr uint32_t kChannels = Blue == 4 ? 0x0F0F0F : kLow | ((1u << Green) - 1) << (16 + Blue);
    const auto spread = [](uint32_t word) { return (word | word << kShift) & kChannels; };
    const uint32_t packed =
        source[2] >> (8 - Red) << (Green + Blue) | source[1] >> (8 - Green) << Blue | source[0] >> (8 - Blue);
    uint16_t word;
    // Copied bytewise, as the pixel's address need not be even.
    std::memcpy(&word, back, 2);
    const uint32_t clear = (1u << kSteps) - 1 - (source[3] >> (8 - kSteps));
    // The mask removes the fractions that slid into the gaps. In 5-6-5, red 128 with alpha 128
    // over a red of 31 gives 16 + (15 * 31 >> 5) = 30.
    const auto mixed = static_cast<uint32_t>(spread(packed) + (uint64_t{clear} * spread(word) >> kSteps)) & kChannels;
    // Brings green back down between the other two.
    word = static_cast<uint16_t>(mixed | mixed >> kShift);
    if (Blue == 4) word &= 0xFFF;
    std::memcpy(out, &word, 2);
}

}  // namespace

// Returns 1 when pixels were written and 0 when an argument doesn't fit or nothing overlaps.
// Background and destination may be the same image, since each pixel's background is read before
// it is overwritten.
int32_t yglCombineOffScr(const _GOFFSCR* source, const _GOFFSCR* back, const _GOFFSCR* destination) {
    if (!source || !back || !destination || !source->pixels || !back->pixels || !destination->pixels) return 0;
    if (source->format != kYglPremultiplied || back->format != destination->format) return 0;
    void (*combine)(const uint8_t*, const uint8_t*, uint8_t*);
    int bytes = 2;
    switch (back->format) {
        case kYglPremultiplied:
            combine = combinePremultiplied32, bytes = 4;
            break;
        case kYgl888Padded:
            combine = combine32, bytes = 4;
            break;
        case kYgl888:
            combine = combine24, bytes = 3;
            break;
        case kYgl565:
            combine = combine16<5, 6, 5>;
            break;
        case kYgl555:
            combine = combine16<5, 5, 5>;
            break;
        case kYgl444:
            combine = combine16<4, 4, 4>;
            break;
        default:
            return 0;
    }
    __tag_rect area;
    if (!OffScrIntersect(*source, *back, *destination, area)) return 0;
    // Turns common coordinates into an address: for an image at x = 10, column 12 is its third
    // pixel. The 64-bit parameters keep row times pitch from overflowing.
    const auto at = [](const _GOFFSCR& o, int64_t x, int64_t y, int size) {
        return o.pixels + (y - o.y) * o.pitch + (x - o.x) * size;
    };
    for (int32_t y = area.top; y < area.bottom; ++y)
        for (int32_t x = area.left; x < area.right; ++x)
            combine(at(*source, x, y, 4), at(*back, x, y, bytes), at(*destination, x, y, bytes));
    return 1;
}
