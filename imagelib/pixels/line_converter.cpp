/*
 * Converts lines of pixels from one older colour id to another. A pair of ids selects a row of
 * template instances, and the converter made by MdInitConvert keeps that row together with the
 * settings the conversions read. Indices and greys of up to 8 bits go through a table rebuilt for
 * each line; direct colours go pixel by pixel through read and write. Palette transparency is
 * worked into the copied palette when it is set, so the setters for transparency, background and
 * transparent index must run before MdSetPallette. Line calls follow, and MdUninitConvert ends the
 * converter's life.
 */
#include "imagelib/pixels/line_converter.h"

#include <bit>
#include <cstring>
#include <iterator>

#include "imagelib/pixels/color_id.h"
#include "platform/platform.h"
#include "platform/result.h"

// read and write pick channels out of words by shifting, so on a big-endian machine the same
// shifts would hit other bytes.
static_assert(std::endian::native == std::endian::little, "Pixels are loaded and stored as little-endian words");

namespace {

// Channels run from 0 to 255 in 32-bit fields, which leaves room for the weighted sums and blends
// without overflow.
struct Color {
    uint32_t red, green, blue, alpha;
};

constexpr Color grey(uint32_t level) { return {level, level, level, 255}; }

using Line = void (*)(const uint8_t* from, uint8_t* to, int32_t count, const MLineConverter& settings);
using IconLine = void (*)(const uint8_t* from, const uint8_t* mask, uint8_t* to, int32_t count,
                          const MLineConverter& settings);

// What one pair of ids can do; null where it cannot.
struct Routines {
    // The key that `among` searches for; the source id is fixed by the table the row stands in.
    uint32_t to;
    // Writes all pixels of the line. Set in every row.
    Line plain;
    // Leaves the destination as it is where the source pixel counts as empty.
    Line filling;
    IconLine icon;
};

}  // namespace

// MdInitConvert takes this as zeroed memory and runs no constructor, so all-zero must stay a valid
// starting state. MdConvertRGB relies on the same defaults with an empty temporary.
struct MLineConverter {
    // Points into a static table, so it is not freed.
    const Routines* routines;
    // The plain routine until MdSetFillMode swaps in the filling one.
    Line line;
    // Null until MdSetbICOTransColor, and afterwards too if the pair has no icon routine.
    IconLine iconLine;
    uint32_t sourceBits, destinationBits;
    // An owned copy, already adapted to the transparency settings. While it is null, entryOf makes
    // up the colours.
    uint8_t* sourcePalette;
    // Also an owned copy. No conversion reads it; it is kept for MdGetPalette.
    uint8_t* destinationPalette;
    // Has two uses: its low byte becomes the alpha of a GIF's transparent entry when a background
    // is set, and the exact value 255 tells convertDirect that source alpha means opacity.
    uint32_t transparentColor;
    bool transparency;  // pixels bring their own alpha
    bool pngTransparency, gifTransparency;
    bool supportsTransparency;  // the destination can show it
    uint32_t gifTransparentIndex;
    bool hasBackground;
    // Blue in the lowest byte, then green and red, matching the byte order of palette entries.
    uint32_t background;
    bool alphaSet;
    uint32_t alpha;
};

