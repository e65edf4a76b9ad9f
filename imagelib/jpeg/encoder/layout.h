#pragma once

#include "imagelib/jpeg/decoder/frame.h"
#include "imagelib/jpeg/encoder/encoder.h"

namespace jpeg {

// How the lines that the caller hands in lie in memory.
struct InputFormat {
    JpgMcuKind kind;
    JpgSampling sampling;  // kOpenSampling: the caller chooses
    uint8_t step[3];       // bytes from one sample to the next, for each component
    uint8_t offset[3];     // of packed components in the only plane
    bool packed;
    uint8_t laterLine;  // 1 or 2: this component stands on the odd lines; 0: none
};

inline constexpr JpgSampling kOpenSampling = 0xFF;

// Null for those that can't be encoded.
const InputFormat* inputFormat(JpgEncColourFormat format);

inline constexpr int kMostMcuBlocks = 48;  // three components of 4 x 4

struct EncComponent {
    uint8_t id;
    uint8_t h, v;
    uint8_t quantTable;
    uint8_t dcTable, acTable;
};

struct Layout {
    JpgSampling sampling;
    int componentCount;
    EncComponent components[kMaxComponents];
    int hMax, vMax;
    int mcuBlocks;
    bool rgb;  // the components are R, G and B
};

// Y, Cb and Cr, or grey.
Layout standardLayout(JpgSampling sampling);
// That of an opened photo, also of one that will be turned by a quarter.
Layout layoutOf(const Frame& frame, bool turned);

// One component's samples, for reading or writing.
struct PlaneView {
    uint8_t* start;
    ptrdiff_t pitch;
    int step;
    bool twice;  // each line stands for two: written ones are repeated half a pitch further on
};

// The component's samples from line `y` of the planes on. The layout may halve chrominance lines that the packed
// formats have in full.
PlaneView viewOf(const InputFormat& format, const Layout& layout, int component, uint8_t* const planes[3],
                 const int32_t pitches[3], int32_t y);

}  // namespace jpeg
