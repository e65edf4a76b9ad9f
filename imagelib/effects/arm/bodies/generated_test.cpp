/*
 * Runs random trials of effects through generated code and through fixed code, and demands equal
 * bytes and answers. A Trial derives everything from one seed: record, layout, size, rectangle,
 * bands and placement in memory. The records come from recordsFor, which picks those that suit the
 * body whose turn it is, so both must be given the same seed. The first test only has code
 * written; the second, built for ARM alone, also runs it, with a check of the caller's registers
 * put in front of each routine. Both count at the end how often each body took part.
 */
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/test_picture.h"
#include "imagelib/effects/test_effects.h"

// Every body in the list, on every layout that it takes: generated code writes the bytes of the fixed code.
namespace effects::arm {

namespace {

// Trial::createGenerated walks this list as a ring, so the order decides which layout stands in
// for one without a body. Trials choose by index, so a change here also changes what a seed stands
// for.
constexpr uint32_t kColors[] = {kColorRgb444,      kColorRgb565,      kColorBgr565,      kColorRgb555,
                                kColorBgr555,      kColorBgr24,       kColorRgb24,       kColorBgrx32,
                                kColorBgra32,      kColorRgba32,      kColorArgb32,      kColorAbgr32,
                                kColorGray8,       kColorYuvPlanar11, kColorYuvPlanar12, kColorYuvPlanar21,
                                kColorYuvPlanar22, kColorYvuPlanar22, 0x50001811,        kColorNv21};

template <size_t count, class T>
T oneOf(const T (&choices)[count], std::mt19937& random) {
    return choices[random() % count];
}

// One call for a rectangle of a picture, or several for bands of it.
struct Trial {
    SampleRecord record;
    uint32_t color, mode;
    Size size;
    Rect area;
    int32_t lines;
    bool isInPlace, hasPicture, hasMask;
    int32_t x, y;  // where second picture and mask begin
    PlacedPicture::Memory memory;
    uint32_t seed;

    // The order of the draws is part of what a seed means: one draw added or moved changes the
    // choices after it, and a seed printed by a failure would no longer bring back its trial. The
    // size is taken from the seed without a draw, because recordsFor needs the same size before
    // the trial exists.
    Trial(const std::vector<SampleRecord>& records, uint32_t seed) : seed(seed) {
        std::mt19937 random(seed);
        record = records[random() % records.size()];
        if (random() % 2) record = changed(record, random);
        color = oneOf(kColors, random);
        mode = random() % 5;
        size = sizeFor(seed);
        // Both ends count: any(-5, 5) takes a remainder by 11 and gives -5 to 5.
        const auto any = [&](int32_t from, int32_t to) {
            return from + static_cast<int32_t>(random() % static_cast<uint32_t>(to - from + 1));
        };
        area = {0, 0, size.width, size.height};
        // Half of the trials take a rectangle of at least one pixel, since right and bottom start
        // one past left and top. Half of the others are cut to multiples of four if both sides
        // exceed 3, so 61 x 7 becomes 60 x 4. The rest keep the whole picture.
        if (random() % 2) {
            area.left = any(0, size.width - 1);
            area.top = any(0, size.height - 1);
            area.right = any(area.left + 1, size.width);
            area.bottom = any(area.top + 1, size.height);
        } else if (random() % 2 && size.width > 3 && size.height > 3) {
            area = {0, 0, size.width & ~3, size.height & ~3};
        }
        // No height exceeds 300, so 1000 means a single call; standing here twice, it gets half of
        // the trials.
        constexpr int32_t kLines[] = {1, 7, 1000, 1000};
        lines = oneOf(kLines, random);
        isInPlace = random() % 2;
        hasPicture = record.effect == kEffectMergePicture;
        hasMask = random() % 2;
        x = any(-5, 5);
        y = any(-5, 5);
        if (random() % 2) x = y = 0;
        // Values in braces are evaluated from left to right, so these draws keep a fixed order
        // too.
        memory = {random() % 2 ? GuardedBlock::Behind : GuardedBlock::Before, random() % 2 == 0, any(0, 5)};
    }