namespace {

// --- Formats, by their older ids

constexpr int bitsOf(uint32_t id) {
    if (id <= kOldBgr24) return 24;
    if (id == kOldLuminance8 || id == kOldIndex8 || id == kOldGray8) return 8;
    // The remainder gives both runs the same exponents: 22, 23, 24 and 26, 27, 28 become 1, 2 and
    // 4 bits. Ids 25 and 29 have left above with 8.
    if (id >= kOldIndex1 && id <= kOldGray4) return 1 << (id - kOldIndex1) % 4;
    return id <= kOldBgr444 ? 16 : 32;
}

constexpr bool isPalette(uint32_t id) { return id >= kOldIndex1 && id <= kOldIndex8; }
// Palettes, and greys of up to 8 bits.
constexpr bool isIndexed(uint32_t id) { return id >= kOldIndex1 && id <= kOldGray8; }
constexpr bool isGrey(uint32_t id) { return id == kOldLuminance8 || id == kOldGray8; }
constexpr bool hasAlpha(uint32_t id) { return id >= kOldAbgr32 && id <= kOldBgra32; }
// Ids without alpha get 3 as well, which lies outside their pixels; callers that are also compiled
// for such ids reduce it by the pixel size.
constexpr int alphaByte(uint32_t id) { return id == kOldAbgr32 || id == kOldArgb32 ? 0 : 3; }

template <class Word>
Word load(const uint8_t* from) {
    // Lines need not be aligned for the word, so it is copied instead of read through a cast
    // pointer.
    Word word;
    std::memcpy(&word, from, sizeof word);
    return word;
}

// Samples smaller than a byte start at its high end.
template <int Bits>
uint32_t sample(const uint8_t* line, int32_t x) {
    if constexpr (Bits == 8) return line[x];
    constexpr int perByte = 8 / Bits;
    // For 2-bit samples and x = 5 this takes byte 1 and shifts it by 8 - 2 - 2 = 4, which brings
    // bits 5 and 4 down.
    return (line[x / perByte] >> (8 - Bits - x % perByte * Bits)) & ((1 << Bits) - 1);
}

// Widens a pixel to 8 bits a channel, with alpha 255 where the format has none. Narrow channels
// are shifted up and their low bits stay zero, so white in 5-6-5 reads as 248, 252, 248. A new
// source id needs its own branch here, or the function ends without a value.
template <uint32_t Id>
Color read(const uint8_t* line, int32_t x) {
    const uint8_t* from = line + static_cast<ptrdiff_t>(x) * (bitsOf(Id) / 8);
    if constexpr (Id == kOldRgb24) return {from[0], from[1], from[2], 255};
    if constexpr (Id == kOldBgr24) return {from[2], from[1], from[0], 255};
    if constexpr (Id == kOldGrayAlpha16) return {from[0], from[0], from[0], from[1]};
    if constexpr (bitsOf(Id) == 16) {
        const uint32_t word = load<uint16_t>(from);
        if constexpr (Id == kOldRgb565) return {word >> 11 << 3, (word >> 5 & 63) << 2, (word & 31) << 3, 255};
        if constexpr (Id == kOldBgr565) return {(word & 31) << 3, (word >> 5 & 63) << 2, word >> 11 << 3, 255};
        if constexpr (Id == kOldBgr555) return {(word & 31) << 3, (word >> 5 & 31) << 3, (word >> 10 & 31) << 3, 255};
        if constexpr (Id == kOldRgb555) return {(word >> 10 & 31) << 3, (word >> 5 & 31) << 3, (word & 31) << 3, 255};
        if constexpr (Id == kOldBgr444) return {(word & 15) << 4, (word >> 4 & 15) << 4, (word >> 8 & 15) << 4, 255};
    }
    if constexpr (bitsOf(Id) == 32) {
        const uint32_t word = load<uint32_t>(from);
        if constexpr (Id == kOldAbgr32) return {word >> 24, word >> 16 & 255, word >> 8 & 255, word & 255};
        if constexpr (Id == kOldRgba32) return {word & 255, word >> 8 & 255, word >> 16 & 255, word >> 24};
        if constexpr (Id == kOldBgra32) return {word >> 16 & 255, word >> 8 & 255, word & 255, word >> 24};
    }
}

// The reverse of read, for destinations of 8 bits and more. Narrow channels lose their low bits,
// and alpha is dropped where the format has no room for it. Grey weights add up to 256, so the
// shift by 8 keeps white at 255. The 16-bit branch knows the two 5-6-5 orders alone.
template <uint32_t Id>
void write(uint8_t* to, Color color) {
    const auto [red, green, blue, alpha] = color;
    if constexpr (bitsOf(Id) == 24) {
        to[0] = static_cast<uint8_t>(Id == kOldRgb24 ? red : blue);
        to[1] = static_cast<uint8_t>(green);
        to[2] = static_cast<uint8_t>(Id == kOldRgb24 ? blue : red);
    } else if constexpr (bitsOf(Id) == 16) {
        const uint32_t high = Id == kOldRgb565 ? red : blue, low = Id == kOldRgb565 ? blue : red;
        const auto word = static_cast<uint16_t>(high >> 3 << 11 | green >> 2 << 5 | low >> 3);
        std::memcpy(to, &word, sizeof word);
    } else if constexpr (isGrey(Id)) {
        *to = static_cast<uint8_t>((76 * red + 150 * green + 30 * blue) >> 8);
    } else {
        // Alpha in the lowest byte of the word comes first in memory, as the two ids with leading
        // alpha need it.
        uint32_t word;
        if constexpr (Id == kOldAbgr32) word = alpha | blue << 8 | green << 16 | red << 24;
        if constexpr (Id == kOldArgb32) word = alpha | red << 8 | green << 16 | blue << 24;
        if constexpr (Id == kOldRgba32) word = red | green << 8 | blue << 16 | alpha << 24;
        if constexpr (Id == kOldBgra32) word = blue | green << 8 | red << 16 | alpha << 24;
        std::memcpy(to, &word, sizeof word);
    }
}

// --- Transparency

uint32_t overWhite(uint32_t color, uint32_t opacity) { return 255 - (opacity * (255 - color) + 255) / 256; }

// Blends with white under either reading of alpha. As opacity, black with 128 gives 255 - (128 *
// 255 + 255) / 256 = 127, and 0 gives plain white. Otherwise a higher alpha means more white, and
// 0 leaves the colour alone.
Color overWhite(Color color, bool alphaIsOpacity) {
    const auto blend = [&](uint32_t c) {
        if (alphaIsOpacity) return overWhite(c, color.alpha);
        // The shift divides by 256, so black at alpha 255 would end at 254; the extra case makes
        // it pure white.
        return color.alpha == 255 ? 255 : c + (color.alpha * (255 - c) >> 8);
    };
    return {blend(color.red), blend(color.green), blend(color.blue), 255};
}

// --- Lines of indices and of small greys. Each value is converted once for the line, then only looked up.

template <uint32_t From>
Color entryOf(uint32_t value, const uint8_t* palette) {
    if constexpr (From == kOldGray1) return grey(value * 255);
    if constexpr (From == kOldGray2) return grey(value * 85);
    if constexpr (From == kOldGray4) return grey(value * 16);
    if constexpr (From == kOldGray8) return grey(value);
    if constexpr (isPalette(From)) {
        // Entries have the byte order of a BGRA pixel, so the pixel reader serves. `replace`
        // copies 4 << bits bytes, so any index the sample width can express lies inside the copy.
        if (palette) return read<kOldBgra32>(palette, static_cast<int32_t>(value));
        // Without a palette, index 0 is black with alpha 0 and index 1 is opaque white.
        if constexpr (From == kOldIndex1) return {value * 255, value * 255, value * 255, value * 255};
        if constexpr (From == kOldIndex2) return {value * 64, value * 64, value * 64, value * 64};
        return {0, 0, 0, 255};
    }
}

template <uint32_t From, uint32_t To, bool Filling>
uint32_t entryAlpha(uint32_t own, const MLineConverter& settings) {
    if (!isPalette(From)) return 255;
    // MdSetAlpha with value 0 turns the meaning of alpha round for plain palette lines: an entry
    // with 200 is written as 55, and without transparency all alphas become 0. Filling lines
    // ignore this setting.
    if (!Filling && settings.alphaSet && settings.alpha == 0) return settings.transparency ? 255 - own : 0;
    return settings.transparency ? own : 255;
}

// Holds the finished destination bytes for each possible sample value, at most 256 entries of four
// bytes on the stack. Because each line call builds it anew, changed settings and palettes take
// effect with the next line.
template <uint32_t From, uint32_t To, bool Filling>
struct Table {
    static constexpr int kBytes = bitsOf(To) / 8;
    uint8_t pixel[1 << bitsOf(From)][kBytes];

