#pragma once

// The sum over a full stage, for any way to read an integral image.

#include <utility>

#include "facedetect/full_cascade.h"
#include "facedetect/vote.h"

namespace facedetect {

// record(kind, feature) answers the offsets of a feature, and sum is that of featureValue.
template <class Record, class Sum>
int32_t sumOfStage(const FullStage& stage, int32_t inverseDeviation, const Record& record, const Sum& sumOf) {
    int32_t sum = 0, feature = 0;
    const Votes *own = stage.ownVotes, *shared = stage.sharedVotes;
    const auto addKind = [&]<int kind>() {
        const Votes*& votes = turnsSignInMirror(kind) ? own : shared;
        for (int32_t end = feature + stage.kindCounts[kind]; feature < end; ++feature) {
            const int32_t value = featureValue<kind>(record(kind, feature), sumOf);
            sum += voteOf(wrappingProduct(inverseDeviation, value), stage.bins[feature], *votes++);
        }
    };
    [&]<int... kind>(std::integer_sequence<int, kind...>) { (addKind.template operator()<kind + 1>(), ...); }
    (std::make_integer_sequence<int, kKinds>());
    return sum;
}

}  // namespace facedetect
