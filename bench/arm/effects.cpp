// What generated loops of photo effects cost beside the fixed code of the same build: instructions for each pixel,
// counted under the emulator by counter.cpp, and the time that they take there. Vector instructions count as one, but
// the emulator takes long for them.

#include "imagelib/effects/arm/arm.h"

#include <fcntl.h>

#include <cstdio>
#include <set>

#include "bench/arm/counters.h"
#include "bench/measure.h"
#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/test_effects.h"

namespace effects {

namespace {

constexpr Size kSize = {1000, 750};
volatile uint64_t* counter;

struct Cost {
    double instructions, milliseconds;
};

template <class Work>
Cost measure(const Work& work) {
    work();  // translates the code
    const uint64_t before = *counter;
    const double time = milliseconds(work);
    return {static_cast<double>(*counter - before), time};
}

MIPHandle create(SampleRecord record, uint32_t color, bool hasMask, arm::Use use) {
    const MBITMAP bitmap = {color, kSize.width, kSize.height, {}, {}},
                  mask = {kColorGray8, kSize.width, kSize.height, {}, {}};
    MIPEffect effect = record.given();
    const MIPEffectList list = {&effect, 1, 3};
    MIPHandle handle = nullptr;
    arm::chooseUse(use);
    MIPCreateMerge(&bitmap, &bitmap, record.effect == kEffectMergePicture ? &bitmap : nullptr,
                   hasMask ? &mask : nullptr, &list, &handle);
    return handle;
}

void compare(const SampleRecord& record, uint32_t color, bool hasMask,
             std::set<std::pair<const void*, uint32_t>>& seen) {
    MIPHandle const generated = create(record, color, hasMask, arm::Use::Always);
    const arm::Body* const body = generated ? generated->run(0).stage.routines.body : nullptr;
    if (body && (hasMask || seen.insert({body, color}).second)) {
        MIPHandle const fixed = create(record, color, hasMask, arm::Use::Never);
        const PaddedBitmap to(color, kSize.width, kSize.height), from(color, kSize.width, kSize.height, 2),
            mask(kColorGray8, kSize.width, kSize.height, 3);
        const MIPPlanes target = planesAt(to, 0, 0), source = planesAt(from, 0, 0), weights = planesAt(mask, 0, 0);
        const auto run = [&](MIPHandle handle) {
            return measure([&] { MIPMerge(handle, &target, &source, &source, &weights, nullptr); });
        };
        const Cost ours = run(generated), theirs = run(fixed);
        char name[64];
        std::snprintf(name, sizeof name, "%s, %x%s", body->name, color, hasMask ? ", under a mask" : "");
        constexpr double kPixels = 1.0 * kSize.width * kSize.height;
        const Stage& stage = fixed->run(0).stage;
        const bool isLimited = stage.effect->isMerge || stage.lookup || record.effect == kEffectGray;
        report(name, "fixed code", {ours.instructions / kPixels, theirs.instructions / kPixels, "/px"}, kNoLimit);
        report(name, "fixed code", {ours.milliseconds, theirs.milliseconds}, isLimited ? 1 : kNoLimit);
        MIPDestroy(fixed);
    }
    MIPDestroy(generated);
}

void compareAll() {
    std::set<std::pair<const void*, uint32_t>> seen;
    const std::vector<SampleRecord> records = sampleRecords(kSize);
    for (const uint32_t color : {kColorBgr24, kColorRgb565, kColorYuvPlanar22}) {
        for (const SampleRecord& record : records) compare(record, color, false, seen);
        compare(records[0], color, true, seen);  // a merge under a mask
    }
    constexpr int kTimes = 1000;
    const auto make = [&](arm::Use use) {
        return measure([&] {
            for (int i = 0; i < kTimes; ++i) MIPDestroy(create(records[0], kColorBgr24, false, use));
        });
    };
    report("making and destroying 1,000 merge handles", "fixed code",
           {make(arm::Use::Usual).milliseconds, make(arm::Use::Never).milliseconds}, kNoLimit);
}

}  // namespace

}  // namespace effects

int main(int count, char** arguments) {
    effects::counter = mapCounters(count > 1 ? open(arguments[1], O_RDWR) : -1);
    if (!effects::counter) return 1;
    effects::compareAll();
}