    explicit Table(const MLineConverter& settings) {
        for (uint32_t value = 0; value < std::size(pixel); ++value) {
            Color color = entryOf<From>(value, settings.sourcePalette);
            // Grey destinations have no alpha and bypass write. Palette colours are weighted by
            // 76, 150 and 29 and divided by their sum 255; grey sources keep their level without
            // any weighting.
            if constexpr (!isGrey(To)) {
                color.alpha = entryAlpha<From, To, Filling>(color.alpha, settings);
                write<To>(pixel[value], color);
            } else if constexpr (isPalette(From)) {
                *pixel[value] = static_cast<uint8_t>((76 * color.red + 150 * color.green + 29 * color.blue) / 255);
            } else {
                *pixel[value] = static_cast<uint8_t>(color.red);
            }
        }
    }
};

template <uint32_t From, uint32_t To, bool Filling>
void convertIndexed(const uint8_t* from, uint8_t* to, int32_t count, const MLineConverter& settings) {
    // Built once per call, which pays off for lines longer than the table and costs extra for
    // short ones.
    const Table<From, To, Filling> table(settings);
    constexpr int bytes = table.kBytes;
    // Later passes over a picture only know about the alpha of pixels that bring one; one-bit sources always write it.
    const bool keepsAlpha = Filling && hasAlpha(To) && bitsOf(From) > 1 && !(isPalette(From) && settings.transparency);
    for (int32_t x = 0; x < count; ++x, to += bytes) {
        const uint32_t value = sample<bitsOf(From)>(from, x);
        if constexpr (Filling) {
            // Emptiness goes by the sample value, not by its colour: index 0 is skipped whatever
            // the palette holds for it.
            if (value == 0) continue;
            if (keepsAlpha) {
                // The copy below overwrites the whole pixel, so the alpha is saved first and put
                // back after. The remainder keeps the index inside the pixel in instances whose
                // destination has no alpha, where this branch is compiled but not taken.
                const uint8_t alpha = to[alphaByte(To) % bytes];
                std::memcpy(to, table.pixel[value], bytes);
                to[alphaByte(To) % bytes] = alpha;
                continue;
            }
        }
        std::memcpy(to, table.pixel[value], bytes);
    }
}

// --- Lines of direct colours

template <uint32_t From>
bool isEmpty(Color color) {
    // Without an alpha channel all black counts as empty. With one, opaque black is a real pixel
    // and gets written.
    return !(color.red | color.green | color.blue) && (!hasAlpha(From) || color.alpha == 0);
}

// Three cases: blending over white, plain writing, and filling that skips empty pixels. Blending
// is limited to sources with alpha whose destination has none; between two formats with alpha the
// byte is carried over unchanged, whatever the transparency flag says.
template <uint32_t From, uint32_t To, bool Filling>
void convertDirect(const uint8_t* from, uint8_t* to, int32_t count, const MLineConverter& settings) {
    constexpr int bytes = bitsOf(To) / 8;
    if constexpr (hasAlpha(From) && !hasAlpha(To)) {
        // Where the destination has no alpha, white paper shows through.
        const bool always = From == kOldAbgr32 && (Filling || bitsOf(To) == 16);
        if (settings.transparency || always) {
            // MdSetTransColor has to pass 255 to have alpha read as opacity. With any other value,
            // the initial 0 included, a pixel with alpha 255 turns white.
            const bool alphaIsOpacity = settings.transparentColor == 255;
            for (int32_t x = 0; x < count; ++x) {
                const Color color = read<From>(from, x);
                // Tested before blending, because afterwards an empty pixel would be a colour like
                // any other.
                if (Filling && isEmpty<From>(color)) continue;
                write<To>(to + static_cast<ptrdiff_t>(x) * bytes, overWhite(color, alphaIsOpacity));
            }
            return;
        }
    }
    // Without transparency an empty pixel of these cannot be told from a black one.
    constexpr bool skipsEmpty = Filling && !(hasAlpha(From) && !hasAlpha(To));
    // Sources without alpha arrive with 255 from read, so a 32-bit destination becomes opaque.
    for (int32_t x = 0; x < count; ++x) {
        const Color color = read<From>(from, x);
        if constexpr (skipsEmpty)
            if (isEmpty<From>(color)) continue;
        write<To>(to + static_cast<ptrdiff_t>(x) * bytes, color);
    }
}

// Grey with alpha. Its alpha byte counts only with transparency.
template <uint32_t To, bool Filling>
void convertGreyAlpha(const uint8_t* from, uint8_t* to, int32_t count, const MLineConverter& settings) {
    constexpr int bytes = bitsOf(To) / 8;
    for (int32_t x = 0; x < count; ++x, to += bytes) {
        Color color = read<kOldGrayAlpha16>(from, x);
        const uint32_t own = color.alpha;
        if constexpr (Filling) {
            // Starts from the alpha already in the destination, so a fill without transparency
            // changes the colour and keeps that alpha.
            if constexpr (hasAlpha(To)) color.alpha = to[alphaByte(To)];
            // Alpha is stored apart from the colour: a pixel with grey 0 and alpha 128 leaves the
            // loop below without a colour, yet its alpha must arrive.
            if (hasAlpha(To) && settings.transparency && (color.red || own)) {
                color.alpha = own;
                to[alphaByte(To) % bytes] = static_cast<uint8_t>(own);
            }
            // Grey 0 means that this pass brings no colour, so the destination keeps its own.
            if (color.red == 0) continue;
        } else if (!settings.transparency) {
            color.alpha = 255;
        }
        write<To>(to, color);
    }
}

// Icons: the colours as ever, the alpha from the mask.
template <uint32_t From, uint32_t To>
void convertIcon(const uint8_t* from, const uint8_t* mask, uint8_t* to, int32_t count, const MLineConverter& settings) {
    // The step is four bytes because routinesFor offers icons for RGBA and BGRA destinations
    // alone.
    for (int32_t x = 0; x < count; ++x, to += 4) {
        Color color;
        // Palette colours are looked up per pixel without a Table, since the alpha differs from
        // pixel to pixel.
        if constexpr (isPalette(From))
            color = entryOf<From>(sample<bitsOf(From)>(from, x), settings.sourcePalette);
        else
            color = read<From>(from, x);
        // The mask has one bit a pixel, starting at the high bit. A set bit makes the pixel
        // transparent, and the alpha of a palette entry is replaced either way.
        color.alpha = sample<1>(mask, x) ? 0 : 255;
        write<To>(to, color);
    }
}

// --- Which pairs there are

template <uint32_t From, uint32_t To, bool Filling>
constexpr Line lineFor() {
    // Decided while compiling, so each pair of ids instantiates just the loop that can read its
    // source.
    if constexpr (From == kOldGrayAlpha16)
        return convertGreyAlpha<To, Filling>;
    else if constexpr (isIndexed(From))
        return convertIndexed<From, To, Filling>;
    else
        return convertDirect<From, To, Filling>;
}

// Fills one row of a table. The conditions say which pairs lack a filling or icon routine, and the
// null left there makes MdSetFillMode refuse or MdConvertLine_ICO do nothing.
template <uint32_t From, uint32_t To>
constexpr Routines routinesFor() {
    Routines routines{To, lineFor<From, To, false>(), nullptr, nullptr};
    // The 16-bit colour sources, ids 5, 6 and 31 to 33, get no filling routine. Grey with alpha is
    // 16 bits wide too but has its own loop and keeps one.
    constexpr bool lowDepth = From == kOldRgb565 || From == kOldBgr565 || (From >= kOldBgr555 && From <= kOldBgr444);
    if constexpr (!lowDepth && !isGrey(To) && !(From == kOldAbgr32 && bitsOf(To) == 16))
        routines.filling = lineFor<From, To, true>();
    if constexpr ((isPalette(From) || From == kOldRgb24 || From == kOldBgr24) && (To == kOldRgba32 || To == kOldBgra32))
        routines.icon = convertIcon<From, To>;
    return routines;
}

// The first template argument is the source, the rest are its destinations.
template <uint32_t From, uint32_t... To>
const Routines* among(uint32_t to) {
    // Static, because the converter holds on to the address of a row long after this call.
    static constexpr Routines routines[] = {routinesFor<From, To>()...};
    for (const Routines& each : routines)
        if (each.to == to) return &each;
    return nullptr;
}

// The list of supported pairs. A destination added here needs a branch in write, or in Table for
// greys from indexed sources; a source added here needs one in read or entryOf. Ids outside the
// list give null, which callers report as unsupported.
const Routines* findRoutines(uint32_t from, uint32_t to) {
    switch (from) {
        case kOldRgb24:
            return among<kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldLuminance8, kOldGray8, kOldAbgr32,
                         kOldRgba32, kOldBgra32>(to);
        case kOldBgr24:
            return among<kOldBgr24, kOldRgb24, kOldRgb565, kOldBgr565, kOldLuminance8, kOldGray8, kOldAbgr32,
                         kOldRgba32, kOldBgra32>(to);
        case kOldRgb565:
            return among<kOldRgb565, kOldRgb24, kOldBgr24, kOldBgr565, kOldGray8>(to);
        case kOldBgr565:
            return among<kOldBgr565, kOldRgb24, kOldBgr24, kOldRgb565, kOldGray8>(to);
        case kOldIndex1:
            return among<kOldIndex1, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldRgba32, kOldBgra32>(to);
        case kOldIndex2:
            return among<kOldIndex2, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldRgba32, kOldBgra32>(to);
        case kOldIndex4:
            return among<kOldIndex4, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldLuminance8, kOldRgba32,
                         kOldBgra32>(to);
        // The one source that reaches all four 32-bit layouts.
        case kOldIndex8:
            return among<kOldIndex8, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldLuminance8, kOldGray8,
                         kOldAbgr32, kOldArgb32, kOldRgba32, kOldBgra32>(to);
        case kOldGray1:
            return among<kOldGray1, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldRgba32, kOldBgra32>(to);
        case kOldGray2:
            return among<kOldGray2, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldRgba32, kOldBgra32>(to);
        case kOldGray4:
            return among<kOldGray4, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldRgba32, kOldBgra32>(to);
        // The one source that also lists itself: grey to the same grey passes the table unchanged.
        case kOldGray8:
            return among<kOldGray8, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldGray8, kOldRgba32, kOldBgra32>(
                to);
        case kOldGrayAlpha16:
            return among<kOldGrayAlpha16, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldRgba32, kOldBgra32>(to);
        case kOldBgr555:
            return among<kOldBgr555, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565>(to);
        case kOldRgb555:
            return among<kOldRgb555, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565>(to);
        case kOldBgr444:
            return among<kOldBgr444, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565>(to);
        case kOldAbgr32:
            return among<kOldAbgr32, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldBgra32>(to);
        case kOldRgba32:
            return among<kOldRgba32, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldBgra32>(to);
        case kOldBgra32:
            return among<kOldBgra32, kOldRgb24, kOldBgr24, kOldRgb565, kOldBgr565, kOldRgba32>(to);
        default:
            return nullptr;
    }
}

// --- Palettes

constexpr bool isPaletteDepth(uint32_t bits) { return bits == 1 || bits == 2 || bits == 4 || bits == 8; }

// Index 0 is the lowest byte, which is blue in a palette entry.
uint8_t byteOf(uint32_t color, int index) { return static_cast<uint8_t>(color >> (8 * index)); }

// `background` is null for white.
void flatten(uint8_t* entry, const uint32_t* background) {
    // With a background the sum is rounded to the nearest: opacity 128, entry 0 and background 255
    // give (127 * 255 + 127) / 255 = 127.
    const uint32_t opacity = entry[3];
    for (int i = 0; i < 3; ++i)
        entry[i] = static_cast<uint8_t>(
            background ? (opacity * entry[i] + (255 - opacity) * byteOf(*background, i) + 127) / 255
                       : overWhite(entry[i], opacity));
    // The blend is done, so the entry has to be opaque, or later steps would apply its alpha
    // again.
    entry[3] = 255;
}

// Changes the copied palette in place to suit the settings at the time of the call. PNG
// transparency is looked at first, so GIF settings have no effect while it is on.
void prepare(uint8_t* palette, uint32_t entries, const MLineConverter& settings) {
    if (settings.pngTransparency) {
        // Here the destination can carry the palette's own alpha, so the entries stay as they are.
        if (settings.supportsTransparency && !settings.hasBackground) return;
        // A destination that cannot show transparency gets white, even if a background colour is
        // set.
        const uint32_t* background = settings.supportsTransparency ? &settings.background : nullptr;
        for (uint32_t i = 0; i < entries; ++i) flatten(palette + 4 * i, background);
    } else if (settings.gifTransparency) {
        // The fourth byte of the given palette counts for nothing with GIF; one entry alone can be
        // transparent.
        for (uint32_t i = 0; i < entries; ++i) palette[4 * i + 3] = 255;
        // An index beyond the palette, such as 20 with 16 entries, means that no entry is
        // transparent.
        if (settings.gifTransparentIndex >= entries) return;
        uint8_t* const entry = palette + 4 * settings.gifTransparentIndex;
        if (settings.hasBackground) {
            for (int i = 0; i < 3; ++i) entry[i] = byteOf(settings.background, i);
            entry[3] = byteOf(settings.transparentColor, 0);
        } else if (settings.supportsTransparency) {
            // The colour stays in the entry; the alpha by itself marks it.
            entry[3] = 0;
        } else {
            std::memset(entry, 255, 4);
        }
    }
}

// The copy of a palette; null stays null.
Result replace(uint8_t*& copy, const uint8_t* palette, uint32_t bits) {
    // Nothing to copy is no error, and an earlier copy stays in use.
    if (!palette || !isPaletteDepth(bits)) return kOk;
    // The old copy goes first. If the allocation then fails, the member holds null and not a freed
    // address.
    MMemFree(nullptr, copy);
    // The caller's array must have the full size for the depth: 8 bytes for 1 bit, 1024 for 8
    // bits.
    const size_t bytes = size_t{4} << bits;
    copy = static_cast<uint8_t*>(MMemAlloc(nullptr, bytes));
    if (!copy) return kNoMemory;
    std::memcpy(copy, palette, bytes);
    return kOk;
}

}  // namespace

