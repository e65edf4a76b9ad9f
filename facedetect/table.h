#pragma once

// The format of the trained tables in model/. All numbers are 32-bit and little-endian, and count in pixels of the
// 20 x 20 window; a table is 4-byte aligned. It starts with a tag that nobody reads, the number of stages, and the
// window's width and height. The stages follow back to back.
//
// Full stage:   feature count, a count for each kind 1 to 11, threshold; the features by kind: whole box, part box, for
//               kind 5 a third box whose corner is the centre point, lower end of the range, bin scale; then votes.
//               Those of kinds 1 and 5 come first, and a mirror has only them.
// Sparse stage: feature count, threshold, counts of features with 2, 4, 6 and 8 granules; a 16-bit code for each
//               granule; then, in a base table alone, Bins for each feature, and votes.
//
// A mirror is its base reflected left to right, and takes from it what it lacks.

#include <cstdint>

namespace facedetect {

inline constexpr int kWindow = 20;
inline constexpr int kBins = 48;
inline constexpr int kKinds = 11;
inline constexpr int kScales = 5;  // 1.2^4 down to 1

inline constexpr int kTableHeaderWords = 4;
inline constexpr int kFullStageWords = 2 + kKinds;
inline constexpr int kSparseStageWords = 6;

inline constexpr int kGranuleSizes = 4;  // features with 2, 4, 6 and 8 granules
inline constexpr int kGranuleLevels = 4;

// How the value of a feature falls into a bin: see binOf.
struct Bins {
    int32_t offset;  // 8192 less the lower end of the range
    int32_t scale;
};

struct Votes {
    int16_t of[kBins];
};
static_assert(sizeof(Bins) == 8 && sizeof(Votes) == 96);

struct Box {
    uint8_t x, y, width, height;
};

// What a full feature measures: see featureValue.
enum FeatureKind : uint8_t {
    kHalvesAcross = 1,
    kHalvesDown,
    kMiddleAcross,
    kMiddleDown,
    kCheckerboard,
    kTwoAlike,
    kTwoTouching,
    kThirdAcross,
    kThirdDown,
    kQuarterAcross,
    kQuarterDown,
};

// Votes of these kinds are a mirror's own, since their value changes its sign.
constexpr bool turnsSignInMirror(int kind) { return kind == kHalvesAcross || kind == kCheckerboard; }

struct FullFeature {
    FeatureKind kind;
    Box whole, part;
    uint8_t centreX, centreY;  // kCheckerboard alone
};

// The mean of a square of 2^level pixels.
struct Granule {
    uint8_t x, y, level;
    constexpr int size() const { return 1 << level; }
};

constexpr uint16_t codeOf(Granule granule) {
    return static_cast<uint16_t>(granule.x | granule.y << 5 | granule.level << 10);
}
constexpr Granule granuleOf(uint16_t code) {
    return {static_cast<uint8_t>(code & 31), static_cast<uint8_t>(code >> 5 & 31), static_cast<uint8_t>(code >> 10)};
}

}  // namespace facedetect
