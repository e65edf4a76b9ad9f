/*
 * Judges windows by cascades of stages over narrow integral images or byte means. A window's
 * inverse deviation has to be there first: ComputeInvVar_FD, ComputeInvVar_FT and
 * gvrt_ComputeSparseInvVar write it into the window, and the classifiers read it from there.
 * runStages then asks for the sum of one stage after another until one fails. The byte cascade
 * also needs gvrt_InitialSparseCascade, which packs its offsets, while the functions for a single
 * position work out the deviation themselves.
 */
#include "facedetect/kit/short_cascade.h"

#include <algorithm>

#include "facedetect/roots.h"
#include "facedetect/stage_sum.h"

using namespace facedetect;

namespace {

constexpr int32_t kInnerPixels = 18 * 18;

template <int rotation, int shift>
int32_t shortStageSum(const FullStage* stage, const uint32_t* packed, int32_t inverseDeviation,
                      const uint16_t* window) {
    constexpr WindowScale kScale = windowScale(1);
    constexpr Turn kTurn = {rotation, kWindow, 1 << shift};
    int32_t record[6] = {};
    const auto recordOf = [&](int kind, int32_t feature) {
        // This kind is worked out from the feature itself each time; the others come from their
        // packed word. Both fill the same record, so a result holds only until the next call.
        if (kind == kTwoTouching) {
            writeRecord(kind, place(stage->features[feature], kScale), kTurn, record);
            return record;
        }
        const uint32_t word = packed[feature];
        const auto bits = [word](int from) { return static_cast<int32_t>(word >> from & 31); };
        // Fields have five bits: 0 and 10 start x and y of the first corner, 5 and 15 those of the
        // second, 20 and 25 the two extents. With shift 8, x = 3 and y = 2 give 3 + 512 = 515.
        record[0] = bits(0) + (bits(10) << shift);
        record[1] = bits(20) * kTurn.right();
        record[2] = bits(25) * kTurn.down();
        record[3] = bits(5) + (bits(15) << shift);
        return record;
    };
    const auto sumOf = [window](int32_t corner, int32_t across, int32_t down) -> int32_t {
        // The elements wrap at 65536, and the cast takes the difference back: 464 - 65000 = -64536
        // becomes 1000. The true sum has to fit 16 signed bits.
        return static_cast<int16_t>(
            rectangleSum([window](int32_t offset) { return window[offset]; }, corner, across, down));
    };
    return sumOfStage(*stage, kTurn.sign() * inverseDeviation, recordOf, sumOf);
}

// `sumOf` answers the votes of a stage.
template <class Stage, class Sum>
int32_t runStages(const Stage* stages, int32_t stageCount, int32_t startStage, int32_t* score, const Sum& sumOf) {
    int32_t total = 0, answer = 1;
    for (int32_t i = startStage; i < stageCount; ++i) {
        const int32_t margin = sumOf(stages[i]) - stages[i].threshold;
        if (margin < 1) {
            // A failure at stage 3 gives -3 and one at stage 0 gives 0; passing gives 1, also when
            // no stage is left to run.
            answer = -i;
            break;
        }
        // Margins of 2048 and 5120 in two stages give 2 + 5 = 7 and a score of 7 / 2 = 3. The
        // divisor counts all stages, also those before startStage, and a failed run gets a score
        // as well.
        total += margin >> 10;
    }
    *score = total / std::max(stageCount, 1);
    return answer;
}

int32_t runShort(ZFShortStageSum* const (&stageSums)[4], const ZFFullCascade& cascade, const ZFWindow& window,
                 int32_t selector, int32_t rotation, int32_t* score, int32_t startStage) {
    const uint16_t* corner = cascade.shortSum.row<const uint16_t>(0) + window.position;
    return runStages(cascade.stages, cascade.stageCount, startStage, score, [&](const FullStage& stage) {
        // Rotations count from 1. The selector shifts only the choice of packed words: rotation 3
        // with selector 2 takes set (2 + 2) & 3 = 0, while the sum function stays that of rotation
        // 3.
        return stageSums[rotation - 1](&stage, stage.packed[(rotation - 1 + selector) & 3], window.inverseDeviation,
                                       corner);
    });
}

void computeShort(const ZFFullCascade& cascade, ZFWindow* windows, int32_t count, bool isPacked) {
    for (ZFWindow* window = windows; window < windows + count; ++window) {
        const int32_t position = window->position;
        const auto* sums = cascade.shortSum.row<const uint16_t>(0) + position;
        // A packed position is row * 256 + column, so 1290 is row 5, column 10, and the squares
        // may have a pitch of their own. Otherwise they must share the pitch of the sums, counted
        // in elements.
        const auto* squares = isPacked ? cascade.squares.row<const uint32_t>(position >> 8) + (position & 255)
                                       : cascade.squares.row<const uint32_t>(0) + position;
        window->inverseDeviation =
            inverseDeviation(kInnerPixels, cascade.shortSumCorners.sum(sums), cascade.squaresCorners.sum(squares));
    }
}

int32_t quickInverse(int32_t pixels, int32_t sum, uint32_t squares) {
    // This is the variance times the square of the pixel count: 3, 5, 5, 7 give 4 * 108 - 20 * 20
    // = 32. A flat window gives 0 and returns before the division.
    const int64_t spread = int64_t{pixels} * squares - int64_t{sum} * sum;
    if (spread <= 0) return 0;
    return (1 << 28) / zffastSqrt(static_cast<int32_t>(std::min<int64_t>(spread, INT32_MAX)));
}

template <class Inverse>
int32_t runAlone(const ZFSparseCascade& cascade, int32_t x, int32_t y, int32_t rotation, int32_t* score,
                 const Inverse& inverse) {
    const int32_t pitch = pitchOf<uint16_t>(cascade.shortSum);
    const ZFWindow window = {y * pitch + x,
                             inverse(cascade.areas[cascade.scaleCount - 1],
                                     cascade.shortSumCorners.sumOfHalves(cascade.shortSum.row<const uint16_t>(y) + x,
                                                                         cascade.height / 2 * pitch),
                                     cascade.squaresCorners.sum(cascade.squares.row<const uint32_t>(y) + x))};
    *score = 0;
    // A zero inverse ends here with answer 0 and score 0, without running the classifier.
    return window.inverseDeviation ? runSparseClassifier_32shift(&cascade, &window, rotation, score, 0) : 0;
}

}  // namespace

