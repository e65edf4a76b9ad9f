/*
 * Tests the line converters against a second, slow implementation that handles one pixel at a
 * time. decode turns a source pixel into 8-bit components, encode applies the settings and writes
 * the destination bytes, and the first test compares the results for each pair of ids below 64
 * that can be made. The other tests use values written out by hand, for plain conversions and for
 * palettes prepared for transparency. Whether a setting comes before or after MdSetPallette
 * matters.
 */
#include "imagelib/pixels/line_converter.h"

#include <gtest/gtest.h>

#include <array>
#include <memory>
#include <random>
#include <string>
#include <vector>

namespace {

using Converter = std::unique_ptr<MLineConverter, decltype(&MdUninitConvert)>;

Converter make(uint32_t from, uint32_t to) {
    MLineConverter* made = nullptr;
    MdInitConvert(from << 16 | to, &made);
    return {made, MdUninitConvert};
}

// Lines of 1, 2 and 4 bits then end inside a byte, after 5, 10 and 20 bits, and one mask byte
// covers all pixels.
constexpr int kPixels = 5;

// --- The model: one pixel at a time, through 8-bit components and tables of bit fields.

struct Field {
    // Shifts count from the lowest bit of the pixel read as a little-endian word, so shift 0 lies
    // in its first byte.
    int shift, bits;
};

struct Format {
    uint32_t id;
    int bits;
    Field red, green, blue, alpha;  // 0 bits: there is none
};

constexpr Format kDirect[] = {
    {1, 24, {0, 8}, {8, 8}, {16, 8}, {}},       {2, 24, {16, 8}, {8, 8}, {0, 8}, {}},
    {5, 16, {11, 5}, {5, 6}, {0, 5}, {}},       {6, 16, {0, 5}, {5, 6}, {11, 5}, {}},
    {31, 16, {0, 5}, {5, 5}, {10, 5}, {}},      {32, 16, {10, 5}, {5, 5}, {0, 5}, {}},
    {33, 16, {0, 4}, {4, 4}, {8, 4}, {}},       {34, 32, {24, 8}, {16, 8}, {8, 8}, {0, 8}},
    {35, 32, {8, 8}, {16, 8}, {24, 8}, {0, 8}}, {36, 32, {0, 8}, {8, 8}, {16, 8}, {24, 8}},
    {37, 32, {16, 8}, {8, 8}, {0, 8}, {24, 8}},
};

const Format* direct(uint32_t id) {
    for (const Format& format : kDirect)
        if (format.id == id) return &format;
    return nullptr;
}

// Ids without fields index the list from 22, so only 22 to 30 may get that far.
int sourceBits(uint32_t id) {
    if (const Format* format = direct(id)) return format->bits;
    constexpr int bits[] = {1, 2, 4, 8, 1, 2, 4, 8, 16};
    return bits[id - 22];
}

int bytesTo(uint32_t id) { return direct(id) ? direct(id)->bits / 8 : 1; }

struct Pixel {
    int red, green, blue, alpha;
    // Taken from the raw source value, not the colour: palette index 0 is empty whatever its entry
    // holds, and opaque black in 32 bits is not.
    bool empty;
};

uint32_t fieldOf(uint32_t word, Field field) { return word >> field.shift & ((1U << field.bits) - 1); }

struct Settings {
    bool transparency, alphaIsOpacity, noAlpha;
};

Pixel decode(uint32_t id, const uint8_t* line, int x, const uint8_t* palette) {
    if (const Format* format = direct(id)) {
        uint32_t word = 0;
        for (int i = 0; i < format->bits / 8; ++i) word |= line[x * format->bits / 8 + i] << 8 * i;
        // Low bits are filled with zeros, not repeated: a 5-bit 31 becomes 248.
        const auto level = [&](Field field) { return static_cast<int>(fieldOf(word, field) << (8 - field.bits)); };
        return {level(format->red), level(format->green), level(format->blue),
                format->alpha.bits ? level(format->alpha) : 255, word == 0 || (format->bits == 24 && word == 0)};
    }
    // Only the grey byte decides about empty, so an empty pixel may still have alpha.
    if (id == 30) return {line[2 * x], line[2 * x], line[2 * x], line[2 * x + 1], line[2 * x] == 0};
    int value = 0;
    const int bits = sourceBits(id);
    // The first pixel has the highest bits: in 0b00011011, pixel 1 of two bits takes bits 2 and 3
    // and gets 1.
    for (int bit = x * bits; bit < (x + 1) * bits; ++bit) value = value * 2 + (line[bit / 8] >> (7 - bit % 8) & 1);
    if (id <= 25) {
        const uint8_t* entry = palette + 4 * value;
        return {entry[2], entry[1], entry[0], entry[3], value == 0};
    }
    constexpr int factor[] = {255, 85, 16, 1};
    const int grey = value * factor[id - 26];
    return {grey, grey, grey, 255, value == 0};
}

// What lies at `to` before is what it keeps where nothing is written.
void encode(uint32_t from, uint32_t to, Pixel pixel, const Settings& settings, bool filling, uint8_t* at) {
    const bool palette = from >= 22 && from <= 25, smallGrey = from >= 26 && from <= 29;
    const Format* const format = direct(to);
    if (!format) {
        // The weights add up to 255 for palettes and to 256 otherwise, each with the matching
        // divisor. Full green from 24 bits gives 150 * 255 / 256 = 149.
        if (from == 29)
            *at = static_cast<uint8_t>(pixel.red);
        else if (palette)
            *at = static_cast<uint8_t>((76 * pixel.red + 150 * pixel.green + 29 * pixel.blue) / 255);
        else
            *at = static_cast<uint8_t>((76 * pixel.red + 150 * pixel.green + 30 * pixel.blue) / 256);
        return;
    }
    const bool toAlpha = format->alpha.bits > 0, fromAlpha = from >= 34;
    int alpha = pixel.alpha;
    bool keepsAlpha = false;
    if (palette) {
        alpha = settings.transparency ? pixel.alpha : 255;
        // Turns the alpha round: 64 becomes 191 with transparency, and without it the result is 0.
        // Filling ignores the setting.
        if (!filling && settings.noAlpha) alpha = settings.transparency ? 255 - pixel.alpha : 0;
        keepsAlpha = filling && from != 22 && !settings.transparency;
    } else if (smallGrey) {
        keepsAlpha = filling && from != 26;
    } else if (from == 30 && !settings.transparency) {
        alpha = 255;
        keepsAlpha = filling;
    }
    bool composites = fromAlpha && !toAlpha && settings.transparency;
    // Id 34 is blended even without transparency: for 16-bit destinations, and for 24-bit ones
    // when filling.
    if (from == 34 && !toAlpha && (filling || format->bits == 16)) composites = true;
    // 32-bit sources that lose their alpha without blending write their empty pixels too, even
    // when filling.
    const bool skips = filling && (composites || !(fromAlpha && !toAlpha));

    if (skips && pixel.empty) {
        // Grey with alpha: black pixels of the picture still say that they are there.
        if (from == 30 && toAlpha && settings.transparency && pixel.alpha) at[format->alpha.shift / 8] = pixel.alpha;
        return;
    }
    // Both forms blend with white, and level 55 at alpha 128 gives 155 in each. As opacity, 128 *
    // -200 >> 8 is -100, less 1 is -101, and its low byte is 155. As transparency, it is 55 + (128
    // * 200 >> 8). Full transparency needs its own case, since 255 * 255 >> 8 is 254 and not
    // white.
    if (composites) {
        for (int* c : {&pixel.red, &pixel.green, &pixel.blue}) {
            const int a = pixel.alpha;
            if (settings.alphaIsOpacity)
                *c = a == 255 ? *c : a == 0 ? 255 : (((a * (*c - 255)) >> 8) - 1) & 255;
            else
                *c = a == 0 ? *c : a == 255 ? 255 : *c + ((a * (255 - *c)) >> 8);
        }
    }
    // Has to be read before the loop below writes over it.
    if (toAlpha && keepsAlpha) alpha = at[format->alpha.shift / 8];
    uint32_t word = 0;
    // Low bits are cut off, not rounded: level 7 is 0 in a 5-bit field. Bits outside the fields
    // become 0.
    const auto put = [&](int level, Field field) { word |= uint32_t(level) >> (8 - field.bits) << field.shift; };
    put(pixel.red, format->red), put(pixel.green, format->green), put(pixel.blue, format->blue);
    if (toAlpha) put(alpha, format->alpha);
    for (int i = 0; i < format->bits / 8; ++i) at[i] = static_cast<uint8_t>(word >> 8 * i);
}

}  // namespace

