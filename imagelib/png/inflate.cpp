/*
 * Decodes a zlib stream into a sliding window and hands its bytes out in order. When too few are
 * waiting, takeBytes slides the window and runs Zm_Png_Row_Decode, which steps through the modes
 * from the zlib header over block headers to stored bytes or codes, until the window is full or
 * the stream ends or fails. Codes are read through tables from Zm_BuildHashTable, by Zmc_BitDecode
 * while input is plentiful and by decodeSymbol otherwise. All of them share the Inflater's bit
 * buffer and its place in the input. Zm_BitDecodeInit has to come first.
 */
#include "imagelib/png/inflate.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace png {
namespace {

// writeLiterals depends on this too: it stores two literals as one 16-bit number, whose low byte
// has to land first.
static_assert(std::endian::native == std::endian::little, "refills take the input's bytes as they lie");

constexpr unsigned kWordBits = sizeof(BitWord) * 8;
constexpr bool kWide = kWordBits >= 64;

// A table entry answers a code in one look:
//   bits 0-4    all bits that it takes from the input: those of two literals, or of a code and its extra bits
//   bits 6-7    the number of literals
//   bits 8-11   the bits of the first code alone; in a link, the bits that index the second table
//   bits 12-15  what it is, when neither a literal nor a base
//   bits 16-31  the literals, the base, or where the second table begins
constexpr uint32_t kLiteral = 0x40;
// One literal sets bit 6 and a pair sets bit 7 instead, so decoders test both bits, while
// pairLiterals tests kLiteral alone to find single ones.
constexpr uint32_t kAnyLiteral = 0xC0;
constexpr uint32_t kSpecial = 0x8000;
// A link and the end of a block both contain kSpecial, so each has to be compared with its whole
// mask. One `& kSpecial` then sorts out every rare case at once.
constexpr uint32_t kLink = kSpecial | 0x4000;
constexpr uint32_t kEndOfBlock = kSpecial | 0x2000;
constexpr uint32_t kInvalid = kSpecial;

constexpr unsigned bitsOf(uint32_t entry) { return entry & 31; }
constexpr unsigned literalsOf(uint32_t entry) { return entry >> 6 & 3; }
constexpr unsigned codeBitsOf(uint32_t entry) { return entry >> 8 & 15; }
constexpr unsigned valueOf(uint32_t entry) { return entry >> 16; }
constexpr BitWord lowBits(unsigned n) { return (BitWord{1} << n) - 1; }

// RFC 1951, 3.2.5. The bases follow from the numbers of extra bits.
constexpr auto kLiteralSymbols = [] {
    std::array<uint32_t, 288> symbols{};
    for (uint32_t i = 0; i < 256; ++i) symbols[i] = kLiteral | i << 16;
    symbols[256] = kEndOfBlock;
    uint32_t length = 3;
    // Symbol 265 gets (265 - 261) / 4 = 1 extra bit and base 11, so it stands for 11 or 12, and
    // 266 begins at 13. The rule would give 285 the base 259, which is why that symbol is set by
    // hand to 258 without extra bits.
    for (uint32_t i = 257; i < 285; ++i) {
        const uint32_t extra = i < 265 ? 0 : (i - 261) / 4;
        symbols[i] = length << 16 | extra;
        length += 1u << extra;
    }
    symbols[285] = 258u << 16;
    symbols[286] = symbols[287] = kInvalid;
    return symbols;
}();

constexpr auto kDistanceSymbols = [] {
    std::array<uint32_t, 32> symbols{};
    uint32_t distance = 1;
    // Symbol 4 has 4 / 2 - 1 = 1 extra bit and base 5, so symbol 5 begins at 7. Symbol 29 has 13
    // extra bits; with a code of 15 bits that makes 28, which still fits the five bits of an
    // entry's total.
    for (uint32_t i = 0; i < 30; ++i) {
        const uint32_t extra = i < 4 ? 0 : i / 2 - 1;
        symbols[i] = distance << 16 | extra;
        distance += 1u << extra;
    }
    symbols[30] = symbols[31] = kInvalid;
    return symbols;
}();

constexpr auto kCodeLengthSymbols = [] {
    std::array<uint32_t, 19> symbols{};
    for (uint32_t i = 0; i < 19; ++i) symbols[i] = i << 16;
    return symbols;
}();

struct KindOfCode {
    const uint32_t* symbols;
    unsigned root;
    size_t room;
};
// Indexed by the number of the CodeKind, so the order here has to follow that enumeration.
constexpr KindOfCode kKinds[] = {
    {kCodeLengthSymbols.data(), kCodeLengthRoot, kCodeLengthTable},
    {kLiteralSymbols.data(), kLiteralRoot, kLiteralTable},
    {kDistanceSymbols.data(), kDistanceRoot, kDistanceTable},
};

// Many literals are short enough for two of them in one look. Downwards, since a second literal stands at a smaller
// index than the first, and must not be a pair yet.
void pairLiterals(uint32_t* table) {
    // The bits above the first code index the entry of the second one. With codes of 3 and 4 bits
    // the pair takes 7. If the sum exceeds the root, the index does not hold all of the second
    // code, and the entry found there means nothing. The first code's own length stays in bits
    // 8-11, so that readCode can still take one literal at a time.
    for (uint32_t i = 1u << kLiteralRoot; i-- > 0;) {
        const uint32_t first = table[i];
        if (!(first & kLiteral)) continue;
        const uint32_t second = table[i >> bitsOf(first)];
        const unsigned bits = bitsOf(first) + bitsOf(second);
        if (!(second & kLiteral) || bits > kLiteralRoot) continue;
        table[i] = (second >> 16) << 24 | (first & 0xFF0F00) | 2 * kLiteral | bits;
    }
}

// Codes are kept with their first bit lowest, as the stream has them, so counting up carries downwards.
uint32_t nextCode(uint32_t code, unsigned length) {
    // For three bits the order is 0, 4, 2, 6, 1, 5, 3, 7, which is 0 to 7 with the bits mirrored.
    // After the last code comes 0. Going on to a longer length needs no shift, as the new bit is
    // the highest and still zero.
    uint32_t bit = 1u << (length - 1);
    while (code & bit) bit >>= 1;
    return bit ? (code & (bit - 1)) | bit : 0;
}

// Only to be called when bits are missing or the inner loop wants a longer run.
bool moreInput(Inflater& z) {
    if (z.sourceDry) return false;
    const size_t left = static_cast<size_t>(z.inEnd - z.in);
    // The bytes just before `in` move along with the unread ones, because returnBytes may step
    // back over bytes that already went into the bit buffer.
    std::memmove(z.input, z.in - Inflater::kInputHeadroom, Inflater::kInputHeadroom + left);
    uint8_t* const old = z.input + Inflater::kInputHeadroom + left;
    uint8_t* to = old;
    while (std::end(z.input) - to > 4096) {
        const size_t read = z.source(z.owner, to, static_cast<size_t>(std::end(z.input) - to));
        if (read == 0) {
            z.sourceDry = true;
            break;
        }
        to += read;
    }
    z.in = z.input + Inflater::kInputHeadroom;
    z.inEnd = to;
    return to != old;
}

bool moreBits(Inflater& z) {
    if (z.in == z.inEnd && !moreInput(z)) return false;
    // The byte is merged with an or, so all bits from `count` upwards must be zero here. Callers
    // come with fewer than 32 - 8 bits in the buffer, so it fits even the narrow word.
    z.bits |= BitWord{*z.in++} << z.count;
    z.count += 8;
    return true;
}

void drop(Inflater& z, unsigned bits) {
    z.bits >>= bits;
    z.count -= bits;
}

// The careful readers, for headers and for the last bytes of the stream. False: the stream is cut off. They need no
// more than 16 bits at once, so that every register holds them.
bool readBits(Inflater& z, unsigned bits, unsigned& value) {
    while (z.count < bits)
        if (!moreBits(z)) return false;
    value = static_cast<unsigned>(z.bits & lowBits(bits));
    drop(z, bits);
    return true;
}

// Takes one code's own bits; extra bits follow.
bool readCode(Inflater& z, const uint32_t* table, unsigned root, uint32_t& entry) {
    // Bits that have not arrived read as zero, so an entry may be a wrong guess. It counts only if
    // its length is covered by `count`, for then every bit that chose it was real; otherwise one
    // more byte is fetched and the look repeated. In a second table an entry holds only the bits
    // after the root, hence the sum.
    for (;;) {
        unsigned length = 0;
        entry = table[z.bits & lowBits(root)];
        if ((entry & kLink) == kLink) {
            length = root;
            entry = table[valueOf(entry) + (z.bits >> root & lowBits(codeBitsOf(entry)))];
        }
        length += codeBitsOf(entry);
        if (length <= z.count) {
            drop(z, length);
            return true;
        }
        if (!moreBits(z)) return false;
    }
}

// Whole bytes go back from the bit buffer to the input.
void returnBytes(Inflater& z) {
    // Afterwards fewer than 8 bits remain, the rest of a byte already begun. The mask clears what
    // the inner loop's refill left above `count`, which moreBits would otherwise mix with new
    // bytes.
    z.in -= z.count / 8;
    z.count %= 8;
    z.bits &= lowBits(z.count);
}

// The whole step is loaded before any of it is stored, so source and target may overlap.
template <size_t kStep>
void copyStep(uint8_t* to, const uint8_t* from) {
    uint8_t step[kStep];
    std::memcpy(step, from, kStep);
    std::memcpy(to, step, kStep);
}

// May write a step beyond the end. A short distance repeats its bytes, so what is there doubles until a step fits.
inline void copyMatch(uint8_t* to, size_t distance, size_t length) {
    const uint8_t* from = to - distance;
    uint8_t* const end = to + length;
    if (distance >= 16) {
        copyStep<16>(to, from);
        while (length > 16) {
            to += 16;
            from += 16;
            length -= 16;
            copyStep<16>(to, from);
        }
        return;
    }
    if (distance == 1) {
        std::memset(to, *from, 16);
        if (length > 16) std::memset(to + 16, *from, length - 16);
        return;
    }
    // With distance 3 the first step gets 3 bytes right, and `to` moves on by 3. Now 6 good bytes
    // lie behind it, the next step gets 6 right, and the gap becomes 12. `from` stays in place
    // meanwhile. The wrong tail of each step is overwritten by the next or lies beyond the end.
    while (distance < 8) {
        copyStep<8>(to, from);
        to += distance;
        distance *= 2;
    }
    for (; to < end; to += 8, from += 8) copyStep<8>(to, from);
}

// Every step of the inner loop refills at most three times and reads one word behind the last.
constexpr ptrdiff_t kInputStep = 4 * sizeof(BitWord);
constexpr ptrdiff_t kInputLeast = kInputStep + sizeof(BitWord);  // the first step is certain to happen

// The inner loop: whole symbols, as long as neither the input nor the window can run out within one step.
void Zmc_BitDecode(Inflater& z) {
    const uint8_t* in = z.in;
    const uint8_t* const inSafe = z.inEnd - kInputStep;
    uint8_t* out = z.out;
    uint8_t* const outSafe = z.windowEnd - kOutputSlack;
    BitWord bits = z.bits;
    unsigned count = z.count;
    const uint32_t* const literals = z.literals;
    const uint32_t* const distances = z.distances;

    // Bits above `count` may be there already; reading them again changes nothing.
    const auto refill = [&] {
        // Only whole bytes that fit are counted. With a 64-bit word and 10 bits present, `in`
        // moves by 53 / 8 = 6 bytes and the count becomes 10 | 56 = 58.
        BitWord next;
        std::memcpy(&next, in, sizeof next);
        bits |= next << count;
        in += (kWordBits - 1 - count) / 8;
        count |= kWordBits - 8;
    };
    const auto consume = [&](unsigned n) {
        bits >>= n;
        count -= n;
    };
    const auto look = [&] { return literals[bits & lowBits(kLiteralRoot)]; };

    const auto writeLiterals = [&](uint32_t entry) {
        const auto both = static_cast<uint16_t>(entry >> 16);
        std::memcpy(out, &both, sizeof both);
        out += literalsOf(entry);
        consume(bitsOf(entry));
    };

    refill();
    uint32_t entry = look();
    // At the top `entry` always belongs to the lowest bits, which are not consumed yet. So it may
    // be looked up before a refill, which only adds bits above, and it can be dropped when the
    // loop ends at a bound.
    while (in <= inSafe && out <= outSafe) {
        if (entry & kAnyLiteral) {
            writeLiterals(entry);
            entry = look();
            // A refill leaves at least 56 bits in the wide word, enough for several looks, but
            // only 24 in the narrow one. There a length with its 15 + 5 bits needs a fresh refill
            // after each literal entry.
            if constexpr (kWide) {
                if (entry & kAnyLiteral) {
                    writeLiterals(entry);
                    entry = look();
                    if (entry & kAnyLiteral) {
                        writeLiterals(entry);
                        entry = look();
                        refill();
                        continue;
                    }
                }
            } else {
                refill();
                continue;
            }
        }
        if (entry & kSpecial) {
            if ((entry & kLink) == kLink) {
                consume(kLiteralRoot);
                entry = literals[valueOf(entry) + (bits & lowBits(codeBitsOf(entry)))];
                if (entry & kAnyLiteral) {
                    writeLiterals(entry);
                    entry = look();
                    refill();
                    continue;
                }
            }
            if (entry & kSpecial) {
                consume(codeBitsOf(entry));
                z.mode = (entry & kEndOfBlock) == kEndOfBlock ? Inflater::Mode::kBlockHeader : Inflater::Mode::kBad;
                break;
            }
        }
        // The extra bits lie right above the code. For symbol 265 with a code of 7 bits, the low 8
        // bits are shifted down by 7, and the one that remains is added to 11.
        const size_t length = valueOf(entry) + ((bits & lowBits(bitsOf(entry))) >> codeBitsOf(entry));
        consume(bitsOf(entry));
        refill();

        entry = distances[bits & lowBits(kDistanceRoot)];
        if (entry & kSpecial) {
            if ((entry & kLink) == kLink) {
                consume(kDistanceRoot);
                entry = distances[valueOf(entry) + (bits & lowBits(codeBitsOf(entry)))];
            }
            if (entry & kSpecial) {
                z.mode = Inflater::Mode::kBad;
                break;
            }
        }
        size_t distance;
        // Code and extra bits can take 15 + 13 = 28 bits, more than the 24 that the narrow word is
        // sure of, so it refills between them.
        if constexpr (kWide) {
            distance = valueOf(entry) + ((bits & lowBits(bitsOf(entry))) >> codeBitsOf(entry));
            consume(bitsOf(entry));
        } else {
            const unsigned extra = bitsOf(entry) - codeBitsOf(entry);
            consume(codeBitsOf(entry));
            refill();
            distance = valueOf(entry) + (bits & lowBits(extra));
            consume(extra);
        }
        if (distance > static_cast<size_t>(out - z.window)) {
            z.mode = Inflater::Mode::kBad;
            break;
        }
        entry = look();
        refill();
        copyMatch(out, distance, length);
        out += length;
    }

    z.in = in;
    z.out = out;
    z.bits = bits;
    z.count = count;
    returnBytes(z);
}

// One symbol with every check, where the inner loop has no room for a whole step of input.
bool decodeSymbol(Inflater& z) {
    uint32_t entry;
    // False leaves a symbol half consumed, so the call cannot be repeated; the caller ends the
    // stream as cut off. True only says that there was enough input: a bad code also answers true
    // and sets the mode.
    if (!readCode(z, z.literals, kLiteralRoot, entry)) return false;
    if (entry & kAnyLiteral) {
        *z.out++ = static_cast<uint8_t>(entry >> 16);
        return true;
    }
    if (entry & kSpecial) {
        z.mode = (entry & kEndOfBlock) == kEndOfBlock ? Inflater::Mode::kBlockHeader : Inflater::Mode::kBad;
        return true;
    }
    unsigned extra;
    if (!readBits(z, bitsOf(entry) - codeBitsOf(entry), extra)) return false;
    const size_t length = valueOf(entry) + extra;

    if (!readCode(z, z.distances, kDistanceRoot, entry)) return false;
    if (entry & kSpecial) {
        z.mode = Inflater::Mode::kBad;
        return true;
    }
    if (!readBits(z, bitsOf(entry) - codeBitsOf(entry), extra)) return false;
    const size_t distance = valueOf(entry) + extra;
    if (distance > static_cast<size_t>(z.out - z.window)) {
        z.mode = Inflater::Mode::kBad;
        return true;
    }
    copyMatch(z.out, distance, length);
    z.out += length;
    return true;
}

// RFC 1950, 2.2. A preset dictionary is not looked for: PNG has none.
bool readZlibHeader(Inflater& z) {
    unsigned method, flags;
    if (!readBits(z, 8, method) || !readBits(z, 8, flags)) return false;
    // The usual bytes 0x78 0x9C pass: 0x789C is 30876 = 31 * 996, the method is 8, and 7 + 8 = 15
    // is the largest window allowed.
    const bool good = (method << 8 | flags) % 31 == 0 && (method & 15) == 8 && (method >> 4) + 8 <= 15;
    z.mode = good ? Inflater::Mode::kBlockHeader : Inflater::Mode::kBad;
    return true;
}

// RFC 1951, 3.2.4.
bool readStoredHeader(Inflater& z) {
    // Input enters the buffer in whole bytes, so the remainder is what is left of the byte that
    // held the header.
    drop(z, z.count % 8);
    unsigned length, complement;
    if (!readBits(z, 16, length) || !readBits(z, 16, complement)) return false;
    returnBytes(z);
    z.storedLeft = length;
    z.mode = length == (complement ^ 0xFFFF) ? Inflater::Mode::kStored : Inflater::Mode::kBad;
    return true;
}

// RFC 1951, 3.2.6.
void useFixedCodes(Inflater& z) {
    // The tables survive from one fixed block to the next. Symbols 286, 287, 30 and 31 take part
    // only to make the codes complete, and decode as invalid.
    if (!z.fixedCodes) {
        uint8_t lengths[288];
        std::fill(lengths, lengths + 144, uint8_t{8});
        std::fill(lengths + 144, lengths + 256, uint8_t{9});
        std::fill(lengths + 256, lengths + 280, uint8_t{7});
        std::fill(lengths + 280, lengths + 288, uint8_t{8});
        Zm_BuildHashTable(CodeKind::kLiterals, lengths, 288, z.literals);
        std::fill(lengths, lengths + 32, uint8_t{5});
        Zm_BuildHashTable(CodeKind::kDistances, lengths, 32, z.distances);
        z.fixedCodes = true;
    }
    z.mode = Inflater::Mode::kCodes;
}

// RFC 1951, 3.2.7.
bool readDynamicCodes(Inflater& z) {
    // Set in advance, so that each early `return true` below means a bad stream; only two good
    // tables at the end change it.
    z.mode = Inflater::Mode::kBad;
    unsigned literals, distances, codeLengths;
    if (!readBits(z, 5, literals) || !readBits(z, 5, distances) || !readBits(z, 4, codeLengths)) return false;
    literals += 257;
    distances += 1;
    codeLengths += 4;
    if (literals > 286 || distances > 30) return true;

    static constexpr uint8_t kOrder[19] = {16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15};
    // Used twice: first for the 19 lengths of the code length code, then, once its table is built,
    // from the start again for literals and distances together. A run may cross from the one to
    // the other.
    uint8_t lengths[286 + 30] = {};
    for (unsigned i = 0; i < codeLengths; ++i) {
        unsigned length;
        if (!readBits(z, 3, length)) return false;
        lengths[kOrder[i]] = static_cast<uint8_t>(length);
    }
    uint32_t table[kCodeLengthTable];
    if (Zm_BuildHashTable(CodeKind::kCodeLengths, lengths, 19, table) != 0) return true;

    for (unsigned i = 0; i < literals + distances;) {
        uint32_t entry;
        if (!readCode(z, table, kCodeLengthRoot, entry)) return false;
        const unsigned symbol = valueOf(entry);
        if (symbol < 16) {
            lengths[i++] = static_cast<uint8_t>(symbol);
            continue;
        }
        unsigned times;
        if (!readBits(z, symbol == 16 ? 2 : symbol == 17 ? 3 : 7, times)) return false;
        times += symbol == 18 ? 11 : 3;
        if (times > literals + distances - i || (symbol == 16 && i == 0)) return true;
        std::fill_n(lengths + i, times, symbol == 16 ? lengths[i - 1] : uint8_t{0});
        i += times;
    }
    // Cleared before building, since even a failed build may have overwritten the fixed tables.
    z.fixedCodes = false;
    if (Zm_BuildHashTable(CodeKind::kLiterals, lengths, literals, z.literals) == 0 &&
        Zm_BuildHashTable(CodeKind::kDistances, lengths + literals, distances, z.distances) == 0)
        z.mode = Inflater::Mode::kCodes;
    return true;
}

bool readBlockHeader(Inflater& z) {
    if (z.lastBlock) {
        z.mode = Inflater::Mode::kDone;
        return true;
    }
    unsigned header;
    if (!readBits(z, 3, header)) return false;
    z.lastBlock = header & 1;
    switch (header >> 1) {
        case 0:
            return readStoredHeader(z);
        case 1:
            useFixedCodes(z);
            return true;
        case 2:
            return readDynamicCodes(z);
        default:
            z.mode = Inflater::Mode::kBad;
            return true;
    }
}

bool copyStored(Inflater& z) {
    if (z.storedLeft == 0) {
        z.mode = Inflater::Mode::kBlockHeader;
        return true;
    }
    if (z.in == z.inEnd && !moreInput(z)) return false;
    // The subtraction is unsigned and relies on the bound that Zm_Png_Row_Decode has just checked
    // for `out`. What does not fit stays in `storedLeft` for the next round.
    const size_t room = static_cast<size_t>(z.windowEnd - z.out) - kReadSlack;
    const size_t bytes = std::min({size_t{z.storedLeft}, static_cast<size_t>(z.inEnd - z.in), room});
    std::memcpy(z.out, z.in, bytes);
    z.in += bytes;
    z.out += bytes;
    z.storedLeft -= static_cast<uint32_t>(bytes);
    return true;
}

bool decodeCodes(Inflater& z) {
    // The answer can be ignored: if the input is still too short, decodeSymbol takes one symbol
    // per call and notices itself when the stream is cut off.
    if (z.inEnd - z.in < kInputLeast) moreInput(z);
    if (z.inEnd - z.in < kInputLeast) return decodeSymbol(z);
    Zmc_BitDecode(z);
    return true;
}

// Makes room behind the bytes that nobody has taken yet, and keeps the history.
void Zm_WritePngWindow(Inflater& z) {
    // Matches may reach back kHistory bytes, so these stay even if taken. Bytes not yet taken stay
    // as well, however many they are. The move makes pointers from earlier takeBytes calls stale.
    const uint8_t* keep = z.window;
    if (static_cast<size_t>(z.out - z.window) > kHistory) keep = std::min<const uint8_t*>(z.taken, z.out - kHistory);
    const size_t moved = static_cast<size_t>(keep - z.window);
    if (moved == 0) return;
    std::memmove(z.window, keep, static_cast<size_t>(z.out - keep));
    z.out -= moved;
    z.taken -= moved;
}

}  // namespace

