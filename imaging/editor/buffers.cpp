/*
 * Works out how large pixel buffers must be and ties bitmaps to memory. The format of a colour
 * gives pitches and byte counts, and attaching points the planes into one block, the two chroma
 * planes after the luma lines. A bitmap does not own its pixels here: detaching only forgets the
 * pointers, while VMM blocks are held by separate handles and locked during use.
 */
#include <algorithm>
#include <cstring>
#include <utility>

#include "imaging/editor/bitmaps.h"
#include "imaging/editor/geometry.h"

// --- Sizes

Result MGetLineBytes(const PixelFormat& format, int32_t width, int32_t pitch[3]) {
    if (format.planes != 1 && format.planes != 3) return kUnsupported;
    // Rounds up to whole groups of 4 bytes: 5 pixels of 24 bits are 120 bits and take 16 bytes.
    const auto line = [&](int64_t samples) { return (format.bits * samples + 31) / 32 * 4; };
    // Planar lines are widened to whole blocks of 8 chroma samples: width 100 with halved chroma
    // becomes 112 samples, and 56 in a chroma line.
    const int64_t samples = format.planes == 1 ? width : roundUp(width, 8 * format.horizontal);
    const int64_t first = line(samples), chroma = format.planes == 1 ? 0 : line(samples / format.horizontal);
    if (first > INT32_MAX) return kNoMemory;
    pitch[0] = static_cast<int32_t>(first);
    pitch[1] = pitch[2] = static_cast<int32_t>(chroma);
    return kOk;
}

Result MGetMemoryCost(const PixelFormat& format, int32_t height, const int32_t pitch[3], uint32_t* bytes) {
    if (format.planes != 1 && format.planes != 3) return kUnsupported;
    int64_t cost = int64_t{height} * pitch[0];
    if (format.planes == 3) {
        const int64_t lines = roundUp(height, 8 * format.vertical);
        cost = lines * pitch[0] + lines / format.vertical * (int64_t{pitch[1]} + pitch[2]);
    }
    if (cost > INT32_MAX) return kNoMemory;
    *bytes = static_cast<uint32_t>(cost);
    return kOk;
}

Result MGetMaxLines(uint32_t colorId, uint32_t budget, int32_t width, int32_t* lines) {
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(colorId, &format));
    if (format.planes != 1 && format.planes != 3) return kUnsupported;
    int64_t cost = int64_t{format.bytes()} * width;
    // Adds the share of both chroma planes. At one byte a sample, 100 pixels with chroma halved
    // both ways cost 100 + 25 * 2 = 150, so a budget of 1500 gives 10 lines.
    if (format.planes == 3) cost += cost / (format.horizontal * format.vertical) * 2;
    // Keeps a zero width out of the division below.
    if (cost < 1) return kBadArgument;
    *lines = static_cast<int32_t>(std::min<int64_t>(budget / cost, INT32_MAX));
    return kOk;
}

// --- Buffers

namespace {

// With whole rows of 16 lines, as the codecs fill them.
int64_t bufferBytes(const PixelFormat& format, int32_t height, int64_t pitch) {
    // This sum must match the plane offsets in MUtilsBitmapAttachBuffer, whose size check relies
    // on it.
    if (format.planes != 3) return pitch * height;
    const int64_t lines = roundUp(height, 16);
    return lines * pitch + pitch / format.horizontal * (lines / format.vertical) * 2;
}

}  // namespace

Result MUtilsBitmapAttachBuffer(MBITMAP* bitmap, void* buffer, uint32_t bytes, int32_t pitch) {
    if (!bitmap || !buffer) return kBadArgument;
    // Detaching first means that a failure below leaves no stale pointers, and that planes 1 and 2
    // are null for a one-plane format.
    MUtilsBitmapDetachBuffer(bitmap);
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(bitmap->colorId, &format));
    if (pitch < 1 || bufferBytes(format, bitmap->height, pitch) > bytes) return kBadArgument;
    bitmap->pitch[0] = pitch;
    bitmap->plane[0] = static_cast<uint8_t*>(buffer);
    if (format.planes != 3) return kOk;
    const int64_t lines = roundUp(bitmap->height, 16);
    bitmap->pitch[1] = bitmap->pitch[2] = pitch / format.horizontal;
    bitmap->plane[1] = bitmap->plane[0] + lines * pitch;
    bitmap->plane[2] = bitmap->plane[1] + lines / format.vertical * bitmap->pitch[1];
    return kOk;
}