// These functions share one signature, so that the tables below can pick them by rotation. The
// digit before the suffix is the rotation, none meaning 1; the suffix is the shift, 8 for a pitch
// of 256 elements and 9 for 512.
int32_t zfComputeShortStageSum_8(const FullStage* stage, const uint32_t* packed, int32_t inverse,
                                 const uint16_t* window) {
    return shortStageSum<1, 8>(stage, packed, inverse, window);
}
int32_t zfComputeShortStageSum2_8(const FullStage* stage, const uint32_t* packed, int32_t inverse,
                                  const uint16_t* window) {
    return shortStageSum<2, 8>(stage, packed, inverse, window);
}
int32_t zfComputeShortStageSum3_8(const FullStage* stage, const uint32_t* packed, int32_t inverse,
                                  const uint16_t* window) {
    return shortStageSum<3, 8>(stage, packed, inverse, window);
}
int32_t zfComputeShortStageSum4_8(const FullStage* stage, const uint32_t* packed, int32_t inverse,
                                  const uint16_t* window) {
    return shortStageSum<4, 8>(stage, packed, inverse, window);
}

int32_t zfComputeShortStageSum_9(const FullStage* stage, const uint32_t* packed, int32_t inverse,
                                 const uint16_t* window) {
    return shortStageSum<1, 9>(stage, packed, inverse, window);
}
int32_t zfComputeShortStageSum2_9(const FullStage* stage, const uint32_t* packed, int32_t inverse,
                                  const uint16_t* window) {
    return shortStageSum<2, 9>(stage, packed, inverse, window);
}
int32_t zfComputeShortStageSum3_9(const FullStage* stage, const uint32_t* packed, int32_t inverse,
                                  const uint16_t* window) {
    return shortStageSum<3, 9>(stage, packed, inverse, window);
}
int32_t zfComputeShortStageSum4_9(const FullStage* stage, const uint32_t* packed, int32_t inverse,
                                  const uint16_t* window) {
    return shortStageSum<4, 9>(stage, packed, inverse, window);
}

// The table has to keep the order of rotations 1 to 4, as runShort indexes it by rotation - 1.
int32_t runClassifier_8(const ZFFullCascade* cascade, const ZFWindow* window, int32_t selector, int32_t rotation,
                        int32_t* score, int32_t startStage) {
    return runShort(
        {zfComputeShortStageSum_8, zfComputeShortStageSum2_8, zfComputeShortStageSum3_8, zfComputeShortStageSum4_8},
        *cascade, *window, selector, rotation, score, startStage);
}

int32_t runClassifier_9(const ZFFullCascade* cascade, const ZFWindow* window, int32_t selector, int32_t rotation,
                        int32_t* score, int32_t startStage) {
    return runShort(
        {zfComputeShortStageSum_9, zfComputeShortStageSum2_9, zfComputeShortStageSum3_9, zfComputeShortStageSum4_9},
        *cascade, *window, selector, rotation, score, startStage);
}

void ComputeInvVar_FD(const ZFFullCascade* cascade, ZFWindow* windows, int32_t count) {
    computeShort(*cascade, windows, count, false);
}

void ComputeInvVar_FT(const ZFFullCascade* cascade, ZFWindow* windows, int32_t count) {
    computeShort(*cascade, windows, count, true);
}