void Zm_BitDecodeInit(Inflater& z, uint8_t* window, size_t windowBytes, Inflater::Source source, void* owner) {
    z.source = source;
    z.owner = owner;
    z.window = z.out = window;
    z.taken = window;
    z.windowEnd = window + windowBytes;
    // The first moreInput copies these bytes before any input has arrived.
    std::memset(z.input, 0, Inflater::kInputHeadroom);
    z.in = z.inEnd = z.input + Inflater::kInputHeadroom;
    z.bits = 0;
    z.count = 0;
    z.storedLeft = 0;
    z.mode = Inflater::Mode::kZlibHeader;
    z.lastBlock = z.sourceDry = z.fixedCodes = false;
}

// Answers 0 when the window has no room for another step, 1 at the end, -3 for a bad stream and -5
// for one that is cut off. The last three modes are final, so a further call with room gives the
// same answer.
int Zm_Png_Row_Decode(Inflater& z) {
    using Mode = Inflater::Mode;
    while (z.out <= z.windowEnd - kOutputSlack) {
        bool enough = true;
        switch (z.mode) {
            case Mode::kZlibHeader:
                enough = readZlibHeader(z);
                break;
            case Mode::kBlockHeader:
                enough = readBlockHeader(z);
                break;
            case Mode::kStored:
                enough = copyStored(z);
                break;
            case Mode::kCodes:
                enough = decodeCodes(z);
                break;
            case Mode::kDone:
                return 1;
            case Mode::kBad:
                return -3;
            case Mode::kCut:
                return -5;
        }
        if (!enough) z.mode = Mode::kCut;
    }
    return 0;
}

