/*
 * Runs one stage over one band of the picture and chooses the routine for it. A stage with
 * routines.body goes to the arm code; otherwise the fast kernels of the effect are asked first,
 * then the quick table look-up, and the slow path last. kUnsupported is the signal that hands the
 * band on to the next choice, while another result ends the search. Look-up tables are gathered in
 * the stage beforehand by lookUpLast.
 */
#include <cstring>

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/bands.h"
#include "imagelib/effects/pixel_drivers.h"
#include "imagelib/effects/pixel_rows.h"

namespace effects {

namespace {

// The fallback for tables. It reads stage.lookup unchecked, so callers must have made sure that it
// is set.
Result lookUp(const Stage& stage, const Band& band) {
    const ChannelTables& tables = *stage.lookup;
    return changePixels(stage.layout, band, [&](const auto&, Pixel& pixel, int32_t, int32_t) {
        for (int k = 0; k < 3; ++k) pixel.c[k] = tables[k][static_cast<size_t>(pixel.c[k])];
    });
}

// A table for each byte of a pixel, in memory order.
template <size_t Bytes>
void lookUpBytes(const PixelLayout& layout, const ChannelTables& tables, const Band& band) {
    // Maps each value to itself. It serves the bytes that hold no colour, so the inner loop treats
    // all bytes alike and a fourth byte comes out as it was.
    static constexpr auto kSame = [] {
        Table table{};
        for (size_t i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>(i);
        return table;
    }();
    std::array<const uint8_t*, Bytes> byte;
    byte.fill(kSame.data());
    // Shifts count bits, so shifts of 16, 8 and 0 put the three tables on bytes 2, 1 and 0.
    for (size_t k = 0; k < 3; ++k) byte[static_cast<size_t>(layout.componentShift[k]) / 8] = tables[k].data();
    const size_t begin = static_cast<size_t>(band.area.left) * Bytes,
                 end = static_cast<size_t>(band.area.right) * Bytes;
    for (int32_t y = band.area.top; y < band.area.bottom; ++y) {
        uint8_t* const to = band.to[0][y];
        const uint8_t* const from = band.from[0][y];
        for (size_t i = begin; i < end; i += Bytes) {
            uint8_t pixel[Bytes];
            for (size_t k = 0; k < Bytes; ++k) pixel[k] = byte[k][from[i + k]];
            std::memcpy(to + i, pixel, Bytes);
        }
    }
}

// Works on whole cells, including those that the area only partly covers. With cell.bytes of 2 it
// touches every second byte, so samples interleaved with these stay as they are.
void lookUpPlane(const Cell& cell, const Table& table, const Rect& area, const Rows& to, const Rows& from) {
    const auto step = static_cast<size_t>(cell.bytes);
    const size_t begin = static_cast<size_t>(cell.firstColumn(area.left)) * step,
                 end = static_cast<size_t>(cell.endColumn(area.right)) * step;
    for (int32_t y = cell.firstRow(area.top); y < cell.endRow(area.bottom); ++y) {
        uint8_t* const target = to[y];
        const uint8_t* const source = from[y];
        for (size_t i = begin; i < end; i += step) target[i] = table[source[i]];
    }
}

Result lookUpFast(const Stage& stage, const Band& band) {
    const PixelLayout& layout = stage.layout;
    const ChannelTables& tables = *stage.lookup;
    if (!hasByteSamples(layout))
        return changeColorRows(layout, band, [&](PixelRow& row) {
            for (size_t k = 0; k < 3; ++k)
                for (int32_t i = 0; i < row.count; ++i) row.c[k][i] = tables[k][row.c[k][i]];
        });
    if (isPackedYuv(layout)) return kUnsupported;
    if (isRgb(layout)) {
        layout.sampleBytes[0] == 3 ? lookUpBytes<3>(layout, tables, band) : lookUpBytes<4>(layout, tables, band);
        return kOk;
    }
    lookUpPlane(cellOf(layout, 0), tables[0], band.area, band.to[0], band.from[0]);
    // Both chroma planes have the same cell size, so the cell of component 2 serves for each. With
    // a single plane the loop does nothing.
    for (int p = 1; p < layout.planeCount; ++p)
        lookUpPlane(cellOf(layout, 2), tables[static_cast<size_t>(p)], band.area, band.to[p], band.from[p]);
    return kOk;
}

}  // namespace

// Puts the new tables behind those already there, so that one look-up does both: if 10 gave 20
// before, it now gives tables[k][20]. The order of calls therefore matters.
void Stage::lookUpLast(const ChannelTables& tables) {
    if (!lookup) {
        lookup = tables;
        return;
    }
    for (int k = 0; k < 3; ++k)
        for (uint8_t& value : (*lookup)[k]) value = tables[k][value];
}

Result MIPEffectProcess_C(Stage& stage, const Band& band) {
    if (stage.routines.body) return arm::MProcessImage(stage, band);
    const Result result = MIPEffectProcess_C_Optimized(stage, band);
    // The slow path starts again from band.from, so a fast routine must decline before it writes
    // anything in place.
    return result == kUnsupported ? MIPEffectProcess_C_Slow(stage, band) : result;
}

Result MIPEffectProcess_C_Optimized(Stage& stage, const Band& band) {
    // The order of the list counts: the first kernel that takes the layout and does not decline
    // wins.
    for (const FastKernel& kernel : stage.effect->fast)
        if (kernel.takes(stage.layout))
            if (const Result result = kernel.run(stage, band); result != kUnsupported) return result;
    return stage.lookup ? lookUpFast(stage, band) : kUnsupported;
}

Result MIPEffectProcess_C_Slow(Stage& stage, const Band& band) {
    // The effect's own routine goes before its tables here.
    if (stage.effect->slow) return stage.effect->slow(stage, band);
    return stage.lookup ? lookUp(stage, band) : kUnsupported;
}

}  // namespace effects
