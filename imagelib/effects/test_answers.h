/*
 * Compares what effects answer with a table of expected answers. expectAnswers finds a sample
 * record for each case, tries it on a list of colour formats, where it expects kOk or
 * kUnsupported, and then asks MIPIsSupport and MIPIsSameInOutArea about the effect.
 */
#pragma once

#include <gtest/gtest.h>

#include "imagelib/effects/test_effects.h"

// Which layouts an effect takes, and what hosts are told about it. The two differ: hosts have always heard "no" for
// many effects that work. What an effect knows in 24 bits, it takes in any packed colours.
struct Answers {
    // One bit per group of formats, so that a case can join them with |. Planar 4:2:0 has a bit of
    // its own for full range, while NV21 shares one for both ranges.
    enum Layouts : uint32_t {
        k24 = 1,
        k32 = 2,
        k565 = 4,
        kOtherRgb = 8,
        kGray = 16,
        k420 = 32,
        kJpeg420 = 64,
        k444 = 128,
        k422 = 256,
        kOtherYuv = k444 | k422,
        kNv21 = 512,
        kBgr565 = 1024,
        kRgb = k24 | k32 | k565 | kBgr565 | kOtherRgb,
        kYuv = k420 | kJpeg420 | kOtherYuv | kNv21,
        kAll = kRgb | kGray | kYuv,
    };
    uint32_t effect, layouts;
    bool forRgb, forYuv, forGray, keepsArea;
};

inline void expectAnswers(std::span<const Answers> cases) {
    constexpr struct {
        uint32_t color;
        Answers::Layouts layout;
    } kColors[] = {{kColorBgr24, Answers::k24},
                   {kColorRgb24, Answers::k24},
                   {kColorBgra32, Answers::k32},
                   {kColorRgba32, Answers::k32},
                   {kColorRgb565, Answers::k565},
                   {kColorBgr565, Answers::kBgr565},
                   {kColorRgb555, Answers::kOtherRgb},
                   {kColorAbgr32, Answers::kOtherRgb},
                   {kColorGray8, Answers::kGray},
                   {kColorYuvPlanar22, Answers::k420},
                   {kColorYuvPlanar22 | kYuvBt601Full, Answers::kJpeg420},
                   {kColorYuvPlanar11, Answers::k444},
                   {kColorYuvPlanar21, Answers::k422},
                   {kColorNv21, Answers::kNv21},
                   {kColorNv21 | kYuvBt601Full, Answers::kNv21}};
    const std::vector<SampleRecord> records = sampleRecords({9, 9});
    for (const Answers& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.effect);
        // Takes the first record of the effect. Its settings must be valid, since kBadArgument
        // would match neither expected answer.
        const auto found = std::find_if(records.begin(), records.end(),
                                        [&](const SampleRecord& record) { return record.effect == c.effect; });
        // A missing sample ends the whole function, so the cases after it are not tried.
        ASSERT_NE(found, records.end());
        // k24 brings in the other packed formats. A case without it has to name each one that it
        // takes.
        const uint32_t layouts = c.layouts & Answers::k24 ? c.layouts | Answers::kRgb : c.layouts;
        for (const auto& [color, layout] : kColors)
            EXPECT_EQ(answerTo(*found, color), layouts & layout ? kOk : kUnsupported) << "colour " << std::hex << color;
        // One format stands for its whole group in these three questions.
        EXPECT_EQ(MIPIsSupport(kColorRgb24, c.effect), c.forRgb);
        EXPECT_EQ(MIPIsSupport(kColorYuvPlanar22, c.effect), c.forYuv);
        EXPECT_EQ(MIPIsSupport(kColorGray8, c.effect), c.forGray);
        EXPECT_EQ(MIPIsSameInOutArea(c.effect), c.keepsArea);
    }
}