void MUtilsBitmapDetachBuffer(MBITMAP* bitmap) {
    if (!bitmap) return;
    std::fill_n(bitmap->pitch, 3, 0);
    MClearBitmap(bitmap);
}

void MClearBitmap(MBITMAP* bitmap) {
    if (bitmap) std::fill_n(bitmap->plane, 3, nullptr);
}

// The pitches stay behind, so both bitmaps must have the same layout.
void MUtilsBitmapSwapBuffer(MBITMAP* a, MBITMAP* b) { std::swap(a->plane, b->plane); }

bool MUtilsBitmap_IsBufferAttached(const MBITMAP& bitmap, const void* buffer, uint32_t bytes) {
    const auto plane = reinterpret_cast<uintptr_t>(bitmap.plane[0]), start = reinterpret_cast<uintptr_t>(buffer);
    // Comparing the distance avoids start + bytes, which could wrap around.
    return plane >= start && plane - start < bytes;
}

Result MUtilsGetBimapAttachedBuffer(VMMHandle vmm, VMMBlockHandle* block, uint32_t* blockBytes, MBITMAP* bitmap) {
    // Clears handle and size along with the block, so that it cannot be freed twice through them.
    // It serves failures and also the replacing of a block that is too small.
    const auto drop = [&](Result result) {
        if (block && *block) VMM_Free(vmm, *block);
        if (block) *block = nullptr;
        if (blockBytes) *blockBytes = 0;
        return result;
    };
    PixelFormat format;
    if (!bitmap || !block || !blockBytes || PixelFormat::of(bitmap->colorId, &format) != kOk) return drop(kBadArgument);
    const int64_t bits = int64_t{format.bits} * bitmap->width;
    // Planar pitches are multiples of 16, so halved chroma still gets a whole pitch: 100 pixels of
    // 8 bits give 112 and 56.
    const int64_t pitch = format.planes == 3 ? (bits + 127) / 128 * 16 : (bits + 31) / 32 * 4;
    const int64_t bytes = bufferBytes(format, bitmap->height, pitch);
    if (pitch > INT32_MAX || bytes > INT32_MAX) return drop(kNoMemory);

    void* memory = nullptr;
    // A large enough block is used again with its old contents; only a new one is zeroed. On
    // success the block stays locked, and unlocking it is up to the caller.
    if (*block && bytes <= *blockBytes) {
        if (const Result result = VMM_Lock2(vmm, *block, &memory)) return drop(result);
    } else {
        drop(kOk);
        if (const Result result = VMM_Alloc(vmm, static_cast<uint32_t>(bytes), 3, block)) return drop(result);
        if (const Result result = VMM_Lock(vmm, *block, &memory)) return drop(result);
        *blockBytes = static_cast<uint32_t>(bytes);
        std::memset(memory, 0, static_cast<size_t>(bytes));
    }
    const Result result = MUtilsBitmapAttachBuffer(bitmap, memory, *blockBytes, static_cast<int32_t>(pitch));
    return result == kOk ? kOk : drop(result);
}

void MUtilsUnlockRegionBitmapAttachedBuffer(VMMHandle vmm, RegionBitmap* region, uint32_t modified) {
    if (!region || !region->block) return;
    VMM_Unlock(vmm, region->block, modified);
    MUtilsBitmapDetachBuffer(&region->bitmap);
}

Result MUtilsBitmapFillMemory(MBITMAP* bitmap) {
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(bitmap->colorId, &format));
    if (bitmap->plane[0])
        std::memset(bitmap->plane[0], 0, static_cast<size_t>(int64_t{bitmap->pitch[0]} * bitmap->height));
    // 128 is neutral chroma, so together with zero luma the picture is black.
    for (int i = 1; i < 3 && format.planes == 3; ++i)
        if (bitmap->plane[i])
            std::memset(bitmap->plane[i], 128,
                        static_cast<size_t>(int64_t{bitmap->pitch[i]} * (bitmap->height / format.vertical)));
    return kOk;
}
