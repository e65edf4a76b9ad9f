/*
 * Provides two families of features and the samples to train them on: sparse ones compare means of
 * small squares, full ones compare boxes through integral images. random(), changed() and grown()
 * propose features for the search. Samples come in through add(), and finish() must run before
 * values(), since it completes the rows that values() reads. A row holds one place of the window
 * for many samples side by side, so that a feature is computed for kLanes samples at once. The two
 * passedStages() run a cascade over a single window instead.
 */
#include "tools/faces/features.h"

#include <algorithm>

namespace training {

using facedetect::Box;
using facedetect::Granule;
using facedetect::kWindow;

namespace {

Granule randomGranule(Random& random) {
    // `room` counts the places where the square still fits: at level 2 its side is 4, and it can
    // begin at 0 to kWindow - 4.
    const int level = random.below(facedetect::kGranuleLevels), room = kWindow - (1 << level) + 1;
    return {static_cast<uint8_t>(random.below(room)), static_cast<uint8_t>(random.below(room)),
            static_cast<uint8_t>(level)};
}

// The level goes in before size() is asked, so that the limit suits the new size. x and y stay int
// until they are clamped, because they may be negative.
Granule moved(Granule granule, int x, int y, int level) {
    granule.level = static_cast<uint8_t>(level);
    const int last = kWindow - granule.size();
    granule.x = static_cast<uint8_t>(std::clamp(x, 0, last));
    granule.y = static_cast<uint8_t>(std::clamp(y, 0, last));
    return granule;
}

// Boxes that keep the promises of each kind, but for lying in the window.
FullFeature shaped(facedetect::FeatureKind kind, int x, int y, int width, int height, int x2, int y2) {
    const auto box = [](int left, int top, int across, int down) {
        return Box{static_cast<uint8_t>(left), static_cast<uint8_t>(top), static_cast<uint8_t>(across),
                   static_cast<uint8_t>(down)};
    };
    // width and height are those of one cell, and `whole` covers the cells together: a width of 4
    // with three cells across makes 12.
    const int across = facedetect::cellsAcross(kind), down = facedetect::cellsDown(kind);
    FullFeature feature;
    feature.kind = kind;
    feature.whole = box(x, y, width * across, height * down);
    feature.centreX = feature.centreY = 0;
    switch (kind) {
        case facedetect::kMiddleAcross:
            feature.part = box(x + width, y, width, height);
            break;
        case facedetect::kMiddleDown:
            feature.part = box(x, y + height, width, height);
            break;
        case facedetect::kTwoAlike:
            feature.part = box(x2, y2, width, height);
            break;
        default:
            feature.part = box(x, y, width, height);
    }
    if (kind == facedetect::kCheckerboard) {
        feature.centreX = static_cast<uint8_t>(x + width);
        feature.centreY = static_cast<uint8_t>(y + height);
    }
    return feature;
}

// Sizes of 0 can come from changed(). Two alike boxes at the same place would compare pixels with
// themselves. The mirrored feature has to pass as well as the feature itself.
bool isUsable(const FullFeature& feature) {
    const auto inside = [](Box box) {
        return box.width && box.height && box.x + box.width <= kWindow && box.y + box.height <= kWindow;
    };
    if (!inside(feature.whole) || !inside(feature.part)) return false;
    if (feature.kind == facedetect::kTwoAlike && feature.whole.x == feature.part.x && feature.whole.y == feature.part.y)
        return false;
    return facedetect::staysInside(feature) && facedetect::staysInside(facedetect::mirrored(feature));
}

}  // namespace

WindowGranules granulesOf(const Window& window) {
    WindowGranules granules = {};
    std::array<int, kWindowPlane> sums;
    std::copy_n(window.pixels.begin(), kWindowPlane, sums.begin());
    std::copy_n(window.pixels.begin(), kWindowPlane, granules.begin());
    for (int level = 1; level < facedetect::kGranuleLevels; ++level) {
        // A square of this level is four of the level before, `step` apart. Places beyond `last`
        // keep older sums, but the next level does not read them: its own limit plus its step is
        // just this `last`.
        const int step = 1 << (level - 1), last = kWindow - 2 * step;
        // In place: what lies to the right and below is still the level before.
        for (int y = 0; y <= last; ++y)
            for (int x = 0; x <= last; ++x) {
                int* sum = &sums[y * kWindow + x];
                *sum += sum[step] + sum[step * kWindow] + sum[step * kWindow + step];
                // A square of level n has 4^n pixels, hence the shift by 2n: 10, 20, 30 and 41 sum
                // to 101 and give 25. The sums themselves stay exact, so that rounding does not
                // build up.
                granules[level * kWindowPlane + y * kWindow + x] = static_cast<uint8_t>(*sum >> 2 * level);
            }
    }
    return granules;
}

SparseFeature SparseFeature::random(Random& random) {
    SparseFeature feature;
    for (int i = 0; i < feature.granules; ++i) feature.at[i] = randomGranule(random);
    return feature;
}

// Of eight equal draws, five shift one granule, two give it a level and one replaces it. The
// result may equal the old feature, as a shift can be 0.
SparseFeature SparseFeature::changed(Random& random) const {
    SparseFeature feature = *this;
    const int which = random.below(granules);
    Granule& granule = feature.at[which];
    const int kind = random.below(8);
    if (kind < 5) {
        const int reach = random.oneIn(3) ? 4 : 1;
        granule = moved(granule, granule.x + random.integer(-reach, reach), granule.y + random.integer(-reach, reach),
                        granule.level);
    } else if (kind < 7) {
        // Half of the growth is taken off the position, so the middle stays: going from side 2 to
        // 8 moves the corner by 3 up and left, unless the edge of the window stops it.
        const int level = random.below(facedetect::kGranuleLevels), growth = (1 << level) - granule.size();
        granule = moved(granule, granule.x - growth / 2, granule.y - growth / 2, level);
    } else {
        granule = randomGranule(random);
    }
    return feature;
}

// The first half of the granules counts as plus and the second as minus, so one is added to either
// half. With four, A B C D becomes A B new C D new; the minus half moves up starting from its end,
// so that nothing is overwritten. A borrowed granule keeps its sign. The caller has to make sure
// that there is room for two more.
SparseFeature SparseFeature::grown(const SparseFeature& other, Random& random) const {
    SparseFeature feature = *this;
    const int half = granules / 2, otherHalf = other.granules / 2;
    for (int i = granules; i > half; --i) feature.at[i] = feature.at[i - 1];
    const bool isBorrowed = random.oneIn(2);
    feature.at[half] = isBorrowed ? other.at[random.below(otherHalf)] : randomGranule(random);
    feature.at[granules + 1] = isBorrowed ? other.at[otherHalf + random.below(otherHalf)] : randomGranule(random);
    feature.granules += 2;
    return feature;
}

FullFeature FullFeature::random(Random& random) {
    for (;;) {
        const auto kind = static_cast<facedetect::FeatureKind>(random.integer(1, 6));
        // The largest cells with which the kind fits the window. Together with the position a box
        // may still reach outside, which is why the draw is repeated.
        const int across = kWindow / facedetect::cellsAcross(kind), down = kWindow / facedetect::cellsDown(kind);
        const FullFeature feature =
            shaped(kind, random.below(kWindow), random.below(kWindow), random.integer(1, across),
                   random.integer(1, down), random.below(kWindow), random.below(kWindow));
        if (isUsable(feature)) return feature;
    }
}

FullFeature FullFeature::changed(Random& random) const {
    for (;;) {
        // Sizes are counted in cells, so that a change of kind carries over the cell and not the
        // whole box. Made anew for each try, so that rejected changes do not add up.
        int numbers[6] = {
            whole.x, whole.y, whole.width / facedetect::cellsAcross(kind), whole.height / facedetect::cellsDown(kind),
            part.x,  part.y};
        const int changes = random.integer(1, 2);
        for (int i = 0; i < changes; ++i) {
            int& number = numbers[random.below(kind == facedetect::kTwoAlike ? 6 : 4)];
            const int reach = random.oneIn(3) ? 4 : 1;
            // Held at 0, as a negative number would wrap in the uint8_t of a box; a size of 0 is
            // turned down by isUsable().
            number = std::max(0, number + random.integer(-reach, reach));
        }
        const auto next = random.oneIn(12) ? static_cast<facedetect::FeatureKind>(random.integer(1, 6)) : kind;
        const FullFeature feature =
            shaped(next, numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5]);
        if (isUsable(feature)) return feature;
    }
}

