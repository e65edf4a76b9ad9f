/*
 * Runs a list of effects as one handle over a whole photo held in plain vectors. The planes of
 * source and target are laid out from the colour alone, with no padding, and the handle is made,
 * used once and destroyed in each call, so a timing includes all three. A failure ends the
 * program, since a time for work that did not run would mislead.
 */
#pragma once

// Photo effects as measurements run them.

#include <cstdio>
#include <cstdlib>
#include <vector>

#include "bench/beside_vips/vips.h"
#include "imagelib/effects/test_sample.h"
#include "imagelib/pixels/color_id.h"

// For NV21, and for 24 and 32 bits.
inline MIPPlanes planesOf(uint32_t color, std::vector<uint8_t>& samples) {
    uint8_t* const first = samples.data();
    if (color != kColorNv21) return {{first}, {kWidth * (color == kColorBgra32 ? 4 : 3)}};
    uint8_t* const pairs = first + kWidth * kHeight;
    // In NV21 the V sample comes first in each pair, so the U plane starts one byte later. A row
    // of pairs is as wide as a row of luma.
    return {{first, pairs + 1, pairs}, {kWidth, kWidth, kWidth}};
}

// On the whole photo, creation included.
inline void change(std::vector<SampleRecord> records, uint32_t color, std::vector<uint8_t>& to,
                   std::vector<uint8_t>& from) {
    const MBITMAP bitmap = {color, kWidth, kHeight, {}, {}};
    std::vector<MIPEffect> effects;
    for (SampleRecord& record : records) effects.push_back(record.given());
    const MIPEffectList list = {effects.data(), static_cast<uint32_t>(effects.size()), 0};
    const MIPPlanes target = planesOf(color, to), source = planesOf(color, from);
    MIPHandle handle = nullptr;
    if (MIPCreate(&bitmap, &bitmap, &list, &handle) != kOk || MIPProcess(handle, &target, &source, nullptr) != kOk) {
        // Names the first effect only; the list must not be empty.
        std::fprintf(stderr, "0x%X did not run\n", effects[0].id);
        std::exit(1);
    }
    MIPDestroy(handle);
}
