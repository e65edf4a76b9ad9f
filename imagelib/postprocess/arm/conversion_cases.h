/*
 * Builds a list of conversions in which any two values of two different traits occur together.
 * conversionCases walks through the pairs, and for one that has not met yet it fixes those two
 * values and lets complete() fill the other traits. Meetings records the pairs covered so far and
 * so steers the filling. A choice holds only indices into the tables below, which spellOut turns
 * into sizes, parameters and rectangles. Nothing is random, so the cases and their order are the
 * same in each run.
 */
#pragma once

#include <array>
#include <cstdint>
#include <iterator>
#include <vector>

#include "imagelib/pixels/color_id.h"
#include "imagelib/postprocess/mpp.h"

// Conversions of all kinds. A case chooses one value of every trait. Every source meets every destination, and any two
// values of any two traits meet in some case.

namespace arm {

// Tests fill this by position, so the order of the members matters.
struct ConversionCase {
    uint32_t from, to;
    int32_t sourceWidth, sourceHeight, width, height;
    MPPParam param;
    __tag_rect area;  // inside the destination
};

namespace cases {

inline constexpr uint32_t kIds[] = {
    // Palettes are sources only and stand first.
    kColorIndex1,
    kColorIndex4,
    kColorIndex8,  //
    kColorRgb444,
    kColorBgr555,
    kColorRgb565,
    kColorBgr565,
    kColorRgb666,
    kColorBgr24,
    kColorRgb24,
    kColorBgrx32,
    kColorRgba32,
    kColorAbgr32,
    kColorArgb32,  //
    kColorGray8,
    kColorGray8 | 0x1000,  //
    kColorYuv422Code0,
    kColorYuv422Code1 | 0x1000,
    kColorYuv422Code2,
    kColorYuv422Code3 | 0x2000,
    kColorYuv422Code4,
    kColorYuv422Code5,
    kColorYuv422Code6 | 0x3000,
    kColorYuv422Code7,  //
    kColorYuv444Code0,
    kColorYuv444Code2 | 0x2000,
    kColorYuv444Code4,
    kColorYuv444Code6 | 0x1000,
    kColorYuvPlanar11 | 0x1000,
    kColorYuvPlanar12 | 0x3000,
    kColorYuvPlanar21,
    kColorYuvPlanar22,
    kColorYuvPlanar22 | 0x1000,
    kColorYvuPlanar11,
    kColorYvuPlanar12,
    kColorYvuPlanar21 | 0x1000,
    kColorYvuPlanar22,
    kColorYuvPlanar14,
    kColorYuvPlanar31 | 0x1000,
    kColorYuvPlanar41,  //
    kColorNv21,
    kColorNv12 | 0x1000,
    0x70000004,
    0x70001005,
    0x70000008,
    0x70002009};
// A destination's index counts from behind the palettes: choice 0 of To is kIds[3], kColorRgb444.
inline constexpr int kPalettes = 3;

struct Sizes {
    int32_t sourceWidth, sourceHeight, width, height;
};
// Sizes before rotation. They include equal sizes, exact and uneven scaling, scaling of one side
// only, and a single pixel as source or destination.
inline constexpr Sizes kSizes[] = {{40, 28, 40, 28},  {20, 14, 40, 28}, {27, 19, 40, 28}, {60, 42, 40, 28},
                                   {120, 84, 40, 28}, {53, 31, 39, 27}, {1, 1, 40, 28},   {40, 56, 40, 28},
                                   {31, 28, 40, 28},  {33, 21, 1, 1}};
inline constexpr int32_t kStageModes[] = {1, 2, 3, 4, 256};
inline constexpr int32_t kCpuLevels[] = {0, 2, 3, 4, 5};
// Brightness, contrast, saturation.
inline constexpr int32_t kAdjustments[][3] = {{0, 0, 0}, {25, 0, 0}, {-10, 30, -40}, {0, -128, 0}, {60, 128, 100}};
inline constexpr int32_t kOrigins[][4] = {{0, 0, 0, 0}, {3, -2, 0, 0}, {0, 0, -5, 7}, {-8, 4, 4, -4}};

// The order is that of kValues and also the order in which complete() fills the traits. kTraits
// stands last and is their number.
enum Trait { From, To, Size, Rotate, Resample, StageMode, CpuLevel, Dither, Area, Adjust, Origin, Clip, Fit, kTraits };
inline constexpr int kValues[kTraits] = {std::size(kIds),
                                         std::size(kIds) - kPalettes,
                                         std::size(kSizes),
                                         8,
                                         3,
                                         std::size(kStageModes),
                                         std::size(kCpuLevels),
                                         2,
                                         3,
                                         std::size(kAdjustments),
                                         std::size(kOrigins),
                                         3,
                                         4};
// Must be at least the largest number in kValues, otherwise the indices of Meetings overlap. The
// longest list, kIds, has 46.
inline constexpr int kMostValues = 64;

using Choice = std::array<int, kTraits>;

// Remembers which values have met.
class Meetings {
public:
    Meetings() : m_met(kTraits * kMostValues * kTraits * kMostValues) {}

