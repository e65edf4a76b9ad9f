/*
 * Generates loops that lighten or darken pixels by a pattern tied to the picture's coordinates.
 * For the first pixel of a row, reliefAt or cellAt works out the position within the pattern,
 * which the body loads through lr before lr becomes a scratch register. From there the generated
 * code moves the position along with the pixels and wraps it by a comparison, so no pixel needs a
 * division. Both bodies end by handing lighten one signed change for the pixel.
 */
#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/colours.h"
#include "imagelib/effects/colour/states.h"

namespace effects::arm {

// --- Surface: all channels move as far as the luma does on the relief

Numbers reliefAt(const Stage& stage, const Rect&, int, int32_t x, int32_t y) {
    const auto& state = stateOf<SurfaceState>(stage);
    const uint8_t* const heights = state.relief + static_cast<ptrdiff_t>(y % state.height) * state.pitch;
    // Remainders repeat the relief in both directions: with a width of 64, x = 70 starts at column
    // 6. The cast to 32 bits keeps the whole address where the loops run.
    return {static_cast<Address>(reinterpret_cast<uintptr_t>(heights)), static_cast<uint32_t>(x % state.width)};
}

void MDyn_Surface(Loop& loop) {
    constexpr Register kHeights = r8, kColumn = r9, kWidth = r10, kLuma = r11, kChange = lr;
    const auto& state = stateOf<SurfaceState>(loop.stage);
    Assembler& code = loop.code;
    loop.write(
        [&] {
            code.ldr(kHeights, lr, offsetof(Line, numbers.row));
            code.ldr(kColumn, lr, offsetof(Line, numbers.column));
            code.setConstant(kWidth, state.width);
            FloatLuma<Double>::hold(loop);
        },
        [&] {
            loop.pixels.read();
            FloatLuma<Double>::make(loop, kLuma);
            code.ldrb(kChange, kHeights, kColumn);
            code.addConstant(kColumn, kColumn, 1);
            code.cmp(kColumn, kWidth);
            code.when(Condition::Equal).mov(kColumn, 0);
            // A height of 128 changes nothing. With a height of 200 and a softness of 2 the luma
            // moves by 72 >> 2 = 18, but a luma of 250 stops at 255, so the change is 5.
            code.addConstant(kChange, kChange, -128);
            code.add(kChange, kLuma, asr(kChange, state.softness));
            code.limitToByte(kChange, kChange);
            code.sub(kChange, kChange, kLuma);
            lighten(loop, kChange);
            loop.pixels.write();
        });
}

// --- Grid: each cell has two dark and two bright edges

Numbers cellAt(const Stage& stage, const Rect&, int, int32_t x, int32_t y) {
    const int32_t cell = stateOf<GridState>(stage).cell;
    return {static_cast<uint32_t>(y % cell), static_cast<uint32_t>(x % cell)};
}

void MDyn_3DGrid(Loop& loop) {
    constexpr Register kColumn = r8, kCell = r9, kFirst = r10, kLast = r11, kMiddle = r12, kLight = lr;
    constexpr uint32_t kEdge = 92;
    const int32_t cell = stateOf<GridState>(loop.stage).cell;
    Assembler& code = loop.code;
    // Of a row's light in all columns but the outermost.
    const auto setAll = [&](Register to, bool isDark) {
        // Relies on the flags of the caller's last cmp, which neither mov nor rsb changes, so one
        // comparison serves all three lights.
        code.when(Condition::Equal).mov(to, kEdge);
        if (isDark) code.when(Condition::Equal).rsb(to, to, 0);
    };
    loop.write(
        [&] {
            code.ldr(kColumn, lr, offsetof(Line, numbers.column));
            // The row replaces the Line's address in lr, so the column has to be loaded before it.
            code.ldr(lr, lr, offsetof(Line, numbers.row));
            code.setConstant(kCell, cell - 1);
            code.mov(kFirst, kEdge);
            code.rsb(kLast, kFirst, 0);
            code.mov(kMiddle, 0);
            const Register lights[3] = {kFirst, kLast, kMiddle};
            code.cmp(lr, 0);
            for (const Register light : lights) code.when(Condition::Equal).mov(light, 0);
            code.cmp(lr, kCell);
            for (const Register light : lights) setAll(light, false);
            code.cmp(lr, 1);
            for (const Register light : lights) setAll(light, true);
        },
        [&] {
            loop.pixels.read();
            code.mov(kLight, kMiddle);
            code.cmp(kColumn, kCell);
            code.when(Condition::Equal).mov(kLight, kLast);
            code.cmp(kColumn, 1);
            code.when(Condition::Equal).mov(kLight, kFirst);
            code.cmp(kColumn, 0);
            code.when(Condition::Equal).mov(kLight, 0);
            // The comparison comes before the step, so the addition must leave the flags alone.
            // After column cell - 1 the next cell starts at 0.
            code.cmp(kColumn, kCell);
            code.addConstant(kColumn, kColumn, 1);
            code.when(Condition::Equal).mov(kColumn, 0);
            lighten(loop, kLight);
            loop.pixels.write();
        });
}

}  // namespace effects::arm
