#pragma once

#include <cstdint>

#include "imagelib/postprocess/mpp.h"
#include "platform/platform.h"

// The plan of a stage holds every decision that can influence a byte of the destination. The planner makes it once,
// then nobody changes it. Two back ends turn the same plan into a routine and share nothing else: the portable one
// runs everywhere, the other writes ARM code. Both must store the same bytes.
//
// "Along the source axes": x and y as the source has them. A stage that transposes exchanges them on their way into
// the destination; mirroring comes after that, inside the destination frame.

namespace postprocess {

using Rect = __tag_rect;

inline constexpr int64_t kOnePixel = 0x10000;  // positions and steps are 16.16

// --- Pixel layouts

enum class Family : uint8_t { Rgb, Palette, Grey, Yuv };

// BT.601 or BT.709, studio (16 to 235) or full range.
enum Standard : uint32_t { kStudio601 = 0x10001, kFull601 = 0x10002, kStudio709 = 0x20001, kFull709 = 0x20002 };
inline constexpr uint32_t kRangeBits = 3;

// Codes of the layouts that the choice of a routine asks for.
enum LayoutCode : uint32_t {
    kLayoutRgb = 256,
    kLayoutGrey = 640,
    kLayoutAnyPlanarVu = 768,  // any sub-sampling, V plane second
    kLayoutAnyPlanar = 1024,   // any sub-sampling
    kLayoutI420 = 1025,
    kLayoutNv21 = 0x70000002,
    kLayoutNv12 = 0x70000003,
    kLayoutYyuv = 0x70000008,  // Y0 Y1 U V
};

struct BitField {
    uint8_t size, position;  // the lowest bit is 0
};

// Components are R, G, B or Y, Cb, Cr. The sample of component c that covers pixel (x, y) is the byte at
//     plane[c] + offset[c] + floor(y / subY[c]) * pitch of plane[c] + floor(x / subX[c]) * step[c]
// but for the luma of packed 4:2:2 (`pairedLuma`), which is the byte at lumaAt[x & 1] of group floor(x / 2).
// RGB pixels are little-endian numbers with one bit field for each component.
struct PixelLayout {
    uint32_t code;
    uint32_t standard;  // a Standard; of YUV and grey
    Family family;
    uint8_t bits;        // of a pixel of plane 0
    uint8_t components;  // 1 for RGB, palettes and grey: one pointer reaches all there is
    bool packed;         // YUV with all components in plane 0
    bool pairedLuma;
    uint8_t lumaAt[2];
    uint8_t plane[3];
    uint8_t offset[3];
    uint8_t step[3];
    uint8_t subX[3], subY[3];
    BitField field[3];
    int8_t alphaAt;  // 32 bits with fields of 8: the lowest bit of the byte that they leave free; else -1

