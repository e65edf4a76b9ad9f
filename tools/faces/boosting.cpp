/*
 * Trains one stage of a detector by choosing features one after another on weighted samples. In a
 * round, stage() scores kept and random features with a coarse histogram, changes and grows the
 * best few, has weak() turn the winner into a table of votes, and lets reweigh() shift the weight
 * to samples that it got wrong. m_values is a buffer that scored() and weak() overwrite, so
 * reweigh() has to follow directly on the weak() whose values it needs. thresholdFor() works on a
 * finished stage.
 */
#include "tools/faces/boosting.h"

namespace training {

namespace {

constexpr int kRandomFeatures = 320, kKept = 40, kImproved = 2, kChanges = 150, kGrowths = 60;
constexpr int kCoarseBins = 16;
constexpr float kSpread = 2.8f;  // deviations on either side that the bins reach over

template <class Samples>
std::vector<int> sumsOf(const Stage<typename Samples::Feature>& stage, const Samples& samples) {
    std::vector<int> sums(samples.size());
    std::vector<int32_t> values(samples.size());
    for (const auto& weak : stage.features) {
        samples.values(weak.feature, values.data());
        for (int i = 0; i < samples.size(); ++i) sums[i] += facedetect::voteOf(values[i], weak.bins, weak.votes);
    }
    return sums;
}

// Apart from the class, so that the compiler sees that nothing overlaps.
void coarseBins(const int32_t* __restrict values, const uint8_t* __restrict isFace, int size, float low, float scale,
                uint8_t* __restrict bins) {
    for (int i = 0; i < size; ++i) {
        const float bin = (static_cast<float>(values[i]) - low) * scale;
        // Clamped before the conversion, so that outliers land in the end bins. Faces use the
        // upper 16 places: bin 3 becomes 19 for a face.
        const int clamped = static_cast<int>(std::min(std::max(bin, 0.f), kCoarseBins - 1.f));
        bins[i] = static_cast<uint8_t>(clamped + kCoarseBins * isFace[i]);
    }
}

// Weights of 1, 2, 1 over four, where an end bin stands in for its missing neighbour. The total
// stays the same: a lone 4 becomes 1, 2, 1 in the middle and 3, 1 at the end.
void smooth(std::array<double, facedetect::kBins>& shares) {
    const auto old = shares;
    for (int i = 0; i < facedetect::kBins; ++i)
        shares[i] = (old[std::max(i - 1, 0)] + 2 * old[i] + old[std::min(i + 1, facedetect::kBins - 1)]) / 4;
}

}  // namespace

template <class Samples>
Boosting<Samples>::Boosting(const Samples& samples, int effort, Random& random)
    : m_samples(samples),
      m_effort(effort),
      m_random(random),
      m_weights(samples.size()),
      m_values(samples.size()),
      m_bins(samples.size()) {
    int faces = 0;
    for (const uint8_t isFace : samples.isFace()) faces += isFace;
    // Faces and others get half of the weight each, however unequal their numbers: with 100 faces
    // and 900 others, a face weighs 0.005 and another sample about 0.00056.
    for (int i = 0; i < samples.size(); ++i)
        m_weights[i] = 0.5f / static_cast<float>(samples.isFace()[i] ? faces : samples.size() - faces);
}

// Lanes of their own keep the sums the same for every compiler.
template <class Samples>
typename Boosting<Samples>::Range Boosting<Samples>::rangeOf(const int32_t* values, int stride) const {
    float weights[kLanes] = {}, sums[kLanes] = {}, squares[kLanes] = {};
    // Reads one group of kLanes samples out of `stride` groups. The number of samples must be a
    // multiple of kLanes, which finish() sees to.
    for (int i = 0; i < m_samples.size(); i += stride * kLanes)
        for (int lane = 0; lane < kLanes; ++lane) {
            const float weight = m_weights[i + lane], value = static_cast<float>(values[i + lane]);
            weights[lane] += weight;
            sums[lane] += weight * value;
            squares[lane] += weight * value * value;
        }
    double weight = 0, sum = 0, square = 0;
    for (int lane = 0; lane < kLanes; ++lane) {
        weight += weights[lane];
        sum += sums[lane];
        square += squares[lane];
    }
    // The floor of 1 for the variance keeps the width at 5.6 or more, even if the feature has one
    // value everywhere, so that the scales can be divided by it. A mean of 100 and a deviation of
    // 50 give -40 and a width of 280.
    const double mean = sum / weight, deviation = std::sqrt(std::max(square / weight - mean * mean, 1.0));
    return {static_cast<float>(mean - kSpread * deviation), static_cast<float>(2 * kSpread * deviation)};
}

// The score is 0 when no bin holds both kinds, and about 0.5 at worst, as the weights sum to 1. A
// quarter of the samples places the bins, but the histogram takes them all.
template <class Samples>
typename Boosting<Samples>::Scored Boosting<Samples>::scored(const Feature& feature) {
    const int size = m_samples.size();
    m_samples.values(feature, m_values.data());
    const Range range = rangeOf(m_values.data(), 4);
    const float scale = kCoarseBins / range.width;
    const float* weights = m_weights.data();
    const uint8_t* bins = m_bins.data();
    coarseBins(m_values.data(), m_samples.isFace().data(), size, range.low, scale, m_bins.data());
    // Neighbours often fall into the same bin, and would wait for each other.
    constexpr int kCopies = 8;
    float sums[kCopies][2 * kCoarseBins] = {};
    for (int i = 0; i < size; i += kCopies)
        for (int copy = 0; copy < kCopies; ++copy) sums[copy][bins[i + copy]] += weights[i + copy];
    double score = 0;
    for (int bin = 0; bin < kCoarseBins; ++bin) {
        double others = 0, faces = 0;
        for (int copy = 0; copy < kCopies; ++copy) {
            others += sums[copy][bin];
            faces += sums[copy][bin + kCoarseBins];
        }
        score += std::sqrt(others * faces);
    }
    return {score, feature};
}

// Climbs from the best so far: a change with a lower score becomes the start of the next one, and
// a tie is dropped.
template <class Samples>
typename Boosting<Samples>::Scored Boosting<Samples>::improved(Scored best, int changes) {
    for (int change = 0; change < changes * m_effort; ++change) {
        const Scored next = scored(best.feature.changed(m_random));
        if (next.score < best.score) best = next;
    }
    return best;
}

// A feature that has just grown needs changes before it beats the one that it came from.
template <class Samples>
typename Boosting<Samples>::Scored Boosting<Samples>::grown(const Scored& from) {
    // A score of 2 is above what scored() can reach, so the first try replaces it.
    Scored best = {2, from.feature};
    for (int i = 0; i < kGrowths * m_effort; ++i) {
        const Scored next = scored(from.feature.grown(m_best[m_random.below(kKept)].feature, m_random));
        if (next.score < best.score) best = next;
    }
    return best;
}

template <class Samples>
Weak<typename Samples::Feature> Boosting<Samples>::weak(const Feature& feature) {
    using facedetect::kBins;
    // Filled again, because the last call of scored() may have been for another feature.
    m_samples.values(feature, m_values.data());
    const Range range = rangeOf(m_values.data(), 1);
    Weak<Feature> weak = {feature, {}, {}};
    // The products in binOf must not wrap for an ordinary window.
    constexpr double kLargestScale = 2000000, kUnit = double(1 << 21) * (1 << 14) * kBins;
    // For a narrow range the scale is capped and the width enlarged to match, while the middle
    // stays where it was: 10 to 14, widened to 8, begins at 8.
    const double scale = std::min(kUnit / range.width, kLargestScale), width = kUnit / scale;
    const double low = range.low + range.width / 2 - width / 2;
    weak.bins = {8192 - static_cast<int32_t>(low), static_cast<int32_t>(scale)};

    std::array<double, kBins> faces = {}, others = {};
    for (int i = 0; i < m_samples.size(); ++i)
        (m_samples.isFace()[i] ? faces : others)[facedetect::binOf(m_values[i], weak.bins)] += m_weights[i];
    for (int round = 0; round < 6; ++round) {
        smooth(faces);
        smooth(others);
    }
    for (int bin = 0; bin < kBins; ++bin) {
        // The 0.0002 keeps the logarithm finite and gives an empty bin the vote 0. Shares of
        // 0.0198 and 0.0008 make a ratio of 20 and a vote of 9816.
        const double vote = 8192 * 0.4 * std::log((faces[bin] + 0.0002) / (others[bin] + 0.0002));
        weak.votes.of[bin] = static_cast<int16_t>(std::clamp(std::round(vote), -32767.0, 32767.0));
    }
    return weak;
}

template <class Samples>
void Boosting<Samples>::reweigh(const Weak<Feature>& weak) {
    std::array<float, facedetect::kBins> factors[2];
    for (int bin = 0; bin < facedetect::kBins; ++bin) {
        // A vote of 8192 stands for 1: it multiplies the weight of a non-face by 2.72 and that of
        // a face by 0.37.
        factors[0][bin] = std::exp(static_cast<float>(weak.votes.of[bin]) / 8192);
        factors[1][bin] = 1 / factors[0][bin];
    }
    double total = 0;
    for (int i = 0; i < m_samples.size(); ++i) {
        m_weights[i] *= factors[m_samples.isFace()[i]][facedetect::binOf(m_values[i], weak.bins)];
        total += m_weights[i];
    }
    const auto factor = static_cast<float>(1 / total);
    for (float& weight : m_weights) weight *= factor;
}

template <class Samples>
Stage<typename Samples::Feature> Boosting<Samples>::stage(int features) {
    Stage<Feature> stage;
    const auto better = [](const Scored& a, const Scored& b) { return a.score < b.score; };
    while (static_cast<int>(stage.features.size()) < features) {
        // The weights have changed since these were scored, so the old scores cannot be compared
        // with new ones.
        for (Scored& old : m_best) old = scored(old.feature);
        for (int i = 0; i < kRandomFeatures * m_effort; ++i) m_best.push_back(scored(Feature::random(m_random)));
        std::sort(m_best.begin(), m_best.end(), better);
        m_best.resize(kKept);
        for (int i = 0; i < kImproved; ++i) {
            Scored best = m_best[i] = improved(m_best[i], kChanges);
            while (m_samples.canGrow(best.feature)) {
                const Scored larger = improved(grown(best), kChanges);
                // A larger feature has to be strictly better; on a tie the smaller one stays.
                if (larger.score >= best.score) break;
                best = m_best[i] = larger;
            }
        }
        std::sort(m_best.begin(), m_best.end(), better);
        stage.features.push_back(weak(m_best[0].feature));
        reweigh(stage.features.back());
    }
    return stage;
}

// With a loss of 0.01 and 1000 faces, the threshold lies just below sums[10], so at most ten are
// lost. The cap at -1 lets a sum of 0 pass in any case. There must be at least one sample, and
// `loss` must be below 1.
template <class Samples>
int thresholdFor(const Stage<typename Samples::Feature>& stage, const Samples& faces, double loss) {
    std::vector<int> sums = sumsOf(stage, faces);
    std::sort(sums.begin(), sums.end());
    // The detector wants a sum above the threshold.
    return std::min(-1, sums[static_cast<size_t>(loss * static_cast<double>(sums.size()))] - 1);
}

template class Boosting<SparseSamples>;
template class Boosting<FullSamples>;
template int thresholdFor(const Stage<SparseFeature>&, const SparseSamples&, double);
template int thresholdFor(const Stage<FullFeature>&, const FullSamples&, double);

}  // namespace training
