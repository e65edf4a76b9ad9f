#pragma once

#include <cstddef>
#include <cstring>
#include <random>
#include <span>
#include <vector>

#include "imagelib/effects/context.h"
#include "testing/padded_bitmap.h"

// What tests need to try every effect in the list: good records, of which every effect has at least one here.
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

inline MIPLevelsParam sampleLevels(double gamma) {
    static uint8_t output[4][256];
    return {{{10, 240, 5, 250, gamma}, {0, 255, 0, 255, 1}, {20, 200, 0, 255, 0.7}, {0, 255, 255, 0, 2}},
            {output[0], output[1], output[2], output[3]}};
}
inline MIPCurveParam sampleCurves() {
    static uint8_t output[4][256];
    static constexpr uint8_t kX[] = {0, 60, 130, 131, 255}, kY[] = {10, 90, 120, 200, 240};
    return {{{5, kX, kY}, {2, kX, kY}, {3, kX, kY}, {4, kX + 1, kY + 1}}, {output[0], output[1], output[2], output[3]}};
}

inline std::vector<SampleRecord> sampleRecords() {
    // Where the numbers of points and the pointers of a curve record lie.
    constexpr size_t kCurve = sizeof(MIPCurvePoints), kPointer = sizeof(void*);
    constexpr size_t kLevelOutputs = 4 * sizeof(MIPLevel), kCurveOutputs = 4 * kCurve;
    const auto rowOf = [](size_t from, size_t step) {
        return std::vector<size_t>{from, from + step, from + 2 * step, from + 3 * step};
    };
    std::vector<size_t> curvePointers = rowOf(kCurveOutputs, kPointer);
    for (size_t i = 0; i < 4; ++i) {
        curvePointers.push_back(i * kCurve + kPointer);
        curvePointers.push_back(i * kCurve + 2 * kPointer);
    }
    static uint8_t output[256];
    return {
        sample(0x1100, MIPMergeParam{60, {}}),
        sample(0x1200, MIPMergeParam{60, {200, 10, 77, 0}}),

        sample(0x1300, MIPBrightnessContrastParam{30, 20}),
        sample(0x1300, MIPBrightnessContrastParam{-20, -60}),
        {0x1800},
        sample(0x1F00, MIPChannelScaleParam{{-30, 0, 90}}),
        {0x2100},
        sample(0x2D00, MIPPosterizeParam{4}),
        {0x3000},
        {0x4800},
        {0x4900},
        sample(0x5000, MIPChannelCurvesParam{40}),
        sample(0x7600, MIPChannelGainsParam{{-30, 5, 90}}),

        sample(0x6F00, sampleLevels(1.4), rowOf(kLevelOutputs, kPointer)),
        sample(0x7000, sampleCurves(), curvePointers, rowOf(0, kCurve)),
        sample(0x7100, MIPNewBrightnessContrastParam{60, 30}),
        sample(0x7100, MIPNewBrightnessContrastParam{-110, -80}),
        sample(0x7200, MIPExposureParam{1}),
        sample(0x7200, MIPExposureParam{-2.5}),

        sample(0x4A00, MIPHighlightsParam{-40, 50, -30, 60}),
        sample(0x7500, MIPTonalRangesParam{50, 40, 30, 20, {}, output}, {offsetof(MIPTonalRangesParam, output)}),
        sample(0x7500, MIPTonalRangesParam{-50, -40, -30, -90, {}, output}, {offsetof(MIPTonalRangesParam, output)}),

        {0x1700},
        {0x1900},
        {0x2700},
        {0x2800},
        {0x2F00},
        {0x3D00},
        {0x4E00},
        sample(0x5800, MIPSingleColorParam{{10, 60, 120}, {250, 220, 90}, 200}),

        sample(0x1400, MIPHueSaturationParam{70, 40}),
        sample(0x1400, MIPHueSaturationParam{-150, -60}),
        {0x2E00},
        {0x3300},
        {0x3C00},
        sample(0x7300, MIPSaturationParam{60}),
        sample(0x7300, MIPSaturationParam{-40}),
        sample(0x7900, MIPSaturationParam{70}),
        sample(0x7900, MIPSaturationParam{-70}),
        sample(0x7800, MIPSplitToneParam{40, 60, 10, 230, 50}),

        sample(0x5E00, MIPStyleParam{1, 20, 30, 25, 30}),
        sample(0x5F00, MIPStyleParam{1, 20, 30, 25, 30}),
        sample(0x6100, MIPStyleParam{}),
        sample(0x6200, MIPStyleParam{1, 20, 30, 25, 30}),
        sample(0x6300, MIPStyleParam{}),
        sample(0x6000, MIPStyleParam{}),
        sample(0x6000, MIPStyleParam{1, 20, 30, 25, 30}),
        sample(0x6400, MIPStyleParam{1, 20, 30, 25, 30}),
        sample(0x6A00, MIPCurveBrightnessParam{20}),
    };
}

// The record with other numbers, also extreme ones. Pointers stay or become null, and counts never claim more.
inline SampleRecord changed(SampleRecord record, std::mt19937& random) {
    const auto isAmong = [](const std::vector<size_t>& places, size_t place) {
        return std::find(places.begin(), places.end(), place) != places.end();
    };
    for (size_t i = 0; i < record.bytes.size();) {
        if (isAmong(record.pointers, i)) {
            if (random() % 16 == 0) std::memset(&record.bytes[i], 0, sizeof(void*));
            i += sizeof(void*);
            continue;
        }
        const size_t size = std::min<size_t>(4, record.bytes.size() - i);
        int32_t number = 0;
        std::memcpy(&number, &record.bytes[i], size);
        constexpr int32_t kExtremes[] = {0, 1, -1, INT32_MIN, INT32_MAX};
        const auto before = number;
        const uint32_t choice = random() % 12;
        if (choice < 5) number = kExtremes[choice];
        if (choice == 5) number = static_cast<int32_t>(random());
        if (choice > 5 && choice < 9) number = static_cast<int32_t>(random() % 300) - 100;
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
