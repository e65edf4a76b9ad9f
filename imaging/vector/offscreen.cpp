/*
 * Writes and blends pixels in several storage formats. The constructor settles format and width,
 * and a description it can't draw gets a width of 0, which leaves nothing inside the clip box.
 * Drawing is limited to that box and weighed by the optional mask, then ends in store, which
 * overwrites, or in BlendPx, which mixes. BlendMask changes the bytes of target instead of the
 * pixels.
 */
#include "imaging/vector/offscreen.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace {

int bytesOf(int format) {
    switch (format) {
        case kYglGrey:
            return 1;
        case kYgl444:
        case kYgl555:
        case kYgl565:
        case kYgl4444:
            return 2;
        case kYgl666:
        case kYgl888:
            return 3;
        case kYglPremultiplied:
            return 4;
        default:
            return 0;
    }
}

uint16_t load16(const uint8_t* pixel) {
    uint16_t word;
    std::memcpy(&word, pixel, sizeof word);
    return word;
}
void store16(uint8_t* pixel, uint32_t word) {
    const auto low = static_cast<uint16_t>(word);
    std::memcpy(pixel, &low, sizeof low);
}

uint32_t pack12(_GRGBA c) { return c.red >> 4 << 8 | c.green >> 4 << 4 | c.blue >> 4; }
uint32_t pack15(_GRGBA c) { return c.red >> 3 << 10 | c.green >> 3 << 5 | c.blue >> 3; }
uint32_t pack16(_GRGBA c) { return c.red >> 3 << 11 | c.green >> 2 << 5 | c.blue >> 3; }

// 18 bits from the lowest up: 6 of blue, 6 of green, 6 of red. Green is split 2 and 4 over the
// first two bytes, red 4 and 2 over the last two.
void pack18(uint8_t* pixel, int red, int green, int blue) {
    pixel[0] = static_cast<uint8_t>(blue >> 2 | green >> 2 << 6);
    pixel[1] = static_cast<uint8_t>(green >> 4 | red >> 2 << 4);
    pixel[2] = static_cast<uint8_t>(red >> 6);
}

// The weight runs from 0 to 256, and only 256 is sure to give exactly the new value; hence the
// coverage + 1 in calls that must reach it.
int mix(int from, int to, int weight) { return from + ((to - from) * weight >> 8); }

// All channels of a word at once: spread out so that none runs into its neighbour.
int64_t mixSpread(int64_t from, int64_t to, int weight, int bits, int64_t channels) {
    // A falling channel borrows from the one above it, and adding the old word gives that back.
    // The mask then removes the fractions left in the gaps.
    return (from + ((to - from) * weight >> bits)) & channels;
}

void blend565(uint8_t* pixel, uint32_t colour, int coverage, uint32_t channels) {
    // The word is doubled, and the mask takes green from the upper copy, red and blue from the
    // lower. That leaves gaps of at least 5 bits, enough for the weight's 32nds.
    const auto spread = [&](uint32_t word) { return int64_t{word * 0x10001u & channels}; };
    const int64_t mixed = mixSpread(spread(load16(pixel)), spread(colour), (coverage >> 3) + 1, 5, channels);
    store16(pixel, static_cast<uint32_t>(mixed | mixed >> 16));
}

void blend444(uint8_t* pixel, uint32_t colour, int coverage) {
    // 0xABC becomes 0x0B0A0C: blue lowest, then red, then green, with 4 bits between them.
    const auto spread = [](uint32_t word) { return int64_t{(word | word << 12) & 0x0F0F0F}; };
    const int64_t mixed = mixSpread(spread(load16(pixel)), spread(colour), (coverage >> 4) + 1, 4, 0x0F0F0F);
    store16(pixel, static_cast<uint32_t>((mixed | mixed >> 12) & 0xFFF));
}

