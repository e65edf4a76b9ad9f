#pragma once

// Images of the detector, and the matrices through which the integral routines see them.

#include <array>

#include "facedetect/memory.h"

namespace facedetect {

// The low byte is the number of bits, the highest bit marks signed numbers.
inline constexpr uint32_t kDepth8 = 8;
inline constexpr uint32_t kDepth16 = 16;
inline constexpr uint32_t kDepth16Signed = 0x80000010;
inline constexpr uint32_t kDepth32Signed = 0x80000020;
inline constexpr uint32_t kDepth64Signed = 0x80000040;

inline constexpr int32_t kImageMark = 28;
inline constexpr uint32_t kMatrixMark = 0x42420000;
inline constexpr uint32_t kContiguous = 512;

// Element types of a matrix with one channel.
inline constexpr uint32_t kBytes = 0;
inline constexpr uint32_t kInts = 3;
inline constexpr uint32_t kLongInts = 6;

}  // namespace facedetect

struct alignas(8) ZFImage {
    int32_t headerSize;  // kImageMark tells it from a matrix
    int32_t width, height;
    uint32_t depth;
    int32_t channels;
    int32_t pitch;  // bytes
    uint8_t* data;

    template <class Pixel = uint8_t>
    Pixel* row(int y) const {
        return reinterpret_cast<Pixel*>(data + static_cast<ptrdiff_t>(y) * pitch);
    }
};

struct ZFMat {
    uint32_t type;
    int32_t step;
    int32_t* reference;
    uint8_t* data;
    int32_t rows, columns;

    uint32_t elementType() const { return type & 511; }
    template <class Element>
    Element* row(int y) const {
        return reinterpret_cast<Element*>(data + static_cast<ptrdiff_t>(y) * step);
    }
};

// By a quarter of the depth's bits, and one more for signed numbers; 255 is no type.
inline constexpr std::array<uint8_t, 65> gvrt_zfDepthToType = [] {
    std::array<uint8_t, 65> types;
    types.fill(255);
    types[2] = 0;
    types[3] = 1;
    types[5] = 2;
    types[9] = 3;
    types[8] = 4;
    types[16] = 5;
    types[17] = 6;
    return types;
}();
// Bytes of an element, by type and channels.
inline constexpr std::array<uint8_t, 32> gvrt_zfPixSize = [] {
    constexpr uint8_t kOneChannel[8] = {1, 1, 2, 4, 4, 8, 8, 0};
    std::array<uint8_t, 32> sizes{};
    for (int i = 0; i < 32; ++i) sizes[i] = static_cast<uint8_t>(kOneChannel[i % 8] * (i / 8 + 1));
    return sizes;
}();

// Null without memory. Pixels are not cleared.
ZFImage* gvrt_zfCreateImageHeader(int32_t width, int32_t height, uint32_t depth, int32_t channels, uint8_t* data,
                                  ZFMemManager* manager);
ZFImage* gvrt_zfCreateImage(int32_t width, int32_t height, uint32_t depth, int32_t channels, ZFMemManager* manager);
// A matrix is answered as it is, an image through `matrix`; null for what has no pixels or no type.
ZFMat* gvrt_zfGetMat(void* imageOrMatrix, ZFMat* matrix, int32_t* channelOfInterest);
