/*
 * Writes the loops of two effects that compare the light of a pixel with that of the square around
 * it. Where the pixel is darker by at least the margin, or dark in itself, it becomes ink.
 * compareWithSquare() emits the steps of rows and pixels, with sums from WindowSums, and calls
 * draw() right after the comparison, whose flags draw() must use before it makes others.
 */
#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/colours.h"
#include "imagelib/effects/arm/bodies/window_sums.h"
#include "imagelib/effects/neighbour/states.h"

namespace effects::arm {

namespace {

constexpr Register kLuma = r12;

// draw() makes the pixel, of which it has the luma, after a comparison: `Less` says that it is bright for its square.
template <class Draw>
void compareWithSquare(Loop& loop, const Draw& draw) {
    constexpr Register kAround = lr, kLimit = r7;
    const MIPCartoonParam& param = stateOf<CartoonState>(loop.stage).record;
    const int32_t side = 2 * param.radius + 1;
    WindowSums sums(loop, param.radius);
    Assembler& code = loop.code;
    loop.write(
        [&] {
            sums.beginRow();
            FloatLuma<Single>::hold(loop);
        },
        [&] {
            loop.pixels.read();
            FloatLuma<Single>::make(loop, kLuma);
            FloatLuma<Single>::make(loop, kAround, sums.kSum);
            // Their difference, times the area of the square.
            code.setConstant(kLimit, -side * side);
            code.mla(kAround, kLuma, kLimit, kAround);
            // Both sides keep the factor side * side, which spares a division. With radius 1 and
            // margin 10, a luma of 100 under a sum of 990 gives 990 - 900 = 90, which reaches 9 *
            // 10: ink.
            code.setConstant(kLimit, side * side * param.margin);
            code.cmp(kAround, kLimit);
            draw();
            loop.pixels.write();
            sums.endPixel();
        });
}

constexpr uint32_t kAlwaysInk = 55;

}  // namespace

// Black and white.
void MDyn_Ink(Loop& loop) {
    Assembler& code = loop.code;
    compareWithSquare(loop, [&] {
        code.when(Condition::GreaterEqual).mov(kLuma, 0);
        // Ink is 0 by now, so it stays black here. Of the others, 55 turns black and 56 white.
        code.cmp(kLuma, kAlwaysInk);
        code.when(Condition::LessEqual).mov(kLuma, 0);
        code.when(Condition::Greater).mov(kLuma, 255);
        for (int k = 0; k < loop.pixels.count(); ++k) code.mov(kComponent[k], kLuma);
    });
}

// Ink over the photo.
void MDyn_Cartoon(Loop& loop) {
    constexpr Register kChange = lr;
    const Cell chroma = cellOf(loop.stage.layout, 2);
    const int32_t black = chroma.across * chroma.down > 1 ? 127 : 117;
    Assembler& code = loop.code;
    compareWithSquare(loop, [&] {
        const Assembler::Jump isInk = code.when(Condition::GreaterEqual).jump();
        code.cmp(kLuma, kAlwaysInk);
        const Assembler::Jump isPaper = code.when(Condition::Greater).jump();
        code.land(isInk);
        // The new luma is twice the distance from `black`, kept a byte. With 117, a luma of 150
        // becomes 66, so all components change by -84.
        code.addConstant(kChange, kLuma, -black);
        code.limitToByte(kChange, lsl(kChange, 1));
        code.sub(kChange, kChange, kLuma);
        lighten(loop, kChange);
        code.land(isPaper);
    });
}

}  // namespace effects::arm
