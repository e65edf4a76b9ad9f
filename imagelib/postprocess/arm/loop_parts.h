#pragma once

#include <cstddef>

#include "imagelib/postprocess/arm/assembler.h"
#include "imagelib/postprocess/stage_plan.h"

// What the parts of a generated loop agree on.

namespace arm {

using postprocess::BlockWalk;
using postprocess::Family;
using postprocess::Kind;
using postprocess::PixelLayout;
using postprocess::StagePlan;

// --- Source positions are 16.16, so that a resampled source has less than 32,768 pixels a side. Where every
// destination pixel has one of its own they are whole pixels, which cost less and have no limit.

inline int fractionBits(const StagePlan& plan) { return plan.sameSize ? 0 : 16; }
inline bool interpolates(const StagePlan& plan) { return plan.bilinear && !plan.sameSize; }
// From a 16.16 step or position, in 32 bits that may wrap.
inline int32_t inUnits(const StagePlan& plan, int64_t position) {
    return static_cast<int32_t>(static_cast<uint32_t>(position >> (16 - fractionBits(plan))));
}

// --- Registers inside the column loop; r0 to r3, r12 and lr come and go.

inline constexpr Register kNear[4] = {r0, r1, r2, r3};  // neighbours in the source: left, right, and those below
inline constexpr Register kTable = r4;
inline constexpr Register kAlpha = r5;
inline constexpr Register kSkipsChroma = r5;  // of a row from RGB to YUV, if not 0
// R, G, B or Y, Cb, Cr. Chroma stays for the pixels that read none of their own; on its way to RGB it is words of the
// colour table.
inline constexpr Register kComponent[3] = {r6, r7, r8};
inline constexpr Register kPlace = r9;      // of the block in the destination, in its true column, or row if transposed
inline constexpr Register kPosition = r10;  // of the block in the source
inline constexpr Register kFraction = r11;  // of a bilinear pixel's column
inline constexpr Register kCarry[3] = {r3, r5, r11};  // of dithered pixels, which are never bilinear

// --- The walk goes up or down the destination's columns and rows: 1 or -1 from pixel to pixel, and from row to row.

inline int towardsNext(const StagePlan& plan) { return (plan.transpose ? plan.mirrorY : plan.mirrorX) ? -1 : 1; }
inline int towardsNextRow(const StagePlan& plan) { return (plan.transpose ? plan.mirrorX : plan.mirrorY) ? -1 : 1; }

// --- The stack frame, in words. Rows are those of a block.

struct Frame {
    int32_t firstPlace, lastPlace;  // of a row, the last one exclusive
    int32_t firstPosition;
    int32_t rowPosition;         // of the block's first row in the source
    int32_t rowPlace, endPlace;  // across the walk: the true row, or column if transposed
    int32_t dstOrigin[3], dstPitch[3];
    int32_t srcOrigin[3], srcPitch[3];
    int32_t dstRow[4][3];
    int32_t srcRow[4][3];
    int32_t srcRowBelow[4];  // bilinear: of component 0
    int32_t fractionDown[4];
};
constexpr int32_t slot(size_t offset, int row = 0, int component = 0) {
    return static_cast<int32_t>(offset) + (row * 3 + component) * 4;
}

// Whether each component of an RGB pixel is a byte in memory.
bool wholeBytes(const PixelLayout& layout);

// --- Addresses

// Offset of component c's sample for column `x`, from the one for column 0. It may need `scratch`, and where samples
// are not a power of two wide also r2 and r3.
Operand columnOffset(Assembler& code, const PixelLayout& layout, int c, Register x, Register scratch);
// The sample that covers `position` when each covers `pixels`; in `position` itself or in `scratch`, as above.
Register sampleIndex(Assembler& code, int pixels, Register position, Register scratch);

}  // namespace arm
