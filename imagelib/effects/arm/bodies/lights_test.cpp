#ifdef __arm__

#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/arm/bodies/test_picture.h"
#include "imagelib/effects/test_effects.h"

namespace effects::arm {

// Circles so large that small pictures lie within them: the edge, or that of the core, runs through a part of the
// largest picture. Routines have 32 bits for what the fixed code does in 64.
TEST(Lights, AgreeFarFromTheCentre) {
    constexpr Size kLargest = {16384, 16384}, kPart = {21, 5};
    constexpr PlacedPicture::Memory kMemory = {GuardedBlock::Behind, false, 0};
    std::mt19937 random(7);
    const auto below = [&](int32_t end) { return static_cast<int32_t>(random() % static_cast<uint32_t>(end)); };
    std::map<uint32_t, int> generated;
    for (int i = 0; i < 600; ++i) {
        const int32_t left = below(kLargest.width - kPart.width + 1), top = below(kLargest.height - kPart.height + 1);
        const int32_t x = below(kLargest.width), y = below(kLargest.height);
        const auto distance = static_cast<int32_t>(std::hypot(left - x, top - y));
        const MIPSpotParam spot = {distance * (1 + i % 2) + below(40), x, y};
        const SampleRecord records[] = {sample(kEffectSpotlight, spot), sample(kEffectFocalGray, spot), {kEffectGlow}};
        const SampleRecord& record = records[i % 3];

        const PlacedPicture from(kColorRgb24, kPart, kMemory, random());
        const auto run = [&](Use use) {
            auto to = std::make_unique<PlacedPicture>(kColorRgb24, kPart, kMemory, 1);
            MIPHandle handle = nullptr;
            chooseUse(use);
            EXPECT_EQ(create(record, kColorRgb24, kLargest, &handle), kOk);
            chooseUse(Use::Usual);
            if (!handle) return to;
            generated[record.effect] += handle->run(0).stage.routines.body != nullptr;
            const MIPPlanes planes = to->at(0, 0), source = from.at(0, 0);
            MIPMergeRect rect = {left, top, left + kPart.width, top + kPart.height, 0, 0, 0, 0};
            EXPECT_EQ(MIPMerge(handle, &planes, &source, nullptr, nullptr, &rect), kOk);
            MIPDestroy(handle);
            return to;
        };
        ASSERT_TRUE(*run(Use::Always) == *run(Use::Never))
            << std::hex << record.effect << std::dec << " at " << left << ' ' << top << ", circle of " << spot.radius
            << " around " << x << ' ' << y;
    }
    for (const uint32_t effect : {kEffectSpotlight, kEffectFocalGray, kEffectGlow})
        EXPECT_GT(generated[effect], 0) << std::hex << effect;
}

}  // namespace effects::arm

#endif