void blend666(uint8_t* pixel, _GRGBA c, int weight) {
    const int blue = (pixel[0] << 2) & 255, green = (pixel[0] >> 4 | pixel[1] << 4) & 255 & ~3;
    const int red = (pixel[2] << 6 | pixel[1] >> 4 << 2) & 255;
    pack18(pixel, mix(red, c.red, weight), mix(green, c.green, weight), mix(blue, c.blue, weight));
}

void blendPremultiplied(uint8_t* pixel, _GRGBA c, int coverage) {
    const uint8_t colour[] = {c.blue, c.green, c.red};
    // Under an alpha of 0 the old colour bytes don't count, so the pixel starts from the new
    // colour alone. Otherwise alpha grows towards 256: 128 with a coverage of 128 gives 192.
    const bool empty = pixel[3] == 0;
    for (int i = 0; i < 3; ++i)
        pixel[i] = static_cast<uint8_t>(empty ? colour[i] * coverage >> 8 : mix(pixel[i], colour[i], coverage));
    pixel[3] = static_cast<uint8_t>(empty ? coverage : mix(pixel[3], 256, coverage));
}

}  // namespace

// A negative format is taken by its absolute value; the limit of -INT32_MAX keeps the negation
// from overflowing. m_pixelBytes is worked out from m_format and relies on being declared after
// it.
GOffscreen::GOffscreen(const _GOFFSCR& description)
    : m_pixels(description.pixels),
      m_pitch(description.pitch),
      m_format(description.format < 0 ? -std::max(description.format, -INT32_MAX) : description.format),
      m_height(description.height),
      m_pixelBytes(bytesOf(m_format)) {
    // Rows never reach into the next one, whatever the description says.
    const bool drawable = m_pixels && m_pixelBytes && m_pitch > 0;
    m_width = drawable ? std::min(description.width, m_pitch / m_pixelBytes) : 0;
    setClip(0, 0, m_width, m_height);
}

void GOffscreen::setClip(int left, int top, int right, int bottom) {
    m_left = std::max(left, 0), m_right = std::min(right, m_width);
    m_top = std::max(top, 0), m_bottom = std::min(bottom, m_height);
}

// Works on x and end in place, with end outside, and may leave them changed even when the answer
// is false.
bool GOffscreen::cut(int& x, int y, int& end) const {
    x = std::max(x, m_left);
    end = std::min(end, m_right);
    return x < end && y >= m_top && y < m_bottom;
}

// Overwrites the pixel and ignores the alpha of c. Grey pixels take red as their value.
void GOffscreen::store(_GRGBA c, uint8_t* pixel) const {
    switch (m_format) {
        case kYglGrey:
            *pixel = c.red;
            break;
        case kYgl444:
        case kYgl4444:
            store16(pixel, pack12(c));
            break;
        case kYgl555:
            store16(pixel, pack15(c));
            break;
        case kYgl565:
            store16(pixel, pack16(c));
            break;
        case kYgl666:
            pack18(pixel, c.red, c.green, c.blue);
            break;
        case kYglPremultiplied:
            pixel[3] = 255;
            [[fallthrough]];
        case kYgl888:
            pixel[0] = c.blue, pixel[1] = c.green, pixel[2] = c.red;
            break;
    }
}

void GOffscreen::BlendPx(_GRGBA c, uint8_t* pixel) const {
    const int coverage = c.alpha;
    if (coverage == 0) return;
    // Grey comes before the limit of 240, so here it is mixed with its exact coverage even when
    // nearly opaque.
    if (m_format == kYglGrey) {
        *pixel = static_cast<uint8_t>(mix(*pixel, c.red, coverage + 1));
        return;
    }
    if (m_format == kYgl4444) return;
    if (coverage >= 240) return store(c, pixel);
    switch (m_format) {
        case kYgl444:
            blend444(pixel, pack12(c), coverage);
            break;
        case kYgl555:
            blend565(pixel, pack15(c), coverage, 0x03E07C1F);
            break;
        case kYgl565:
            blend565(pixel, pack16(c), coverage, 0x07E0F81F);
            break;
        case kYgl666:
            blend666(pixel, c, coverage + 1);
            break;
        case kYgl888: {
            const uint8_t colour[] = {c.blue, c.green, c.red};
            for (int i = 0; i < 3; ++i) pixel[i] = static_cast<uint8_t>(mix(pixel[i], colour[i], coverage + 1));
            break;
        }
        case kYglPremultiplied:
            blendPremultiplied(pixel, c, coverage);
            break;
    }
}

