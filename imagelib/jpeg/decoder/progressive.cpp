/*
 * Decodes one block's share of a progressive scan. progressiveReader() picks one of four readers,
 * for first values or refinements of the DC or AC coefficients, and each exists with and without
 * checks for the end of the data. A reader takes its bits through a local BlockBits, whose
 * finish() hands the position back. Between blocks, the scan keeps the end-of-band run and
 * BlockCoding the predictor. block.detail marks the AC coefficients that are not zero, which later
 * refinements rely on.
 */
#include "imagelib/jpeg/decoder/progressive.h"

#include <algorithm>
#include <bit>

#include "imagelib/jpeg/tables.h"

namespace jpeg {

namespace {

// Reads within a block and remembers whether the data went that far.
template <bool kWatchEnd>
class BlockBits {
public:
    explicit BlockBits(EntropyData& data) : m_data(data), m_bits(data) {}

    // 31 bits or more afterwards.
    void fill() { m_bits.fill(); }
    // The count must be 1 to 32, as a shift by 32 is undefined.
    uint32_t peek(int count) { return first32() >> (32 - count); }
    uint32_t first32() {
        m_bits.renew();
        return m_bits.first32();
    }
    void drop(uint32_t count) { m_bits.drop(count); }
    uint32_t read(uint32_t count) {
        // Shifting in two steps makes a count of 0 give 0, where a single shift by 32 would be
        // undefined.
        const auto value = first32() >> 1 >> (31 - count);
        m_bits.drop(count);
        return value;
    }
    uint32_t bit() {
        const auto value = first32() >> 31;
        m_bits.drop(1);
        return value;
    }
    uint8_t symbol(const HuffmanTable& table) {
        const Symbol symbol = findSymbol(table, peek(16));
        // No code was found, but fewer than 16 bits are left, so the code may just be incomplete.
        // Dropping 16 puts the position past the end, and within() reports it.
        const bool cutOff = kWatchEnd && !symbol.length && m_bits.at(m_data) + 16 > m_data.end();
        drop(cutOff ? 16 : symbol.length);
        m_stuck = !symbol.length && !cutOff;
        return symbol.value;
    }
    // The last symbol had no code. It took no bits, so that the next one has none either.
    bool stuck() const { return m_stuck; }
    uint32_t count() const { return m_bits.count; }
    bool within() const { return !kWatchEnd || m_bits.at(m_data) <= m_data.end(); }
    // Must follow the last read, since the shared position does not move before. Once the data is
    // stopped, readProgressive() leaves later blocks as they are.
    void finish() {
        if (within())
            m_data.moveTo(m_bits.at(m_data));
        else
            m_data.stop();
    }

private:
    EntropyData& m_data;
    Bits m_bits;
    bool m_stuck = false;
};

template <bool kWatchEnd>
bool firstDc(Scan& scan, BlockCoding& coding, GrowingBlock block) {
    BlockBits<kWatchEnd> bits(scan.data);
    const uint8_t size = bits.symbol(*coding.dc);
    // The size tells how many bits follow. Values with a leading 0 are negative: 010 at size 3 is
    // 2 - 7 = -5.
    const int32_t difference = extend(bits.first32(), size);
    bits.drop(size);
    // Bits from beyond the end must change neither the predictor nor the block.
    if (bits.within()) {
        coding.predictor = static_cast<int16_t>(coding.predictor + difference);
        block.coefficients[0] = static_cast<int16_t>(static_cast<uint32_t>(coding.predictor) << scan.approximationLow);
    }
    bits.finish();
    return true;
}

template <bool kWatchEnd>
bool refineDc(Scan& scan, BlockCoding&, GrowingBlock block) {
    BlockBits<kWatchEnd> bits(scan.data);
    const uint32_t bit = bits.bit();
    // Setting the bit is right for negative values too: -8 with bit 2 set becomes -4.
    if (bits.within())
        block.coefficients[0] = static_cast<int16_t>(block.coefficients[0] | bit << scan.approximationLow);
    bits.finish();
    return true;
}

// The run of blocks without further coefficients that a symbol of size 0 announces, this one included.
template <bool kWatchEnd>
uint32_t readEndOfBandRun(BlockBits<kWatchEnd>& bits, uint32_t length) {
    // A length of 3 followed by the bits 101 gives 8 + 5 = 13 blocks.
    return (1u << length) + bits.read(length);
}

template <bool kWatchEnd>
bool firstAc(Scan& scan, BlockCoding& coding, GrowingBlock block) {
    // A block within a run takes no bits at all.
    if (scan.endOfBandRun > 0) {
        --scan.endOfBandRun;
        return true;
    }
    BlockBits<kWatchEnd> bits(scan.data);
    for (int k = scan.spectralStart; k <= scan.spectralEnd; ++k) {
        bits.fill();
        const uint32_t entry = coding.ac->coefficients[bits.peek(kLookupBits)];
        // The length in the table covers the code and the value bits behind it. With a code of 4
        // bits and a size of 3 it is 7, and the shift by 7 - 3 below brings the value to the top.
        uint32_t run = entry >> 9, length = entry & 31, size = entry >> 5 & 15;
        if (run >= HuffmanTable::kOther) {
            const uint8_t symbol = bits.symbol(*coding.ac);
            run = symbol >> 4;
            // symbol() has already dropped the code, so that only the value bits remain.
            length = size = symbol & 15;
            if (size == 0) {
                if (run == 15) {
                    // Sixteen zeros: 15 here and one more from the loop.
                    k += 15;
                    continue;
                }
                // Without a code the data cannot advance, so the longest run makes the following
                // blocks return at once instead of searching again.
                const uint32_t blocks = bits.stuck() ? UINT32_MAX : readEndOfBandRun(bits, run);
                if (bits.within()) scan.endOfBandRun = blocks - 1;
                break;
            }
        }
        k += static_cast<int>(run);
        const int32_t value = extend(bits.first32() << (length - size), size);
        bits.drop(length);
        if (!bits.within()) break;
        block.coefficients[kNaturalOrder[k]] =
            static_cast<int16_t>(static_cast<uint32_t>(value) << scan.approximationLow);
        // Damaged data can carry k past the block, as 60 with a run of 10 does, and a shift by 64
        // or more is undefined.
        block.detail |= uint64_t{1} << std::min(k, 63);
    }
    bits.finish();
    return true;
}

// One more bit for a coefficient that is not zero. Half of the bits are set, in no order: no branch depends on them.
template <bool kWatchEnd>
inline void correct(BlockBits<kWatchEnd>& bits, int16_t& coefficient, int low) {
    if (bits.count() < 32) bits.fill();
    const uint32_t bit = bits.bit();
    // The step is 1 only if the bit is set, the coefficient does not have this bit yet and the
    // data has not ended. It then moves away from zero: with low = 1, 8 becomes 10 and -8 becomes
    // -10.
    const int32_t step = static_cast<int32_t>(bit) & ~(coefficient >> low) & bits.within();
    coefficient = static_cast<int16_t>(coefficient + ((coefficient >> 15 | 1) * step << low));
}

template <bool kWatchEnd>
bool refineAc(Scan& scan, BlockCoding& coding, GrowingBlock block) {
    BlockBits<kWatchEnd> bits(scan.data);
    const int low = scan.approximationLow, end = scan.spectralEnd;
    // Those that get a correction when the walk along the band comes by.
    uint64_t ahead = block.detail & (~uint64_t{0} << scan.spectralStart) & (~uint64_t{0} >> (63 - end));
    // Each correction moves the place on by one, as the run does not count that coefficient. From
    // k = 1 with a run of 2 and a coefficient at 2, the place goes from 3 to 4: the zeros at 1 and
    // 3 are passed.
    const auto correctUpTo = [&](int& place) {
        for (; ahead && std::countr_zero(ahead) <= place; ahead &= ahead - 1, ++place)
            correct(bits, block.coefficients[kNaturalOrder[std::countr_zero(ahead)]], low);
    };
    if (scan.endOfBandRun == 0) {
        for (int k = scan.spectralStart; k <= end; ++k) {
            bits.fill();
            const uint8_t symbol = bits.symbol(*coding.ac);
            const int run = symbol >> 4, size = symbol & 15;
            // A refinement can only add coefficients of size 1, so anything larger is an error in
            // the data.
            if (size > 1) return false;
            int32_t value = 0;
            if (size == 1) {
                // The sign comes before the corrections in the data, so it is read now and stored
                // after the walk.
                value = bits.bit() ? 1 << low : -(1 << low);
            } else if (run < 15) {
                scan.endOfBandRun = readEndOfBandRun(bits, static_cast<uint32_t>(run));
                break;
            }
            if (!bits.within()) break;
            // The run counts coefficients that are zero.
            k += run;
            correctUpTo(k);
            if (!bits.within()) break;
            // The run may lead past the band, and a run of 15 without a value only skips zeros.
            if (value && k <= end) {
                block.coefficients[kNaturalOrder[k]] = static_cast<int16_t>(value);
                block.detail |= uint64_t{1} << k;
            }
        }
    }
    // Also reached right after a run was read above, which includes this block. Its remaining
    // coefficients still get their corrections, and 64 lies behind all of them.
    if (scan.endOfBandRun > 0 && bits.within()) {
        int rest = 64;
        correctUpTo(rest);
        --scan.endOfBandRun;
    }
    bits.finish();
    return true;
}

// Most blocks lie whole in the buffer and need no look at its end.
template <ProgressiveReader kInside, ProgressiveReader kAtEnd>
bool readProgressive(Scan& scan, BlockCoding& coding, GrowingBlock block) {
    // False means data that cannot be right. Data that has stopped counts as success, and the
    // block keeps what it had.
    if (scan.data.holdsBlock()) return kInside(scan, coding, block);
    return scan.data.stopped() || kAtEnd(scan, coding, block);
}

}  // namespace

// A scan that starts at 0 is read as DC only, and a high approximation of 0 marks the first pass
// over its coefficients.
ProgressiveReader progressiveReader(const Scan& scan) {
    if (scan.spectralStart == 0)
        return scan.approximationHigh == 0 ? readProgressive<firstDc<false>, firstDc<true>>
                                           : readProgressive<refineDc<false>, refineDc<true>>;
    return scan.approximationHigh == 0 ? readProgressive<firstAc<false>, firstAc<true>>
                                       : readProgressive<refineAc<false>, refineAc<true>>;
}

}  // namespace jpeg