// The pointer leads into the window and holds until a later call has to slide it. Null means that
// the stream ended or failed first, or that the window cannot hold so many bytes; nothing is taken
// then. Bytes decoded before an error are still handed out.
const uint8_t* takeBytes(Inflater& z, size_t bytes) {
    if (static_cast<size_t>(z.out - z.taken) < bytes) {
        Zm_WritePngWindow(z);
        Zm_Png_Row_Decode(z);
        if (static_cast<size_t>(z.out - z.taken) < bytes) return nullptr;
    }
    const uint8_t* taken = z.taken;
    z.taken += bytes;
    return taken;
}

// Feeding the last result back in continues the sum over pieces. From 1, a single byte 97 makes
// both halves 98, so the result is 0x00620062.
uint32_t Png_Adler32(uint32_t adler, const uint8_t* data, size_t length) {
    if (!data) return 1;
    constexpr uint32_t kPrime = 65521;
    constexpr size_t kMost = 5552;  // bytes whose sums fit 32 bits
    uint32_t low = adler & 0xFFFF, high = adler >> 16;
    while (length) {
        const size_t piece = std::min(length, kMost);
        for (size_t i = 0; i < piece; ++i) {
            low += data[i];
            high += low;
        }
        low %= kPrime;
        high %= kPrime;
        data += piece;
        length -= piece;
    }
    return high << 16 | low;
}