void GOffscreen::ValSet(int x, int y, _GRGBA colour) {
    if (!isInside(x, y)) return;
    colour.alpha = static_cast<uint8_t>(masked(x, y, colour.alpha));
    BlendPx(colour, address(x, y));
}

void GOffscreen::repeat(uint8_t* first, int count) const {
    if (m_pixelBytes == 1) {
        std::memset(first, *first, count);
        return;
    }
    const size_t bytes = size_t(count) * m_pixelBytes;
    // The part already filled is the source, so it doubles each time and never overlaps its
    // target: 30 bytes of 3-byte pixels take copies of 3, 6, 12 and 6.
    for (size_t done = m_pixelBytes; done < bytes; done *= 2)
        std::memcpy(first + done, first, std::min(done, bytes - done));
}

void GOffscreen::DrawLine(int x, int y, int last, _GRGBA colour) {
    int end = last + 1;
    if (colour.alpha == 0 || !cut(x, y, end)) return;
    const bool opaque = colour.alpha >= 240;
    if (!mask && opaque) {
        store(colour, address(x, y));
        return repeat(address(x, y), end - x);
    }
    const uint8_t alpha = colour.alpha;
    for (; x < end; ++x) {
        const uint8_t* shown = mask ? mask->at(x, y) : nullptr;
        if (mask && (!shown || *shown == 0)) continue;
        // An opaque colour without a mask has returned above, so shown can't be null here.
        if (opaque && *shown >= 240) {
            store(colour, address(x, y));
            continue;
        }
        // Without a mask the colour's own alpha counts, for an opaque colour the mask's. Two
        // partial ones multiply: 128 and 128 give 64.
        colour.alpha = !shown ? alpha : opaque ? *shown : static_cast<uint8_t>(alpha * *shown >> 8);
        BlendPx(colour, address(x, y));
    }
}

void GOffscreen::BlendMask(int x, int y, int value, int weight) {
    if (!target || !isInside(x, y)) return;
    if (mask)
        if (const uint8_t* shown = mask->at(x, y); !shown || *shown == 0) return;
    if (uint8_t* byte = target->at(x, y)) *byte = static_cast<uint8_t>(mix(*byte, value, weight + 1));
}

void GOffscreen::SetLineClipMask(int x, int y, int last, uint8_t value, uint8_t weight) {
    int end = last + 1;
    if (!cut(x, y, end)) return;
    for (; x < end; ++x) BlendMask(x, y, value, weight);
}

void GOffscreen::Clear(_GRGBA c) {
    int x = 0, end = m_width;
    if (!cut(x, m_top, end)) return;
    uint8_t* first = address(x, m_top);
    if (m_format == kYgl444 || m_format == kYgl4444) {
        store16(first, pack12(c) | c.alpha >> 4 << 12);
    } else if (m_format == kYglPremultiplied && c.alpha < 255) {
        // A zeroed pixel makes blendPremultiplied take its empty branch: 200 at an alpha of 128 is
        // stored as 100. Alpha 255 goes through store instead, since the same sum would give 199.
        std::memset(first, 0, 4);
        blendPremultiplied(first, c, c.alpha);
    } else {
        store(c, first);
    }
    repeat(first, end - x);
    for (int y = m_top + 1; y < m_bottom; ++y) std::memcpy(address(x, y), first, size_t(end - x) * m_pixelBytes);
}
