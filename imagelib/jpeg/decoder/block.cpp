#include "imagelib/jpeg/decoder/block.h"

#include "imagelib/jpeg/tables.h"

namespace jpeg {

namespace {

enum class Keep { kAll, kSome, kNone };

// Reads one block. Most lie whole in the buffer; only the others watch where the data ends. Bits behind the end decode
// to anything, and what they gave is not kept.
template <bool kWatchEnd, Keep kKeep>
class BlockReader {
public:
    BlockReader(EntropyData& data, const BlockCoding& coding, int16_t* block, int keep)
        : m_data(data), m_bits(data), m_ac(*coding.ac), m_block(block), m_keep(keep) {}

    int32_t readDifference(const HuffmanTable& table) {
        if constexpr (HuffmanTable::kHasValues)
            if (const uint32_t whole = table.values[m_bits.first32() >> (32 - kLookupBits)]) {
                m_bits.drop(whole & 255);
                return static_cast<int32_t>(whole) >> 16;
            }
        const uint32_t entry = table.coefficients[m_bits.first32() >> (32 - kLookupBits)];
        if (entry >> 9 == 0) return readValue(entry & 31, entry >> 5 & 15);
        const uint32_t size = readSymbol(table);
        m_bits.renew();
        return readValue(size, size);
    }
    void readCoefficients() {
        do {
            if (HuffmanTable::kHasValues && !kWatchEnd && !readWholeCoefficients()) return;
            if (kKeep != Keep::kAll && !kWatchEnd && static_cast<int>(m_index) > m_keep) return skipCoefficients();
            m_bits.fill();
        } while (readCoefficient() && (HuffmanTable::kHasValues || readCoefficient()));
    }
    bool within() const { return !kWatchEnd || m_bits.at(m_data) <= m_data.end(); }
    // Leaves the data at the next block.
    int finish() {
        if (within())
            m_data.moveTo(m_bits.at(m_data));
        else
            m_data.stop();
        return m_last;
    }

private:
    // As long as the table has them, two for each look at the bytes. False at the end of the block.
    bool readWholeCoefficients() {
        const int end = kKeep == Keep::kAll ? 64 : m_keep + 1;
        const auto readOne = [&] {
            const uint32_t entry = m_ac.values[m_bits.first32() >> (32 - kLookupBits)];
            if (!entry) return false;
            m_bits.drop(entry & 255);
            m_index += entry >> 8 & 255;
            keep(m_index - 1, static_cast<int32_t>(entry) >> 16);
            return static_cast<int>(m_index) < end;
        };
        while (static_cast<int>(m_index) < end) {
            m_bits.fill();
            if (!readOne() || !readOne()) break;
        }
        return m_index < 64;
    }
    [[gnu::always_inline]] void keep(uint32_t index, int32_t value) {
        if (kKeep == Keep::kNone || (kKeep == Keep::kSome && static_cast<int>(index) > m_keep)) return;
        m_last = static_cast<int>(index);
        m_block[kNaturalOrder[index]] = static_cast<int16_t>(value);
    }

    // Several at once, except where the block may end without saying so.
    void skipCoefficients() {
        do m_bits.fill();
        while (skipSome() && skipSome());
    }
    [[gnu::always_inline]] bool skipSome() {
        const uint32_t entry = m_ac.skips[m_bits.first32() >> (32 - kSkipBits)];
        // The end of the block counts as 128.
        if (const uint32_t index = m_index + (entry >> 8); index < 64) [[likely]] {
            m_index = index;
            m_bits.drop(entry & 255);
            return true;
        }
        return endSkipping(entry);
    }
    bool endSkipping(uint32_t entry) {
        if (m_index + (entry >> 8 & 127) < 64) {
            m_bits.drop(entry & 255);
            return false;
        }
        m_bits.renew();
        const bool goesOn = readCoefficient();
        m_bits.renew();
        return goesOn;
    }
    // False at the end of the block. Two of these take 50 bits at most, long codes aside.
    [[gnu::always_inline]] bool readCoefficient() {
        const uint32_t entry = m_ac.coefficients[m_bits.first32() >> (32 - kLookupBits)];
        const uint32_t run = entry >> 9;
        uint32_t length = entry & 31, size = entry >> 5 & 15;
        if (run < HuffmanTable::kOther) [[likely]] {
            m_index += run;
        } else if (run == HuffmanTable::kEndOfBlock) {
            m_bits.drop(length);
            return false;
        } else {
            m_bits.fill();
            const uint32_t symbol = readSymbol(m_ac);
            if (symbol == 0) return false;
            length = size = symbol & 15;
            if (size == 0) {
                m_index += 16;
                return m_index < 64;
            }
            m_index += symbol >> 4;
            m_bits.renew();
        }
        const int32_t value = readValue(length, size);
        if (!within()) return false;
        keep(m_index, value);
        return ++m_index < 64;
    }
    // `length` bits, of which the last `size` are the value.
    int32_t readValue(uint32_t length, uint32_t size) {
        const int32_t value = extend(m_bits.first32() << (length - size), size);
        m_bits.drop(length);
        return value;
    }
    // A pattern without a code counts as symbol 0 and takes no bits; but whether it has none shows only in 16 bits.
    uint32_t readSymbol(const HuffmanTable& table) {
        const Symbol symbol = findSymbol(table, m_bits.first32() >> 16);
        const bool cutOff = kWatchEnd && !symbol.length && m_bits.at(m_data) + 16 > m_data.end();
        m_bits.drop(cutOff ? 16 : symbol.length);
        return symbol.value;
    }

    EntropyData& m_data;
    Bits m_bits;
    const HuffmanTable& m_ac;
    int16_t* m_block;
    int m_keep;
    int m_last = 0;
    uint32_t m_index = 1;  // in zig-zag order
};

template <bool kWatchEnd, Keep kKeep>
int readBlockFrom(EntropyData& data, BlockCoding& coding, int16_t* block, int keep) {
    BlockReader<kWatchEnd, kKeep> reader(data, coding, block, keep);
    const int32_t difference = reader.readDifference(*coding.dc);
    if (reader.within()) {
        coding.predictor = static_cast<int16_t>(coding.predictor + difference);
        if (kKeep != Keep::kNone) block[0] = coding.predictor;
        reader.readCoefficients();
    }
    return reader.finish();
}

template <Keep kKeep>
int readBlockKeeping(EntropyData& data, BlockCoding& coding, int16_t* block, int keep) {
    if (data.holdsBlock()) return readBlockFrom<false, kKeep>(data, coding, block, keep);
    return data.stopped() ? 0 : readBlockFrom<true, kKeep>(data, coding, block, keep);
}

}  // namespace

int readBlock(EntropyData& data, BlockCoding& coding, int16_t* block, int keep) {
    return keep == 63 ? readBlockKeeping<Keep::kAll>(data, coding, block, keep)
                      : readBlockKeeping<Keep::kSome>(data, coding, block, keep);
}

void skipBlock(EntropyData& data, BlockCoding& coding) { readBlockKeeping<Keep::kNone>(data, coding, nullptr, 0); }

}  // namespace jpeg
