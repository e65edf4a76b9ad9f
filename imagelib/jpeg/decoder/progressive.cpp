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
    uint32_t peek(int count) const { return static_cast<uint32_t>(m_bits.next >> (64 - count)); }
    uint64_t next() const { return m_bits.next; }
    void drop(uint32_t count) { m_bits.drop(count); }
    uint32_t read(uint32_t count) {
        const auto value = static_cast<uint32_t>((m_bits.next >> 1) >> (63 - count));
        m_bits.drop(count);
        return value;
    }
    uint32_t bit() {
        const auto value = static_cast<uint32_t>(m_bits.next >> 63);
        m_bits.drop(1);
        return value;
    }
    uint8_t symbol(const HuffmanTable& table) {
        const Symbol symbol = findSymbol(table, peek(16));
        drop(kWatchEnd && !symbol.length && m_bits.at(m_data) + 16 > m_data.end() ? 16 : symbol.length);
        return symbol.value;
    }
    uint32_t count() const { return m_bits.count; }
    bool within() const { return !kWatchEnd || m_bits.at(m_data) <= m_data.end(); }
    void finish() {
        if (within())
            m_data.moveTo(m_bits.at(m_data));
        else
            m_data.stop();
    }

private:
    EntropyData& m_data;
    Bits m_bits;
};

template <bool kWatchEnd>
bool firstDc(Scan& scan, BlockCoding& coding, GrowingBlock block) {
    BlockBits<kWatchEnd> bits(scan.data);
    const uint8_t size = bits.symbol(*coding.dc);
    const int32_t difference = extend(bits.next(), size);
    bits.drop(size);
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
    if (bits.within())
        block.coefficients[0] = static_cast<int16_t>(block.coefficients[0] | bit << scan.approximationLow);
    bits.finish();
    return true;
}

// The run of blocks without further coefficients that a symbol of size 0 announces, this one included.
template <bool kWatchEnd>
uint32_t readEndOfBandRun(BlockBits<kWatchEnd>& bits, uint32_t length) {
    return (1u << length) + bits.read(length);
}

template <bool kWatchEnd>
bool firstAc(Scan& scan, BlockCoding& coding, GrowingBlock block) {
    if (scan.endOfBandRun > 0) {
        --scan.endOfBandRun;
        return true;
    }
    BlockBits<kWatchEnd> bits(scan.data);
    for (int k = scan.spectralStart; k <= scan.spectralEnd; ++k) {
        bits.fill();
        const uint32_t entry = coding.ac->coefficients[bits.peek(kLookupBits)];
        uint32_t run = entry >> 9, length = entry & 31, size = entry >> 5 & 15;
        if (run >= HuffmanTable::kOther) {
            const uint8_t symbol = bits.symbol(*coding.ac);
            run = symbol >> 4;
            length = size = symbol & 15;
            if (size == 0) {
                if (run == 15) {
                    k += 15;
                    continue;
                }
                const uint32_t blocks = readEndOfBandRun(bits, run);
                if (bits.within()) scan.endOfBandRun = blocks - 1;
                break;
            }
        }
        k += static_cast<int>(run);
        const int32_t value = extend(bits.next() << (length - size), size);
        bits.drop(length);
        if (!bits.within()) break;
        block.coefficients[kNaturalOrder[k]] =
            static_cast<int16_t>(static_cast<uint32_t>(value) << scan.approximationLow);
        block.detail |= uint64_t{1} << std::min(k, 63);
    }
    bits.finish();
    return true;
}

// The zig-zag indices from `first` on.
constexpr uint64_t from(int first) { return first < 64 ? ~uint64_t{0} << first : 0; }

// One more bit for each of these coefficients. About half of the bits are set, in no order: no branch depends on them.
template <bool kWatchEnd>
void correct(BlockBits<kWatchEnd>& bits, GrowingBlock block, uint64_t which, int low) {
    while (which) {
        bits.fill();
        const int count = std::min(std::popcount(which), 32);
        uint64_t corrections = bits.next();
        bits.drop(static_cast<uint32_t>(count));
        if (!bits.within()) return;
        for (int i = 0; i < count; ++i, which &= which - 1, corrections <<= 1) {
            int16_t& coefficient = block.coefficients[kNaturalOrder[std::countr_zero(which)]];
            const int32_t step = static_cast<int32_t>(corrections >> 63 & ~(coefficient >> low)) & 1;
            coefficient = static_cast<int16_t>(coefficient + ((coefficient >> 15 | 1) * step << low));
        }
    }
}

template <bool kWatchEnd>
bool refineAc(Scan& scan, BlockCoding& coding, GrowingBlock block) {
    BlockBits<kWatchEnd> bits(scan.data);
    const int low = scan.approximationLow;
    const uint64_t band = ~from(scan.spectralEnd + 1);
    int k = scan.spectralStart;
    if (scan.endOfBandRun == 0) {
        while (k <= scan.spectralEnd) {
            bits.fill();
            const uint8_t symbol = bits.symbol(*coding.ac);
            const int run = symbol >> 4, size = symbol & 15;
            if (size > 1) return false;
            int32_t value = 0;
            if (size == 1) {
                value = bits.bit() ? 1 << low : -(1 << low);
            } else if (run < 15) {
                scan.endOfBandRun = readEndOfBandRun(bits, static_cast<uint32_t>(run));
                break;
            }
            if (!bits.within()) break;
            // The run counts coefficients that are zero; those on the way that are not get their correction.
            uint64_t zeros = ~block.detail & band & from(k);
            for (int i = 0; i < run; ++i) zeros &= zeros - 1;
            const int place = zeros ? std::countr_zero(zeros) : scan.spectralEnd + 1;
            correct(bits, block, block.detail & from(k) & ~from(place), low);
            if (!bits.within()) break;
            if (value && place <= scan.spectralEnd) {
                block.coefficients[kNaturalOrder[place]] = static_cast<int16_t>(value);
                block.detail |= uint64_t{1} << place;
            }
            k = place + 1;
        }
    }
    if (scan.endOfBandRun > 0 && bits.within()) {
        correct(bits, block, block.detail & band & from(k), low);
        --scan.endOfBandRun;
    }
    bits.finish();
    return true;
}

// Most blocks lie whole in the buffer and need no look at its end.
template <ProgressiveReader kInside, ProgressiveReader kAtEnd>
bool readProgressive(Scan& scan, BlockCoding& coding, GrowingBlock block) {
    if (scan.data.holdsBlock()) return kInside(scan, coding, block);
    return scan.data.stopped() || kAtEnd(scan, coding, block);
}

}  // namespace

ProgressiveReader progressiveReader(const Scan& scan) {
    if (scan.spectralStart == 0)
        return scan.approximationHigh == 0 ? readProgressive<firstDc<false>, firstDc<true>>
                                           : readProgressive<refineDc<false>, refineDc<true>>;
    return scan.approximationHigh == 0 ? readProgressive<firstAc<false>, firstAc<true>>
                                       : readProgressive<refineAc<false>, refineAc<true>>;
}

}  // namespace jpeg
