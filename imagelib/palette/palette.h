#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/export.h"
#include "platform/result.h"

// Palettes of up to 256 colours for pictures of 24 bits, and the pictures as indices into them.
//
// Pixels are three bytes: blue, green, red. A palette is 256 entries of four bytes, blue, green, red and one that stays
// 0; it belongs to the caller. Functions without a pitch take rows that are padded to a multiple of 4 bytes. A mask has
// one byte a pixel, 0 where nothing changed since the frame before: these pixels get index 0, which then means
// transparent.
//
// One handle belongs to one thread at a time. Its table serves the palette that it built last, so remap with that one
// only. Wu palettes of one call (ZMQuant_GetPalette, ZMQuant_GetPaletteMask, wu_GetPalette, wu_GetPaletteMask) share
// one table for the whole process and must not overlap; all others may run side by side, each in a work area of its
// own.
//
// Wu looks at every second pixel of every second row: what lies between gets no colour of its own.

enum ZMQuantAlgorithm : int32_t {
    kQuantMedianCut = 0,
    kQuantNeural = 1,
    kQuantWu = 2,  // the only one with masks and work areas; the others answer 0 there and do nothing
};

struct ZMQuantPalette {
    uint8_t* workTable;   // index by colour: 65,536 bytes, or 274,625 for Wu
    uint8_t* clampTable;  // Wu only
    int32_t algorithm;
};
using ZMQuantHandle = ZMQuantPalette*;

// The sums over all sampled pixels of a colour cell, and later over all cells up to it.
struct WuMomentCell {
    int32_t weight;
    int32_t red, green, blue;
    double squares;
};
static_assert(sizeof(WuMomentCell) == 24);

// Cells with low < coordinate <= high.
struct WuBox {
    int32_t redLow, redHigh;
    int32_t greenLow, greenHigh;
    int32_t blueLow, blueHigh;
    int32_t volume;
};

inline constexpr int32_t kWuSide = 65;
inline constexpr int32_t kWuCells = kWuSide * kWuSide * kWuSide;
// A work area. The caller clears it before every use.
inline constexpr size_t kWuWorkBytes = kWuCells * sizeof(WuMomentCell);

enum WuAxis : int32_t { kWuBlue = 0, kWuGreen = 1, kWuRed = 2 };

struct NeuQuantNet {
    const uint8_t* image;
    int32_t imageBytes;
    int32_t rowBytes;
    int32_t stride;
    int32_t width;
    int32_t height;
    int32_t factor;
    int32_t neurons[256][4];  // blue, green, red, 16 times as large; index
    int32_t frequency[256];
    int32_t bias[256];
    int32_t radiusPower[32];
    int32_t greenIndex[256];  // only for IndexSearch, whose caller fills it and sorts the neurons by green
};