TEST(LineConverters, AllPairsFollowTheModel) {
    std::mt19937 random(7);
    int pairs = 0, fillingPairs = 0, iconPairs = 0;
    for (uint32_t from = 0; from < 64; ++from) {
        for (uint32_t to = 0; to < 64; ++to) {
            if (!make(from, to)) continue;
            ++pairs;
            // Bits 0 to 2 of the round pick the settings, bit 3 filling and bit 4 the special
            // pixels; bit 5 repeats these 32 combinations with other random bytes.
            for (int round = 0; round < 64; ++round) {
                const Settings settings{(round & 1) != 0, (round & 2) != 0, (round & 4) != 0};
                const bool filling = (round & 8) != 0;
                SCOPED_TRACE(std::to_string(from) + " to " + std::to_string(to) + ", round " + std::to_string(round));

                std::vector<uint8_t> palette(1024), line((kPixels * sourceBits(from) + 7) / 8);
                for (uint8_t& byte : palette) byte = static_cast<uint8_t>(random());
                for (uint8_t& byte : line) byte = static_cast<uint8_t>(random());
                // Empty pixels, black ones that are there, and fully transparent ones must occur.
                const size_t pixelBytes = sourceBits(from) / 8;
                if (round & 16 && pixelBytes > 1) {
                    std::fill_n(line.begin() + 2 * pixelBytes, pixelBytes, 0);
                    std::fill_n(line.begin() + 3 * pixelBytes, pixelBytes, 0);
                    // Pixel 2 stays all zero, pixel 3 gets one byte of 255. With four bytes a
                    // pixel that is byte 12 for id 34, whose alpha comes first, and byte 15 for
                    // the others, which is the alpha of ids 36 and 37.
                    line[(from == 34 ? 3 : 4) * pixelBytes - (from == 34 ? 0 : 1)] = 255;
                } else if (round & 16) {
                    line[0] = 0;
                }

                const Converter converter = make(from, to);
                // Goes before the transparency flag, so that the entries are not prepared for it
                // and decode can use the raw palette.
                ASSERT_EQ(MdSetPallette(converter.get(), palette.data(), nullptr), 0u);
                MdSetbTransColorGif(converter.get(), settings.transparency);
                MdSetTransColor(converter.get(), settings.alphaIsOpacity ? 255 : 0);
                MdSetAlpha(converter.get(), settings.noAlpha, 0);
                if (filling) {
                    const Result result = MdSetFillMode(converter.get(), 1);
                    if (result) {
                        EXPECT_EQ(result, 3u);
                        continue;
                    }
                    // Round 8 is the first that fills, so each pair counts once.
                    fillingPairs += round == 8;
                }
                // The pattern reveals bytes that stay unwritten; encode needs the same old content
                // in `expected` where alpha is kept.
                std::vector<uint8_t> result(kPixels * bytesTo(to), 0x5A), expected = result;
                MdConvertLine(line.data(), result.data(), kPixels, converter.get());
                for (int x = 0; x < kPixels; ++x)
                    encode(from, to, decode(from, line.data(), x, palette.data()), settings, filling,
                           expected.data() + x * bytesTo(to));
                ASSERT_EQ(result, expected);

                if (round >= 8) continue;
                MdSetbICOTransColor(converter.get(), 1);
                const uint8_t mask = 0b01101000;
                std::vector<uint8_t> icon(kPixels * bytesTo(to), 0x5A);
                MdConvertLine_ICO(line.data(), &mask, icon.data(), kPixels, converter.get());
                // The call returns nothing, so a changed buffer has to show that it converted.
                // Pixels 1, 2 and 4 are transparent in the mask.
                const bool converted = icon != std::vector<uint8_t>(icon.size(), 0x5A);
                const bool expectIcon = (from <= 2 || (from >= 22 && from <= 25)) && (to == 36 || to == 37);
                ASSERT_EQ(converted, expectIcon);
                iconPairs += round == 0 && converted;
                if (!converted) continue;
                for (int x = 0; x < kPixels; ++x) {
                    Pixel pixel = decode(from, line.data(), x, palette.data());
                    pixel.alpha = mask >> (7 - x) & 1 ? 0 : 255;
                    // Passing id 36 with empty settings keeps the palette rules out, so the alpha
                    // of the mask is written as it is.
                    encode(36, to, pixel, {}, false, expected.data() + 4 * x);
                }
                ASSERT_EQ(icon, expected);
            }
        }
    }
    // The loop passes over pairs that make refuses, so these totals are what notices a lost one.
    // The last is six sources times two destinations.
    EXPECT_EQ(pairs, 111);
    EXPECT_EQ(fillingPairs, 81);
    EXPECT_EQ(iconPairs, 12);
}

