#pragma once

// A square piece of a picture in which every window is tried, 32 neighbours at a time. This is where the trainer
// spends most of its time.

#include "tools/faces/features.h"

namespace training {

class Scan {
public:
    explicit Scan(const Cascade<SparseFeature>& cascade);

private:
    friend class Field;
    struct Feature {
        int granules;
        int offsets[8];
        facedetect::Bins bins;
        int16_t votes[64];
    };
    struct ScannedStage {
        std::vector<Feature> features;
        int threshold;
    };
    std::vector<ScannedStage> m_stages;
};

class Field {
public:
    static constexpr int kSide = 115, kWindows = kSide - facedetect::kWindow + 1;  // 96
    static constexpr int kPitch = 128, kPlane = kPitch * (kSide + 8);

    Field();
    uint8_t* pixels() { return m_granules.data(); }  // kPitch bytes from row to row
    // Calls found(x, y) for each window that passes.
    template <class Found>
    void search(const Scan& scan, const Found& found) {
        prepare();
        for (int y = 0; y < kWindows; ++y)
            for (int x = 0; x < kWindows; x += kBlock)
                for (uint32_t passed = passes(scan, x, y); passed; passed &= passed - 1)
                    found(x + __builtin_ctz(passed), y);
    }

private:
    static constexpr int kBlock = 32;

    void prepare();
    uint32_t passes(const Scan& scan, int x, int y) const;
    bool passesAlone(const Scan& scan, size_t firstStage, int x, int y) const;

    std::vector<uint8_t> m_granules;
    std::vector<uint16_t> m_sums;
    std::vector<int32_t> m_columns, m_columnSquares;
    std::vector<int32_t> m_inverseDeviation;
};

}  // namespace training