// The source id stands in the upper 16 bits and the destination in the lower: 0x00050001 goes from
// 5-6-5 to RGB24. The output is nulled before anything else can fail, so on an error the caller
// holds null. The caller owns the converter and ends it with MdUninitConvert.
Result MdInitConvert(uint32_t pair, MLineConverter** converter) {
    if (!converter) return kBadArgument;
    *converter = nullptr;
    const uint32_t from = pair >> 16, to = pair & 0xFFFF;
    const Routines* const routines = findRoutines(from, to);
    if (!routines) return kUnsupported;
    // Zeroed memory switches all options off and leaves both palettes null.
    auto* const made = static_cast<MLineConverter*>(MMemAllocZero(nullptr, sizeof(MLineConverter)));
    if (!made) return kNoMemory;
    made->routines = routines;
    made->line = routines->plain;
    made->sourceBits = bitsOf(from);
    made->destinationBits = bitsOf(to);
    *converter = made;
    return kOk;
}

// Frees both palette copies with the converter, so a pointer from MdGetPalette ends here too.
void MdUninitConvert(MLineConverter* converter) {
    if (!converter) return;
    MMemFree(nullptr, converter->sourcePalette);
    MMemFree(nullptr, converter->destinationPalette);
    MMemFree(nullptr, converter);
}

