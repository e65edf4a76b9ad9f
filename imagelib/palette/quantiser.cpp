/*
 * Gives three ways of building a palette one interface behind a handle. The handle keeps the
 * algorithm, a table from colour cells to palette indices and, for Wu, a clamp table. A build
 * fills the palette and the first table, and a later remap with the same handle needs both
 * unchanged. Wu can also be built in two steps that share a work area, or with a mask. For other
 * algorithms those calls return kOk without building anything.
 */
#include <algorithm>
#include <cstring>

#include "imagelib/palette/builders.h"
#include "platform/platform.h"

namespace {

// One byte for each of 32 * 64 * 32 cells.
constexpr size_t kQuickTableBytes = 65536;
// 768 clamped values followed by 512 flags.
constexpr int32_t kClampBytes = 1280;

// First the values -256 to 511 held within a byte, then whether a difference of -256 to 255 is 20 or more.
void fillClampTable(uint8_t* table) {
    // Value v sits at 256 + v: -5 is read at 251 and gives 0, while 300 is read at 556 and gives
    // 255.
    for (int32_t i = 0; i < 768; ++i) table[i] = uint8_t(std::clamp(i - 256, 0, 255));
    // Difference d sits at 1024 + d: 19 is read at 1043 and gives 0, while -20 is read at 1004 and
    // gives 1.
    for (int32_t i = 768; i < kClampBytes; ++i) table[i] = std::abs(i - 1024) >= 20;
}

WuMomentCell* cellsOf(void* workArea) { return static_cast<WuMomentCell*>(workArea); }

Result makeWorkArea(void** workArea) {
    *workArea = MMemAllocZero(nullptr, kWuWorkBytes);
    // After a failure the caller's pointer is null. After success the block is the caller's until
    // ZMQuant_PaletteProcess or its masked form frees it.
    return *workArea ? kOk : kNoMemory;
}

}  // namespace

// An algorithm unknown to the switch in ZMQuant_GetPalette is accepted too; building with it
// returns kOk and leaves the palette as it was.
ZMQuantHandle ZMQuant_CreatePalette(int32_t algorithm) {
    // The zeroed memory matters: if an allocation below fails, the tables not yet made are null
    // when the handle is destroyed.
    auto* const handle = static_cast<ZMQuantHandle>(MMemAllocZero(nullptr, sizeof(ZMQuantPalette)));
    if (!handle) return nullptr;
    const bool isWu = algorithm == kQuantWu;
    handle->algorithm = algorithm;
    handle->workTable = static_cast<uint8_t*>(MMemAllocZero(nullptr, isWu ? size_t{kWuCells} : kQuickTableBytes));
    if (isWu) handle->clampTable = static_cast<uint8_t*>(MMemAllocZero(nullptr, kClampBytes));
    // A missing clamp table is a failure for Wu alone; for the others it stays null throughout.
    if (!handle->workTable || (isWu && !handle->clampTable)) {
        ZMQuant_DestroyPalette(handle);
        return nullptr;
    }
    if (isWu) fillClampTable(handle->clampTable);
    return handle;
}

// The tables go first, since their pointers are read from the handle.
Result ZMQuant_DestroyPalette(ZMQuantHandle handle) {
    if (!handle) return kBadArgument;
    MMemFree(nullptr, handle->workTable);
    MMemFree(nullptr, handle->clampTable);
    MMemFree(nullptr, handle);
    return kOk;
}

Result ZMQuant_GetPalette(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, int32_t width, int32_t height,
                          int32_t colors, uint8_t* palette) {
    if (!handle || !source || !palette) return kBadArgument;
    const Pixels pixels = {source, pitch, width, height};
    switch (handle->algorithm) {
        case kQuantMedianCut:
            return buildMedianCut(pixels, colors, palette, handle->workTable);
        case kQuantNeural:
            // The number of colours isn't passed on, so it has no influence on a neural palette.
            return buildNeural(pixels, palette, handle->workTable);
        case kQuantWu:
            // This builder returns no result, so the Wu case reports kOk whatever it met.
            wu_GetPalette(source, pitch, palette, handle->workTable, width, height, colors);
            return kOk;
        default:
            return kOk;
    }
}

Result ZMQuant_GetPaletteMask(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, const uint8_t* mask,
                              int32_t maskPitch, int32_t width, int32_t height, int32_t colors, uint8_t* palette,
                              uint8_t* transparentIndex, uint32_t* hasTransparency) {
    if (!handle || !source || !mask || !palette || !transparentIndex || !hasTransparency) return kBadArgument;
    // For another algorithm the palette and both outputs keep what the caller had in them.
    if (handle->algorithm == kQuantWu)
        wu_GetPaletteMask(source, pitch, palette, handle->workTable, mask, maskPitch, width, height, colors,
                          transparentIndex, hasTransparency);
    return kOk;
}

// First of two steps. The work area it hands out must be given to the second step, which frees it.
Result ZMQuant_PaletteInit(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, int32_t width, int32_t height,
                           uint8_t* palette, void** workArea) {
    if (!handle || !source || !palette || !workArea) return kBadArgument;
    // Allocated for every algorithm, because the second step frees the area without asking which
    // one it is.
    ZEL_TRY(makeWorkArea(workArea));
    if (handle->algorithm == kQuantWu) wu_PaletteInit(source, pitch, palette, width, height, cellsOf(*workArea));
    return kOk;
}