// The capacity is rounded up to a multiple of 64, with 64 more on top: 100 makes 192. It is also
// the distance between rows, so no more samples than that may be added.
SparseSamples::SparseSamples(int capacity, int mostGranules)
    : m_capacity((capacity + 63) / 64 * 64 + 64), m_mostGranules(mostGranules) {
    m_rows.resize(static_cast<size_t>(kWindowGranules) * m_capacity);
}

void SparseSamples::add(const Window& window, int32_t inverseDeviation, bool isFace) {
    m_waiting.push_back(granulesOf(window));
    m_inverseDeviation.push_back(inverseDeviation);
    m_isFace.push_back(isFace);
    if (m_waiting.size() == 64) store();
}

// Turned into rows for many samples at once, since each row is a memory page of its own.
void SparseSamples::store() {
    for (int granule = 0; granule < kWindowGranules; ++granule) {
        uint8_t* row = &m_rows[static_cast<size_t>(granule) * m_capacity + m_size];
        for (size_t i = 0; i < m_waiting.size(); ++i) row[i] = m_waiting[i][granule];
    }
    // Moved on after the last row, since the rows are written from the old m_size.
    m_size += static_cast<int>(m_waiting.size());
    m_waiting.clear();
}

// Stores the samples that still wait, then drops up to kLanes - 1 at the end, so that the loops
// over lanes meet whole groups. Flags and deviations are cut to the same length.
void SparseSamples::finish() {
    store();
    m_size = m_size / kLanes * kLanes;
    m_isFace.resize(m_size);
    m_inverseDeviation.resize(m_size);
}