// A null converter or a count of zero or less leaves the destination untouched, without a report.
// The buffers are not checked; the source must cover whole samples, so 10 pixels of 1 bit read 2
// bytes.
void MdConvertLine(const uint8_t* source, uint8_t* destination, int32_t pixels, const MLineConverter* converter) {
    if (converter && pixels > 0) converter->line(source, destination, pixels, *converter);
}

void MdConvertLine_ICO(const uint8_t* source, const uint8_t* mask, uint8_t* destination, int32_t pixels,
                       const MLineConverter* converter) {
    // Needs MdSetbICOTransColor beforehand; until then the call writes nothing and reports
    // nothing. Fill mode plays no part here.
    if (converter && converter->iconLine && pixels > 0)
        converter->iconLine(source, mask, destination, pixels, *converter);
}

// For a single line without a converter. With no palette and no options, 4-bit and 8-bit indices
// all come out black, so such sources belong to a converter.
Result MdConvertRGB(const uint8_t* source, uint8_t* destination, uint32_t sourceId, uint32_t destinationId,
                    int32_t pixels) {
    const Routines* const routines = findRoutines(sourceId, destinationId);
    if (!routines) return kUnsupported;
    if (pixels > 0) routines->plain(source, destination, pixels, MLineConverter{});
    return kOk;
}

