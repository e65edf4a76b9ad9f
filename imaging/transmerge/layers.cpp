/*
 * Creates, copies and frees layers, each a header with its pixels in one block. Layers are placed
 * by their rectangles in a shared coordinate system, so copying needs no offsets: it happens where
 * the rectangles of source, destination and clip overlap. CopyLayer and CopyLayerExclude leave the
 * work on pixels to CopyLayerData.
 */
#include "imaging/transmerge/layers.h"

#include <algorithm>
#include <limits>

#include "platform/platform.h"

using TRANSMERGE::LAYER;

LAYER* CreateLayer(uint8_t format, uint32_t bitsPerPixel, const __tag_rect* rect, int32_t pitch) {
    if (!rect || bitsPerPixel == 0 || bitsPerPixel % 8 != 0 || isEmpty(*rect)) return nullptr;
    // In 64 bits, because a rectangle from INT32_MIN to INT32_MAX is wider than an int32_t can
    // tell.
    const uint64_t width = static_cast<uint64_t>(int64_t{rect->right} - rect->left);
    const uint64_t height = static_cast<uint64_t>(int64_t{rect->bottom} - rect->top);
    const uint64_t rowBytes = bitsPerPixel / 8 * width;
    // A negative pitch turns into at least 2^31 here and is refused by the limit below.
    uint64_t rowPitch = static_cast<uint32_t>(pitch);
    // A pitch that holds a row is kept as it is; a shorter one, such as 0, gives way to whole
    // words, so 30 bytes become 32.
    if (rowBytes > rowPitch) rowPitch = (rowBytes + 3) / 4 * 4;

    constexpr uint64_t kLimit = std::numeric_limits<int32_t>::max() - sizeof(LAYER);
    // Dividing keeps the test itself from overflowing, as rowPitch * height could.
    if (rowPitch > kLimit / height) return nullptr;
    // Header and pixels share the block, so DestroyLayer frees both with one call.
    LAYER* const layer = static_cast<LAYER*>(MMemAllocZero(nullptr, sizeof(LAYER) + rowPitch * height));
    if (!layer) return nullptr;
    *layer = {format, bitsPerPixel, *rect, static_cast<int32_t>(rowPitch), reinterpret_cast<uint8_t*>(layer + 1)};
    return layer;
}

void DestroyLayer(LAYER* layer) { MMemFree(nullptr, layer); }

void CopyLayerData(const LAYER* destination, const LAYER* source, const __tag_rect* clip) {
    if (!destination || !source || destination->bitsPerPixel != source->bitsPerPixel) return;
    __tag_rect area;
    if (!RectIntersect(&area, &destination->rect, &source->rect)) return;
    if (clip && !RectIntersect(&area, &area, clip)) return;
    // The layers may be parts of wider bitmaps, so what lies between the rows is not ours.
    const size_t bytes = size_t(widthOf(area)) * TRANSMERGE::bytesPerPixel(*source);
    for (int32_t y = area.top; y < area.bottom; ++y)
        MMemCpy(pixelAt(*destination, area.left, y), pixelAt(*source, area.left, y), bytes);
}

int32_t* PrepareLookupTable(const LAYER* source) {
    if (!source || source->rect.bottom <= 0) return nullptr;
    const uint32_t rows = static_cast<uint32_t>(source->rect.bottom);
    if (rows > INT32_MAX / sizeof(int32_t)) return nullptr;
    int32_t* const table = static_cast<int32_t*>(MMemAlloc(nullptr, rows * sizeof(int32_t)));
    if (!table) return nullptr;
    // Offsets count from row 0, not from rect.top, so the table is indexed by y itself: with a
    // pitch of 32 it holds 0, 32, 64. The unsigned product wraps where a signed one would be
    // undefined.
    for (uint32_t y = 0; y < rows; ++y) table[y] = static_cast<int32_t>(y * static_cast<uint32_t>(source->pitch));
    return table;
}

void FreeLookupTable(int32_t* table) { MMemFree(nullptr, table); }

namespace TRANSMERGE {

LAYER* CopyLayer(const LAYER* source, const __tag_rect* clip) {
    if (!source) return nullptr;
    __tag_rect area = source->rect;
    if (clip && !RectIntersect(&area, &area, clip)) return nullptr;
    LAYER* const copy = CreateLayer(source->format, source->bitsPerPixel, &area, source->pitch);
    if (copy) CopyLayerData(copy, source, nullptr);
    return copy;
}

void CopyLayerExclude(const LAYER* destination, const LAYER* source, const __tag_rect* excluded,
                      const __tag_rect* clip) {
    const __tag_rect all = source->rect, hole = *excluded;
    // Four bands that do not overlap. A hole {3, 3, 5, 5} in {0, 0, 10, 10} leaves {0, 0, 10, 3}
    // above, {0, 3, 3, 5} and {5, 3, 10, 5} beside it, and {0, 5, 10, 10} below. Where the hole
    // touches an edge the band is empty and gets skipped.
    const __tag_rect around[] = {
        {all.left, all.top, all.right, hole.top},
        {all.left, hole.top, hole.left, hole.bottom},
        {hole.right, hole.top, all.right, hole.bottom},
        {all.left, hole.bottom, all.right, all.bottom},
    };
    for (__tag_rect band : around)
        if (RectIntersect(&band, &band, clip ? clip : &all)) CopyLayerData(destination, source, &band);
}

LAYER* createLike(const LAYER& model, const __tag_rect& rect) {
    return CreateLayer(model.format, model.bitsPerPixel, &rect, 0);
}

}  // namespace TRANSMERGE
