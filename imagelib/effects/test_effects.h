/*
 * Joins the sample records of the effect folders with two merge records into one list and gives
 * tests the means to try them. create builds a handle for a single effect, answerTo reduces that
 * to a result code, and changed turns a good record into a random variant. The caller owns the
 * random generator, so the same seed gives the same variants again.
 */
#pragma once

#include <random>
#include <span>

#include "imagelib/effects/colour/test_samples.h"
#include "imagelib/effects/context.h"
#include "imagelib/effects/corrections/test_samples.h"
#include "imagelib/effects/geometry/test_samples.h"
#include "imagelib/effects/neighbour/test_samples.h"
#include "imagelib/effects/styles/test_samples.h"
#include "testing/padded_bitmap.h"

// What tests need to try every effect in the list. Records that name places are meant for pictures of the given size.
inline std::vector<SampleRecord> sampleRecords(effects::Size picture = {61, 47}) {
    std::vector<SampleRecord> all = {
        sample(kEffectMergePicture, MIPMergeParam{60, {}}),
        sample(kEffectMergeColor, MIPMergeParam{60, {200, 10, 77, 0}}),
    };
    for (const auto& some : {colourSamples(picture), styleSamples(picture), correctionSamples(picture),
                             neighbourSamples(picture), geometrySamples(picture)})
        all.insert(all.end(), some.begin(), some.end());
    return all;
}

// One effect on its own.
inline Result create(SampleRecord record, uint32_t color, effects::Size size, MIPHandle* handle) {
    // given() points into this by-value copy of the record, so the address in the list holds only
    // until create returns.
    MIPEffect effect = record.given();
    const MIPEffectList list = {&effect, 1, 0};
    const MBITMAP bitmap = {color, size.width, size.height, {}, {}};
    return MIPCreate(&bitmap, &bitmap, &list, handle);
}
inline Result answerTo(const SampleRecord& record, uint32_t color = kColorRgb24, effects::Size size = {9, 9}) {
    MIPHandle handle = nullptr;
    const Result result = create(record, color, size, &handle);
    MIPDestroy(handle);
    return result;
}

// The record with other numbers, also extreme ones. Pointers stay or become null, and counts never claim more.
inline SampleRecord changed(SampleRecord record, std::mt19937& random) {
    const auto isAmong = [](const std::vector<size_t>& places, size_t place) {
        return std::find(places.begin(), places.end(), place) != places.end();
    };
    // A pointer is skipped as a whole and all else goes in steps of 4, so a listed place counts
    // only if a step lands on it.
    for (size_t i = 0; i < record.bytes.size();) {
        if (isAmong(record.pointers, i)) {
            if (random() % 16 == 0) std::memset(&record.bytes[i], 0, sizeof(void*));
            i += sizeof(void*);
            continue;
        }
        // The last piece may be shorter: 10 bytes give 4, 4 and 2.
        const size_t size = std::min<size_t>(4, record.bytes.size() - i);
        int32_t number = 0;
        std::memcpy(&number, &record.bytes[i], size);
        constexpr int32_t kExtremes[] = {0, 1, -1, INT32_MIN, INT32_MAX};
        const auto before = number;
        // Choices 0 to 4 take an extreme, 5 any 32-bit value, 6 to 8 a number from -100 to 199,
        // and 9 to 11 keep the old one.
        const uint32_t choice = random() % 12;
        if (choice < 5) number = kExtremes[choice];
        if (choice == 5) number = static_cast<int32_t>(random());
        if (choice > 5 && choice < 9) number = static_cast<int32_t>(random() % 300) - 100;
        // A count of 5 that drew 120 stays 5, but one that drew -1 becomes -1.
        if (isAmong(record.counts, i)) number = std::min(number, before);
        std::memcpy(&record.bytes[i], &number, size);
        i += size;
    }
    return record;
}

// Planes that address the pixel (x, y).
inline MIPPlanes planesAt(const PaddedBitmap& picture, int64_t x, int64_t y) {
    const Planes moved = planesOf(picture.bitmap).at(picture.layout, x, y);
    return {{moved.plane[0], moved.plane[1], moved.plane[2]}, {moved.pitch[0], moved.pitch[1], moved.pitch[2]}};
}
