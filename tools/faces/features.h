#pragma once

// What the trainer can choose from, and the samples it measures them on.

#include <cstddef>
#include <cstring>
#include <vector>

#include "facedetect/geometry.h"
#include "facedetect/vote.h"
#include "tools/faces/samples.h"

namespace training {

// Sixteen samples at once.
inline constexpr int kLanes = 16;
using Lanes = int32_t __attribute__((vector_size(4 * kLanes), aligned(4)));

// Granule images of single windows stand one behind the other, as those of a level do.
inline constexpr int kWindowPlane = facedetect::kWindow * facedetect::kWindow;
inline constexpr int kWindowGranules = facedetect::kGranuleLevels * kWindowPlane;
using WindowGranules = std::array<uint8_t, kWindowGranules>;
WindowGranules granulesOf(const Window& window);

struct SparseFeature {
    int granules = 2;  // the second half is subtracted
    std::array<facedetect::Granule, 8> at = {};

    static SparseFeature random(Random& random);
    SparseFeature changed(Random& random) const;
    // One more granule on either side, sometimes from another feature.
    SparseFeature grown(const SparseFeature& other, Random& random) const;
};

struct FullFeature : facedetect::FullFeature {
    static FullFeature random(Random& random);
    FullFeature changed(Random& random) const;
    FullFeature grown(const FullFeature&, Random&) const { return *this; }
};

// One row for each granule.
class SparseSamples {
public:
    using Feature = SparseFeature;

    SparseSamples(int capacity, int mostGranules);
    void add(const Window& window, int32_t inverseDeviation, bool isFace);
    // Ends adding. The number of samples becomes a multiple of the lanes.
    void finish();

    int size() const { return m_size; }
    const std::vector<uint8_t>& isFace() const { return m_isFace; }
    // Value times inverse deviation, for every sample.
    void values(const SparseFeature& feature, int32_t* values) const;
    bool canGrow(const SparseFeature& feature) const { return feature.granules < m_mostGranules; }

private:
    void store();
    const uint8_t* row(facedetect::Granule granule) const;

    int m_capacity, m_mostGranules, m_size = 0;
    std::vector<uint8_t> m_rows, m_isFace;
    std::vector<int32_t> m_inverseDeviation;
    std::vector<WindowGranules> m_waiting;
};

// One row for each element of the integral image, and a block for each window size.
class FullSamples {
public:
    using Feature = FullFeature;

    void add(const Window& window, int scaleIndex, int32_t inverseDeviation, bool isFace);
    void finish();

    int size() const { return static_cast<int>(m_isFace.size()); }
    const std::vector<uint8_t>& isFace() const { return m_isFace; }
    void values(const FullFeature& feature, int32_t* values) const;
    bool canGrow(const FullFeature&) const { return false; }

private:
    struct Block {
        std::vector<std::vector<int32_t>> integrals;
        std::vector<uint8_t> isFace;
        std::vector<int32_t> inverseDeviation;
        std::vector<int32_t> rows;
        int size = 0;
    };
    std::array<Block, facedetect::kScales> m_blocks;
    std::vector<uint8_t> m_isFace;
};

// With a row and a column of zeros before the pixels.
std::vector<int32_t> integralOf(const Window& window);

template <class Read>
auto valueOf(int kind, const int32_t* record, const Read& at) {
    using namespace facedetect;
    const auto sum = [&at](int corner, int across, int down) { return rectangleSum(at, corner, across, down); };
    switch (kind) {
        case kHalvesAcross:
            return featureValue<kHalvesAcross>(record, sum);
        case kHalvesDown:
            return featureValue<kHalvesDown>(record, sum);
        case kMiddleAcross:
            return featureValue<kMiddleAcross>(record, sum);
        case kMiddleDown:
            return featureValue<kMiddleDown>(record, sum);
        case kCheckerboard:
            return featureValue<kCheckerboard>(record, sum);
        default:
            return featureValue<kTwoAlike>(record, sum);
    }
}

template <class Feature>
struct Weak {
    Feature feature;
    facedetect::Bins bins;
    facedetect::Votes votes;
};

template <class Feature>
struct Stage {
    std::vector<Weak<Feature>> features;
    int threshold = -1;
};

template <class Feature>
using Cascade = std::vector<Stage<Feature>>;

// The first stage that says no, or the number of stages.
int passedStages(const Cascade<SparseFeature>& cascade, const WindowGranules& granules, int32_t inverseDeviation);
int passedStages(const Cascade<FullFeature>& cascade, const Window& window, int scaleIndex, int32_t inverseDeviation);

}  // namespace training