const uint8_t* SparseSamples::row(Granule granule) const {
    return &m_rows[static_cast<size_t>(granule.level * kWindowPlane + granule.y * kWindow + granule.x) * m_capacity];
}

template <int half>
static void sparseValues(const uint8_t* const* rows, const int32_t* inverseDeviation, int size, int32_t* values) {
    using Bytes = uint8_t __attribute__((vector_size(kLanes), aligned(1)));
    const uint8_t* at[2 * half];
    std::copy_n(rows, 2 * half, at);
    for (int i = 0; i < size; i += kLanes) {
        const auto granule = [&at, i](int which) {
            return __builtin_convertvector(*reinterpret_cast<const Bytes*>(at[which] + i), Lanes);
        };
        Lanes difference = {};
        for (int which = 0; which < half; ++which) difference += granule(which) - granule(half + which);
        *reinterpret_cast<Lanes*>(values + i) = difference * *reinterpret_cast<const Lanes*>(inverseDeviation + i);
    }
}

void SparseSamples::values(const SparseFeature& feature, int32_t* values) const {
    // Eight granules are the most that fit; a count other than 2, 4 or 6 is taken as 8.
    const uint8_t* rows[8];
    for (int i = 0; i < feature.granules; ++i) rows[i] = row(feature.at[i]);
    switch (feature.granules) {
        case 2:
            return sparseValues<1>(rows, m_inverseDeviation.data(), m_size, values);
        case 4:
            return sparseValues<2>(rows, m_inverseDeviation.data(), m_size, values);
        case 6:
            return sparseValues<3>(rows, m_inverseDeviation.data(), m_size, values);
        default:
            return sparseValues<4>(rows, m_inverseDeviation.data(), m_size, values);
    }
}

// An element is the sum of the pixels above and to the left of it, and the first row and column
// are zeros. Pixels 1 2 over 3 4 give 0 0 0, then 0 1 3, then 0 4 10.
std::vector<int32_t> integralOf(const Window& window) {
    const int pitch = window.side + 1;
    std::vector<int32_t> integral(static_cast<size_t>(pitch) * pitch);
    for (int y = 0; y < window.side; ++y) {
        int32_t* below = &integral[static_cast<size_t>(y + 1) * pitch + 1];
        for (int x = 0, row = 0; x < window.side; ++x) {
            row += window.pixels[y * window.side + x];
            below[x] = below[x - pitch] + row;
        }
    }
    return integral;
}

// Windows of one scale share a block and must have the same side, since finish() sizes the rows by
// the first integral.
void FullSamples::add(const Window& window, int scaleIndex, int32_t inverseDeviation, bool isFace) {
    Block& block = m_blocks[scaleIndex];
    block.integrals.push_back(integralOf(window));
    block.isFace.push_back(isFace);
    block.inverseDeviation.push_back(inverseDeviation);
}