bool gvrt_InitialSparseCascade(ZFSparseCascade* cascade, ZFImage* sum, ZFImage* squares, ZFImage* shortSum,
                               const ZFImage* const first[kGranuleLevels],
                               const ZFImage* const second[kGranuleLevels]) {
    int32_t pairs = 0;
    for (int32_t i = 0; i < cascade->stageCount; ++i) pairs += cascade->stages[i].granuleCount / 2;
    // The store is kept for later calls. Four rotations each need one word for every two granules.
    if (!cascade->packedStore)
        cascade->packedStore =
            static_cast<uint32_t*>(gvrt_zfAlloc(size_t{4} * pairs * sizeof(uint32_t), cascade->memory));
    if (!cascade->packedStore) return false;
    // Both sets have one shape, so each word is a pair of the offsets that the long form has.
    zfInitialSparseCascade_32shift(cascade, sum, squares, shortSum, first);
    cascade->secondGranules = second[0]->data;
    uint32_t* packed = cascade->packedStore;
    for (int32_t i = 0; i < cascade->stageCount; ++i) {
        SparseStage& stage = cascade->stages[i];
        for (int rotation = 0; rotation < 4; ++rotation) {
            stage.packed[rotation] = packed;
            // Offsets 5 and 7 become 7 << 16 | 5 = 458757. The low half indexes the first set and
            // the high half the second, so each offset must lie in 0 to 65535.
            for (const int32_t* offset = stage.offsets[rotation]; offset < stage.offsets[rotation] + stage.granuleCount;
                 offset += 2)
                *packed++ = static_cast<uint32_t>(offset[0] & 0xFFFF) | static_cast<uint32_t>(offset[1]) << 16;
        }
    }
    return true;
}

int32_t zfComputeByteStageSum(const SparseStage* stage, const uint32_t* packed, int32_t inverseDeviation,
                              const uint8_t* first, const uint8_t* second) {
    int32_t sum = 0, feature = 0;
    for (int size = 0; size < kGranuleSizes; ++size) {
        // Features are ordered by size, with 2 granules in the first group, 4 in the next and so
        // on. feature runs on across the groups, so bins and votes have one index throughout.
        const int granules = 2 * (size + 1);
        for (int32_t end = feature + stage->sizeCounts[size]; feature < end; ++feature, packed += granules / 2) {
            int32_t value = 0;
            for (int i = 0; i < granules; ++i) {
                const uint32_t word = packed[i / 2];
                const int32_t mean = i % 2 ? second[word >> 16] : first[word & 0xFFFF];
                // The first half counts up, the second down: means of 90, 80, 30 and 20 give 170 -
                // 50 = 120.
                value += 2 * i < granules ? mean : -mean;
            }
            sum += voteOf(wrappingProduct(inverseDeviation, value), stage->bins[feature], stage->votes[feature]);
        }
    }
    return sum;
}

int32_t gvrt_runSparseClassifier(const ZFSparseCascade* cascade, const ZFWindow* window, int32_t rotation,
                                 int32_t* score, int32_t startStage) {
    // Positions are row * 256 + column whatever the granules' pitch, so they are taken apart and
    // put together anew. One corner serves both sets, which therefore need equal pitches.
    const ptrdiff_t corner = (window->position >> 8) * cascade->granulePitch + (window->position & 255);
    return runStages(cascade->stages, cascade->stageCount, startStage, score, [&](const SparseStage& stage) {
        return zfComputeByteStageSum(&stage, stage.packed[rotation - 1], window->inverseDeviation,
                                     cascade->granules + corner, cascade->secondGranules + corner);
    });
}

void gvrt_ComputeSparseInvVar(const ZFSparseCascade* cascade, int32_t scaleIndex, ZFWindow* windows, int32_t count) {
    for (ZFWindow* window = windows; window < windows + count; ++window) {
        const int32_t x = window->position & 255, y = window->position >> 8;
        // The sums are indexed by the position as it is, so their pitch has to be 256 elements, as
        // the half-window distance below also assumes.
        const auto* sums = cascade->shortSum.row<const uint16_t>(0) + window->position;
        window->inverseDeviation = inverseDeviation(
            cascade->areas[scaleIndex], cascade->shortSumCorners.sumOfHalves(sums, cascade->height / 2 * 256),
            cascade->squaresCorners.sum(cascade->squares.row<const uint32_t>(y) + x));
    }
}

// Differs from the next function only in how the inverse deviation is worked out; the stages are
// run the same way.
int32_t gvrt_zfRunLUTSparseClassifierCascade(const ZFSparseCascade* cascade, int32_t x, int32_t y, int32_t rotation,
                                             int32_t* score) {
    return runAlone(*cascade, x, y, rotation, score, quickInverse);
}

int32_t gvrt_zfRunLUTSparseClassifierCascade_32shift(const ZFSparseCascade* cascade, int32_t x, int32_t y,
                                                     int32_t rotation, int32_t* score) {
    return runAlone(*cascade, x, y, rotation, score, inverseDeviation);
}