    bool rgb() const { return family == Family::Rgb || family == Family::Palette; }  // grey counts as YUV
    bool packed422() const { return packed && subX[1] == 2; }
    bool semiPlanar420() const { return code == kLayoutNv21 || code == kLayoutNv12; }
};

// --- Colours

enum class Kind : uint8_t { YuvToYuv, YuvToRgb, RgbToRgb, RgbToYuv };

// RGB to YUV: min(r * R + g * G + b * B + round, max) >> shift. No sum leaves 0 to 65535.
struct YuvFormula {
    int16_t r, g, b;
    uint16_t round, max;
    uint8_t shift;
};
struct YuvFormulas {
    YuvFormula component[3];
};
inline constexpr YuvFormulas kYuvFormulas[4] = {
    {{{65, 129, 25, 4096, 65535, 8}, {-19, -37, 56, 16384, 65535, 7}, {56, -47, -9, 16384, 65535, 7}}},
    {{{77, 150, 29, 128, 65280, 8}, {-43, -85, 128, 32768, 65280, 8}, {128, -107, -21, 32895, 65280, 8}}},
    {{{47, 157, 16, 4096, 65535, 8}, {-13, -43, 56, 16384, 65535, 7}, {56, -51, -5, 16384, 65535, 7}}},
    {{{54, 183, 18, 128, 65535, 8}, {-29, -99, 128, 32768, 65535, 8}, {32, -29, -3, 8192, 65535, 6}}},
};

// RGB to YUV for the walk with `multiplies`: (r * R + g * G + b * B + bias) >> 14, without rounding or clamping.
struct YuvProduct {
    int16_t r, g, b;
    int32_t bias;
};
struct YuvProducts {
    YuvProduct component[3];
};
inline constexpr YuvProducts kYuvProducts[4] = {
    {{{4191, 8228, 1598, 16 << 14}, {-2419, -4750, 7168, 128 << 14}, {7168, -6003, -1166, 128 << 14}}},
    {{{4899, 9617, 1868, 0}, {-2765, -5427, 8192, 128 << 14}, {8192, -6860, -1332, 128 << 14}}},
    {{{2980, 10024, 1013, 16 << 14}, {-1643, -5525, 7168, 128 << 14}, {7168, -6511, -657, 128 << 14}}},
    {{{3483, 11718, 1183, 0}, {-1878, -6314, 8192, 128 << 14}, {8192, -7442, -751, 128 << 14}}},
};

// Row of a standard in the two tables above.
constexpr int formulaRow(uint32_t standard) { return (standard & 0x20000 ? 2 : 0) + (standard & 2 ? 1 : 0); }

// YUV to RGB. With the words y[Y], cb[Cb] and cr[Cr], all sums modulo 2^32 and all shifts logical:
//     red = y + cr    green = y + ((cb + cr) << 16)    blue = y + cb
//     component c = clip[clipStart[c] + (sum >> clipShift[c])], a value of clipBits[c] bits
// The lower halves of cb and cr belong to green and carry into the others; other roundings give other bytes.
// A shorter result goes into its bit field as it is, an 8-bit one loses its lowest bits there.
struct RgbTables {
    uint32_t y[256], cb[256], cr[256];
    uint8_t clip[4096];
    uint16_t clipStart[3];
    uint8_t clipShift[3];
    uint8_t clipBits[3];
    // What the words are made of, for loops that compute them. The word of i is F(offset + i * gain) with F(a) =
    // (a >> 12) & 0xFFFF in the upper half for red and blue, in the lower for green; y[i] is i * gainY << 4. The bits
    // of a sum from 20 on, less the component's bias, are its value before it is clamped to 0 to 255. Holds only when
    // `computable`: no sum had to be saturated.
    bool computable;
    int16_t bias[3];
    int32_t gainY, gainRed, gainBlue, gainGreenCb, gainGreenCr;
    int32_t offsetRed, offsetGreen, offsetBlue;  // green's belongs to the word of Cr
};

// YUV to YUV, when the ranges differ or the picture is adjusted.
struct YuvMap {
    uint8_t luma[256], chroma[256];
};

// --- Walks

// Who makes the bytes. The first six are loops that a back end builds, the others routines of portable/fixed.h, which
// both back ends share.
enum class Loop : uint8_t {
    AnyToAny,            // pixel by pixel: any layout, any step
    AnyToAnyStretch,     // 2 x 2, any step
    AnyToAnyFix,         // 2 x 2, same size
    AnyToAny2x2,         // 2 x 2, same size; or twice the size into 16-bit RGB
    AnyToRgb2x2Stretch,  // 2 x 2, nearest
    AnyToYuv4x4Stretch,  // 4 x 4, nearest
    YyuvToRgb565,
    I420ToRgb565,
    Rgb888ToRgb565,
    I420ToSemiPlanar,
    I420Bilinear,
};
constexpr bool isFixed(Loop loop) { return loop >= Loop::YyuvToRgb565; }

// The one description of how a loop goes through a band: in rows of blocks from the top, in a row from the left, in a
// block in the order of `pixels`, all along the source axes.
//
// Every pixel has its own source position and takes luma, or red, green and blue, from there. From a YUV source, a
// pixel that `readsChroma` takes the chroma sample that covers its source position; any other keeps the chroma that the
// walk read last. A pixel that `storesChroma` writes the sample that covers its place in the destination, counted in
// true columns and rows of the destination and not from the band's edge. Where several pixels of a band write one
// sample, the last one stays.
struct BlockWalk {
    struct Pixel {
        uint8_t column, row;
        bool readsChroma, storesChroma;
    };
    uint8_t width, height;  // of a block, in destination pixels along the source axes
    uint8_t count;
    Pixel pixels[16];
    // Twice the size into 16-bit RGB: `pixels` are source pixels, counted from the integer part of the source position
    // of the block's corner, and each fills 2 x 2 destination pixels.
    bool doubled;
    // RGB to YUV by kYuvProducts, not by kYuvFormulas.
    bool multiplies;
    // Into 16-bit RGB: each component of s bits adds a carry to its sum, before the table of clipped values is asked.
    // A carry is 2^20 * ((2^(8 - s) - 1) >> 1) at the start of every row of blocks, then the sum's bits 20 to 27 - s.
    bool carriesError;
};

// Same size, blocks of 4: word-wide loops that store the same bytes as the walk. A back end may take them or not.
enum class FixBody : uint8_t { Any = 0, Packed422ToRgb16 = 1, Packed422ToPlanar = 2, PlanarToPlanar = 4 };

// --- The plan

struct StagePlan {
    Kind kind;
    Loop loop;
    FixBody body;
    uint8_t blockSize;  // rectangles come in whole blocks of this many destination pixels a side: 1, 2 or 4
    BlockWalk walk;

