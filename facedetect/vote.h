#pragma once

// How a feature's value becomes a vote. The trainer uses the same lines, so what it measures is what the detector does.
// Products wrap: a flat window has a huge inverse deviation, and the trained tables have learnt from the wrapped
// values.

#include "facedetect/table.h"

namespace facedetect {

constexpr int32_t wrappingProduct(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a) * static_cast<uint32_t>(b));
}

// `normalised` is the value times the window's inverse deviation.
constexpr int binOf(int32_t normalised, Bins bins) {
    const auto above = static_cast<int32_t>(static_cast<uint32_t>(bins.offset) + static_cast<uint32_t>(normalised));
    const uint32_t scaled = static_cast<uint32_t>(bins.scale) * static_cast<uint32_t>(above >> 14);
    const int32_t bin = static_cast<int32_t>(scaled + (1u << 20)) >> 21;
    // Rare enough for a branch to be faster.
    if (static_cast<uint32_t>(bin) >= kBins) return bin < 0 ? 0 : kBins - 1;
    return bin;
}

constexpr int voteOf(int32_t normalised, Bins bins, const Votes& votes) { return votes.of[binOf(normalised, bins)]; }

}  // namespace facedetect