extern "C" {

// --- All builders through one handle. 2 when a pointer is missing, 4 without memory.

ZEL_EXPORT ZMQuantHandle ZMQuant_CreatePalette(int32_t algorithm);
ZEL_EXPORT Result ZMQuant_DestroyPalette(ZMQuantHandle handle);
// The median cut makes `colors` of them, 16 to 256; 2 for others.
ZEL_EXPORT Result ZMQuant_GetPalette(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, int32_t width,
                                     int32_t height, int32_t colors, uint8_t* palette);
ZEL_EXPORT Result ZMQuant_GetPaletteMask(ZMQuantHandle handle, const uint8_t* source, int32_t pitch,
                                         const uint8_t* mask, int32_t maskPitch, int32_t width, int32_t height,
                                         int32_t colors, uint8_t* palette, uint8_t* transparentIndex,
                                         uint32_t* hasTransparency);
// In two steps. The first one hands out a work area, the second one frees it; who leaves the second out frees it.
ZEL_EXPORT Result ZMQuant_PaletteInit(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, int32_t width,
                                      int32_t height, uint8_t* palette, void** workArea);
ZEL_EXPORT Result ZMQuant_PaletteInitMask(ZMQuantHandle handle, const uint8_t* source, int32_t pitch,
                                          const uint8_t* mask, int32_t maskPitch, int32_t width, int32_t height,
                                          uint8_t* palette, void** workArea, uint32_t* hasTransparency);
ZEL_EXPORT Result ZMQuant_PaletteProcess(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, int32_t width,
                                         int32_t height, int32_t colors, uint8_t* palette, void* workArea);
ZEL_EXPORT Result ZMQuant_PaletteProcessMask(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, int32_t width,
                                             int32_t height, int32_t colors, uint8_t* palette, void* workArea,
                                             uint8_t* transparentIndex);
// In a work area of the caller's.
ZEL_EXPORT Result ZMQuant_AsynGetPalette(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, int32_t width,
                                         int32_t height, int32_t colors, uint8_t* palette, void* workArea);
ZEL_EXPORT Result ZMQuant_AsynGetPaletteMask(ZMQuantHandle handle, const uint8_t* source, int32_t pitch,
                                             const uint8_t* mask, int32_t maskPitch, int32_t width, int32_t height,
                                             int32_t colors, uint8_t* palette, uint8_t* transparentIndex,
                                             uint32_t* hasTransparency, void* workArea);
// Indices, with the error of each pixel spread over its neighbours. The source stays as it is.
ZEL_EXPORT Result ZMQuant_Remapfloyd(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, uint8_t* indices,
                                     int32_t indexPitch, int32_t width, int32_t height, const uint8_t* palette);
ZEL_EXPORT Result ZMQuant_RemapfloydMask(ZMQuantHandle handle, const uint8_t* source, int32_t pitch,
                                         const uint8_t* mask, int32_t maskPitch, uint8_t* indices, int32_t indexPitch,
                                         int32_t width, int32_t height, const uint8_t* palette);
// Clears the mask where the first picture is at most 3 levels lighter than the second. A darker one counts as changed.
ZEL_EXPORT Result ZMQuant_MMBD(const uint8_t* first, const uint8_t* second, int32_t pitch, uint8_t* mask,
                               int32_t maskPitch, int32_t width, int32_t height);

// --- Wu

ZEL_EXPORT void WuHistogram(int32_t width, int32_t height, const uint8_t* source, WuMomentCell* table, int32_t pitch);
ZEL_EXPORT void WuHistogramMask(int32_t width, int32_t height, const uint8_t* source, int32_t pitch,
                                WuMomentCell* table, const uint8_t* mask, int32_t maskPitch, uint32_t* done);
ZEL_EXPORT void WuMoments(WuMomentCell* table);

// The sums of a box; the part of them below its low plane on one axis; the part up to a position on that axis.
ZEL_EXPORT int32_t WuCubeStatR(const WuBox* box, const WuMomentCell* table);
ZEL_EXPORT int32_t WuCubeStatG(const WuBox* box, const WuMomentCell* table);
ZEL_EXPORT int32_t WuCubeStatB(const WuBox* box, const WuMomentCell* table);
ZEL_EXPORT int32_t WuCubeStatT(const WuBox* box, const WuMomentCell* table);
ZEL_EXPORT int32_t WuBottomStatR(const WuBox* box, int32_t axis, const WuMomentCell* table);
ZEL_EXPORT int32_t WuBottomStatG(const WuBox* box, int32_t axis, const WuMomentCell* table);
ZEL_EXPORT int32_t WuBottomStatB(const WuBox* box, int32_t axis, const WuMomentCell* table);
ZEL_EXPORT int32_t WuBottomStatT(const WuBox* box, int32_t axis, const WuMomentCell* table);
ZEL_EXPORT int32_t WuTopStatR(const WuBox* box, int32_t axis, int32_t position, const WuMomentCell* table);
ZEL_EXPORT int32_t WuTopStatG(const WuBox* box, int32_t axis, int32_t position, const WuMomentCell* table);
ZEL_EXPORT int32_t WuTopStatB(const WuBox* box, int32_t axis, int32_t position, const WuMomentCell* table);
ZEL_EXPORT int32_t WuTopStatT(const WuBox* box, int32_t axis, int32_t position, const WuMomentCell* table);

// Those without a table work on the one of the process.
ZEL_EXPORT double WuVariance(const WuBox* box);
ZEL_EXPORT double WuVariance2(const WuBox* box, const WuMomentCell* table);
ZEL_EXPORT double WuMaximize(const WuBox* box, int32_t axis, int32_t first, int32_t last, int32_t* cut, int32_t red,
                             int32_t green, int32_t blue, int32_t weight);
ZEL_EXPORT double WuMaximize2(const WuBox* box, int32_t axis, int32_t first, int32_t last, int32_t* cut, int32_t red,
                              int32_t green, int32_t blue, int32_t weight, const WuMomentCell* table);
ZEL_EXPORT int32_t WuCut(WuBox* box, WuBox* added);
ZEL_EXPORT int32_t WuCut2(WuBox* box, WuBox* added, const WuMomentCell* table);

ZEL_EXPORT void wu_PaletteInit(const uint8_t* source, int32_t pitch, uint8_t* palette, int32_t width, int32_t height,
                               WuMomentCell* table);
ZEL_EXPORT void wu_PaletteInitMask(const uint8_t* source, int32_t pitch, const uint8_t* mask, int32_t maskPitch,
                                   uint8_t* palette, int32_t width, int32_t height, WuMomentCell* table,
                                   uint32_t* done);
// `cells` has kWuCells bytes.
ZEL_EXPORT void wu_GetPalette(const uint8_t* source, int32_t pitch, uint8_t* palette, uint8_t* cells, int32_t width,
                              int32_t height, int32_t colors);
ZEL_EXPORT void wu_GetPaletteMask(const uint8_t* source, int32_t pitch, uint8_t* palette, uint8_t* cells,
                                  const uint8_t* mask, int32_t maskPitch, int32_t width, int32_t height, int32_t colors,
                                  uint8_t* transparentIndex, uint32_t* done);
ZEL_EXPORT void wu_GetPalette2(const uint8_t* source, uint8_t* palette, uint8_t* cells, int32_t width, int32_t height,
                               int32_t colors, WuMomentCell* table, uint8_t* transparentIndex);

// --- Median cut and a neural network. Both sort the palette by brightness and fill a quick table for it.

// 1, or 0 when nothing was written.
ZEL_EXPORT int32_t mediacut_GetPalette(const uint8_t* source, uint8_t* palette, uint8_t* quickTable, int32_t width,
                                       int32_t height, int32_t colors);
ZEL_EXPORT void neu_GetPalette(const uint8_t* source, uint8_t* palette, uint8_t* quickTable, int32_t width,
                               int32_t height, int32_t colors);
ZEL_EXPORT void unbiasnet(NeuQuantNet* net, uint8_t* palette);
ZEL_EXPORT int32_t IndexSearch(const NeuQuantNet* net, int32_t blue, int32_t green, int32_t red);

// --- A picture and its median-cut palette in one call

// 1 when no palette could be made, 4 without memory.
ZEL_EXPORT Result convert_RGB24_to_palette(const uint8_t* source, uint8_t* indices, int32_t width, int32_t height,
                                           int32_t colors, uint8_t* palette);
// The palette with a quick table of 32,768 bytes: 1, or 0 when there is none.
ZEL_EXPORT int32_t GetPictureQkTab(const uint8_t* source, uint8_t* palette, uint8_t* quickTable, int32_t width,
                                   int32_t height, int32_t colors);
// The indices for both of them. The fifth argument isn't read.
ZEL_EXPORT Result convert256Frompalette(const uint8_t* source, uint8_t* indices, int32_t width, int32_t height,
                                        int32_t unused, const uint8_t* palette, const uint8_t* quickTable);

// --- From pixels to indices

// Sorts the palette's first `colors` entries and writes the 65,536 bytes of its quick table.
ZEL_EXPORT void GetQkTabFromPalette(uint8_t* palette, int32_t colors, uint8_t* quickTable);
// These two spread the error in the source itself.
ZEL_EXPORT void RemapFloyd(uint8_t* source, uint8_t* indices, int32_t width, int32_t height, const uint8_t* quickTable,
                           const uint8_t* palette);
// Writes colours, and takes a quick table of 32,768 bytes.
ZEL_EXPORT void mediacut_RemapFloyd(uint8_t* source, uint8_t* colors, int32_t width, int32_t height,
                                    const uint8_t* quickTable, const uint8_t* palette);
ZEL_EXPORT void RemapSimple(const uint8_t* source, uint8_t* indices, int32_t width, int32_t height,
                            const uint8_t* quickTable);
ZEL_EXPORT void wu_RemapFloyd(const uint8_t* source, uint8_t* indices, int32_t pitch, int32_t indexPitch, int32_t width,
                              int32_t height, const uint8_t* cells, const uint8_t* clampTable, const uint8_t* palette);
ZEL_EXPORT void wu_RemapFloydMask(const uint8_t* source, uint8_t* indices, const uint8_t* mask, int32_t pitch,
                                  int32_t indexPitch, int32_t maskPitch, int32_t width, int32_t height,
                                  const uint8_t* cells, const uint8_t* clampTable, const uint8_t* palette);
ZEL_EXPORT void wu_RemapSimple(const uint8_t* source, uint8_t* indices, int32_t width, int32_t height,
                               const uint8_t* cells);

}  // extern "C"
