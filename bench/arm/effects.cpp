// Photo effects on 32-bit ARM can run on the fixed code or on a loop that is generated for the handle. This counts what
// each takes under the emulator, by counter.cpp: instructions for each pixel. What the engine has chosen comes first,
// and must not be the slower one.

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
// The plugin adds to this number while the program runs, through the file that both map. The
// compiler sees no write to it, so without volatile it could reuse the first reading and find a
// difference of zero.
volatile uint64_t* counter;

// The first run translates the code and finds its functions.
template <class Work>
double instructions(const Work& work) {
    work();
    // Read only after the first run, so that what that run costs once is not counted.
    const uint64_t before = *counter;
    work();
    return static_cast<double>(*counter - before);
}

// Makes a handle for one effect under the given choice of code. The bitmaps carry colour and size
// but no planes, so one description serves as source and target alike.
MIPHandle create(SampleRecord record, uint32_t color, bool hasMask, arm::Use use) {
    const MBITMAP bitmap = {color, kSize.width, kSize.height, {}, {}},
                  mask = {kColorGray8, kSize.width, kSize.height, {}, {}};
    MIPEffect effect = record.given();
    const MIPEffectList list = {&effect, 1, 3};
    MIPHandle handle = nullptr;
    // The choice is not an argument of the creation but a setting of the engine, so it has to be
    // made first.
    arm::chooseUse(use);
    MIPCreateMerge(&bitmap, &bitmap, record.effect == kEffectMergePicture ? &bitmap : nullptr,
                   hasMask ? &mask : nullptr, &list, &handle);
    return handle;
}

// Null when there is no handle, or when its first stage has no generated loop.
const arm::Body* bodyOf(MIPHandle handle) { return handle ? handle->run(0).stage.routines.body : nullptr; }

// Asks for a generated loop first. Where the engine has none for this effect and colour there is
// nothing to compare, and only that first handle is made and destroyed.
void compare(const SampleRecord& record, uint32_t color, bool hasMask,
             std::set<std::pair<const void*, uint32_t>>& seen) {
    MIPHandle const generated = create(record, color, hasMask, arm::Use::Always);
    const arm::Body* const body = bodyOf(generated);
    // Effects that share a body are measured once for each colour. A mask passes by the set, so
    // the merge under a mask still runs although the plain merge has already entered the same body
    // and colour.
    if (body && (hasMask || seen.insert({body, color}).second)) {
        MIPHandle const fixed = create(record, color, hasMask, arm::Use::Never),
                        usual = create(record, color, hasMask, arm::Use::Usual);
        const PaddedBitmap to(color, kSize.width, kSize.height), from(color, kSize.width, kSize.height, 2),
            mask(kColorGray8, kSize.width, kSize.height, 3);
        const MIPPlanes target = planesAt(to, 0, 0), source = planesAt(from, 0, 0), weights = planesAt(mask, 0, 0);
        // Counts one merge of 750,000 pixels: 1,500,000 instructions are 2 for each pixel.
        const auto run = [&](MIPHandle handle) {
            return instructions([&] { MIPMerge(handle, &target, &source, &source, &weights, nullptr); }) /
                   (kSize.width * kSize.height);
        };
        char name[64];
        std::snprintf(name, sizeof name, "%s, %x%s", body->name, color, hasMask ? ", under a mask" : "");
        // A body in the usual handle means that the engine chose the generated loop, so its count
        // goes first; otherwise that of the fixed code does.
        if (bodyOf(usual))
            report(name, "fixed code", {run(generated), run(fixed), "/px"}, 1);
        else
            report(name, "generated loop", {run(fixed), run(generated), "/px"}, 1);
        MIPDestroy(usual);
        MIPDestroy(fixed);
    }
    MIPDestroy(generated);
}

void compareAll() {
    std::set<std::pair<const void*, uint32_t>> seen;
    const std::vector<SampleRecord> records = sampleRecords(kSize);
    for (const uint32_t color : {kColorBgr24, kColorBgra32, kColorArgb32, kColorRgb565, kColorRgb555, kColorGray8,
                                 kColorYuvPlanar11, kColorYuvPlanar22, kColorNv21}) {
        for (const SampleRecord& record : records) compare(record, color, false, seen);
        compare(records[0], color, true, seen);  // a merge under a mask
    }
    // Counts the creation and the destruction together, without a merge: 12,000 instructions are
    // reported as 12.
    const auto make = [&](arm::Use use) {
        return instructions([&] { MIPDestroy(create(records[0], kColorBgr24, false, use)); }) / 1000;
    };
    report("making a merge handle, in thousands", "generated loop", {make(arm::Use::Usual), make(arm::Use::Always), ""},
           1);
}

}  // namespace

}  // namespace effects

int main(int count, char** arguments) {
    // The argument must be the same file as the plugin's. Without one, or if it does not open, the
    // descriptor is -1, mapping gives null and the program ends with 1.
    effects::counter = mapCounters(count > 1 ? open(arguments[1], O_RDWR) : -1);
    if (!effects::counter) return 1;
    effects::compareAll();
}