Result ZMQuant_PaletteInitMask(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, const uint8_t* mask,
                               int32_t maskPitch, int32_t width, int32_t height, uint8_t* palette, void** workArea,
                               uint32_t* hasTransparency) {
    if (!handle || !source || !mask || !palette || !workArea || !hasTransparency) return kBadArgument;
    ZEL_TRY(makeWorkArea(workArea));
    // hasTransparency is written in this branch alone, so with another algorithm the caller's
    // value remains.
    if (handle->algorithm == kQuantWu)
        wu_PaletteInitMask(source, pitch, mask, maskPitch, palette, width, height, cellsOf(*workArea), hasTransparency);
    return kOk;
}

Result ZMQuant_PaletteProcess(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, int32_t width, int32_t height,
                              int32_t colors, uint8_t* palette, void* workArea) {
    // Passes null for the transparent index, which is why the masked form must not refuse it.
    return ZMQuant_PaletteProcessMask(handle, source, pitch, width, height, colors, palette, workArea, nullptr);
}

// The pitch has no name because nothing here uses it; wu_GetPalette2 doesn't take one.
Result ZMQuant_PaletteProcessMask(ZMQuantHandle handle, const uint8_t* source, int32_t, int32_t width, int32_t height,
                                  int32_t colors, uint8_t* palette, void* workArea, uint8_t* transparentIndex) {
    if (!handle || !source || !palette || !workArea) return kBadArgument;
    if (handle->algorithm == kQuantWu)
        wu_GetPalette2(source, palette, handle->workTable, width, height, colors, cellsOf(workArea), transparentIndex);
    // Ends the life of the area from the first step. When the arguments are refused above, it
    // isn't freed and still belongs to the caller.
    MMemFree(nullptr, workArea);
    return kOk;
}

// Runs both steps before it returns, in an area of kWuWorkBytes that the caller supplies and
// keeps. Nothing is allocated or freed here.
Result ZMQuant_AsynGetPalette(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, int32_t width, int32_t height,
                              int32_t colors, uint8_t* palette, void* workArea) {
    if (!handle || !source || !palette || !workArea) return kBadArgument;
    if (handle->algorithm != kQuantWu) return kOk;
    // The order is fixed: this call gets the picture's pitch and the cells first, and the next one
    // goes on with the same cells.
    wu_PaletteInit(source, pitch, palette, width, height, cellsOf(workArea));
    wu_GetPalette2(source, palette, handle->workTable, width, height, colors, cellsOf(workArea), nullptr);
    return kOk;
}

Result ZMQuant_AsynGetPaletteMask(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, const uint8_t* mask,
                                  int32_t maskPitch, int32_t width, int32_t height, int32_t colors, uint8_t* palette,
                                  uint8_t* transparentIndex, uint32_t* hasTransparency, void* workArea) {
    // transparentIndex isn't among the checks; it is handed on as it is, and wu_GetPalette2 is
    // given null in the unmasked calls as well.
    if (!handle || !source || !mask || !palette || !hasTransparency || !workArea) return kBadArgument;
    if (handle->algorithm != kQuantWu) return kOk;
    wu_PaletteInitMask(source, pitch, mask, maskPitch, palette, width, height, cellsOf(workArea), hasTransparency);
    wu_GetPalette2(source, palette, handle->workTable, width, height, colors, cellsOf(workArea), transparentIndex);
    return kOk;
}

// The palette must be the one built with this handle, in the same order, since the table holds
// positions in it.
Result ZMQuant_Remapfloyd(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, uint8_t* indices,
                          int32_t indexPitch, int32_t width, int32_t height, const uint8_t* palette) {
    if (!handle || !source || !indices || !palette) return kBadArgument;
    const Pixels pixels = {source, pitch, width, height};
    const Indices to = {indices, indexPitch};
    // The two kinds of table are indexed differently, so the algorithm that filled the table also
    // decides who reads it.
    if (handle->algorithm != kQuantWu) return ditherByQuickTable(pixels, to, handle->workTable, palette);
    return ditherByCells(pixels, nullptr, 0, to, {handle->workTable, handle->clampTable, palette});
}

Result ZMQuant_RemapfloydMask(ZMQuantHandle handle, const uint8_t* source, int32_t pitch, const uint8_t* mask,
                              int32_t maskPitch, uint8_t* indices, int32_t indexPitch, int32_t width, int32_t height,
                              const uint8_t* palette) {
    if (!handle || !source || !mask || !indices || !palette) return kBadArgument;
    // The indices are left untouched in this case, although the result is kOk.
    if (handle->algorithm != kQuantWu) return kOk;
    return ditherByCells({source, pitch, width, height}, mask, maskPitch, {indices, indexPitch},
                         {handle->workTable, handle->clampTable, palette});
}

// Clears the mask where two pictures agree and never sets it, so calls can be chained to narrow
// one mask. Both pictures share one pitch.
Result ZMQuant_MMBD(const uint8_t* first, const uint8_t* second, int32_t pitch, uint8_t* mask, int32_t maskPitch,
                    int32_t width, int32_t height) {
    for (int32_t y = 0; y < height; ++y, first += pitch, second += pitch, mask += maskPitch)
        for (int32_t x = 0; x < width; ++x) {
            const uint8_t *a = first + 3 * ptrdiff_t{x}, *b = second + 3 * ptrdiff_t{x};
            // The test is one-sided: 13 over 10 counts as unchanged, but 10 over 13 doesn't.
            const auto isUnchanged = [&](int byte) { return a[byte] >= b[byte] && a[byte] - b[byte] <= 3; };
            if (isUnchanged(0) && isUnchanged(1) && isUnchanged(2)) mask[x] = 0;
        }
    return kOk;
}