int Zm_BuildHashTable(CodeKind kind, const uint8_t* lengths, unsigned symbols, uint32_t* table) {
    const auto& [values, root, room] = kKinds[static_cast<size_t>(kind)];
    constexpr unsigned kLongest = 15;

    uint16_t counts[kLongest + 1] = {};
    for (unsigned i = 0; i < symbols; ++i) ++counts[lengths[i]];
    counts[0] = 0;
    unsigned longest = kLongest;
    while (longest && !counts[longest]) --longest;
    // Counts the codes still free at each length. Lengths 1, 2, 2 give 2 - 1 = 1, then 2 - 2 = 0,
    // a complete code; three codes of one bit give -1 and are refused.
    int32_t left = 1;
    for (unsigned length = 1; length <= kLongest; ++length) {
        left = left * 2 - counts[length];
        if (left < 0) return -1;
    }
    // A block without matches has no distance code, or a single one of one bit. Nothing else may be incomplete.
    if (left > 0) {
        if (longest > 1 || (longest == 1 && kind == CodeKind::kCodeLengths)) return -1;
        // Every slot starts out invalid, one bit long. A single code is the bit 0, so it takes the
        // even slots.
        std::fill_n(table, size_t{1} << root, kInvalid | 1 << 8 | 1);
        for (unsigned i = 0; i < symbols; ++i)
            if (lengths[i])
                for (size_t at = 0; at < size_t{1} << root; at += 2) table[at] = values[i] + (1 << 8 | 1);
        return 0;
    }

    uint16_t next[kLongest + 2] = {};
    // A counting sort by length and then by symbol, the order in which the codes are dealt out.
    for (unsigned length = 1; length <= kLongest; ++length) next[length + 1] = next[length] + counts[length];
    uint16_t sorted[288];
    for (unsigned i = 0; i < symbols; ++i)
        if (lengths[i]) sorted[next[lengths[i]]++] = static_cast<uint16_t>(i);

    // Each code once; then the table doubles for the next length, which repeats what is there.
    const uint16_t* symbol = sorted;
    uint32_t code = 0;
    for (unsigned length = 1; length <= root; ++length) {
        for (unsigned i = counts[length]; i; --i) {
            // A symbol's low bits hold its extra bits, so adding the length there gives the total,
            // and adding it at bit 8 keeps the code's own share. Slots without a code yet may hold
            // leftovers; as the code is complete, longer codes or links overwrite them.
            table[code] = values[*symbol++] + (length << 8 | length);
            code = nextCode(code, length);
        }
        if (length < root) std::memcpy(table + (size_t{1} << length), table, (size_t{4} << length));
    }

    size_t used = size_t{1} << root;
    size_t begin = 0;
    unsigned index = 0;  // bits that index the second table
    uint32_t prefix = ~0u;
    for (unsigned length = root + 1; length <= longest; ++length)
        for (unsigned i = counts[length]; i; --i) {
            if ((code & lowBits(root)) != prefix) {
                prefix = code & static_cast<uint32_t>(lowBits(root));
                // Just deep enough for the codes that are left to share the prefix.
                index = length - root;
                // If one code of root + 1 bits is left and two of root + 2, one bit gives two
                // slots for one code, so it goes on: 1 * 2 + 2 = 4 codes fill the four slots of
                // two bits.
                for (size_t codes = i; codes < size_t{1} << index && index + root < longest;)
                    codes = codes * 2 + counts[++index + root];
                begin = used;
                used += size_t{1} << index;
                if (used > room) return -1;
                table[prefix] = kLink | static_cast<uint32_t>(begin << 16) | index << 8 | root;
            }
            const unsigned rest = length - root;
            const uint32_t entry = values[*symbol++] + (rest << 8 | rest);
            // Index bits beyond the code can be anything, so its entry repeats. With a rest of 1
            // and an index of 3 bits, slot 1 is followed by 3, 5 and 7.
            for (size_t at = code >> root; at < size_t{1} << index; at += size_t{1} << rest) table[begin + at] = entry;
            code = nextCode(code, length);
        }
    // Comes last, because it needs the finished root table. Literals in second tables stay single.
    if (kind == CodeKind::kLiterals) pairLiterals(table);
    return 0;
}

}  // namespace png
