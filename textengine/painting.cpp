/*
 * Puts letters and their shadow into the caller's bitmap. A plain image without a mask is blended
 * with what it already shows; otherwise the image gets the unblended colour, and the coverage goes
 * into its alpha byte, the mask or both. Call check first, because paint reaches into the bitmaps
 * without testing their format or size.
 */
#include "textengine/painting.h"

#include <array>
#include <cstring>

namespace TextEngine {
namespace {

constexpr uint32_t kRedFirst = 0x16001777, kBlueFirst = 0x16000777, kWithAlpha = 0x37001777, kMask = 0x64001000;

using Color = std::array<uint8_t, 3>;

// The order is that of the bytes in memory. The top byte is dropped, so a text colour's alpha has
// no effect.
Color bytesOf(uint32_t color, uint32_t colorId) {
    const auto red = uint8_t(color >> 16), green = uint8_t(color >> 8), blue = uint8_t(color);
    return colorId == kBlueFirst ? Color{blue, green, red} : Color{red, green, blue};
}

// A weighted mean, rounded to the nearest: 200 with weight 64 over 100, of 255, gives 125. The
// total must not be 0, nor less than overWeight.
uint8_t mix(uint32_t over, uint32_t overWeight, uint32_t under, uint32_t total) {
    return uint8_t((over * overWeight + under * (total - overWeight) + total / 2) / total);
}

Result checkSize(const MBITMAP& bitmap, int bytesPerPixel, const __tag_rect& region) {
    // 64 bits, as the sides of a region may be further apart than 32 bits can hold.
    const int64_t width = int64_t{region.right} - region.left, height = int64_t{region.bottom} - region.top;
    const bool holds = bitmap.width >= width && bitmap.height >= height && bitmap.pitch[0] >= width * bytesPerPixel;
    return bitmap.plane[0] && holds ? kOk : kBadArgument;
}

uint8_t* rowOf(const MBITMAP& bitmap, int32_t y) { return bitmap.plane[0] + ptrdiff_t{y} * bitmap.pitch[0]; }

// All that no letter reaches: the plain colour, not covered.
void clear(const Canvas& canvas, const Color& color, int bytesPerPixel) {
    const auto width = size_t(widthOf(canvas.region));
    uint8_t* const first = canvas.image.plane[0];
    // The last byte is written only when pixels have four.
    const uint8_t pixel[] = {color[0], color[1], color[2], 0};
    for (size_t x = 0; x < width; ++x) std::memcpy(first + x * bytesPerPixel, pixel, bytesPerPixel);
    for (int32_t y = 0; y < heightOf(canvas.region); ++y) {
        if (y > 0) std::memcpy(rowOf(canvas.image, y), first, width * bytesPerPixel);
        if (canvas.mask) std::memset(rowOf(*canvas.mask, y), 0, width);
    }
}

}  // namespace

Result check(const Canvas& canvas) {
    const uint32_t id = canvas.image.colorId;
    // Comes first, so that checkSize gets a width and height to compare that mean something.
    if (isEmpty(canvas.region)) return kBadArgument;
    if (id != kRedFirst && id != kBlueFirst && id != kWithAlpha) return kUnsupported;
    if (canvas.mask && canvas.mask->colorId != kMask) return kUnsupported;
    ZEL_TRY(checkSize(canvas.image, id == kWithAlpha ? 4 : 3, canvas.region));
    return canvas.mask ? checkSize(*canvas.mask, 1, canvas.region) : kOk;
}

void paint(const Canvas& canvas, const Ink& text, const Ink& shadow) {
    const bool hasAlpha = canvas.image.colorId == kWithAlpha, blends = !hasAlpha && !canvas.mask;
    const int bytesPerPixel = hasAlpha ? 4 : 3;
    const Color textColor = bytesOf(text.color, canvas.image.colorId);
    const Color shadowColor = bytesOf(shadow.color, canvas.image.colorId);
    if (!blends) clear(canvas, textColor, bytesPerPixel);

    // Both coverages span the same extent; the shadow's may reach beyond the region.
    const __tag_rect area = text.coverage.area();
    // Only the shadow's own alpha weakens it.
    const uint32_t opacity = shadow.color >> 24;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        const uint8_t* const letters = text.coverage.row(y);
        for (int32_t x = area.left; x < area.right; ++x) {
            const uint32_t letter = letters[x - area.left];
            // The shadow gets only what the letter leaves free, so the two never add up to more
            // than 255. For a letter of 155, full shadow coverage and an opacity of 128 it is 255
            // * 128 * 100 / 65025 = 50, and alpha is 205.
            const uint32_t shade = opacity ? shadow.coverage.at(x, y) * opacity * (255 - letter) / (255 * 255) : 0;
            const uint32_t alpha = letter + shade;
            if (alpha == 0) continue;
            // The text's area has to lie within the region, since these index the bitmaps
            // directly.
            const int32_t column = x - canvas.region.left, line = y - canvas.region.top;
            uint8_t* const pixel = rowOf(canvas.image, line) + column * bytesPerPixel;
            for (int c = 0; c < 3; ++c) {
                // The letter's share of the joint alpha weighs the two colours, 155 of 205 in that
                // example.
                const uint8_t color = shade ? mix(textColor[c], letter, shadowColor[c], alpha) : textColor[c];
                pixel[c] = blends ? mix(color, alpha, pixel[c], 255) : color;
            }
            if (hasAlpha) pixel[3] = uint8_t(alpha);
            if (canvas.mask) rowOf(*canvas.mask, line)[column] = uint8_t(alpha);
        }
    }
}

}  // namespace TextEngine
