#pragma once

// Real-valued boosting of one stage: features are chosen one by one, each for what those before got wrong.

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "tools/faces/features.h"

namespace training {

template <class Samples>
class Boosting {
public:
    using Feature = typename Samples::Feature;

    // A higher effort looks at that many times as many features.
    Boosting(const Samples& samples, int effort, Random& random);
    Stage<Feature> stage(int features);

private:
    struct Scored {
        double score;  // the smaller, the better
        Feature feature;
    };
    struct Range {
        float low, width;
    };

    Scored scored(const Feature& feature);
    Scored improved(Scored best, int changes);
    Scored grown(const Scored& from);
    // From one of `stride` samples.
    Range rangeOf(const int32_t* values, int stride) const;
    Weak<Feature> weak(const Feature& feature);
    void reweigh(const Weak<Feature>& weak);

    const Samples& m_samples;
    const int m_effort;
    Random& m_random;
    std::vector<float> m_weights;
    std::vector<int32_t> m_values;
    std::vector<uint8_t> m_bins;
    std::vector<Scored> m_best;  // of the round before
};

// The threshold with which the stage loses this share of the samples.
template <class Samples>
int thresholdFor(const Stage<typename Samples::Feature>& stage, const Samples& faces, double loss);

}  // namespace training
