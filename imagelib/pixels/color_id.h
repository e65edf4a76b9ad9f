#pragma once

#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// How the samples of a picture lie in memory. There are two numberings: MBITMAP, decode and encode handles,
// post-processing and effects speak colour ids; codec components, codec handles and line converters speak the older
// small numbers. A number without a counterpart is the same in both.

// --- Colour ids
//
// Bits 28-31 are the family. Names of RGB ids tell the bytes in memory order, lowest address first; those of 16-bit ids
// tell the fields of the little-endian word from its highest bit down.

inline constexpr uint32_t kColorRgb444 = 0x15000333;
inline constexpr uint32_t kColorBgr444 = 0x15001333;
inline constexpr uint32_t kColorRgb555 = 0x15000444;
inline constexpr uint32_t kColorBgr555 = 0x15001444;
inline constexpr uint32_t kColorRgb565 = 0x15000454;
inline constexpr uint32_t kColorBgr565 = 0x15001454;
inline constexpr uint32_t kColorRgb666 = 0x16000555;  // a 24-bit word, red in its highest used bits
inline constexpr uint32_t kColorBgr666 = 0x16001555;
inline constexpr uint32_t kColorBgr24 = 0x16000777;
inline constexpr uint32_t kColorRgb24 = 0x16001777;
inline constexpr uint32_t kColorBgrx32 = 0x17000777;  // the fourth byte carries nothing
inline constexpr uint32_t kColorRgbx32 = 0x17001777;
inline constexpr uint32_t kColorBgra32 = 0x37000777;
inline constexpr uint32_t kColorRgba32 = 0x37001777;  // Android's ARGB_8888
inline constexpr uint32_t kColorAbgr32 = 0x37004777;
inline constexpr uint32_t kColorArgb32 = 0x37005777;

// Palette entries are four bytes: blue, green, red, alpha. Pixels below 8 bits start at the highest bit.
inline constexpr uint32_t kColorIndex1 = 0x41000000;
inline constexpr uint32_t kColorIndex2 = 0x42000000;
inline constexpr uint32_t kColorIndex4 = 0x43000000;
inline constexpr uint32_t kColorIndex8 = 0x44000000;

// Packed 4:2:2, four bytes for two pixels; the layout code decides their order.
inline constexpr uint32_t kColorYuv422Code0 = 0x50000010;
inline constexpr uint32_t kColorYuv422Code1 = 0x50000110;
inline constexpr uint32_t kColorYuv422Code2 = 0x50000210;
inline constexpr uint32_t kColorYuv422Code3 = 0x50000310;
inline constexpr uint32_t kColorYuv422Code4 = 0x50000410;
inline constexpr uint32_t kColorYuv422Code5 = 0x50000510;
inline constexpr uint32_t kColorYuv422Code6 = 0x50000610;
inline constexpr uint32_t kColorYuv422Code7 = 0x50000710;
// Packed 4:4:4, three bytes a pixel.
inline constexpr uint32_t kColorYuv444Code0 = 0x50000000;
inline constexpr uint32_t kColorYuv444Code2 = 0x50000200;
inline constexpr uint32_t kColorYuv444Code4 = 0x50000400;
inline constexpr uint32_t kColorYuv444Code6 = 0x50000600;
// Planar: Y, then U and V, which are smaller by the two factors in the name (across, down).
inline constexpr uint32_t kColorYuvPlanar11 = 0x50000800;  // 4:4:4
inline constexpr uint32_t kColorYuvPlanar12 = 0x50000801;  // 4:4:0
inline constexpr uint32_t kColorYuvPlanar14 = 0x50000803;
inline constexpr uint32_t kColorYuvPlanar21 = 0x50000810;  // 4:2:2
inline constexpr uint32_t kColorYuvPlanar22 = 0x50000811;  // 4:2:0
inline constexpr uint32_t kColorYuvPlanar24 = 0x50000813;
inline constexpr uint32_t kColorYuvPlanar31 = 0x50000820;
inline constexpr uint32_t kColorYuvPlanar41 = 0x50000830;  // 4:1:1
// The same planes; post-processing takes the second one as V.
inline constexpr uint32_t kColorYvuPlanar11 = 0x50000a00;
inline constexpr uint32_t kColorYvuPlanar12 = 0x50000a01;
inline constexpr uint32_t kColorYvuPlanar21 = 0x50000a10;
inline constexpr uint32_t kColorYvuPlanar22 = 0x50000a11;

