/*
 * Reduces bitmaps to palettes of up to 256 colours and turns their pixels into indices, by way of
 * the ZMQuant functions. A palette object carries its quantiser, colours and transparency from
 * call to call. It is filled in one call, or in two steps that pass a work area through the
 * object. Remapping needs the finished colours, and the encoder then takes the palette together
 * with the indices. A last function compares two bitmaps to update a mask.
 */
#include <utility>

#include "imagelib/bitmap/owned.h"
#include "imagelib/gif/gif.h"
#include "platform/platform.h"

namespace {

// Gives a palette with a live quantiser, or null. The zeroed memory matters: there is no work area
// and no transparency until a later call fills them in.
Result makePalette(int32_t algorithm, AGIFPalette** made) {
    *made = nullptr;
    auto* const palette = static_cast<AGIFPalette*>(MMemAllocZero(nullptr, sizeof(AGIFPalette)));
    if (!palette) return kNoMemory;
    palette->quantiser = ZMQuant_CreatePalette(algorithm);
    if (!palette->quantiser) {
        MMemFree(nullptr, palette);
        return kNoMemory;
    }
    *made = palette;
    return kOk;
}

Result makeForTwoSteps(const MBITMAP& bitmap, AGIFPalette** made) {
    // Only the address of the pixels is kept, not the MBITMAP itself: that struct may go before
    // the second step, its pixels may not.
    ZEL_TRY(makePalette(kQuantWu, made));
    (*made)->pixels = bitmap.plane[0];
    (*made)->width = bitmap.width;
    (*made)->height = bitmap.height;
    (*made)->pitch = bitmap.pitch[0];
    return kOk;
}

}  // namespace

Result MdUtilsAGIFEncode_CreatePalette(const MBITMAP* bitmap, AGIFPalette** palette, int32_t algorithm) {
    if (!bitmap || !palette) return kBadArgument;
    ZEL_TRY(makePalette(algorithm, palette));
    // The object is in the caller's pointer by now. If quantising fails it stays there and still
    // has to be destroyed; the same goes for the other three ways to create one.
    return ZMQuant_GetPalette((*palette)->quantiser, bitmap->plane[0], bitmap->pitch[0], bitmap->width, bitmap->height,
                              256, (*palette)->palette);
}

Result MdUtilsAGIFEncode_CreatePaletteWithMask(const MBITMAP* bitmap, const MBITMAP* mask, AGIFPalette** palette,
                                               int32_t) {
    if (!bitmap || !mask || !palette) return kBadArgument;
    ZEL_TRY(makePalette(kQuantWu, palette));
    // The bitmap's size is used for both, so the mask must have at least as many rows and columns.
    return ZMQuant_GetPaletteMask((*palette)->quantiser, bitmap->plane[0], bitmap->pitch[0], mask->plane[0],
                                  mask->pitch[0], bitmap->width, bitmap->height, 256, (*palette)->palette,
                                  &(*palette)->transparentIndex, &(*palette)->hasTransparency);
}

Result MdUtilsAGIFEncode_CreateAsynPalette(const MBITMAP* bitmap, AGIFPalette** palette, int32_t) {
    if (!bitmap || !palette) return kBadArgument;
    ZEL_TRY(makeForTwoSteps(*bitmap, palette));
    return ZMQuant_PaletteInit((*palette)->quantiser, bitmap->plane[0], bitmap->pitch[0], bitmap->width, bitmap->height,
                               (*palette)->palette, &(*palette)->workArea);
}

Result MdUtilsAGIFEncode_CreateAsynPaletteWithMask(const MBITMAP* bitmap, const MBITMAP* mask, AGIFPalette** palette,
                                                   int32_t) {
    if (!bitmap || !mask || !palette) return kBadArgument;
    ZEL_TRY(makeForTwoSteps(*bitmap, palette));
    // Whether there is transparency is noted in this step, but its index only in the second one.
    return ZMQuant_PaletteInitMask((*palette)->quantiser, bitmap->plane[0], bitmap->pitch[0], mask->plane[0],
                                   mask->pitch[0], bitmap->width, bitmap->height, (*palette)->palette,
                                   &(*palette)->workArea, &(*palette)->hasTransparency);
}