// To be called once: it clears the integrals, so a second call would find no samples.
void FullSamples::finish() {
    m_isFace.clear();
    for (Block& block : m_blocks) {
        block.size = static_cast<int>(block.integrals.size()) / kLanes * kLanes;
        if (!block.size) continue;
        block.rows.resize(block.integrals[0].size() * block.size);
        for (int i = 0; i < block.size; ++i)
            for (size_t at = 0; at < block.integrals[i].size(); ++at)
                block.rows[at * block.size + i] = block.integrals[i][at];
        // The flags are joined block by block, which is the order of values() and not that of
        // add().
        m_isFace.insert(m_isFace.end(), block.isFace.begin(), block.isFace.begin() + block.size);
        block.integrals.clear();
    }
}

void FullSamples::values(const FullFeature& feature, int32_t* values) const {
    for (int index = 0; index < facedetect::kScales; ++index) {
        const Block& block = m_blocks[index];
        static constexpr auto kScaleTable = [] {
            std::array<facedetect::WindowScale, facedetect::kScales> scales{};
            for (int i = 0; i < facedetect::kScales; ++i) scales[i] = facedetect::windowScaleAt(i);
            return scales;
        }();
        const facedetect::WindowScale& scale = kScaleTable[index];
        // One record per scale serves the whole block, as its windows have the side scale.window
        // and their integrals a pitch of one more.
        int32_t record[6] = {};
        facedetect::writeRecord(feature.kind, facedetect::place(feature, scale), {1, scale.window, scale.window + 1},
                                record);
        const int32_t* rows = block.rows.data();
        const std::ptrdiff_t pitch = block.size;
        for (int i = 0; i < block.size; i += kLanes) {
            // Fetches one element of the integral for kLanes samples, so that valueOf() works on
            // lanes here and on single numbers in passedStages().
            const auto at = [rows, pitch, i](int element) {
                return *reinterpret_cast<const Lanes*>(rows + element * pitch + i);
            };
            const Lanes inverse = *reinterpret_cast<const Lanes*>(&block.inverseDeviation[i]);
            const Lanes value = valueOf(feature.kind, record, at) * inverse;
            std::memcpy(values + i, &value, sizeof value);
        }
        values += block.size;
    }
}

// Returns how many stages the window gets through before the first that turns it down, or
// cascade.size() if none does.
int passedStages(const Cascade<SparseFeature>& cascade, const WindowGranules& granules, int32_t inverseDeviation) {
    int passed = 0;
    for (const auto& stage : cascade) {
        int sum = 0;
        for (const auto& weak : stage.features) {
            int value = 0;
            for (int i = 0; i < weak.feature.granules; ++i) {
                const Granule at = weak.feature.at[i];
                const int mean = granules[at.level * kWindowPlane + at.y * kWindow + at.x];
                value += 2 * i < weak.feature.granules ? mean : -mean;
            }
            sum += facedetect::voteOf(facedetect::wrappingProduct(inverseDeviation, value), weak.bins, weak.votes);
        }
        // Fails unless the sum is above the threshold, as thresholdFor() expects: with -1, a sum
        // of 0 passes and -1 does not.
        if (sum - stage.threshold < 1) return passed;
        ++passed;
    }
    return passed;
}

int passedStages(const Cascade<FullFeature>& cascade, const Window& window, int scaleIndex, int32_t inverseDeviation) {
    const facedetect::WindowScale scale = facedetect::windowScaleAt(scaleIndex);
    // Made once, since the features of all stages read from it.
    const std::vector<int32_t> integral = integralOf(window);
    const auto at = [&integral](int element) { return integral[element]; };
    int passed = 0;
    for (const auto& stage : cascade) {
        int sum = 0;
        for (const auto& weak : stage.features) {
            int32_t record[6] = {};
            facedetect::writeRecord(weak.feature.kind, facedetect::place(weak.feature, scale),
                                    {1, scale.window, scale.window + 1}, record);
            const int value = valueOf(weak.feature.kind, record, at);
            sum += facedetect::voteOf(facedetect::wrappingProduct(inverseDeviation, value), weak.bins, weak.votes);
        }
        if (sum - stage.threshold < 1) return passed;
        ++passed;
    }
    return passed;
}

}  // namespace training