    // Few, because records name places in them.
    static Size sizeFor(uint32_t seed) {
        // Sixty seeds in a row meet each pair of width and height once. Seed 125 gives height 300,
        // as 125 % 6 is 5, and width 1, as 125 / 6 % 10 is 0.
        constexpr int32_t kWidths[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 61}, kHeights[] = {1, 2, 4, 7, 16, 300};
        return {kWidths[seed / 6 % 10], kHeights[seed % 6]};
    }

    // The chosen use is state outside the trial, so it goes back to Usual before the return; later
    // creations would inherit it otherwise. The count in handlesMade starts from the same number
    // for each handle, so that two handles of one trial don't differ by it. The caller destroys
    // the handle.
    MIPHandle create(Use use) {
        const bool isMerge = record.effect == kEffectMergePicture || record.effect == kEffectMergeColor;
        const MBITMAP bitmap = {color, size.width, size.height, {}, {}},
                      mask = {kColorGray8, size.width, size.height, {}, {}};
        // The effect is taken from a copy, so the trial's own record stays as it is for the next
        // handle.
        SampleRecord copy = record;
        MIPEffect effect = copy.given();
        const MIPEffectList list = {&effect, 1, mode};
        MIPHandle handle = nullptr;
        handlesMade = 1000;
        chooseUse(use);
        MIPCreateMerge(&bitmap, &bitmap, hasPicture ? &bitmap : nullptr, isMerge && hasMask ? &mask : nullptr, &list,
                       &handle);
        chooseUse(Use::Usual);
        return handle;
    }

    // On the first layout from this one backwards that has a body. Null where none has.
    MIPHandle createGenerated() {
        // The layout that is found stays in the trial, and a fixed handle created afterwards
        // therefore gets the same one. From entry 0 the search goes on at the last entry, and it
        // ends after one round. Handles without a body are destroyed on the way.
        size_t place = static_cast<size_t>(std::ranges::find(kColors, color) - kColors);
        for (size_t i = 0; i < std::size(kColors); ++i) {
            MIPHandle const handle = create(Use::Always);
            if (handle && handle->run(0).stage.routines.body) return handle;
            MIPDestroy(handle);
            place = (place ? place : std::size(kColors)) - 1;
            color = kColors[place];
        }
        return nullptr;
    }

