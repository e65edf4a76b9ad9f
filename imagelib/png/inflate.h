#pragma once

#include <cstddef>
#include <cstdint>

// Unpacks the zlib stream of the image data (RFC 1950, RFC 1951) ahead of the rows that need it.
//
// Output goes into one buffer: the 32 KB of history that matches may refer to, then room for what comes next. When the
// room is used up, the history moves back to the front. So a row always lies in one piece, and the inner loop checks
// for room once per match and not once per byte.

namespace png {

// As wide as a register: what one refill fetches must never span two.
using BitWord = size_t;

inline constexpr size_t kHistory = 32768;
// What one step of the inner loop may write beyond the last byte that it was allowed to begin.
inline constexpr size_t kOutputSlack = 320;
// What may be read behind the bytes that were taken.
inline constexpr size_t kReadSlack = 16;

enum class CodeKind { kCodeLengths, kLiterals, kDistances };

// Root tables are indexed with the next bits of the input; longer codes go on in a second table behind them. The
// second figure is the most that any valid code needs.
inline constexpr unsigned kCodeLengthRoot = 7;
inline constexpr size_t kCodeLengthTable = 128;
inline constexpr unsigned kLiteralRoot = 10;
inline constexpr size_t kLiteralTable = 1334;
inline constexpr unsigned kDistanceRoot = 8;
inline constexpr size_t kDistanceTable = 402;

struct Inflater {
    // Writes up to `room` bytes of the stream and answers how many; 0 says that there are no more, now or later.
    using Source = size_t (*)(void* owner, uint8_t* to, size_t room);
    static constexpr size_t kInputRoom = 65536;
    // Bytes handed back from the bit buffer may have come before the ones that lie here now.
    static constexpr size_t kInputHeadroom = sizeof(BitWord);

    enum class Mode : uint8_t { kZlibHeader, kBlockHeader, kStored, kCodes, kDone, kBad, kCut };

    Source source;
    void* owner;

    uint8_t* window;
    uint8_t* windowEnd;
    uint8_t* out;          // the next byte to write
    const uint8_t* taken;  // the next byte that nobody has taken yet

    const uint8_t* in;
    const uint8_t* inEnd;
    BitWord bits;
    unsigned count;  // valid bits; those above belong to the bytes at `in`
    uint32_t storedLeft;
    Mode mode;
    bool lastBlock;
    bool sourceDry;
    bool fixedCodes;  // the tables hold the fixed codes

    uint32_t literals[kLiteralTable];
    uint32_t distances[kDistanceTable];
    uint8_t input[kInputHeadroom + kInputRoom];
};

// The window that serves pieces of up to `piece` bytes.
inline constexpr size_t windowBytes(size_t piece) {
    constexpr size_t kAhead = 131072;
    return kHistory + kOutputSlack + (piece > kAhead ? piece : kAhead);
}

void Zm_BitDecodeInit(Inflater& inflater, uint8_t* window, size_t windowBytes, Inflater::Source source, void* owner);

// Unpacks until the window is full (0), the stream has ended (1), it turns out damaged (-3) or the source dries up
// (-5). What was unpacked before stays good, and the last three answers repeat.
int Zm_Png_Row_Decode(Inflater& inflater);

// The next `bytes` bytes in one piece, valid until the next call; null when the stream does not have them.
const uint8_t* takeBytes(Inflater& inflater, size_t bytes);

// Adler-32 (RFC 1950, 9) of what came before and these bytes; 1 for null, which starts one.
uint32_t Png_Adler32(uint32_t adler, const uint8_t* data, size_t length);

// 0; -1 when the lengths are no code. `table` has room for what the kind needs at most.
int Zm_BuildHashTable(CodeKind kind, const uint8_t* lengths, unsigned symbols, uint32_t* table);

}  // namespace png