Result MdSetPallette(MLineConverter* converter, const uint8_t* source, const uint8_t* destination) {
    if (!converter) return kBadArgument;
    ZEL_TRY(replace(converter->sourcePalette, source, converter->sourceBits));
    // Runs on a fresh copy alone, since a kept one has been through it. Options changed later need
    // another call with the original palette. For sources that are not 1, 2, 4 or 8 bits deep the
    // copy is null, so the shift is not reached with 24 or 32.
    if (source && converter->sourcePalette) prepare(converter->sourcePalette, 1U << converter->sourceBits, *converter);
    return replace(converter->destinationPalette, destination, converter->destinationBits);
}

// Lends the converter's own copy, valid until another destination palette is set or the converter
// ends. It is null if none was set.
Result MdGetPalette(const MLineConverter* converter, const uint8_t** destination, uint32_t* reserved) {
    if (!converter || !destination || !reserved) return kBadArgument;
    *destination = converter->destinationPalette;
    *reserved = 0;
    return kOk;
}

void MdSetTransColor(MLineConverter* converter, uint32_t value) {
    if (converter) converter->transparentColor = value;
}

void MdSetBackGroundColor(MLineConverter* converter, uint32_t color) {
    if (!converter) return;
    converter->background = color;
    // No setter clears this again, so a background of 0, which is black, counts as set.
    converter->hasBackground = true;
}