inline constexpr uint32_t kColorGray1 = 0x61000000;
inline constexpr uint32_t kColorGray2 = 0x62000000;
inline constexpr uint32_t kColorGray4 = 0x63000000;
inline constexpr uint32_t kColorGray8 = 0x64000000;  // also masks and alpha planes
inline constexpr uint32_t kColorGray16 = 0x65000000;

// Y, then one plane of byte pairs at half width and height. Planes 1 and 2 of a bitmap point at its first U and V byte.
inline constexpr uint32_t kColorNv21 = 0x70000002;  // V before U
inline constexpr uint32_t kColorNv12 = 0x70000003;  // U before V

// --- Facts in the bits of a colour id

inline constexpr uint32_t kFamilyRgb = 1;
inline constexpr uint32_t kFamilyRgbAlpha = 3;
inline constexpr uint32_t kFamilyPalette = 4;
inline constexpr uint32_t kFamilyYuv = 5;
inline constexpr uint32_t kFamilyGray = 6;
inline constexpr uint32_t kFamilySemiPlanar = 7;

constexpr uint32_t colorFamily(uint32_t colorId) { return colorId >> 28; }

// Bits 12 and 13 of a YUV, grey or semi-planar id choose the YUV standard of conversions to and from RGB. They change
// nothing in memory.
inline constexpr uint32_t kYuvRangeMask = 0x3000;
inline constexpr uint32_t kYuvBt601Studio = 0;
inline constexpr uint32_t kYuvBt601Full = 0x1000;  // what JPEG means
inline constexpr uint32_t kYuvBt709Studio = 0x2000;
inline constexpr uint32_t kYuvBt709Full = 0x3000;

constexpr uint32_t withYuvRange(uint32_t colorId, uint32_t rangeBits) {
    return (colorId & ~kYuvRangeMask) | (rangeBits & kYuvRangeMask);
}
constexpr bool isNv21(uint32_t colorId) { return (colorId & ~kYuvRangeMask) == kColorNv21; }

// --- The older numbering

inline constexpr uint32_t kOldRgb24 = 1;
inline constexpr uint32_t kOldBgr24 = 2;
inline constexpr uint32_t kOldRgb666 = 3;
inline constexpr uint32_t kOldBgr666 = 4;
inline constexpr uint32_t kOldRgb565 = 5;
inline constexpr uint32_t kOldBgr565 = 6;
inline constexpr uint32_t kOldYuv422Code2 = 7;   // 11 is its second number
inline constexpr uint32_t kOldYuv422Code0 = 8;   // 12
inline constexpr uint32_t kOldYuv422Code4 = 9;   // 14
inline constexpr uint32_t kOldYuv422Code6 = 10;  // 13
inline constexpr uint32_t kOldYuvPlanar22 = 15;
inline constexpr uint32_t kOldRgb444 = 17;
inline constexpr uint32_t kOldLuminance8 = 18;
inline constexpr uint32_t kOldYuvPlanar12 = 19;
inline constexpr uint32_t kOldYuvPlanar21 = 20;
inline constexpr uint32_t kOldYuvPlanar11 = 21;
inline constexpr uint32_t kOldIndex1 = 22;
inline constexpr uint32_t kOldIndex2 = 23;
inline constexpr uint32_t kOldIndex4 = 24;
inline constexpr uint32_t kOldIndex8 = 25;
inline constexpr uint32_t kOldGray1 = 26;
inline constexpr uint32_t kOldGray2 = 27;
inline constexpr uint32_t kOldGray4 = 28;
inline constexpr uint32_t kOldGray8 = 29;
inline constexpr uint32_t kOldGrayAlpha16 = 30;  // a grey byte, an alpha byte
inline constexpr uint32_t kOldBgr555 = 31;
inline constexpr uint32_t kOldRgb555 = 32;
inline constexpr uint32_t kOldBgr444 = 33;
inline constexpr uint32_t kOldAbgr32 = 34;
inline constexpr uint32_t kOldArgb32 = 35;
inline constexpr uint32_t kOldRgba32 = 36;
inline constexpr uint32_t kOldBgra32 = 37;
inline constexpr uint32_t kOldYvuPlanar22 = 39;
inline constexpr uint32_t kOldYuv422Code5 = 40;
inline constexpr uint32_t kOldYuv422Code7 = 41;
inline constexpr uint32_t kOldYuvPlanar41 = 42;
inline constexpr uint32_t kOldYuvPlanar14 = 43;