    // New ones that a value brings to the traits chosen so far.
    int gain(const Choice& choice, int trait, int value) const {
        // The trait itself and those still at -1 don't count, so the result is at most the number
        // of traits already chosen.
        int fresh = 0;
        for (int other = 0; other < kTraits; ++other)
            fresh += choice[other] >= 0 && other != trait && !m_met[index(trait, value, other, choice[other])];
        return fresh;
    }
    // Needs a complete choice, since -1 is no valid index. Both orders of a pair are marked, so
    // that gain() and met() may ask either way round.
    void add(const Choice& choice) {
        for (int a = 0; a < kTraits; ++a)
            for (int b = 0; b < kTraits; ++b) m_met[index(a, choice[a], b, choice[b])] = true;
    }
    bool met(int a, int x, int b, int y) const { return m_met[index(a, x, b, y)]; }

private:
    static size_t index(int a, int x, int b, int y) {
        // The four numbers are the digits of one index. Trait 1 with value 2 and trait 0 with
        // value 3 give ((64 + 2) * 13 + 0) * 64 + 3 = 54915.
        return ((static_cast<size_t>(a) * kMostValues + x) * kTraits + b) * kMostValues + y;
    }
    std::vector<bool> m_met;
};

// Greedy: trait by trait, it takes the value that adds the most new pairs to what is already
// chosen. Values that are set on entry stay, so the pair that the caller opened is covered
// afterwards.
inline void complete(Choice choice, Meetings& meetings, std::vector<Choice>& all) {
    for (int trait = 0; trait < kTraits; ++trait) {
        if (choice[trait] >= 0) continue;
        // Starting elsewhere each time spreads the values where nothing new can be won.
        const int count = kValues[trait], start = static_cast<int>(all.size() * 7 / (trait + 1)) % count;
        // Starting at -1 lets the first value win even if its gain is 0. Among equals the earliest
        // from `start` stays.
        int best = -1, bestGain = -1;
        for (int i = 0; i < count; ++i) {
            const int value = (start + i) % count, gain = meetings.gain(choice, trait, value);
            if (gain > bestGain) best = value, bestGain = gain;
        }
        choice[trait] = best;
    }
    meetings.add(choice);
    all.push_back(choice);
}

inline ConversionCase spellOut(const Choice& choice) {
    ConversionCase made = {};
    made.from = kIds[choice[From]];
    made.to = kIds[choice[To] + kPalettes];
    const Sizes& sizes = kSizes[choice[Size]];
    made.width = sizes.width, made.height = sizes.height;
    // Odd rotations exchange the sides, so the second size gives a source of 14x20 for a
    // destination of 40x28.
    made.sourceWidth = choice[Rotate] & 1 ? sizes.sourceHeight : sizes.sourceWidth;
    made.sourceHeight = choice[Rotate] & 1 ? sizes.sourceWidth : sizes.sourceHeight;

    MPPParam& param = made.param;
    param.rotate = static_cast<uint32_t>(choice[Rotate]);
    param.resample = choice[Resample];
    param.stageMode = kStageModes[choice[StageMode]];
    param.cpuLevel = kCpuLevels[choice[CpuLevel]];
    param.dither = choice[Dither];
    const int32_t *adjustment = kAdjustments[choice[Adjust]], *origin = kOrigins[choice[Origin]];
    param.brightness = adjustment[0], param.contrast = adjustment[1], param.saturation = adjustment[2];
    param.srcOrgX = origin[0], param.srcOrgY = origin[1], param.dstOrgX = origin[2], param.dstOrgY = origin[3];
    param.fitFlags = static_cast<uint32_t>(choice[Fit]);
    param.alpha = 0x5A;
    const int32_t right = param.srcOrgX + made.sourceWidth, bottom = param.srcOrgY + made.sourceHeight;
    // Choice 0 leaves the clip all zero. 1 cuts off the left third and 2 the bottom quarter,
    // rounded down: 40 pixels lose 13, and 28 rows lose 7. A source of 1x1 loses nothing.
    if (choice[Clip] == 1) param.srcClip = {param.srcOrgX + made.sourceWidth / 3, param.srcOrgY, right, bottom};
    if (choice[Clip] == 2) param.srcClip = {param.srcOrgX, param.srcOrgY, right, bottom - made.sourceHeight / 4};

    const __tag_rect whole = {param.dstOrgX, param.dstOrgY, param.dstOrgX + made.width, param.dstOrgY + made.height};
    made.area = whole;
    // The insets would leave nothing of a single pixel, which therefore keeps its whole area. At
    // origin 0, 40x28 becomes 3, 5, 40, 26 or 8, 1, 33, 28.
    if (made.width > 1 && choice[Area] == 1) made.area = {whole.left + 3, whole.top + 5, whole.right, whole.bottom - 2};
    if (made.width > 1 && choice[Area] == 2) made.area = {whole.left + 8, whole.top + 1, whole.right - 7, whole.bottom};
    return made;
}

}  // namespace cases

inline std::vector<ConversionCase> conversionCases() {
    using namespace cases;
    Meetings meetings;
    std::vector<Choice> all;
    // -1 marks a trait that complete() still has to choose.
    const auto open = [](int a, int x, int b, int y) {
        Choice choice;
        choice.fill(-1);
        choice[a] = x, choice[b] = y;
        return choice;
    };
    // From and To come first, and one case can cover only one pair of them, so there are at least
    // 46 * 43 = 1978 cases. Most pairs of the other traits can be met along the way.
    for (int a = 0; a < kTraits; ++a)
        for (int b = a + 1; b < kTraits; ++b)
            for (int x = 0; x < kValues[a]; ++x)
                for (int y = 0; y < kValues[b]; ++y)
                    if (!meetings.met(a, x, b, y)) complete(open(a, x, b, y), meetings, all);
    std::vector<ConversionCase> made;
    for (const Choice& choice : all) made.push_back(spellOut(choice));
    return made;
}

}  // namespace arm
