/*
 * Writes loops that change colours by way of their largest and smallest channels. Turning the hue
 * keeps these two, computes the one between them, and deals all three out again by the sixth of
 * the circle. The constants for it wait in the loop's own words on the stack, and its two tables
 * come from hueTables. The two tints have fixed numbers instead: one mixes channels with the
 * largest and darkens them, the other works on the negative.
 */
#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/colours.h"
#include "imagelib/effects/colour/states.h"

namespace effects::arm {

namespace {

constexpr int32_t kSixth = 60 * 512, kCircle = 6 * kSixth;  // 512 units are a degree

// By the distance from the smallest channel to the largest one: units for each step of the third.
constexpr auto kUnits = [] {
    // Entry 0 stays 0, as there is nothing to divide by. Others are rounded down: 30720 / 200
    // gives 153.
    std::array<int32_t, 256> units{};
    for (int32_t i = 1; i < 256; ++i) units[static_cast<size_t>(i)] = kSixth / i;
    return units;
}();

// By the sixth of the circle: where red, green and blue lie in a word of the smallest, middle and largest channel, one
// byte for each.
constexpr uint32_t kPlaces[6] = {0x000810, 0x001008, 0x081000, 0x100800, 0x100008, 0x080010};

enum Own { kBlueFirst, kGreenFirst, kRedFirst, kFactor };

// The largest and the smallest channel stay, and the one between them moves.
void turn(Loop& loop, Register most, Register least, Register delta) {
    // Overwrites r7, r8 and lr besides the channels; most, least and delta survive, and the caller
    // goes on using most.
    constexpr Register kPlace = r7, kSum = r8, kScaled = lr;
    Assembler& code = loop.code;
    const auto& [red, green, blue] = kComponent;
    // Of equal channels, red counts before green, and green before blue.
    code.sub(kPlace, red, green);
    code.ldr(kSum, sp, ownWord(kBlueFirst));
    // Starts from blue and lets later matches replace earlier ones, which is why red is compared
    // last.
    code.cmp(green, most);
    code.when(Condition::Equal).sub(kPlace, blue, red);
    code.when(Condition::Equal).ldr(kSum, sp, ownWord(kGreenFirst));
    code.cmp(red, most);
    code.when(Condition::Equal).sub(kPlace, green, blue);
    code.when(Condition::Equal).ldr(kSum, sp, ownWord(kRedFirst));
    loop.loadTable(kScaled, 0);
    code.ldr(kScaled, kScaled, lsl(delta, 2));
    code.mla(kPlace, kScaled, kPlace, kSum);
    code.cmp(kPlace, 0);
    // A circle is added once at most, so the sum must not lie below -kCircle.
    code.when(Condition::Less).addConstant(kPlace, kPlace, kCircle);

    // 1092 of 2^25 are a sixth.
    code.setConstant(kSum, 1092);
    // For red 200, green 100 and blue 0 without a turn, the place is 100 * 153 = 15300. The
    // product 16707600 lies in sixth 0, with 32632 of 65536 as the part of it. Taken from 65536
    // that is 32904, times 200 and shifted it is 100, and 200 - 100 gives green its 100 back.
    code.mul(kScaled, kPlace, kSum);
    code.mov(kSum, lsr(kScaled, 25));
    // The shift to the left drops the number of the sixth, and the one back leaves 16 bits of the
    // part.
    code.mov(kScaled, lsl(kScaled, 7));
    code.mov(kScaled, lsr(kScaled, 16));
    code.tst(kSum, 1);
    // In even sixths the middle channel rises towards the largest, in odd ones it falls away from
    // it.
    code.when(Condition::Equal).rsb(kScaled, kScaled, 65536);
    code.mul(kScaled, delta, kScaled);
    code.sub(kScaled, most, lsr(kScaled, 16));

    code.orWith(kScaled, least, lsl(kScaled, 8));
    code.orWith(kScaled, kScaled, lsl(most, 16));
    loop.loadTable(kPlace, 1);
    code.ldr(kPlace, kPlace, lsl(kSum, 2));
    for (const Register channel : kComponent) {
        code.shiftRight(channel, kScaled, kPlace);  // by the lowest byte
        code.andWith(channel, channel, 255);
        code.mov(kPlace, lsr(kPlace, 8));
    }
}

}  // namespace

// The order matters: turn() loads the units as table 0 and the places as table 1.
Tables hueTables(const Stage&) { return {kUnits.data(), kPlaces}; }

void MDyn_HueSaturation(Loop& loop) {
    constexpr Register kMost = r10, kLeast = r11, kDelta = r12, kTurn = lr;
    const auto& state = stateOf<HueState>(loop.stage);
    Assembler& code = loop.code;
    loop.write(
        [&] {
            const auto keep = [&](Own place, int32_t value) {
                code.setConstant(kTurn, value);
                code.str(kTurn, sp, ownWord(place));
            };
            // Red leads at 0 degrees, green at 120, and blue at 240, written as -120. The turn is
            // added here already, so it costs nothing for each pixel.
            keep(kBlueFirst, state.hue * 512 - 2 * kSixth);
            keep(kGreenFirst, state.hue * 512 + 2 * kSixth);
            keep(kRedFirst, state.hue * 512);
            keep(kFactor, state.saturation);
        },
        [&] {
            loop.pixels.read();
            makeMost(code, kMost);
            makeLeast(code, kLeast);
            code.sub(kDelta, kMost, kLeast);
            code.cmp(kDelta, 0);
            // Grey has no hue, and it skips the saturation too: its channels are written as they
            // were read.
            const Assembler::Jump toGrey = code.when(Condition::Equal).jump();
            if (state.hue) turn(loop, kMost, kLeast, kDelta);
            // Loaded for each pixel, because turn() uses r8 for its sums.
            code.ldr(r8, sp, ownWord(kFactor));
            saturate(loop, r8, kMost, lr);
            code.land(toGrey);
            loop.pixels.write();
        });
}

void MDyn_FixedTint(Loop& loop) {
    constexpr Register kOfMost = r8, kOfChannel = r9, kSum = r10, kMost = lr;
    constexpr int32_t kLess[2] = {10, 40};
    Assembler& code = loop.code;
    loop.write(
        [&] {
            // The two weights add up to 65536, so a channel that is itself the largest keeps its
            // value until the subtraction. With largest 200, a green of 100 becomes 170, and 130
            // after 40 is taken off.
            code.setConstant(kOfMost, 45925);
            code.setConstant(kOfChannel, 19611);
        },
        [&] {
            loop.pixels.read();
            makeMost(code, kMost);
            code.mul(kMost, kOfMost, kMost);
            for (int k = 0; k < 2; ++k) {
                code.mla(kSum, kComponent[k], kOfChannel, kMost);
                code.mov(kSum, lsr(kSum, 16));
                code.addConstant(kSum, kSum, -kLess[k]);
                code.limitToByte(kComponent[k], kSum);
            }
            // Blue isn't mixed with the largest channel, it only loses 80; below that it ends at
            // 0.
            code.addConstant(kComponent[2], kComponent[2], -80);
            code.limitToByte(kComponent[2], kComponent[2]);
            loop.pixels.write();
        });
}

// A pale negative, and then its colours drawn out again.
void MDyn_InvertedTint(Loop& loop) {
    constexpr Luma15 kLuma = {{r8, r9, r10}};
    constexpr Register kMost = r11, kFactor = r12, kScratch = lr;
    Assembler& code = loop.code;
    loop.write([&] { kLuma.hold(code); },
               [&] {
                   loop.pixels.read();
                   for (const Register channel : kComponent) code.rsb(channel, channel, 255);
                   makeMost(code, kMost);
                   // Set anew for each pixel, because the register holds the luma and a second
                   // factor later on.
                   code.setConstant(kFactor, 62964);
                   saturate(loop, kFactor, kMost, kScratch);

                   kLuma.make(loop, kFactor);
                   // Red and green become 255 - luma + channel * luma / 255. That can't exceed
                   // 255, so no limit is needed.
                   code.rsb(kMost, kFactor, 255);
                   for (int k = 0; k < 2; ++k) {
                       // The quotient by 255 is exact for products of two bytes.
                       code.mul(kScratch, kFactor, kComponent[k]);
                       code.add(kScratch, kScratch, lsr(kScratch, 8));
                       code.addConstant(kScratch, kScratch, 1);
                       code.add(kComponent[k], kMost, lsr(kScratch, 8));
                   }
                   code.mov(kComponent[2], 255);
                   // Blue has just become 255, so the largest channel is known without a search.
                   code.mov(kMost, 255);
                   code.setConstant(kFactor, -62864);
                   saturate(loop, kFactor, kMost, kScratch);
                   loop.pixels.write();
               });
}

}  // namespace effects::arm