// Values worked out by hand, so that model and converters cannot be wrong together.
TEST(LineConverters, KnownPixels) {
    struct Case {
        const char* why;
        uint32_t from, to;
        std::vector<uint8_t> line, expected;
        int count;
        bool transparency;
    };
    const Case cases[] = {
        {"bits without palette: black and white", 22, 36, {0b10100000}, {255, 255, 255, 255, 0, 0, 0, 255}, 2, false},
        {"the black one is transparent", 22, 36, {0b01000000}, {0, 0, 0, 0, 255, 255, 255, 255}, 2, true},
        {"two bits without palette",
         23,
         1,
         {0b00011011},
         {0, 0, 0, 64, 64, 64, 128, 128, 128, 192, 192, 192},
         4,
         false},
        {"the fifth pixel of two bits",
         27,
         1,
         {0, 0xC0},
         {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 255, 255, 255},
         5,
         false},
        {"four-bit white stays a little grey", 28, 1, {0xF0}, {240, 240, 240}, 1, false},
        {"5-6-5 white", 5, 1, {0xFF, 0xFF}, {248, 252, 248}, 1, false},
        {"dark colours vanish in 5-6-5", 1, 5, {7, 3, 7}, {0, 0}, 1, false},
        {"green weighs 149", 1, 29, {0, 255, 0}, {149}, 1, false},
        {"the alpha byte moves to the end", 34, 37, {1, 2, 3, 4}, {2, 3, 4, 1}, 1, false},
        {"a count below 1", 1, 2, {1, 2, 3}, {}, -1, false},
    };
    for (const Case& c : cases) {
        const Converter converter = make(c.from, c.to);
        ASSERT_TRUE(converter) << c.why;
        MdSetbTransColorPng(converter.get(), c.transparency);
        // An empty `expected` gives a buffer without a single byte, so the count of -1 must write
        // nothing.
        std::vector<uint8_t> result(c.expected.size());
        MdConvertLine(c.line.data(), result.data(), c.count, converter.get());
        EXPECT_EQ(result, c.expected) << c.why;
    }
    MLineConverter* none = nullptr;
    EXPECT_EQ(MdInitConvert(1 << 16 | 3, &none), 3u);
    EXPECT_EQ(none, nullptr);
}