// What the colour-conversion context is told about a pixel format.
struct MPixel {
    uint32_t colorId;  // the older numbering
    uint32_t bitsPerPixel;
    uint32_t mask[3];
    uint32_t reserved[2];
};
static_assert(sizeof(MPixel) == 28);

extern "C" {

// An id without a counterpart comes back unchanged.
ZEL_EXPORT uint32_t MdUtilsNewColorID2Old(uint32_t colorId);
ZEL_EXPORT uint32_t MdUtilsOldColorID2New(uint32_t oldColorId);

// Chroma factors, bits (a pixel of packed ids, a sample of planar ones), planes, and bytes from one chroma sample to
// the next. Every output may be null. Answers 3 for an id that it doesn't know, and writes nothing. Palette ids come
// back as 2, 2, 8, 3, 2: ask MdUtilsFormatOldColorID about those.
ZEL_EXPORT Result MdUtilsFormatColorIDEx(uint32_t colorId, int32_t* horizontal, int32_t* vertical, int32_t* bits,
                                         int32_t* planes, int32_t* interleave);
ZEL_EXPORT Result MdUtilsFormatColorID(uint32_t colorId, int32_t* horizontal, int32_t* vertical, int32_t* bits,
                                       int32_t* planes);
// The same of an id in the older numbering. Answers the colour id, not a result.
ZEL_EXPORT uint32_t MdUtilsFormatOldColorID(uint32_t oldColorId, int32_t* horizontal, int32_t* vertical, int32_t* bits,
                                            int32_t* planes);

// Bits per pixel of an id in the older numbering and of the four 32-bit colour ids with alpha. 0 for ALL others,
// 24-bit colour ids among them: whoever needs a pixel size asks MdUtilsFormatColorID.
ZEL_EXPORT int32_t MdUtilsGetColorDepth(uint32_t colorId);
// Planes of an id in the older numbering, 1 to 37; 0 for all others.
ZEL_EXPORT int32_t MUtilsGetColorSpacePanes(uint32_t oldColorId);
ZEL_EXPORT Result MUtilsFormat2MPixel(uint32_t oldColorId, MPixel* pixel);

// The picture's size is read and replaced: all of it fits the box, or it covers the box. Pictures inside the box stay
// as they are. The scale may be null.
ZEL_EXPORT void MdUtilsCalcFitinSize(int32_t boxWidth, int32_t boxHeight, int32_t* width, int32_t* height,
                                     double* scale);
ZEL_EXPORT void MdUtilsCalcFitoutSize(int32_t boxWidth, int32_t boxHeight, int32_t* width, int32_t* height,
                                      double* scale);
ZEL_EXPORT void MdUtilsCalcZoomSize(int32_t* width, int32_t* height, double zoom);
// Answers the new bottom.
ZEL_EXPORT int32_t MdUtilsCalcZoomRegion(__tag_rect* rect, double zoom);

// For the older pixel formats: 16 bits for 5 and 6, else 24.
ZEL_EXPORT int32_t ZDK_GetColorDepth(uint32_t pixelFormat);
ZEL_EXPORT int32_t ZDK_GetPixelBytes(uint32_t pixelFormat);

}  // extern "C"

// What codec handles are told. The older numbers take A, R, G, B for R, G, B, A, so that one id goes as it is.
inline uint32_t codecColor(uint32_t colorId) {
    return colorId == kColorArgb32 ? colorId : MdUtilsNewColorID2Old(colorId);
}