    struct Outcome {
        std::unique_ptr<PlacedPicture> picture;
        std::vector<Result> answers;
        // Compares the pictures themselves, not the pointers to them, and the answers band by
        // band.
        bool operator==(const Outcome& other) const { return *picture == *other.picture && answers == other.answers; }
    };
    // The pictures are made anew from the same seeds in each run, so two handles start from equal
    // input. In place, the picture that is written has the source's seed and is read as well.
    Outcome run(MIPHandle handle) const {
        const PlacedPicture source(color, size, memory, seed), second(color, size, memory, seed + 1),
            mask(kColorGray8, size, memory, seed + 2);
        auto made = std::make_unique<PlacedPicture>(color, size, memory, isInPlace ? seed : seed + 3);
        std::vector<Result> answers;
        int32_t next = area.top;  // line to write: effects with a window hold some back
        // The last band is cut to what is left: 16 rows in sevens are 0 to 7, 7 to 14 and 14 to
        // 16.
        for (int32_t top = area.top; top < area.bottom; top += std::min(lines, area.bottom - top)) {
            MIPMergeRect rect = {area.left, top, area.right, std::min(lines, area.bottom - top) + top, x, y, x, y};
            const MIPPlanes to = made->at(area.left, next), from = (isInPlace ? *made : source).at(area.left, top),
                            picture = second.at(area.left - x, top - y), weights = mask.at(area.left - x, top - y);
            answers.push_back(MIPMerge(handle, &to, &from, &picture, &weights, &rect));
            // MIPMerge got the rectangle by pointer, and its height is read again here, after the
            // call. Where the call has made it lower, the next band is written further up than it
            // is read.
            next += rect.bottom - rect.top;
        }
        return {std::move(made), answers};
    }
};

std::ostream& operator<<(std::ostream& out, const Trial& trial) {
    return out << "seed " << trial.seed << std::hex << ", effect " << trial.record.effect << ", colour " << trial.color
               << std::dec << ", " << trial.size.width << " x " << trial.size.height << ", area " << trial.area.left
               << ' ' << trial.area.top << ' ' << trial.area.right << ' ' << trial.area.bottom << ", lines "
               << trial.lines << (trial.isInPlace ? ", in place" : "") << (trial.hasMask ? ", masked" : "")
               << ", second at " << trial.x << ' ' << trial.y << ", mode " << trial.mode << ", aligned "
               << trial.memory.isAligned;
}

// The effects of each body in the list.
std::vector<std::set<uint32_t>> effectsOfBodies() {
    std::vector<std::set<uint32_t>> effects(allBodies().size());
    effects[0].insert(kEffectMergePicture);  // needs a second picture to be made
    for (const SampleRecord& record : sampleRecords({9, 9}))
        for (const uint32_t color : kColors) {
            MIPHandle handle = nullptr;
            create(record, color, {9, 9}, &handle);
            // The difference of the pointers is an index only because bodyFor answers with an
            // element of allBodies() itself.
            if (const Body* const body = handle ? bodyFor(handle->run(0).stage) : nullptr)
                effects[static_cast<size_t>(body - allBodies().data())].insert(record.effect);
            MIPDestroy(handle);
        }
    return effects;
}

// Sample records of these effects, for pictures of one size. One body after the other has its turn.
std::vector<SampleRecord> recordsFor(uint32_t seed) {
    // Kept between calls: the effects are found once, and the sample records once for each size,
    // because they depend on it. The list returned must not be empty, since Trial takes a
    // remainder by its length.
    static const std::vector<std::set<uint32_t>> effects = effectsOfBodies();
    static std::map<std::pair<int32_t, int32_t>, std::vector<SampleRecord>> all;
    const Size size = Trial::sizeFor(seed);
    std::vector<SampleRecord>& records = all[{size.width, size.height}];
    if (records.empty()) records = sampleRecords(size);
    std::vector<SampleRecord> wanted;
    std::ranges::copy_if(records, std::back_inserter(wanted), [&](const SampleRecord& record) {
        // The body changes after 60 seeds, when all sizes have had their turn: seeds 0 to 59
        // belong to the first, 60 to 119 to the second.
        return effects[seed / 60 % effects.size()].contains(record.effect);
    });
    return wanted;
}

int trials(int usual) {
    // Text that is no number counts as 0. Then no trial runs, and the counts at the end of the
    // tests fail.
    const char* const count = std::getenv("ZEL_MUTATIONS");
    return count ? std::atoi(count) : usual;
}

}  // namespace

// Also where generated code can't run: both passes must count alike, whatever the record holds.
TEST(Generated, IsWrittenForEveryRecord) {
    std::map<const Body*, int> written;
    for (int i = 0; i < trials(3000); ++i) {
        const auto seed = static_cast<uint32_t>(i);
        Trial trial(recordsFor(seed), seed);
        MIPHandle const handle = trial.create(Use::Never);
        if (!handle) continue;
        Stage& stage = handle->run(0).stage;
        // A record that canCompile refuses is passed over, but one that it accepts must compile.
        // The counts below keep refusals from hiding a body altogether.
        if (canCompile(stage)) {
            EXPECT_EQ(compile(stage, trial.mode), kOk) << trial;
            ++written[stage.routines.body];
        }
        MIPDestroy(handle);
    }
    for (const Body& body : allBodies()) EXPECT_GT(written[&body], 0) << body.name;
}

#ifdef __arm__

// Calls a routine with numbers in the registers that are the caller's, and tells what became of them: r4 to r11, d8 to
// d15, and the stack pointer before and after.
extern "C" void callWatched(const Call* call, void* entry, uint32_t (&after)[26]);
// Saving r3 as well keeps the stack at a multiple of eight bytes: 40, 64 and 8 make 112. The call
// itself stays in r0 for the routine. Since the routine may change r2, the address of the results
// is taken from the stack again afterwards. The stack pointer goes to word 24 before the call and
// to word 25 after it.
asm(R"(
    .pushsection .text
    .syntax unified
    .arm
    .align 2
    .type callWatched, %function
callWatched:
    push {r3-r11, lr}
    vpush {d8-d15}
    push {r2, r3}
    mov r3, r1
    str sp, [r2, #96]
    mov r4, #4
    mov r5, #5
    mov r6, #6
    mov r7, #7
    mov r8, #8
    mov r9, #9
    mov r10, #10
    mov r11, #11
    vmov d8, r8, r4
    vmov d9, r9, r4
    vmov d10, r10, r4
    vmov d11, r11, r4
    vmov d12, r4, r5
    vmov d13, r5, r5
    vmov d14, r6, r5
    vmov d15, r7, r5
    blx r3
    mov r12, sp
    ldr r2, [sp]
    str r12, [r2, #100]
    stmia r2!, {r4-r11}
    vstmia r2, {d8-d15}
    add sp, sp, #8
    vpop {d8-d15}
    pop {r3-r11, pc}
    .popsection
)");

// A routine receives nothing but the call, so the real entries have to wait here. There is one
// pair of them, so only the handle watched last can be run.
void* watched[2];
template <int form>
void watch(const Call* call) {
    // In the order in which callWatched stores them: r4 to r11, then d8 to d15 with the lower word
    // first, so that 8, 4 is d8.
    constexpr uint32_t kBefore[] = {4, 5, 6, 7, 8, 9, 10, 11, 8, 4, 9, 4, 10, 4, 11, 4, 4, 5, 5, 5, 6, 5, 7, 5};
    uint32_t after[26];
    callWatched(call, watched[form], after);
    EXPECT_TRUE(std::equal(std::begin(kBefore), std::end(kBefore), after) && after[24] == after[25]) << "registers";
}
// Has to come before the handle's first run. The real entries are saved before they are replaced,
// and a missing entry for blocks stays null, so that it still reads as missing.
void watchRegisters(Routines& routines) {
    watched[0] = routines.pixels.entry;
    watched[1] = routines.blocks.entry;
    routines.pixels.entry = reinterpret_cast<void*>(watch<0>);
    if (watched[1]) routines.blocks.entry = reinterpret_cast<void*>(watch<1>);
}

TEST(Generated, WritesTheBytesOfTheFixedCode) {
    std::map<std::pair<const Body*, bool>, uint32_t> singles, blocks;  // by whether the pixels are RGB
    for (int i = 0; i < trials(6000); ++i) {
        const auto seed = static_cast<uint32_t>(i);
        Trial trial(recordsFor(seed), seed);
        MIPHandle const generated = trial.createGenerated();
        if (!generated) continue;
        Routines& routines = generated->run(0).stage.routines;
        watchRegisters(routines);
        // Made after the generated handle, because the search for a body may have changed the
        // trial's layout.
        MIPHandle const fixed = trial.create(Use::Never);
        ASSERT_TRUE(trial.run(generated) == trial.run(fixed)) << trial;
        MIPDestroy(fixed);
        // The counts are read before the handle is destroyed, because they lie inside it.
        const auto key = std::pair(routines.body, isRgb(generated->layout));
        singles[key] += routines.pixels.runs;
        blocks[key] += routines.blocks.runs;
        MIPDestroy(generated);
    }
    for (const Body& body : allBodies()) {
        EXPECT_GT(singles[std::pair(&body, true)] + singles[std::pair(&body, false)], 0u) << body.name;
        for (const Blocks kind : {Blocks::OfRgb, Blocks::OfPlanes}) {
            // Blocks must have run for exactly the kinds that the body names: a kind that never
            // ran fails, and so does one that ran without being named.
            const bool isWanted = body.blocks == kind || body.blocks == Blocks::OfAll;
            EXPECT_EQ(blocks[std::pair(&body, kind == Blocks::OfRgb)] > 0, isWanted)
                << body.name << (kind == Blocks::OfRgb ? " in blocks of colours" : " in blocks of samples");
        }
    }
}

#endif

}  // namespace effects::arm
