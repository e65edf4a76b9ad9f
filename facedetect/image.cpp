/*
 * Makes image headers, over pixels of the caller or with pixels of their own, and describes an
 * image as a matrix over the same pixels. Both creators take the row length from pitchOf, so a
 * header laid over foreign data expects rows padded to four bytes. gvrt_zfGetMat tells its two
 * kinds of input apart by their first 32 bits.
 */
#include "facedetect/image.h"

#include <limits>
#include <new>

using namespace facedetect;

namespace {

constexpr uint32_t kSigned = 0x80000000;

// Rows of whole 32-bit words.
int32_t pitchOf(int32_t width, uint32_t depth, int32_t channels) {
    // Ten pixels of 8 bits are 80 bits: 111 / 32 = 3 words, so 12 bytes. The product is taken in
    // 64 bits, and the sign mark of the depth is no part of its size.
    return static_cast<int32_t>((int64_t{width} * channels * (depth & ~kSigned) + 31) / 32 * 4);
}

}  // namespace

ZFImage* gvrt_zfCreateImageHeader(int32_t width, int32_t height, uint32_t depth, int32_t channels, uint8_t* data,
                                  ZFMemManager* manager) {
    void* block = gvrt_zfAllocMem(sizeof(ZFImage), manager);
    if (!block) return nullptr;
    return new (block) ZFImage{kImageMark, width, height, depth, channels, pitchOf(width, depth, channels), data};
}

ZFImage* gvrt_zfCreateImage(int32_t width, int32_t height, uint32_t depth, int32_t channels, ZFMemManager* manager) {
    const int32_t pitch = pitchOf(width, depth, channels);
    const uint64_t bytes = uint64_t(height) * pitch;
    // A negative height has become a huge unsigned count by now; it is refused here, before
    // anything is allocated.
    if (width < 0 || height < 0 || pitch < 0 || bytes > std::numeric_limits<int32_t>::max()) return nullptr;
    void* block = gvrt_zfAllocMem(sizeof(ZFImage) + static_cast<size_t>(bytes), manager);
    if (!block) return nullptr;
    // Pixels follow the header in the same block, so the two live and go together.
    auto* data = static_cast<uint8_t*>(block) + sizeof(ZFImage);
    return new (block) ZFImage{kImageMark, width, height, depth, channels, pitch, data};
}

ZFMat* gvrt_zfGetMat(void* imageOrMatrix, ZFMat* matrix, int32_t* channelOfInterest) {
    if (!imageOrMatrix || !matrix) return nullptr;
    const uint32_t mark = *static_cast<const uint32_t*>(imageOrMatrix);
    if ((mark & 0xFFFF0000) == kMatrixMark) {
        auto* given = static_cast<ZFMat*>(imageOrMatrix);
        return given->data ? given : nullptr;
    }
    const auto* image = static_cast<const ZFImage*>(imageOrMatrix);
    if (mark != kImageMark || !image->data) return nullptr;
    // Signed 32 bits give 32 / 4 + 1 = 9, which the table maps to kInts. The highest index is 63 +
    // 1 = 64, its last entry.
    const uint32_t index = ((image->depth & 255) >> 2) + (image->depth >> 31);
    const uint32_t type = gvrt_zfDepthToType[index] + 8 * static_cast<uint32_t>(image->channels - 1);
    // An unknown depth leaves 7 in the low three bits and is refused. The table of sizes ends at
    // 32, so more than four channels are refused too, and so are zero channels, whose type wraps
    // to a huge number.
    if ((type & 7) > 6 || type >= gvrt_zfPixSize.size() || image->width <= 0 || image->height <= 0) return nullptr;

    const int32_t least = image->width * gvrt_zfPixSize[type];
    matrix->type = kMatrixMark | type;
    matrix->data = image->data;
    matrix->reference = nullptr;
    matrix->rows = image->height;
    matrix->columns = image->width;
    if (image->pitch == 0 || image->pitch == std::numeric_limits<int32_t>::max()) {
        matrix->step = least;
        matrix->type |= kContiguous;
    } else if (image->height == 1) {
        // A single row needs no step, as only row 0 is ever addressed.
        matrix->step = 0;
        matrix->type |= kContiguous;
    } else if (image->pitch >= least) {
        matrix->step = image->pitch;
        if (image->pitch == least) matrix->type |= kContiguous;
    }
    if (channelOfInterest) *channelOfInterest = 0;
    return matrix;
}
