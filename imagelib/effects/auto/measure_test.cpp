/*
 * Checks the levels that getLimLevel cuts from small histograms, and the clip table around the
 * entries where its values begin and stop rising.
 */
#include "imagelib/effects/auto/measure.h"

#include <gtest/gtest.h>

#include "imagelib/effects/auto/auto.h"

using namespace effects;

TEST(AutoMeasure, FindsLevelsOneBinInsideTheCut) {
    struct Case {
        const char* why;
        std::vector<int> filled;
        uint32_t count;
        double highShare, lowShare;
        Levels expected;
    };
    // Levels are written high first. With 1000 counts a share of 0.01 sets the limit to 10, so a
    // single filled bin exceeds it at once and the level lands one bin beyond it, at 99 and 101
    // for bin 100.
    const Case kCases[] = {
        {"all in one bin: the levels cross", {100}, 1000, 0.01, 0.01, {99, 101}},
        {"nothing counted", {}, 0, 0.01, 0.01, {255, 0}},
        {"the darkest bin is too much", {0}, 1000, 0, 0.01, {255, 1}},
        {"the brightest bin is too much", {255}, 1000, 0.01, 0, {254, 0}},
        {"nothing is cut", {3, 100}, 1000, 0, 0, {255, 0}},
        {"the last bin counts as none", {255}, 1000, 0, 0.01, {255, 0}},
    };
    for (const Case& c : kCases) {
        Bins bins = {};
        for (const int bin : c.filled) bins[bin] = c.count;
        const Levels levels = getLimLevel(bins, c.highShare, c.lowShare);
        EXPECT_EQ(levels.high, c.expected.high) << c.why;
        EXPECT_EQ(levels.low, c.expected.low) << c.why;
    }
}

TEST(AutoMeasure, LimitsByTable) {
    uint8_t table[768];
    Create_ClipTable(table);
    // Entries 256 and 511 stand for 0 and 255; those outside them check the limits.
    const std::pair<int, int> kEntries[] = {{0, 0}, {256, 0}, {257, 1}, {510, 254}, {511, 255}, {767, 255}};
    for (const auto& [entry, value] : kEntries) EXPECT_EQ(table[entry], value) << entry;
}
