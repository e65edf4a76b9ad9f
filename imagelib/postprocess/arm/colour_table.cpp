/*
 * Emits the colour arithmetic of a generated loop and the tables it reads. writeTable lays the
 * tables out one after another, and lookUpChroma and makeRgb reach them at fixed distances from
 * kTable, so layout and distances must change together. For YUV to RGB the chroma has to be looked
 * up before makeRgb, which adds the words found. With error diffusion, startCarries must have set
 * the carries before the first pixel of a row of blocks.
 */
#include "imagelib/postprocess/arm/colour_table.h"

#include <bit>
#include <cstdlib>
#include <initializer_list>

namespace arm {
namespace {

using postprocess::RgbTables;
using postprocess::YuvMap;

constexpr int32_t kWords = 256 * sizeof(uint32_t);
// Byte distances in the order of writeTable: luma words at 0, Cb at 1024, Cr at 2048, clipped
// values at 3072.
constexpr int32_t kCb = kWords, kCr = 2 * kWords, kClip = 3 * kWords;

// Values that only saturated sums reach need no room.
size_t clipSize(const RgbTables& tables) {
    if (tables.clipBits[0] < 8) return 512 + 1024;
    return tables.computable ? 1280 : sizeof(tables.clip);
}

// The bits of a sum that a shorter component drops.
uint32_t dropped(const RgbTables& tables, int c) { return ((1u << (8 - tables.clipBits[c])) - 1) << 20; }

}  // namespace

bool hasTable(const StagePlan& plan) {
    return plan.kind == Kind::YuvToRgb || plan.mapsYuv || plan.src.family == Family::Palette;
}

void writeTable(const StagePlan& plan, Assembler& code) {
    // Four bytes for each possible index: 8 bytes for 1 bit, 1024 for 8 bits.
    if (plan.src.family == Family::Palette) return code.table(plan.palette, sizeof(uint32_t) << plan.src.bits);
    if (plan.mapsYuv) {
        code.table(plan.yuvMap.luma, sizeof(plan.yuvMap.luma));
        return code.table(plan.yuvMap.chroma, sizeof(plan.yuvMap.chroma));
    }
    const RgbTables& tables = plan.rgbTables;
    for (const auto& words : {tables.y, tables.cb, tables.cr}) code.table(words, kWords);
    code.table(tables.clip, clipSize(tables));
}

// For RGB each index is replaced by a 32-bit word from its own table. For mapped YUV both
// components share one byte table behind that of luma. Other plans emit nothing.
void lookUpChroma(const StagePlan& plan, Assembler& code) {
    if (plan.kind == Kind::YuvToRgb) {
        for (int c = 1; c < 3; ++c) {
            code.addConstant(lr, kTable, c == 1 ? kCb : kCr);
            code.ldr(kComponent[c], lr, lsl(kComponent[c], 2));
        }
    } else if (plan.mapsYuv) {
        code.addConstant(lr, kTable, sizeof(YuvMap::luma));
        for (int c = 1; c < 3; ++c) code.ldrb(kComponent[c], lr, kComponent[c]);
    }
}

void startCarries(const StagePlan& plan, Assembler& code) {
    if (!plan.walk.carriesError) return;
    // Half of the largest error, rounded down. A 5-bit component drops 0x700000 and starts at
    // 0x300000; an 8-bit one drops nothing and starts at 0.
    for (int c = 0; c < 3; ++c)
        code.setConstant(kCarry[c], static_cast<int32_t>(dropped(plan.rgbTables, c) >> 21 << 20));
}

Colour makeRgb(const StagePlan& plan, Assembler& code) {
    const RgbTables& tables = plan.rgbTables;
    const Register luma = kComponent[0], cb = kComponent[1], cr = kComponent[2];
    code.ldr(luma, kTable, lsl(luma, 2));
    // Green's share lies in the lower halves of the chroma words. Shifting their sum left by 16
    // lines it up with luma and pushes the upper halves out. After that r12 is free for the clip
    // address.
    code.add(r12, cb, cr);
    code.add(r0, luma, cr);
    code.add(r1, luma, lsl(r12, 16));
    code.add(r2, luma, cb);
    Colour colour = {{r0, r1, r2}, {}};
    int32_t start = -1;
    for (int c = 0; c < 3; ++c) {
        const Register sum = colour.component[c];
        if (plan.walk.carriesError) {
            // The bits that the shorter component loses stay in the carry and are added to the
            // next pixel. The mask must be taken before the sum is replaced by its clipped value.
            code.add(sum, sum, kCarry[c]);
            code.andWith(kCarry[c], sum, dropped(tables, c));
        }
        // Components with the same clip start share one address in r12, so it is set again only
        // when the start changes.
        if (start != tables.clipStart[c]) {
            start = tables.clipStart[c];
            code.addConstant(r12, kTable, kClip + start);
        }
        code.ldrb(sum, r12, lsr(sum, tables.clipShift[c]));
        colour.bits[c] = tables.clipBits[c];
    }
    return colour;
}

// `to` must not be one of the component registers or r12: it is written first, while the
// components are still to be read.
void makeYuv(const StagePlan& plan, Assembler& code, int c, Register to) {
    const int row = postprocess::formulaRow(plan.dst.standard);
    if (plan.walk.multiplies) {
        const postprocess::YuvProduct& product = postprocess::kYuvProducts[row].component[c];
        const int factors[3] = {product.r, product.g, product.b};
        code.setConstant(to, product.bias);
        for (int i = 0; i < 3; ++i) {
            code.setConstant(r12, factors[i]);
            // Multiplies the signed lower 16 bits of both registers, so the factors have to fit in
            // 16 bits.
            code.smlabb(to, kComponent[i], r12, to);
        }
        return code.mov(to, asr(to, 14));
    }
    const postprocess::YuvFormula& formula = postprocess::kYuvFormulas[row].component[c];
    const int factors[3] = {formula.r, formula.g, formula.b};
    code.setConstant(to, formula.round);
    for (int i = 0; i < 3; ++i) {
        const auto size = static_cast<unsigned>(std::abs(factors[i]));
        // A positive power of two needs no multiply: 128 becomes a shift by 7. Zero and negative
        // factors take the other path.
        if (std::has_single_bit(size) && factors[i] > 0) {
            code.add(to, to, lsl(kComponent[i], std::countr_zero(size)));
        } else {
            code.setConstant(r12, factors[i]);
            code.mla(to, kComponent[i], r12, to);
        }
    }
    if (formula.max < 65535) {
        code.cmp(to, formula.max);
        code.when(Condition::Greater).mov(to, uint32_t{formula.max});
    }
    // A logical shift: the rounding constant has to keep the sum from going negative.
    code.mov(to, lsr(to, formula.shift));
}

}  // namespace arm
