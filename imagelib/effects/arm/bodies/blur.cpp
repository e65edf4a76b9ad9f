/*
 * Writes the ARM loops of two effects that average neighbouring pixels. The C++ loops and
 * conditions run while the code is being written, so sizes, factors and the choice of division end
 * up fixed in the instructions. The blur divides sums over a square window, which WindowSums
 * carries along the row. The focus effect first adds up the whole row and then gets the sum of a
 * window from two of those totals.
 */
#include <type_traits>

#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/distance.h"
#include "imagelib/effects/arm/bodies/window_sums.h"
#include "imagelib/effects/neighbour/byte_division.h"
#include "imagelib/effects/neighbour/states.h"

namespace effects::arm {

void MDyn_Blur(Loop& loop) {
    constexpr Register kFactor = lr, kProduct = r12, kMean = r7;
    const int32_t radius = stateOf<BlurState>(loop.stage).radius, side = 2 * radius + 1;
    WindowSums sums(loop, radius);
    Assembler& code = loop.code;
    const auto divideTwice = [&] {
        code.setConstant(kFactor, static_cast<int32_t>(BoxMeans::factorFor(side)));
        // Multiplying by the factor for one side and shifting by 10, done twice, stands for the
        // division by side * side. The result is limited because it may not fit a byte.
        for (int k = 0; k < loop.pixels.count(); ++k) {
            code.mul(kProduct, sums.kSum[k], kFactor);
            code.mov(kProduct, lsr(kProduct, 10));
            code.mul(kMean, kProduct, kFactor);
            code.limitToByte(kComponent[k], asr(kMean, 10));
        }
    };
    const auto divideByArea = [&] {
        const ByteDivision division(static_cast<uint32_t>(side * side));
        code.setConstant(kFactor, static_cast<int32_t>(division.factor));
        for (int k = 0; k < loop.pixels.count(); ++k) {
            // Half the area is added to round to the nearest: with side 3 a sum of 23 becomes 27,
            // and 27 / 9 is 3 instead of 2.
            code.addConstant(kProduct, sums.kSum[k], side * side / 2);
            code.umull(kComponent[k], kMean, kProduct, kFactor);
            // The high word of the product is in kMean, so a shift by division.shift - 32 shifts
            // the whole 64 bits by division.shift. The low word is overwritten here.
            code.mov(kComponent[k], lsr(kMean, division.shift - 32));
        }
    };
    loop.write([&] { sums.beginRow(); },
               [&] {
                   loop.pixels.read();
                   side <= BoxMeans::kMostForTwoFactors ? divideTwice() : divideByArea();
                   loop.pixels.write();
                   sums.endPixel();
               });
}

// One place stays sharp, and everything around it is blurred sideways.
void MDyn_Focus(Loop& loop) {
    constexpr Distance kDistance = {r9, r10};
    constexpr Register kTotals = r11, kSquare = r12, kPart = lr, kProduct = r7;
    constexpr int32_t kReach = FocusZone::kMostReach;
    const FocusState& state = stateOf<FocusState>(loop.stage);
    Pixels& pixels = loop.pixels;
    const int32_t bytes = pixels.bytes(), step = 4 * pixels.count();
    Assembler& code = loop.code;

    // Of the row up to each pixel. The difference of two is the sum between them.
    const auto addUp = [&] {
        // These registers serve again as kDistance, kTotals, kSquare and kProduct, so addUp has to
        // be finished before the distance and the totals are set up.
        constexpr Register kPixel = r7, kPixelsEnd = r8, kFirst = r9, kLast = r10, kNext = r11, kTotal = r12;
        loop.loadColumn(r3);
        code.setConstant(r4, -bytes);
        code.mla(kFirst, r3, r4, kFrom);
        code.addConstant(kLast, kFirst, (loop.stage.image.width - 1) * bytes);
        code.sub(kPixelsEnd, kEnd, kTo);
        code.add(kPixelsEnd, kPixelsEnd, kFrom);
        code.addConstant(kPixelsEnd, kPixelsEnd, kReach * bytes);
        code.addConstant(kNext, kFrom, -kReach * bytes);
        loop.loadTable(kTotal, kRoomTable);
        code.mov(r3, 0);
        for (int k = 0; k < pixels.count(); ++k) code.str(r3, kTotal, 4 * k);
        const uint32_t next = code.here();
        // Beyond the picture lies its edge.
        code.mov(kPixel, kNext);
        code.limitFromBelow(kPixel, kFirst);
        code.limitFromAbove(kPixel, kLast);
        pixels.readAt(kPixel, kComponent, r3);
        for (int k = 0; k < pixels.count(); ++k) {
            code.ldr(r3, kTotal, 4 * k);
            code.add(r3, r3, kComponent[k]);
            // Written one entry ahead, so entry j holds the sum of the first j pixels, counted
            // from kReach pixels left of the row. Entry 0 is the zero stored above.
            code.str(r3, kTotal, 4 * k + step);
        }
        code.addConstant(kTotal, kTotal, step);
        code.addConstant(kNext, kNext, bytes);
        code.cmp(kNext, kPixelsEnd);
        code.when(Condition::NotEqual).branch(next);
    };
    loop.write(
        [&] {
            addUp();
            loop.loadTable(kTotals, kRoomTable);
            kDistance.begin(loop, state.record.x, state.record.y);
        },
        [&] {
            pixels.read();
            kDistance.next(loop, kSquare);
            Assembler::Jump isMixed[std::extent_v<decltype(state.zones)>];
            // The first zone whose square lies below the pixel's distance is used, so the zones
            // have to run from the farthest to the nearest. A pixel inside them all keeps the
            // value it was read with.
            for (size_t i = 0; i < std::size(state.zones); ++i) {
                const FocusZone& zone = state.zones[i];
                code.setConstant(kPart, static_cast<int32_t>(zone.square));
                code.cmp(kSquare, kPart);
                const Assembler::Jump isNearer = code.when(Condition::LessEqual).jump();
                for (int k = 0; k < pixels.count(); ++k) {
                    // The window covers 2 * reach + 1 pixels: with a reach of 2 the entries kReach
                    // + 3 and kReach - 2 are subtracted, which leaves 5 pixels. kSquare may be
                    // overwritten, since this path jumps past the other zones.
                    code.ldr(kSquare, kTotals, (kReach + zone.reach + 1) * step + 4 * k);
                    code.ldr(kPart, kTotals, (kReach - zone.reach) * step + 4 * k);
                    code.sub(kSquare, kSquare, kPart);
                    code.setConstant(kPart, static_cast<int32_t>(zone.factor));
                    code.mul(kProduct, kSquare, kPart);
                    code.mov(kComponent[k], lsr(kProduct, 16));
                }
                isMixed[i] = code.jump();
                code.land(isNearer);
            }
            for (const Assembler::Jump& jump : isMixed) code.land(jump);
            pixels.write();
            // Sharp pixels pass here as well, which keeps the totals in step with the row.
            code.addConstant(kTotals, kTotals, step);
        });
}

}  // namespace effects::arm
