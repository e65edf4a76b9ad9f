/*
 * Runs one window through the stages of a full cascade until one of them refuses it. The inverse
 * deviation is taken first, from corners that zfSetImagesForHaarClassifierCascade must have set
 * for the same scale: area and records are picked by index, the corners are not. Each rotation has
 * its own stage sum, and these differ only in the sign they give to the inverse deviation.
 */
#include "facedetect/full_window.h"

#include <algorithm>

#include "facedetect/roots.h"
#include "facedetect/stage_sum.h"

using namespace facedetect;

namespace {

int32_t inverseDeviationAt(const ZFFullCascade& cascade, int32_t x, int32_t y, int32_t area) {
    const ZFMat& squares = cascade.squares;
    const SquareCorners& corners = cascade.squaresCorners;
    // Squares come in 64 or 32 bits, but the sum goes on in 32, which is enough: 41 x 41 white
    // pixels give 1681 * 65025 = 109307025.
    const uint32_t sumOfSquares = squares.elementType() == kLongInts
                                      ? static_cast<uint32_t>(corners.sum(squares.row<const int64_t>(y) + x))
                                      : corners.sum(squares.row<const uint32_t>(y) + x);
    return inverseDeviation(area, cascade.sumCorners.sum(cascade.sum.row<const int32_t>(y) + x), sumOfSquares);
}

}  // namespace

void zfSetImagesForHaarClassifierCascade(ZFFullCascade* cascade, double factor) { setCorners(*cascade, factor); }

int32_t zfComputeStageSum(const FullStage* stage, const int32_t* records, int32_t inverseDeviation,
                          const int32_t* window) {
    // Records lie end to end, 3, 4 or 6 numbers long by kind. Each call hands out the current one
    // and steps past it, so the features must be asked for once each and in order.
    const auto record = [&records](int kind, int32_t) { return std::exchange(records, records + recordLength(kind)); };
    return sumOfStage(*stage, inverseDeviation, record, [window](int32_t corner, int32_t across, int32_t down) {
        return rectangleSum([window](int32_t offset) { return window[offset]; }, corner, across, down);
    });
}

// A quarter turn changes the sign of every value.
int32_t zfComputeStageSum2(const FullStage* stage, const int32_t* records, int32_t inverseDeviation,
                           const int32_t* window) {
    return zfComputeStageSum(stage, records, -inverseDeviation, window);
}

int32_t zfComputeStageSum3(const FullStage* stage, const int32_t* records, int32_t inverseDeviation,
                           const int32_t* window) {
    return zfComputeStageSum(stage, records, -inverseDeviation, window);
}

// In a half turn both steps run backwards, so the two changes of sign cancel.
int32_t zfComputeStageSum4(const FullStage* stage, const int32_t* records, int32_t inverseDeviation,
                           const int32_t* window) {
    return zfComputeStageSum(stage, records, inverseDeviation, window);
}

int32_t zfRunLUTHaarClassifierCascade(const ZFFullCascade* cascade, int32_t x, int32_t y, int32_t rotation,
                                      int32_t scaleIndex, int32_t* score) {
    const int32_t inverse = inverseDeviationAt(*cascade, x, y, cascade->areas[scaleIndex]);
    if (!inverse) {
        *score = 0;
        return 0;
    }
    constexpr decltype(&zfComputeStageSum) kStageSums[] = {zfComputeStageSum, zfComputeStageSum2, zfComputeStageSum3,
                                                           zfComputeStageSum4};
    const auto stageSum = kStageSums[rotation - 1];
    const int32_t* window = cascade->sum.row<const int32_t>(y) + x;
    int32_t total = 0;
    for (int32_t i = 0; i < cascade->stageCount; ++i) {
        const FullStage& stage = cascade->stages[i];
        const int32_t margin =
            stageSum(&stage, stage.records[rotation - 1][scaleIndex], inverse, window) - stage.threshold;
        // A refusal by stage 0 gives 0 like a flat window, but leaves the score unwritten.
        if (margin < 1) return -i;
        // Margins of 2048 and 5120 add 2 and 5, so two stages score 7 / 2 = 3. A margin below 1024
        // passes but adds nothing.
        total += margin >> 10;
    }
    *score = total / std::max(cascade->stageCount, 1);
    return 1;
}
