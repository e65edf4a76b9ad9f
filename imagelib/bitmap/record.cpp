#include <sys/mman.h>

#include <algorithm>
#include <cstring>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/pixels/planes.h"
#include "platform/platform.h"

namespace {

enum class Shape { kUnknown, kPacked, kPlanar, kSemiPlanar };

// The colour ids that a bitmap can be made of. Some others exist only as a view or inside a codec.
Shape shapeOf(uint32_t colorId) {
    switch (colorId) {
        case kColorRgb565:
        case kColorBgr565:
        case kColorRgb666:
        case kColorBgr666:
        case kColorBgr24:
        case kColorRgb24:
        case kColorBgrx32:
        case kColorRgbx32:
        case kColorBgra32:
        case kColorRgba32:
        case kColorAbgr32:
        case kColorArgb32:
        case kColorIndex8:
            return Shape::kPacked;
        case kColorYvuPlanar22:
            return Shape::kPlanar;
        default:
            break;
    }
    // JPEG's full range is a bit of its own.
    switch (colorId & ~kYuvBt601Full) {
        case kColorGray8:
        case kColorYuv422Code0:
        case kColorYuv422Code6:
            return Shape::kPacked;
        case kColorYuvPlanar11:
        case kColorYuvPlanar12:
        case kColorYuvPlanar14:
        case kColorYuvPlanar21:
        case kColorYuvPlanar22:
        case kColorYuvPlanar41:
            return Shape::kPlanar;
        case kColorNv21:
        case kColorNv12:
            return Shape::kSemiPlanar;
        default:
            return Shape::kUnknown;
    }
}

struct Plan {
    int64_t pitch[3] = {};
    int64_t lines[3] = {};
    int64_t bytes = 0;
};

// Codecs write whole blocks of grey and YUV pictures, so those have room for them.
bool isPadded(uint32_t colorId) { return colorFamily(colorId) >= kFamilyYuv; }

Result planPlanes(const MBITMAP& bitmap, Shape shape, const PlaneLayout& layout, Plan& plan) {
    const int64_t width = bitmap.width, paddedWidth = roundUp(width, 16);
    const bool padded = isPadded(bitmap.colorId), packed = shape == Shape::kPacked;
    const bool kept = packed ? bitmap.pitch[0] != 0 : bitmap.pitch[0] && bitmap.pitch[1] && bitmap.pitch[2];
    const int planes = packed ? 1 : 3;
    for (int i = 0; i < planes; ++i) {
        plan.pitch[i] = kept                         ? bitmap.pitch[i]
                        : padded && layout.bits == 8 ? layout.lineBytes(i, paddedWidth)
                                                     : roundUp(layout.lineBytes(0, width), 4);
        plan.lines[i] = layout.lines(i, padded ? roundUp(bitmap.height, 16) : bitmap.height);
        if (plan.pitch[i] < layout.lineBytes(i, width)) return kBadArgument;
    }
    if (shape == Shape::kSemiPlanar) {
        if (plan.pitch[1] != plan.pitch[2]) return kBadArgument;
        plan.lines[2] = 0;
    }
    for (int i = 0; i < planes; ++i) {
        if (plan.pitch[i] > INT32_MAX) return kNoMemory;
        plan.bytes += plan.pitch[i] * plan.lines[i];
        if (plan.bytes > INT32_MAX) return kNoMemory;
    }
    return kOk;
}

constexpr size_t kLargePage = 2 << 20;

// Only a hint, for the whole large pages within the block. It has to come before anything is written there.
void askForLargePages(void* block, size_t bytes) {
    const uintptr_t start = reinterpret_cast<uintptr_t>(block), end = start + bytes;
    const uintptr_t first = (start + kLargePage - 1) & ~(kLargePage - 1), last = end & ~(kLargePage - 1);
    madvise(reinterpret_cast<void*>(first), last - first, MADV_HUGEPAGE);
}

// Allocators give large blocks back to the system each time. To fetch them again in pages of 4 KB can take as long as
// to draw on them.
uint8_t* allocateCleared(size_t bytes) {
    // A damaged photo may ask for more than it ever fills, and larger blocks come cleared from the system.
    constexpr size_t kMostWritten = 32 << 20;
    const bool isWritten = bytes >= 2 * kLargePage && bytes <= kMostWritten;
    void* const memory = isWritten ? MMemAlloc(nullptr, bytes) : MMemAllocZero(nullptr, bytes);
    if (memory && bytes >= 2 * kLargePage) askForLargePages(memory, bytes);
    if (memory && isWritten) std::memset(memory, 0, bytes);
    return static_cast<uint8_t*>(memory);
}

}  // namespace

Result MdBitmapAlloc(MBITMAP* bitmap) {
    if (!bitmap) return kBadArgument;
    const Shape shape = shapeOf(bitmap->colorId);
    PlaneLayout layout;
    if (bitmap->width < 1 || bitmap->height < 1 || shape == Shape::kUnknown) return kUnsupported;
    ZEL_TRY(PlaneLayout::of(bitmap->colorId, &layout));
    Plan plan;
    ZEL_TRY(planPlanes(*bitmap, shape, layout, plan));
    uint8_t* const memory = allocateCleared(size_t(plan.bytes));
    if (!memory) return kNoMemory;

    MMemFree(nullptr, bitmap->plane[0]);
    for (int i = 0; i < 3; ++i) bitmap->pitch[i] = int32_t(plan.pitch[i]);
    const Planes planes = planesIn(memory, layout, bitmap->pitch, plan.lines);
    std::copy_n(planes.plane, 3, bitmap->plane);
    return kOk;
}

Result MdBitmapFree(MBITMAP* bitmap) {
    if (!bitmap) return kBadArgument;
    MMemFree(nullptr, bitmap->plane[0]);
    *bitmap = {};
    return kOk;
}

void Label_mdutils_4_0_48_05122011() {}
