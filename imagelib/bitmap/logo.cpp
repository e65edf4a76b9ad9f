/*
 * Stamps a small fixed logo into the caller's bitmap and reports its size and the formats it
 * suits. The picture is packed at compile time from text into two-bit codes. MdUtilsAddLogo
 * unpacks them row by row and writes them through the Ink entry that matches the bitmap's colour
 * format. Nothing is kept between calls.
 */
#include <algorithm>
#include <array>
#include <string_view>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/pixels/color_id.h"

namespace {

constexpr int32_t kWidth = 60, kHeight = 18;
constexpr int32_t kAreaWidth = 62, kAreaHeight = 20;  // with its margin

// '#' takes the logo's colour, 'o' is black, the rest of the picture stays.
constexpr std::string_view kPicture[kHeight] = {
    "                                                            ",
    "  oooooooooo  oooooooooo                                    ",
    " o##########oo##########o                                   ",
    " o##########oo##########o   oooo    oooo    oooo   oo  oo   ",
    " o#oooooo###oo###oooooo#o   o###o  o####o  o####o  o#oo#o   ",
    " o##########oo##########o   o#oo#o o#oo#o  o#oo#o  o#oo#o   ",
    " o#oooooo###oo###oooooo#o   o#oo#o o#oo#o  o#oo#o  o#o#o    ",
    " o##########oo##########o   o###o  o#oo#o  o#oo#o  o##o     ",
    " o#oooooo###oo###oooooo#o   o#oo#o o#oo#o  o#oo#o  o#o#o    ",
    " o##########oo##########o   o#oo#o o#oo#o  o#oo#o  o#oo#o   ",
    " o#oooooo###oo###oooooo#o   o#oo#o o#oo#o  o#oo#o  o#oo#o   ",
    " o##########oo##########o   o###o  o####o  o####o  o#oo#o   ",
    " o##########oo##########o   oooo    oooo    oooo   oo  oo   ",
    " o##########oo##########o                                   ",
    "  oooooooooo##oooooooooo                                    ",
    "            oo                                              ",
    "                                                            ",
    "                                                            ",
};

constexpr int32_t kRowBytes = kWidth / 4;

// Two bits a pixel, the first one lowest; the bottom row first, as in a BMP file.
constexpr std::array<uint8_t, kRowBytes* kHeight + 1> kCodes = [] {
    std::array<uint8_t, kRowBytes* kHeight + 1> codes = {};
    for (int32_t y = 0; y < kHeight; ++y)
        for (int32_t x = 0; x < kWidth; ++x) {
            const char c = kPicture[y][size_t(x)];
            const int code = c == 'o' ? 0 : c == '#' ? 1 : 2;
            // ORing works because the array starts zeroed. Column 5 of the top row lands in byte
            // 17 * 15 + 1 = 256, shifted left by 2.
            codes[size_t((kHeight - 1 - y) * kRowBytes + x / 4)] |= uint8_t(code << x % 4 * 2);
        }
    return codes;
}();

// How one colour format stores the logo's colour. In the four-byte formats first and count step
// round the alpha byte, which keeps its value.
struct Ink {
    uint32_t colorId;
    int32_t pixelBytes, first, count;  // bytes of a pixel that are written
    uint8_t bytes[3];
};
// The 565 entries hold the same colour, low byte first: 246 >> 3 = 30, 16 >> 2 = 4 and 45 >> 3 = 5
// make 30 << 11 | 4 << 5 | 5 = 0xF085, stored as 0x85, 0xF0.
constexpr Ink kInks[] = {
    {kColorRgb565, 2, 0, 2, {0x9E, 0x28}},  {kColorBgr565, 2, 0, 2, {0x85, 0xF0}},
    {kColorBgr24, 3, 0, 3, {45, 16, 246}},  {kColorRgb24, 3, 0, 3, {246, 16, 45}},
    {kColorBgra32, 4, 0, 3, {45, 16, 246}}, {kColorRgba32, 4, 0, 3, {246, 16, 45}},
    {kColorAbgr32, 4, 1, 3, {45, 16, 246}}, {kColorArgb32, 4, 1, 3, {246, 16, 45}},
};

}  // namespace

Result MdUtilsAddLogo(MBITMAP* bitmap, int32_t x, int32_t y) {
    if (!bitmap || bitmap->width <= kAreaWidth || bitmap->height <= kAreaHeight || !bitmap->plane[0])
        return kBadArgument;
    const auto ink = std::find_if(std::begin(kInks), std::end(kInks),
                                  [&](const Ink& ink) { return ink.colorId == bitmap->colorId; });
    // A format without an entry is no error; the bitmap stays as it is.
    if (ink == std::end(kInks)) return kOk;
    // The size check leaves at least 1 as the upper limit, so clamp gets a valid range. On a
    // bitmap 100 wide, x = 90 becomes 38.
    x = std::clamp(x, 0, bitmap->width - kAreaWidth);
    y = std::clamp(y, 0, bitmap->height - kAreaHeight);
    for (int32_t row = 0; row < kHeight; ++row) {
        const uint8_t* const codes = &kCodes[size_t((kHeight - 1 - row) * kRowBytes)];
        uint8_t* pixel = bitmap->plane[0] + ptrdiff_t{y + row} * bitmap->pitch[0] + ptrdiff_t{x} * ink->pixelBytes;
        for (int32_t column = 0; column < kWidth; ++column, pixel += ink->pixelBytes) {
            // Column 5 reads codes[1] >> 2 & 3. Code 2 fails the loop's test, so the background
            // shows through.
            const int code = codes[column / 4] >> column % 4 * 2 & 3;
            for (int32_t i = 0; code < 2 && i < ink->count; ++i) pixel[ink->first + i] = code ? ink->bytes[i] : 0;
        }
    }
    return kOk;
}

Result MdUtilsGetLogoSize(int32_t* width, int32_t* height) {
    if (!width || !height) return kBadArgument;
    *width = kAreaWidth;
    *height = kAreaHeight;
    return kOk;
}

// Draws nothing and only tells whether the format is one of the four listed; the 32-bit formats
// that MdUtilsAddLogo draws on get kUnsupported.
Result MdUtilAddLogoEx(const MBITMAP* bitmap) {
    if (!bitmap) return kBadArgument;
    switch (bitmap->colorId) {
        case kColorRgb565:
        case kColorBgr565:
        case kColorBgr24:
        case kColorRgb24:
            return kOk;
        default:
            return kUnsupported;
    }
}