TEST(LineConverters, PalettesArePreparedForTransparency) {
    enum Kind { kPlain, kGif, kPng };
    struct Case {
        const char* why;
        Kind kind;
        bool supported, background;
        uint32_t index;
        std::array<uint8_t, 8> expected;  // two pixels: indices 0 and 1 as red, green, blue, alpha
    };
    // Entry 0 is opaque (30, 20, 10), entry 1 is (60, 50, 40) with alpha 128.
    const Case cases[] = {
        {"as it is", kPlain, true, false, 1, {30, 20, 10, 255, 60, 50, 40, 255}},
        {"the transparent entry turns white", kGif, false, false, 1, {30, 20, 10, 255, 255, 255, 255, 255}},
        {"the transparent entry keeps its colour", kGif, true, false, 1, {30, 20, 10, 255, 60, 50, 40, 0}},
        {"the transparent entry shows the background", kGif, true, true, 1, {30, 20, 10, 255, 1, 2, 3, 255}},
        {"an index beyond the palette harms nothing", kGif, true, false, 200, {30, 20, 10, 255, 60, 50, 40, 255}},
        {"own alpha", kPng, true, false, 0, {30, 20, 10, 255, 60, 50, 40, 128}},
        {"over white", kPng, false, false, 0, {30, 20, 10, 255, 157, 152, 147, 255}},
        {"opaque entries keep their colour over a background", kPng, true, true, 0, {30, 20, 10, 255, 31, 26, 22, 255}},
    };
    const uint8_t palette[8] = {10, 20, 30, 255, 40, 50, 60, 128};
    // Over white, 60 at alpha 128 becomes 157: 128 * -195 >> 8 is -98, less 1 is -99, with the low
    // byte 157. Over a background red of 1 it is 1 + 59 * 128 / 255 = 30.6, expected as 31.
    for (const Case& c : cases) {
        // One bit a pixel reaches entries 0 and 1, and id 36 keeps alpha, so the output shows both
        // prepared entries whole.
        const Converter converter = make(22, 36);
        MdSetTransColor(converter.get(), 255);
        if (c.kind == kGif) MdSetbTransColorGif(converter.get(), 1);
        if (c.kind == kPng) MdSetbTransColorPng(converter.get(), 1);
        MdSetbSupportTransparency(converter.get(), c.supported);
        MdSetdwTransColorGif(converter.get(), c.index);
        if (c.background) MdSetBackGroundColor(converter.get(), 0x010203);
        // Comes after the settings, because the palette is prepared with what is set by now.
        ASSERT_EQ(MdSetPallette(converter.get(), palette, nullptr), 0u);
        const uint8_t line = 0b01000000;
        std::array<uint8_t, 8> result{};
        MdConvertLine(&line, result.data(), 2, converter.get());
        EXPECT_EQ(result, c.expected) << c.why;
    }
}
