#include "imagelib/jpeg/decoder/block.h"

#include "imagelib/jpeg/tables.h"

namespace jpeg {

namespace {

inline uint32_t next16(const Bits& bits) { return static_cast<uint32_t>(bits.next >> 48); }

// Whether all bits read so far were there. What the others decode to is not kept.
template <bool kWatchEnd>
inline bool within(const Bits& bits, const EntropyData& data) {
    return !kWatchEnd || bits.at(data) <= data.end();
}

// A pattern without a code counts as symbol 0 and takes no bits; but whether it has none shows only in 16 bits.
template <bool kWatchEnd>
inline Symbol readSymbol(Bits& bits, const EntropyData& data, const HuffmanTable& table) {
    const Symbol symbol = findSymbol(table, next16(bits));
    bits.drop(kWatchEnd && !symbol.length && bits.at(data) + 16 > data.end() ? 16 : symbol.length);
    return symbol;
}

template <bool kWatchEnd>
inline int32_t readDifference(Bits& bits, const EntropyData& data, const HuffmanTable& table) {
    const uint32_t entry = table.coefficients[bits.next >> (64 - kLookupBits)];
    if (entry >> 9 == 0) {
        const uint32_t length = entry & 31, size = entry >> 5 & 15;
        const int32_t value = extend(bits.next << (length - size), size);
        bits.drop(length);
        return value;
    }
    const uint32_t size = readSymbol<kWatchEnd>(bits, data, table).value;
    const int32_t value = extend(bits.next, size);
    bits.drop(size);
    return value;
}

enum class Keep { kAll, kSome, kNone };

template <bool kWatchEnd, Keep kKeep>
int readBlockFrom(EntropyData& data, BlockCoding& coding, int16_t* block, int keep) {
    Bits bits(data);
    const int32_t difference = readDifference<kWatchEnd>(bits, data, *coding.dc);
    if (!within<kWatchEnd>(bits, data)) {
        data.stop();
        return 0;
    }
    coding.predictor = static_cast<int16_t>(coding.predictor + difference);
    if (kKeep != Keep::kNone) block[0] = coding.predictor;

    const uint16_t* coefficients = coding.ac->coefficients;
    int last = 0;
    for (int k = 1; k < 64; ++k) {
        bits.fill();
        const uint32_t entry = coefficients[bits.next >> (64 - kLookupBits)];
        const uint32_t run = entry >> 9;
        uint32_t length = entry & 31, size = entry >> 5 & 15;
        if (run < HuffmanTable::kOther) {
            k += static_cast<int>(run);
        } else if (run == HuffmanTable::kEndOfBlock) {
            bits.drop(length);
            break;
        } else {
            const Symbol symbol = readSymbol<kWatchEnd>(bits, data, *coding.ac);
            if (symbol.value == 0) break;
            length = size = symbol.value & 15;
            if (size == 0) {
                k += 15;
                continue;
            }
            k += symbol.value >> 4;
        }
        const int32_t value = extend(bits.next << (length - size), size);
        bits.drop(length);
        if (!within<kWatchEnd>(bits, data)) break;
        if (kKeep == Keep::kAll || (kKeep == Keep::kSome && k <= keep)) {
            last = k;
            block[kNaturalOrder[k]] = static_cast<int16_t>(value);
        }
    }
    if (within<kWatchEnd>(bits, data))
        data.moveTo(bits.at(data));
    else
        data.stop();
    return last;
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
