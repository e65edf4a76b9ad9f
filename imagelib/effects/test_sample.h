#pragma once

#include <cstddef>
#include <cstring>
#include <vector>

#include "imagelib/effects/effect.h"
#include "imagelib/effects/mip.h"

// A good record of an effect. Every effect in the list has at least one, in its folder's `test_samples.h`.
struct SampleRecord {
    uint32_t effect;
    std::vector<uint8_t> bytes = {};
    // Where pointers and the 32-bit counts of what they point to lie. All else is numbers, which may take any value.
    std::vector<size_t> pointers = {}, counts = {};

    MIPEffect given() { return {effect, bytes.empty() ? nullptr : bytes.data(), static_cast<uint32_t>(bytes.size())}; }
};

template <class Record>
SampleRecord sample(uint32_t effect, const Record& record, std::vector<size_t> pointers = {},
                    std::vector<size_t> counts = {}) {
    std::vector<uint8_t> bytes(sizeof record);
    std::memcpy(bytes.data(), &record, sizeof record);
    return {effect, bytes, std::move(pointers), std::move(counts)};
}