// This and the PNG setter both write `transparency`, so the later call decides it: PNG off after
// GIF on switches it off, while the GIF flag stays on for the palette.
void MdSetbTransColorGif(MLineConverter* converter, uint32_t flag) {
    if (converter) converter->transparency = converter->gifTransparency = flag != 0;
}

void MdSetbTransColorPng(MLineConverter* converter, uint32_t flag) {
    if (converter) converter->transparency = converter->pngTransparency = flag != 0;
}

// Read when a palette is prepared, so a change after MdSetPallette does nothing until the next
// palette.
void MdSetbSupportTransparency(MLineConverter* converter, uint32_t flag) {
    if (converter) converter->supportsTransparency = flag != 0;
}

void MdSetdwTransColorGif(MLineConverter* converter, uint32_t index) {
    if (converter) converter->gifTransparentIndex = index;
}

// Among the values only 0 has an effect, and that for palette sources outside fill mode; see
// entryAlpha.
void MdSetAlpha(MLineConverter* converter, uint32_t on, uint32_t value) {
    if (!converter) return;
    converter->alphaSet = on != 0;
    converter->alpha = value;
}

// The flag itself changes nothing: whether a line has a mask is said by who converts it.
void MdSetbICOTransColor(MLineConverter* converter, uint32_t) {
    if (converter) converter->iconLine = converter->routines->icon;
}

// Mode 1 is the one accepted value, and there is no way back to plain lines for this converter.
// When a pair has no filling routine the answer is kUnsupported and the plain routine stays in
// place.
Result MdSetFillMode(MLineConverter* converter, uint32_t mode) {
    if (!converter || mode != 1) return kBadArgument;
    if (!converter->routines->filling) return kUnsupported;
    converter->line = converter->routines->filling;
    return kOk;
}