    PixelLayout src, dst;
    uint8_t dstSubX, dstSubY;  // chroma of the destination, along the source axes
    bool samePixels;           // RGB on both sides that needs no unpacking: whole pixels are copied

    // Source pixel of destination pixel d (along the source axes), 16.16:
    //     q(d) = (d - dstOrg) * step + srcOrg * 65536, and when bilinear + (step - (step >> 1)) - 32768
    // Both neighbours are clamped to srcClip, and the second one is read only at a fraction above 0.
    // On 32-bit processors sources below 32,768 pixels a side fit into 32 bits.
    int64_t stepX, stepY;
    int32_t dstOrgX, dstOrgY;  // along the source axes
    int32_t srcOrgX, srcOrgY;
    int32_t srcWidth, srcHeight;
    Rect srcClip;
    Rect dstFrame;  // as the destination has it
    uint32_t rotate;
    bool transpose, mirrorX, mirrorY;

    bool bilinear;  // interpolates R, G, B and Y; Cb and Cr are always the nearest sample
    bool sameSize;
    bool notShrinking;
    bool dither;
    int32_t resample;
    int32_t cpuLevel;
    uint32_t cpuFeatures;  // bit 0: 16 x 32 multiplies, bit 1: 16 x 16 multiplies, bit 2: preloads
    uint8_t alpha;         // for pixels that come without one

    bool mapsYuv;
    YuvMap yuvMap;          // when mapsYuv
    RgbTables rgbTables;    // when kind is YuvToRgb
    uint32_t palette[256];  // R in bits 16 to 23, G in 8 to 15, B in 0 to 7; 2^bits entries
};

// Plans one stage into a cleared record. `blockMode` is any StageMode but kBlocksAndRim. Borders that keep the ratio
// are multiples of `fitAlign`. Stages of one handle must agree on it: with 0 the stage takes what suits its blocks, and
// says so.
Result planStage(const MPPFormat& destination, const MPPFormat& source, const MPPParam& param, int32_t blockMode,
                 int32_t& fitAlign, StagePlan& plan);

// --- Routines

struct Stage;

// The source as a routine finds it: a pitch and the address of position (0, 0) for each component.
struct SourceBinding {
    int32_t pitch[3];
    const uint8_t* component[3];
};

// One band of a stage, never empty. The runner has clipped it to the frame, cut it to whole blocks, mirrored it inside
// the frame and exchanged its axes, so that it lies along the source axes. Transposing stages get at most 32
// destination rows (64 at cpuLevel 4) at a time.
//   dstPitch  pitch of each component, negated when the stage mirrors y
//   dst       address of each component's sample for the band's first pixel, in its true column and row
//   src       source->component once more
// A routine changes nothing but the destination, so threads can share it.
using RoutineFn = void (*)(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
                           const uint8_t* const* src, const Stage* stage);

struct Routine {
    RoutineFn run;
    MCodeHandle code;  // holds generated code, or null
};

struct Stage {
    StagePlan plan;
    Routine routine;
};

}  // namespace postprocess
