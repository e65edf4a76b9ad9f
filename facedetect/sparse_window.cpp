#include "facedetect/sparse_window.h"

#include <algorithm>

#include "facedetect/roots.h"
#include "facedetect/vote.h"

using namespace facedetect;

namespace {

// Half of a feature's granules are subtracted from the other half.
template <int half>
inline int32_t valueAt(const uint8_t* window, const int32_t* offsets) {
    int32_t value = 0;
    for (int i = 0; i < half; ++i) value += window[offsets[i]] - window[offsets[half + i]];
    return value;
}

int32_t stageSum(const SparseStage& stage, int32_t rotation, const uint8_t* window, int32_t inverseDeviation) {
    const int32_t* offsets = stage.offsets[rotation - 1];
    const Bins* bins = stage.bins;
    const Votes* votes = stage.votes;
    int32_t sum = 0;
    const auto add = [&]<int half>(const Bins* end) {
        for (; bins < end; ++bins, ++votes, offsets += 2 * half)
            sum += voteOf(wrappingProduct(inverseDeviation, valueAt<half>(window, offsets)), *bins, *votes);
    };
    add.template operator()<1>(bins + stage.sizeCounts[0]);
    add.template operator()<2>(bins + stage.sizeCounts[1]);
    add.template operator()<3>(bins + stage.sizeCounts[2]);
    add.template operator()<4>(bins + stage.sizeCounts[3]);
    return sum;
}

}  // namespace

void zfSetImagesForSparseClassifierCascade(ZFSparseCascade* cascade, double factor) { setCorners(*cascade, factor); }

void gvrt_ComputeSparseInvVar_32shift(const ZFSparseCascade* cascade, int32_t scaleIndex, ZFWindow* windows,
                                      int32_t count) {
    const auto* sums = cascade->shortSum.row<const uint16_t>(0);
    const auto* squares = cascade->squares.row<const uint32_t>(0);
    const int32_t half = cascade->height / 2 * pitchOf<uint16_t>(cascade->shortSum);
    for (ZFWindow* window = windows; window < windows + count; ++window)
        window->inverseDeviation = inverseDeviation(cascade->areas[scaleIndex],
                                                    cascade->shortSumCorners.sumOfHalves(sums + window->position, half),
                                                    cascade->squaresCorners.sum(squares + window->position));
}

int32_t runSparseClassifier_32shift(const ZFSparseCascade* cascade, const ZFWindow* window, int32_t rotation,
                                    int32_t* score, int32_t startStage) {
    const uint8_t* granules = cascade->granules + window->position;
    const int32_t stages = std::max(cascade->stageCount - startStage, 1);
    int32_t total = 0;
    for (int32_t i = startStage; i < cascade->stageCount; ++i) {
        const SparseStage& stage = cascade->stages[i];
        const int32_t margin = stageSum(stage, rotation, granules, window->inverseDeviation) - stage.threshold;
        if (margin < 1) {
            *score = total / stages;
            return -i;
        }
        total += margin >> 10;
    }
    *score = total / stages;
    return 1;
}
