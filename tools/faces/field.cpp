/*
 * Finds the windows of a square picture that pass a whole cascade, 32 neighbouring windows at a
 * time. The cascade is first flattened into tables of offsets and votes. Before a search tries any
 * window, the pixels are turned into planes of square means and a contrast factor for each window;
 * both depend on the pixels and are worked out anew for each search. The first stages then run on
 * whole blocks and leave a bit mask, and each window still in the mask goes alone through the
 * remaining stages.
 */
#include "tools/faces/field.h"

#ifdef __AVX512BW__
#include <immintrin.h>
#endif

#include <cmath>

namespace training {

namespace {

using Bytes = uint8_t __attribute__((vector_size(32), aligned(1)));
using Shorts = int16_t __attribute__((vector_size(64)));
using HalfShorts = int16_t __attribute__((vector_size(32)));
using Ints = int32_t __attribute__((vector_size(64)));

// Adding 1 << 20 before the shift by 21 rounds to the nearest bin: a scaled 3500000 becomes
// 4548576 and gives bin 2. Results outside the table are pulled to its ends. A negative bin
// shifted by 31 is all ones, so the mask turns it into 0 without a branch.
inline Ints binsOf(Ints value, Ints inverseDeviation, facedetect::Bins bins) {
    const Ints scaled = ((value * inverseDeviation + bins.offset) >> 14) * bins.scale + (1 << 20);
    const Ints bin = scaled >> 21;
    const Ints positive = bin & ~(bin >> 31);
    return positive > facedetect::kBins - 1 ? Ints{} + (facedetect::kBins - 1) : positive;
}

// The 64 votes fill two registers, and bit 5 of an index picks the register: bin 40 reads element
// 8 of the second. Bins have to be below 64 for both branches to agree.
inline Shorts lookUp(const int16_t (&votes)[64], Shorts bins) {
#ifdef __AVX512BW__
    return reinterpret_cast<Shorts>(_mm512_permutex2var_epi16(
        _mm512_loadu_si512(votes), reinterpret_cast<__m512i>(bins), _mm512_loadu_si512(votes + 32)));
#else
    Shorts found;
    for (int i = 0; i < 32; ++i) found[i] = votes[bins[i]];
    return found;
#endif
}

template <int half>
inline Shorts difference(const uint8_t* window, const int* offsets) {
    // Lane n belongs to the window n columns to the right, so one load of 32 neighbouring bytes
    // serves 32 windows. Sixteen bits are enough: four granules a side give at most 4 * 255 = 1020
    // either way.
    Shorts sum = {};
    for (int i = 0; i < half; ++i) {
        sum += __builtin_convertvector(*reinterpret_cast<const Bytes*>(window + offsets[i]), Shorts);
        sum -= __builtin_convertvector(*reinterpret_cast<const Bytes*>(window + offsets[half + i]), Shorts);
    }
    return sum;
}

inline Shorts difference(int granules, const uint8_t* window, const int* offsets) {
    switch (granules) {
        case 2:
            return difference<1>(window, offsets);
        case 4:
            return difference<2>(window, offsets);
        case 6:
            return difference<3>(window, offsets);
        // Any count other than 2, 4 or 6 is read as eight offsets.
        default:
            return difference<4>(window, offsets);
    }
}

// So many stages are worth trying on a whole block: after them, most windows are gone.
constexpr size_t kStagesTogether = 3;

}  // namespace

Scan::Scan(const Cascade<SparseFeature>& cascade) {
    for (const auto& stage : cascade) {
        ScannedStage scanned = {{}, stage.threshold};
        for (const auto& weak : stage.features) {
            Feature feature = {weak.feature.granules, {}, weak.bins, {}};
            for (int i = 0; i < feature.granules; ++i) {
                const facedetect::Granule at = weak.feature.at[i];
                // Relative to a window's top left pixel, so one offset serves every window. With
                // planes of 15744 bytes, level 1 at x 3, y 2 gives 15744 + 256 + 3 = 16003.
                feature.offsets[i] = at.level * Field::kPlane + at.y * Field::kPitch + at.x;
            }
            // The entries from kBins on stay zero; binsOf never asks for them.
            std::copy_n(weak.votes.of, facedetect::kBins, feature.votes);
            scanned.features.push_back(feature);
        }
        m_stages.push_back(std::move(scanned));
    }
}

Field::Field()
    : m_granules(static_cast<size_t>(kPlane) * facedetect::kGranuleLevels),
      m_sums(kPlane),
      m_columns(kPitch),
      m_columnSquares(kPitch),
      m_inverseDeviation(static_cast<size_t>(kWindows) * kWindows) {}

void Field::prepare() {
    for (int i = 0; i < kPlane; ++i) m_sums[i] = m_granules[i];
    for (int level = 1; level < facedetect::kGranuleLevels; ++level) {
        // The shortened size keeps the farthest of the four reads inside the plane.
        const int step = 1 << (level - 1), size = kPlane - step * kPitch - step;
        uint8_t* means = &m_granules[static_cast<size_t>(level) * kPlane];
        uint16_t* sums = m_sums.data();
        // Entry i grows from the sum of a square to that of one twice as wide, made of four
        // squares that lie a step apart. Going upwards in place works because the three others lie
        // ahead and still hold the sums of the previous level.
        for (int i = 0; i < size; ++i)
            sums[i] = static_cast<uint16_t>(sums[i] + sums[i + step] + sums[i + step * kPitch] +
                                            sums[i + step * kPitch + step]);
        for (int i = 0; i < size; ++i) means[i] = static_cast<uint8_t>(sums[i] >> 2 * level);
    }

    // Each window's 18 x 18 inner pixels: columns first, then a sum that slides along them.
    constexpr int kInner = facedetect::kWindow - 2;
    std::fill(m_columns.begin(), m_columns.end(), 0);
    std::fill(m_columnSquares.begin(), m_columnSquares.end(), 0);
    const auto addRow = [this](int y, int sign) {
        const uint8_t* row = &m_granules[static_cast<size_t>(y) * kPitch];
        for (int x = 0; x < kPitch; ++x) {
            m_columns[x] += sign * row[x];
            m_columnSquares[x] += sign * row[x] * row[x];
        }
    };
    // One row short of a full window: the loop below adds the last row, uses the sums, then
    // removes the first. For y = 0 they cover rows 1 to 18, for y = 1 rows 2 to 19.
    for (int y = 1; y < kInner; ++y) addRow(y, 1);
    for (int y = 0; y < kWindows; ++y) {
        addRow(y + kInner, 1);
        float sums[kWindows], squares[kWindows];
        int sum = 0, square = 0;
        for (int x = 1; x < kInner; ++x) {
            sum += m_columns[x];
            square += m_columnSquares[x];
        }
        for (int x = 0; x < kWindows; ++x) {
            sum += m_columns[x + kInner];
            square += m_columnSquares[x + kInner];
            sums[x] = static_cast<float>(sum);
            squares[x] = static_cast<float>(square);
            sum -= m_columns[x + 1];
            square -= m_columnSquares[x + 1];
        }
        int32_t* inverse = &m_inverseDeviation[static_cast<size_t>(y) * kWindows];
        for (int x = 0; x < kWindows; ++x) {
            // This is 324 squared times the variance, so its root is 324 times the deviation. A
            // deviation of 10 gives 268435456 / 3240, stored as 82850. A flat window has spread 0,
            // and the lower limit of 1 prevents a division by zero.
            const float spread = kInner * kInner * squares[x] - sums[x] * sums[x];
            inverse[x] = static_cast<int32_t>(268435456.f / std::sqrt(std::max(spread, 1.f)));
        }
        addRow(y + 1, -1);
    }
}

// Carries on from firstStage for one window and stops at the first stage whose votes do not exceed
// the threshold. If no stage is left, the window passes.
bool Field::passesAlone(const Scan& scan, size_t firstStage, int x, int y) const {
    const uint8_t* window = &m_granules[static_cast<size_t>(y) * kPitch + x];
    const int32_t inverse = m_inverseDeviation[static_cast<size_t>(y) * kWindows + x];
    for (size_t i = firstStage; i < scan.m_stages.size(); ++i) {
        int sum = 0;
        for (const Scan::Feature& feature : scan.m_stages[i].features) {
            const int half = feature.granules / 2;
            int value = 0;
            for (int granule = 0; granule < half; ++granule)
                value += window[feature.offsets[granule]] - window[feature.offsets[half + granule]];
            sum += feature.votes[facedetect::binOf(facedetect::wrappingProduct(inverse, value), feature.bins)];
        }
        if (sum - scan.m_stages[i].threshold < 1) return false;
    }
    return true;
}

// Bit n of the result stands for the window at x + n. The whole block must lie in one row of
// windows, so x may be at most kWindows - 32 = 64.
uint32_t Field::passes(const Scan& scan, int x, int y) const {
    const uint8_t* window = &m_granules[static_cast<size_t>(y) * kPitch + x];
    Ints inverse[2];
    std::memcpy(inverse, &m_inverseDeviation[static_cast<size_t>(y) * kWindows + x], sizeof inverse);
    uint32_t alive = ~0u;
    const size_t together = std::min(kStagesTogether, scan.m_stages.size());
    for (size_t i = 0; i < together && alive; ++i) {
        Ints sums[2] = {};
        for (const Scan::Feature& feature : scan.m_stages[i].features) {
            const Shorts value = difference(feature.granules, window, feature.offsets);
            HalfShorts values[2], bins[2], votes[2];
            std::memcpy(values, &value, sizeof value);
            // The values are split in two halves because the product with the inverse deviation
            // needs 32 bits a lane.
            for (int part = 0; part < 2; ++part)
                bins[part] = __builtin_convertvector(
                    binsOf(__builtin_convertvector(values[part], Ints), inverse[part], feature.bins), HalfShorts);
            Shorts allBins;
            std::memcpy(&allBins, bins, sizeof allBins);
            const Shorts found = lookUp(feature.votes, allBins);
            std::memcpy(votes, &found, sizeof found);
            for (int part = 0; part < 2; ++part) sums[part] += __builtin_convertvector(votes[part], Ints);
        }
        int32_t all[kBlock];
        std::memcpy(all, sums, sizeof all);
        uint32_t passed = 0;
        for (int lane = 0; lane < kBlock; ++lane) passed |= uint32_t{all[lane] > scan.m_stages[i].threshold} << lane;
        alive &= passed;
    }
    // Walks a copy of the mask from its lowest set bit, so clearing bits in alive does not disturb
    // the loop: 10100 in binary visits lanes 2 and 4.
    for (uint32_t left = alive; left; left &= left - 1) {
        const int lane = __builtin_ctz(left);
        if (!passesAlone(scan, together, x + lane, y)) alive &= ~(1u << lane);
    }
    return alive;
}

}  // namespace training