// Meant to run once for a palette: std::exchange empties the field as the work area is handed
// over, so that destroying the palette doesn't free it again.
Result MdUtilsAGIFEncode_AsynPaletteProcess(AGIFPalette* palette) {
    if (!palette) return kBadArgument;
    // The second step frees the work area.
    return ZMQuant_PaletteProcess(palette->quantiser, palette->pixels, palette->pitch, palette->width, palette->height,
                                  256, palette->palette, std::exchange(palette->workArea, nullptr));
}

Result MdUtilsAGIFEncode_AsynPaletteProcessWithMask(AGIFPalette* palette) {
    if (!palette) return kBadArgument;
    return ZMQuant_PaletteProcessMask(palette->quantiser, palette->pixels, palette->pitch, palette->width,
                                      palette->height, 256, palette->palette, std::exchange(palette->workArea, nullptr),
                                      &palette->transparentIndex);
}

Result MdUtilsAGIFEncode_DestoryPalette(AGIFPalette* palette) {
    if (!palette) return kBadArgument;
    ZMQuant_DestroyPalette(palette->quantiser);
    MMemFree(nullptr, palette->workArea);
    MMemFree(nullptr, palette);
    return kOk;
}

Result MdUtilsAGIFEncode_GetFrameDataByPalette(const AGIFPalette* palette, const MBITMAP* bitmap, uint8_t* indices,
                                               int32_t indexPitch) {
    // Rows are indexPitch apart. For MdUtilsAGIFEncode_AddFrameWithData that is the width rounded
    // up to a multiple of 4: 12 bytes for 10 pixels.
    if (!palette || !bitmap || !indices) return kBadArgument;
    return ZMQuant_Remapfloyd(palette->quantiser, bitmap->plane[0], bitmap->pitch[0], indices, indexPitch,
                              bitmap->width, bitmap->height, palette->palette);
}

Result MdUtilsAGIFEncode_GetFrameDataByPaletteWithMask(AGIFPalette* palette, const MBITMAP* bitmap, const MBITMAP* mask,
                                                       uint8_t* indices, int32_t indexPitch) {
    if (!palette || !bitmap || !mask || !indices) return kBadArgument;
    // Only Wu's palettes keep an index free for what shows through. With the others the whole frame is drawn.
    if (palette->quantiser->algorithm != kQuantWu)
        return MdUtilsAGIFEncode_GetFrameDataByPalette(palette, bitmap, indices, indexPitch);
    ZEL_TRY(ZMQuant_RemapfloydMask(palette->quantiser, bitmap->plane[0], bitmap->pitch[0], mask->plane[0],
                                   mask->pitch[0], indices, indexPitch, bitmap->width, bitmap->height,
                                   palette->palette));
    // Set once the remapping has succeeded. MdUtilsAGIFEncode_AddFrameWithData copies both into
    // the frame's record, so the frame must be added after this call.
    palette->transparentIndex = 0;
    palette->hasTransparency = 1;
    return kOk;
}

// The mask is written although its parameter is const: that covers the struct, not the pixels.
// Each call gets a single row, so pitches of 0 do.
Result MdUtilsMASK_MMBD(const MBITMAP* first, const MBITMAP* second, const MBITMAP* mask) {
    if (!first || !second || !mask || sizeOf(*first) != sizeOf(*second) || sizeOf(*first) != sizeOf(*mask))
        return kBadArgument;
    // Row by row, as each bitmap has a pitch of its own.
    for (int32_t y = 0; y < first->height; ++y)
        ZEL_TRY(ZMQuant_MMBD(first->plane[0] + ptrdiff_t{y} * first->pitch[0],
                             second->plane[0] + ptrdiff_t{y} * second->pitch[0], 0,
                             mask->plane[0] + ptrdiff_t{y} * mask->pitch[0], 0, first->width, 1));
    return kOk;
}
